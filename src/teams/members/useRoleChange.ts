/*
 * Tells whose role may be changed, and gives a list of members one new role after a confirmation.
 * The change goes out as a single batch write, whose sending state is exposed as `isChanging`.
 * Whether the write succeeds or fails, the keys of the team and of the own teams are involved.
 */
import { ownTeamsKey, teamApi, teamKey } from '@/lib/api/team'
import { useConfirmDialog } from '@/lib/confirm'
import { invalidate } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { runnerId } from '@/lib/session'
import type { NamedMember } from '@/training/teams/own-teams'
import { useSectTerms } from '@/training/teams/vocabulary'
import { useTeam } from '../useTeam'

/** The captain's role can only be transferred, and nobody can change their own here. */
export const canChangeRole = ({ userId, privilege }: NamedMember) =>
  privilege !== 'OWNER' && userId !== runnerId.value

/** Makes members admins, or admins plain members. */
export function useRoleChange() {
  const { name } = useSectTerms()
  const { teamId } = useTeam()
  const keys = () => [teamKey(teamId.value), ownTeamsKey]
  const { write, isSending } = useWrite(teamApi.batchUpdatePrivilege, {
    failed: '批量修改失败',
    touches: keys,
    // A failed request may still have changed roles on the server, so what was read before is no
    // longer relied on.
    onFailed: () => keys().map((key) => invalidate(...key)),
  })
  return {
    isChanging: isSending,
    /** Returns whether the role was changed */
    async giveRole(those: readonly NamedMember[], privilege: 'ADMIN' | 'MEMBER'): Promise<boolean> {
      // Named in the team's current vocabulary, so the dialog matches the wording used elsewhere.
      const role = name(privilege === 'ADMIN' ? 'admin' : 'member')
      const isSure = await useConfirmDialog().confirm({
        title: '确认批量修改',
        description: `将 ${those.length} 位${name('member')}设为${role}？`,
        variant: 'destructive',
      })
      const changes = those.map(({ userId: id }) => ({ id, privilege }))
      // False covers both a declined dialog, where `write` isn't called, and a write that gave no
      // answer.
      return isSure && Boolean(await write(teamId.value, changes))
    },
  }
}
