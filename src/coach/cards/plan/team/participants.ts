import { computed, reactive, ref } from 'vue'
import { listOrEmpty, recordsIn, trimmedText } from '@/lib/checks'
import type { TeamMember } from '@/lib/api/team'
import { isDateKey } from '@/lib/time'
import { formatWeekdayShortDate } from '@/training/format'

/** The participants of a team plan's sessions: the default members, unless a session has members of its own */

export interface TeamSession {
  key: string
  date: string
  /** The session's index within the day */
  ordinal: number
  /** 周二 12/29 */
  day: string
  name: string
  /** The coach's reason for the members in `proposed` */
  reason: string
  /** The members whom the coach proposes for this session; empty if he proposes the default ones */
  proposed: readonly number[]
}

export interface ProposedParticipants {
  sessions: readonly TeamSession[]
  /** The default members whom the coach proposes; empty if he proposes none */
  everybody: readonly number[]
}

const idsIn = (value: unknown) =>
  listOrEmpty(value)
    .map(Number)
    .filter((id) => id > 0)

function sessionsOn(day: Record<string, unknown>): TeamSession[] {
  const date = trimmedText(day.date)
  return recordsIn(day.sessions).map((session, ordinal) => ({
    key: `${date}:${ordinal}`,
    date,
    ordinal,
    day: isDateKey(date) ? formatWeekdayShortDate(date) : date,
    name: trimmedText(session.session) || trimmedText(session.name) || '训练安排',
    reason: trimmedText(session.participantReason) || trimmedText(session.participant_reason),
    proposed: idsIn(session.engagedUsers),
  }))
}

export const readProposedParticipants = (plan: Record<string, unknown>): ProposedParticipants => ({
  sessions: recordsIn(plan.days).flatMap(sessionsOn),
  everybody: idsIn(plan.defaultEngagedUsers ?? plan.default_engaged_users),
})

/**
 * Until the runner chooses the default members, they are those whom the coach proposes, or else the whole team. Former
 * members are left out.
 */
export function useParticipants(
  { sessions, everybody }: ProposedParticipants,
  members: () => readonly Pick<TeamMember, 'userId'>[],
) {
  const ofTeam = (ids: readonly number[]) => ids.filter((id) => members().some(({ userId }) => userId === id))
  const chosen = ref<readonly number[]>()
  const byDefault = computed({
    get() {
      if (chosen.value) return ofTeam(chosen.value)
      const proposed = ofTeam(everybody)
      return proposed.length ? proposed : members().map(({ userId }) => userId)
    },
    set(ids: readonly number[]) {
      chosen.value = ids
    },
  })

  /** By the session's key; null if the session was reset to the default members */
  const own = reactive(new Map<string, readonly number[] | null>())
  function ownOf({ key, proposed }: TeamSession): readonly number[] | null {
    const ids = own.has(key) ? own.get(key)! : proposed.length ? proposed : null
    return ids && ofTeam(ids)
  }
  const participantsOf = (session: TeamSession) => ownOf(session) ?? byDefault.value

  return {
    byDefault,
    ownOf,
    participantsOf,
    choose: ({ key }: TeamSession, ids: readonly number[] | null) => own.set(key, ids),
    isComplete: computed(
      () => byDefault.value.length > 0 && sessions.every((session) => participantsOf(session).length),
    ),
    /** Sent when the plan is applied */
    choices: () => ({
      defaultEngagedUsers: byDefault.value,
      participantOverrides: sessions.flatMap((session) => {
        const engagedUsers = ownOf(session)
        return engagedUsers ? [{ date: session.date, ordinal: session.ordinal, engagedUsers }] : []
      }),
    }),
  }
}
