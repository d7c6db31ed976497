import { computed, type MaybeRefOrGetter } from 'vue'
import { injuryApi } from '@/lib/api/injuries'
import type { TrainSet } from '@/lib/api/records'
import { statusApi } from '@/lib/api/status'
import { teamKey } from '@/lib/api/team'
import { useRead } from '@/lib/requests/read'
import { worstByRunner } from '../body/injury'

/** Who comes to a team's session, and who must not run */

/** Whom it asks, without those who declined; whoever ran it all the same was there. */
export function comingTo(
  {
    engagedUsers,
    declinedUsers,
    memberProgress,
  }: Pick<TrainSet, 'engagedUsers' | 'declinedUsers' | 'memberProgress'>,
  everybody: readonly number[],
): number[] {
  const ran = memberProgress?.map(({ userId }) => userId) ?? []
  const asked = (engagedUsers ?? everybody).filter((userId) => !declinedUsers?.includes(userId))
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
  const worst = computed(() => {
    const told = [
      ...(injuries.value?.canView ? injuries.value.items.map(({ injury }) => injury) : []),
      ...(board.value?.canView
        ? board.value.members.flatMap(({ userId, injuries: own }) =>
            own.map((injury) => ({ ...injury, userId })),
          )
        : []),
    ]
    return worstByRunner(told.filter(({ status }) => status !== 'RECOVERED'))
  })
  const hurt = computed(
    () => new Map([...worst.value].map(([userId, { status }]) => [userId, status] as const)),
  )
  return {
    /** By user */
    hurt,
    /** Where that injury is */
    siteOf: (userId: number) => worst.value.get(userId)?.bodySite ?? '',
    mustRest: (userId: number) => hurt.value.get(userId) === 'STOPPED',
  }
}
