import { computed, type MaybeRefOrGetter } from 'vue'
import { injuryApi } from '@/lib/api/injuries'
import type { TrainSet } from '@/lib/api/records'
import { statusApi } from '@/lib/api/status'
import { teamKey } from '@/lib/api/team'
import { useRead } from '@/lib/requests/read'
import { mayRunWith, worstByRunner } from '../body/injury'

/** Who comes to a team's session, and who must not run */

/** Where nobody is named it asks everybody, without those who declined. */
export const isPlanParticipant = (
  { engagedUsers, declinedUsers }: Pick<TrainSet, 'engagedUsers' | 'declinedUsers'>,
  userId: number | null,
): boolean => userId !== null && !declinedUsers?.includes(userId) && (engagedUsers?.includes(userId) ?? true)

/** Whom it asks; whoever ran it all the same was there. */
export function comingTo(
  plan: Pick<TrainSet, 'engagedUsers' | 'declinedUsers' | 'memberProgress'>,
  everybody: readonly number[],
): number[] {
  const ran = plan.memberProgress?.map(({ userId }) => userId) ?? []
  const asked = (plan.engagedUsers ?? everybody).filter((userId) => isPlanParticipant(plan, userId))
  return [...new Set([...asked, ...ran])]
}

const NEWS_MS = 30_000

/** How whoever is hurt may train, from all that they let this viewer see: the injury itself, or only how they are */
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
  const told = computed(() =>
    [
      ...(injuries.value?.canView ? injuries.value.items.map(({ injury }) => injury) : []),
      ...(board.value?.canView
        ? board.value.members.flatMap(({ userId, injuries: own }) =>
            own.map((injury) => ({ ...injury, userId })),
          )
        : []),
    ].filter(({ status }) => status !== 'RECOVERED'),
  )
  const worst = computed(() => worstByRunner(told.value))
  const resting = computed(
    () => new Set(told.value.filter((injury) => !mayRunWith([injury])).map(({ userId }) => userId)),
  )
  const hurt = computed(
    () => new Map([...worst.value].map(([userId, { status }]) => [userId, status] as const)),
  )
  return {
    /** By user */
    hurt,
    /** Where that injury is */
    siteOf: (userId: number) => worst.value.get(userId)?.bodySite ?? '',
    /** They don't run at all, or it hurts too much for it. */
    mustRest: (userId: number) => resting.value.has(userId),
  }
}
