/*
 * Gives several members, known only by their ids, the role of admin or plain member. The captain
 * is looked up in the loaded team and dropped from the list before the dialog counts it, and the
 * rest go out in one write.
 */
import { ownTeamsKey, teamApi, teamKey } from '@/lib/api/team'
import { useConfirmDialog } from '@/lib/confirm'
import { useWrite } from '@/lib/requests/write'
import { useSectTerms } from '@/training/teams/vocabulary'
import { useTeam } from '../useTeam'

/** Who helps to lead the team is the captain's to say. */
export function useRoles() {
  const { name } = useSectTerms()
  const { teamId, members } = useTeam()
  const { write, isSending } = useWrite(teamApi.batchUpdatePrivilege, {
    failed: '批量修改失败',
    touches: () => [teamKey(teamId.value), ownTeamsKey],
  })
  return {
    isChanging: isSending,
    /** Answers whether they have it now; the captain's own role stays. */
    async giveRole(userIds: readonly number[], privilege: 'ADMIN' | 'MEMBER'): Promise<boolean> {
      const captain = members.value?.find((member) => member.privilege === 'OWNER')?.userId
      // With ids 1, 2 and 3 and captain 1, the dialog speaks of 2 members and the write carries 2
      // changes.
      const ids = userIds.filter((id) => id !== captain)
      // If just the captain was chosen, no dialog opens and nothing is sent.
      if (!ids.length) return false
      const role = name(privilege === 'ADMIN' ? 'admin' : 'member')
      const isSure = await useConfirmDialog().confirm({
        title: '确认批量修改',
        description: `将 ${ids.length} 位${name('member')}设为${role}？`,
        variant: 'destructive',
      })
      if (!isSure) return false
      const changes = ids.map((id) => ({ id, privilege }))
      return Boolean(await write(teamId.value, changes))
    },
  }
}
