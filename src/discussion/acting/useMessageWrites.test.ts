/*
 * Answers a sign-up through useMessageWrites while the service is told to fail in two ways, and
 * compares what it has recorded with the alarms that the member saw. The steps build on each
 * other: each starts from the answer that the one before left.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { toast as notices } from 'vue-sonner'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { discussionApi, type DiscussionMessage, type SignupResponse } from '@/lib/api/team-discussion'
import { markToastHostReady } from '@/lib/toast'
import { useMessageWrites, type MessageWrites } from './useMessageWrites'

markToastHostReady()

test('a member is only told to answer a sign-up again if their answer hasn’t arrived', async () => {
  const captain = clientFor(await startService(), 'captain')
  const messages = '/team/501/discussion/messages'
  // It starts 86,400,000 ms, or 24 hours, from now, so the start lies ahead whenever the test
  // runs.
  const signup = {
    kind: 'SIGNUP',
    title: '新桥来回',
    startAt: new Date(Date.now() + 86_400_000).toISOString(),
    paceGroups: [{ name: '快组' }, { name: '慢组' }],
    clientRequestId: 'new-bridge',
  }
  const { id, signup: card } = (await captain<DiscussionMessage>('POST', messages, signup)).data
  const [fast, slow] = card!.paceGroups!
  await signPageInAs('member')
  const alarms = [vi.spyOn(notices, 'error'), vi.spyOn(notices, 'warning')]
  let writes!: MessageWrites
  // The composable is called in the setup of a component that renders nothing, as it would be in a
  // real one.
  mount({ setup: () => ((writes = useMessageWrites(501)), () => null) })
  const answer = async (fault: string, response: SignupResponse | null, group: number | null) => {
    const path = `${messages}/${id}/signup`
    // The fault holds for one PUT to this path, so the reads that follow are not affected.
    await captain('POST', `/sample/${fault}`, { path, method: 'PUT', times: 1, status: 500 })
    await writes.respond(id, response, group)
    const { mine, mineGroup } = (await discussionApi.getDiscussionMessage(501, id)).data.signup!
    // The calls are never reset, so this is the number of alarms since the test began, not for
    // this answer alone.
    return [mine, mineGroup, alarms.flatMap(({ mock }) => mock.calls).length]
  }
  expect(await answer('cut', 'GOING', fast!.id)).toEqual(['GOING', fast!.id, 0])
  // Only the group changes here, so comparing GOING alone couldn't tell whether the new answer has
  // arrived.
  expect(await answer('cut', 'GOING', slow!.id)).toEqual(['GOING', slow!.id, 0])
  // The refused answer leaves the slow group in place, and this is the one time that the member is
  // alarmed.
  expect(await answer('refuse', 'GOING', fast!.id)).toEqual(['GOING', slow!.id, 1])
  expect(await answer('cut', 'DECLINED', null)).toEqual(['DECLINED', null, 1])
  // Null withdraws the answer; the count stays at 1, so this cut raises no alarm either.
  expect(await answer('cut', null, null)).toEqual([null, null, 1])
  await signPageOut()
})
