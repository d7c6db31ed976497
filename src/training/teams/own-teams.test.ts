/*
 * Follows a removal from the refused read of the members to the runner's own list of teams, with
 * both composables mounted in one component.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { sampleId } from '../../../service/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { useOwnTeams, useTeamMembers } from './own-teams'

const TEAM = 501
afterEach(signPageOut)

test('a team disappears from a removed member’s list once the service refuses to show them the team’s members', async () => {
  const captain = clientFor(await startService(), 'captain')
  await signPageInAs('member')
  let own!: ReturnType<typeof useOwnTeams>
  let members!: ReturnType<typeof useTeamMembers>
  mount({
    setup() {
      own = useOwnTeams()
      members = useTeamMembers(() => TEAM)
      return () => null
    },
  })
  const teams = () => own.data.value?.map(({ id }) => id)
  await expect.poll(() => members.data.value).toBeDefined()
  await expect.poll(teams).toContain(TEAM)
  await captain('DELETE', `/team/${TEAM}/member`, { userIds: [sampleId.member] })
  // Reads at once instead of waiting for the 30-second interval. The refusal reaches the query
  // cache's subscriber, which invalidates the teams without being awaited here, hence the poll
  // that follows.
  await members.refetch()
  await expect.poll(teams).not.toContain(TEAM)
})
