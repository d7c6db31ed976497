import { computed, type MaybeRefOrGetter } from 'vue'
import { injuryApi } from '@/lib/api/injuries'
import type { TrainSet } from '@/lib/api/records'
import { statusApi } from '@/lib/api/status'
import { teamKey } from '@/lib/api/team'
import { useRead } from '@/lib/requests/read'
import { mayRunWith, worstByRunner } from '../body/injury'

/** The members who come to a team's session, and those who mustn't run */

/** Without `engagedUsers` a session invites everybody. Members who declined don't take part. */
export const isPlanParticipant = (
  { engagedUsers, declinedUsers }: Pick<TrainSet, 'engagedUsers' | 'declinedUsers'>,
  userId: number | null,
): boolean => userId !== null && !declinedUsers?.includes(userId) && (engagedUsers?.includes(userId) ?? true)

/** Everybody who was invited and hasn't declined, and everybody who did it anyway */
export function participantIdsOf(
  plan: Pick<TrainSet, 'engagedUsers' | 'declinedUsers' | 'memberProgress'>,
  everybody: readonly number[],
): number[] {
  const ran = plan.memberProgress?.map(({ userId }) => userId) ?? []
  const invited = (plan.engagedUsers ?? everybody).filter((userId) => isPlanParticipant(plan, userId))
  return [...new Set([...invited, ...ran])]
}

const NEWS_MS = 30_000

/** How injured members may train, from the injuries that the viewer may see and the status that members share */
export function useHurtMembers(teamId: () => number, when: MaybeRefOrGetter<boolean> = true) {
  const { data: injuries } = useRead(
    () => teamKey(teamId(), 'injuries'),
    () => injuryApi.teamBoard(teamId()),
    { when, every: NEWS_MS },
  )
  const { data: board } = useRead(
    () => teamKey(teamId(), 'status'),
    () => statusApi.teamBoard(teamId()),
    { when, every: NEWS_MS },
  )
  const reported = computed(() =>
    [
      ...(injuries.value?.canView ? injuries.value.items.map(({ injury }) => injury) : []),
      ...(board.value?.canView
        ? board.value.members.flatMap(({ userId, injuries: own }) =>
            own.map((injury) => ({ ...injury, userId })),
          )
        : []),
    ].filter(({ status }) => status !== 'RECOVERED'),
  )
  const worst = computed(() => worstByRunner(reported.value))
  const resting = computed(
    () => new Set(reported.value.filter((injury) => !mayRunWith([injury])).map(({ userId }) => userId)),
  )
  const hurt = computed(
    () => new Map([...worst.value].map(([userId, { status }]) => [userId, status] as const)),
  )
  return {
    /** The status of each injured member's worst injury, by user id */
    hurt,
    /** Where the member's worst injury is */
    siteOf: (userId: number) => worst.value.get(userId)?.bodySite ?? '',
    /** Whether an injury rules out running */
    mustRest: (userId: number) => resting.value.has(userId),
  }
}
