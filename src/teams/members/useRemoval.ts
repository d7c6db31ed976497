/*
 * Decides which members the current user may take out of the team, and removes a chosen list with
 * one batch request once the user confirms. The request's `touches` and its failure handler use
 * the same two keys, so the team and the list of own teams are kept in step.
 */
import { ownTeamsKey, teamApi, teamKey } from '@/lib/api/team'
import { useConfirmDialog } from '@/lib/confirm'
import { invalidate } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import type { NamedMember } from '@/training/teams/own-teams'
import { useSectTerms } from '@/training/teams/vocabulary'
import { useTeam } from '../useTeam'

/** Removes members from the team. Only somebody with a higher role can do that. */
export function useMemberRemoval() {
  const { name } = useSectTerms()
  const { teamId, isOwner, leads } = useTeam()
  const keys = () => [teamKey(teamId.value), ownTeamsKey]
  const { write } = useWrite(teamApi.batchDeleteMembers, {
    failed: '没移出成功，再试一次',
    touches: keys,
    onFailed: () => keys().map((key) => invalidate(...key)),
  })
  return {
    // A plain member is within reach of the owner and of whoever leads; an admin is within the
    // owner's reach alone.
    mayRemove: ({ privilege }: NamedMember) =>
      privilege !== 'OWNER' && (isOwner.value || (leads.value && privilege !== 'ADMIN')),
    /** Returns whether they were removed */
    async remove(those: readonly NamedMember[]): Promise<boolean> {
      // One member is named; three become “ 3 人”, whose leading space sets the number off from the
      // title's Chinese text.
      const who = those.length === 1 ? those[0]!.shownName : ` ${those.length} 人`
      const isSure = await useConfirmDialog().confirm({
        title: `把${who}移出${name('sect')}？`,
        description: '移出后无法查看队内计划和讨论，训练记录保留，需重新加入。',
        variant: 'destructive',
      })
      const userIds = those.map(({ userId }) => userId)
      // A declined dialog short-circuits to false, so nothing is sent.
      return isSure && Boolean(await write(teamId.value, userIds))
    },
  }
}
