import { withTimeZone } from '@/lib/account/clock'
import type { TrainSet, TrainSetDetails } from '@/lib/api/records'
import { sumKnown, sumOf } from '@/lib/checks'
import { DEFAULT_TIME_ZONE, type DateKey } from '@/lib/time'
import type { PlanEntry } from '@/training/entries/entries'
import { hasDeclinedPlan, planEntryFromTeamPlan } from '@/training/entries/plan-entries'
import { assignedPlanVariant, mergePlanVariant } from '@/training/entries/team-plans'
import { weekdayName } from '@/training/format'
import { quantityText } from '@/training/quantities'
import { amountNotInName, sessionFacts } from '@/training/session/facts'
import { plannedShape } from '@/training/session/planned-shape'
import { repsText } from '@/training/session/reps'
import {
  byName,
  floorPercent,
  memberCountOf,
  summarizeMemberProgress,
  type PlanMember,
  type TeamPlanProgressSummary,
} from '@/training/teams/plan-progress'
import { localizeUnits } from '@/training/workout/coach-words'
import { SLOT_TEXTS, sessionTimeAndPlace, sortTeamPlansByClock } from '@/training/workout/time-place'
import type { NamedMember } from '@/training/teams/own-teams'
import { isPlanParticipant } from '@/training/teams/who-comes'

/** The team's sessions as its calendar shows them, and the totals of a week */

export interface ShownTeamSession {
  /** The session, limited to the members who are shown */
  plan: TrainSet
  /** The session with all its members */
  whole: TrainSet
  entry: PlanEntry
  title: string
  /** When and where */
  note: string
  bars: ReturnType<typeof plannedShape>
  progress: TeamPlanProgressSummary
  when: 'past' | 'today' | 'future'
  /** Its day is still to come, or is today and none of the shown members has run it yet. */
  isAhead: boolean
}

/** If the session has groups, viewers who are in none see the workout of the first. */
export function shownTeamSession(
  plan: TrainSet,
  members: readonly NamedMember[],
  today: DateKey,
  viewerId: number | null,
  whole = plan,
): ShownTeamSession {
  const [first] = plan.details?.teamPlanGroups?.variants ?? []
  const version = assignedPlanVariant(plan, viewerId) ?? first
  const entry = planEntryFromTeamPlan(version ? mergePlanVariant(plan, version) : plan, today, viewerId)
  const name = localizeUnits(entry.name)
  const beside = amountNotInName(name, entry.facts)
  const { time, location } = sessionTimeAndPlace(plan.details)
  return {
    plan,
    whole,
    entry,
    title: version && !assignedPlanVariant(plan, viewerId) ? name : `${name} ${beside}`.trim(),
    note: [withTimeZone(time ?? '', DEFAULT_TIME_ZONE), location].filter(Boolean).join(' · '),
    bars: plannedShape(version ? version.details.trainTask : plan.details?.trainTask),
    progress: summarizeMemberProgress(plan, members),
    when: plan.date < today ? 'past' : plan.date === today ? 'today' : 'future',
    isAhead: plan.date > today || (plan.date === today && !plan.memberProgress?.length),
  }
}

const isAfternoon = ({ details }: TrainSet): boolean => {
  const { time } = sessionTimeAndPlace(details)
  return time === SLOT_TEXTS.PM || (/^\d/.test(time ?? '') && time! >= '12:00')
}

/** By day, then mornings before afternoons, then by the clock */
export function sortByDayAndTime<T extends { plan: TrainSet }>(plans: readonly T[]): T[] {
  const ofDays = plans.map((one) => ({ date: one.plan.date, id: one.plan.id, rawTeam: one.plan, one }))
  return sortTeamPlansByClock(ofDays)
    .map(({ one }) => one)
    .sort(
      ({ plan: one }, { plan: other }) =>
        one.date.localeCompare(other.date) || Number(isAfternoon(one)) - Number(isAfternoon(other)),
    )
}

/**
 * Limits a session to the members of a lens; null if it concerns none of them and has no training groups. Without a
 * lens it stays as it is.
 */
export function limitToMembers(
  plan: TrainSet,
  lens: ReadonlySet<number> | null,
  viewerId: number | null,
  today: DateKey,
) {
  if (!lens) return plan
  const engagedUsers = [...lens].filter((userId) => isPlanParticipant(plan, userId))
  const memberProgress = plan.memberProgress?.filter(({ userId }) => lens.has(userId))
  const hasDeclined = lens.has(viewerId!) && hasDeclinedPlan(plan, viewerId, today)
  if (!engagedUsers.length && !memberProgress?.length && !hasDeclined && !plan.details?.teamPlanGroups)
    return null
  const ran = memberProgress ?? []
  const load = sumKnown(ran.map((progress) => progress.load))
  return {
    ...plan,
    engagedUsers,
    memberProgress,
    matchedTotals: {
      distanceKm: sumKnown(ran.map(({ distanceKm }) => distanceKm)),
      load,
      partialLoad: load !== null && ran.some((one) => one.partialLoad || sumKnown([one.load]) === null),
    },
  }
}

// ---- One session in words ----

/** 6 × 1000 米 · 配速 3'50–3'55 · 间歇 400 米 */
export function workoutText(details: TrainSetDetails): string {
  const { reps, recovery, whole, pace } = sessionFacts(details)
  return [
    reps ? repsText(reps) : whole && quantityText(whole),
    pace && `配速 ${pace.value}`,
    recovery && `间歇 ${quantityText(recovery)}`,
  ]
    .filter(Boolean)
    .join(' · ')
}

export function rosterSentence({
  progress,
  when,
  isAhead,
}: Pick<ShownTeamSession, 'progress' | 'when' | 'isAhead'>): string {
  const { total } = progress
  if (!total) return '尚无人加入'
  if (isAhead) return `${total} 人参加${when === 'future' ? '，还没到这天' : ''}`
  const [pending, incomplete, matched] = [
    memberCountOf(progress, 'pending'),
    memberCountOf(progress, 'incomplete'),
    memberCountOf(progress, 'matched'),
  ]
  const missing = [pending && `${pending} 人没练`, incomplete && `${incomplete} 人没完成`].filter(Boolean)
  if (missing.length) return `${total} 人里 ${missing.join('，')}`
  return matched ? `${total} 人都练了，${matched} 人完成度还看不出` : `${total} 人都练完了`
}

/** Members who haven't run, once others have or the day is over, except those for whom `isSpared` is true */
export const overdueMembersOf = (
  { progress, isAhead }: ShownTeamSession,
  isSpared: (userId: number) => boolean = () => false,
): readonly PlanMember[] =>
  isAhead
    ? []
    : progress.groups.flatMap(({ status, members }) =>
        status === 'pending' ? members.filter(({ userId }) => !isSpared(userId)) : [],
      )

/** The text of a reminder, to paste wherever the team talks */
export function reminderText({ entry, when }: ShownTeamSession, missing: readonly PlanMember[]): string {
  const day = when === 'today' ? '今天' : entry.date.slice(5).replace('-', '/')
  const names = missing.map((member) => `@${member.nameForOthers}`).join(' ')
  return `${names} ${day}的「${entry.name}」还没看到你们的记录，练了的记得同步一下～`
}

export interface RosterGroup {
  name: string
  /** What the group runs */
  details: TrainSetDetails
  workout: string
  members: readonly PlanMember[]
}

const ROSTER_ORDER = { pending: 0, incomplete: 1, matched: 2, complete: 3 }

/** Members who haven't trained come first. If the session has groups, each has its own list. */
export function sessionRosterOf({ plan, progress }: ShownTeamSession): RosterGroup[] {
  const everybody = progress.groups
    .flatMap(({ members }) => members)
    .sort(
      (one, other) =>
        ROSTER_ORDER[one.status] - ROSTER_ORDER[other.status] ||
        (one.percentage ?? -1) - (other.percentage ?? -1) ||
        byName(one, other),
    )
  const details = plan.details ?? {}
  const groups = details.teamPlanGroups
  if (!groups) return everybody.length ? [{ name: '', details, workout: '', members: everybody }] : []
  const groupOf = ({ userId }: PlanMember) => assignedPlanVariant(plan, userId)?.id
  const withoutGroup = everybody.filter((member) => !groupOf(member))
  return [
    ...(groups.variants ?? []).map(({ id, name, details: own }) => ({
      name,
      details: own,
      workout: workoutText(own),
      members: everybody.filter((member) => groupOf(member) === id),
    })),
    ...(withoutGroup.length ? [{ name: '未分组', details, workout: '', members: withoutGroup }] : []),
  ]
}

// ---- A week ----

export interface WeekStats {
  sessions: number
  /** The participants of each session, added up over all sessions and over those up to today */
  asked: { all: number; untilToday: number }
  /** For some participants, it isn't known how much they did. */
  hasUnknown: boolean
  /** Some of the due sessions are on past days. Today's alone say nothing, because some members run in the evening. */
  isSettled: boolean
  /** Mean of everything that was due. Null if nothing was, or if there are activities but none can be rated. */
  completion: number | null
  done: number
  due: number
  distanceKm: number | null
  load: number | null
  partialLoad: boolean
  seconds: number | null
}

/** Members who haven't run only count as due once the session's day is over. */
export function weekStats(plans: readonly ShownTeamSession[]): WeekStats {
  const entries = plans.flatMap(({ progress, when }) =>
    progress.groups.flatMap(({ status, members }) =>
      members.map(({ percentage }) => ({ status, percentage, when, isOver: when === 'past' })),
    ),
  )
  const due = entries.filter(({ status, isOver }) => status !== 'matched' && (status !== 'pending' || isOver))
  const isRated = due.some(({ percentage }) => percentage !== null)
  const hasUnknown = entries.some(({ status }) => status === 'matched')
  const totals = plans.map(({ plan }) => plan.matchedTotals)
  const load = sumKnown(totals.map((total) => total?.load))
  const hasUnknownLoad = ({ plan: { matchedTotals, memberProgress } }: ShownTeamSession) =>
    matchedTotals?.partialLoad || (memberProgress?.length && sumKnown([matchedTotals?.load]) === null)
  return {
    sessions: plans.length,
    asked: { all: entries.length, untilToday: entries.filter(({ when }) => when !== 'future').length },
    hasUnknown,
    isSettled: due.some(({ isOver }) => isOver),
    completion:
      due.length && (isRated || !hasUnknown)
        ? sumOf(due.map(({ percentage }) => percentage ?? 0)) / due.length
        : null,
    done: due.filter(({ status }) => status === 'complete').length,
    due: due.length,
    distanceKm: sumKnown(totals.map((total) => total?.distanceKm)),
    load,
    partialLoad: load !== null && plans.some(hasUnknownLoad),
    seconds: sumKnown(
      plans.flatMap(({ plan }) => plan.memberProgress?.map(({ durationSeconds }) => durationSeconds) ?? []),
    ),
  }
}

export interface AttentionMember {
  userId: number
  name: string
  average: number | null
  reason: string
  /** The last session that they missed or didn't complete */
  planId: number
}

const FAR_TOO_LITTLE = 40

/** Members who missed or cut short several sessions, or who ran less than `FAR_TOO_LITTLE` per cent of a single one */
export function membersNeedingAttention(plans: readonly ShownTeamSession[]): AttentionMember[] {
  const byMember = new Map<
    number,
    { name: string; scores: number[]; issues: [ShownTeamSession, number | null][] }
  >()
  for (const plan of plans.filter(({ when }) => when !== 'future')) {
    for (const { userId, name, status, percentage } of plan.progress.groups.flatMap(
      (group) => group.members,
    )) {
      const isMissed = status === 'pending' && plan.when === 'past'
      if (status === 'matched' || (status === 'pending' && !isMissed)) continue
      const own = byMember.get(userId) ?? { name, scores: [], issues: [] }
      byMember.set(userId, own)
      own.scores.push(percentage ?? 0)
      if (status !== 'complete') own.issues.push([plan, percentage])
    }
  }
  return [...byMember]
    .filter(
      ([, { issues }]) =>
        issues.length > 1 ||
        issues.some(([, percentage]) => percentage !== null && percentage < FAR_TOO_LITTLE),
    )
    .map(([userId, { name, scores, issues }]) => {
      const told = issues.slice(0, 2).map(([{ plan }, percentage]) => {
        const isLittle = percentage !== null && percentage < FAR_TOO_LITTLE
        return `${weekdayName(plan.date)}${isLittle ? ` ${floorPercent(percentage)}%` : ''}`
      })
      const areAllMissed = issues.every(([, percentage]) => percentage === null)
      const more = issues.length > 2 ? ` 等 ${issues.length} 次` : ''
      return {
        userId,
        name,
        average: scores.length ? sumOf(scores) / scores.length : null,
        reason:
          issues.length === 1 ? told[0]! : `${told.join('、')}${more}${areAllMissed ? '没做' : '未完成'}`,
        planId: issues.at(-1)![0].plan.id,
      }
    })
    .sort((one, other) => (one.average ?? -1) - (other.average ?? -1) || byName(one, other))
}
