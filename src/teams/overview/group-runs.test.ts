/*
 * Mounts the group runs of a team against a test service that refuses the schedule query, and
 * checks the error text in both vocabularies. The same mounted page must change its words when the
 * setting changes.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { h } from 'vue'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { readOwnTeams } from '@/training/teams/own-teams'
import { useSectTerms } from '@/training/teams/vocabulary'
import { provideTeam } from '../useTeam'
import TeamGroupRuns from './TeamGroupRuns.vue'

afterEach(signPageOut)

test('if group runs can’t be loaded, the page says so in the words, themed or plain, that the runner chose', async () => {
  const call = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  const team = (await readOwnTeams()).find(({ id }) => id === 501)!
  // Set up before mounting, so that the page's first read already fails.
  await call('POST', '/sample/refuse', { path: '/team/schedule/query', msg: 'busy' })
  const { setPlain } = useSectTerms()
  const page = mount({
    setup() {
      provideTeam(() => team)
      return () => h(TeamGroupRuns)
    },
  })
  const problem = () => page.find('[role=alert] b').text()
  setPlain(true)
  await expect.poll(problem).toBe('队友最近的训练没取回来，一起跑的记录暂时看不到。')
  setPlain(false)
  await expect.poll(problem).toBe('同门最近的训练没取回来，结伴同修的记录暂时看不到。')
  // The setting lives outside the mounted page, so it is put back to plain before the test ends.
  setPlain(true)
  page.unmount()
})
