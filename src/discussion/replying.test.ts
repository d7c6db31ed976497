/*
 * Checks what becomes of a half-written question or reply when the message or session around it
 * changes, both in a team's discussion and in a private chat. The drafts are kept outside the
 * pages, so the tests write to them directly and then look at what another function or a mounted
 * page has left in them. The second test mounts the same page twice, and between the two visits
 * the message that the draft answers becomes unavailable.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { shallowRef } from 'vue'
import { sampleId } from '../../service/people.ts'
import { signPageInAs, signPageOut } from '../../tests/support/client.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startService } from '../../tests/support/service.ts'
import { openChat } from '@/friends/open'
import { useChatSending } from '@/friends/chat/useChatSending'
import { moderationApi } from '@/lib/api/people'
import { draftIn } from '@/talk/sending/drafts'
import { EMPTY_DRAFT } from '@/talk/sending/message-draft'
import { discuss } from './open'
import { useDiscussion } from './useDiscussion'
import { useDiscussionSending } from './useDiscussionSending'

const TEAM = 501
const { captain: captainId, runner: runnerId } = sampleId
const IN_TEAM = `/team/${TEAM}/discussion/messages`
afterEach(signPageOut)

const frame = shallowRef({ isFollowing: true, followNewest() {} })
const inTeam = {
  draft: draftIn('team', TEAM),
  open: () => useDiscussionSending(useDiscussion(TEAM, frame), TEAM, (_, name) => name),
}
/** A chat that has loaded only later messages */
const inPrivate = { draft: draftIn('dm', captainId), open: () => useChatSending(captainId, () => []) }

test('a question to the coach that was begun without a word ends when another room links a session or replies in private', async () => {
  await startService()
  await signPageInAs('runner')
  const run = { kind: 'ACTIVITY', id: 5, summary: null } as const
  // Both drafts hold the question flag and no text, which is the state that `discuss` and
  // `openChat` have to replace.
  for (const { draft } of [inTeam, inPrivate]) draft.value = { ...EMPTY_DRAFT, isQuestion: true }
  discuss(TEAM, run)
  openChat(captainId, { id: 12 })
  expect(inTeam.draft.value).toEqual({ ...EMPTY_DRAFT, reference: run })
  expect(inPrivate.draft.value).toEqual({ ...EMPTY_DRAFT, replyTo: { id: 12 } })
})

type Captain = ReturnType<typeof clientFor>
const remove = (captain: Captain, id: number) => captain('DELETE', `${IN_TEAM}/${id}`)
const recall = (captain: Captain, id: number) => captain('DELETE', `/direct-messages/messages/${id}`)
/**
 * Unlike `remove` and `recall`, this acts as the runner who is signed in on the page, so it
 * ignores the captain and the message's ID.
 */
const block = () => moderationApi.blockUser(captainId)

test.each([
  ['a teammate has deleted it', inTeam, remove, IN_TEAM, undefined],
  ['its author was blocked', inTeam, block, IN_TEAM, undefined],
  ['it was to be answered in private, but is deleted', inPrivate, remove, IN_TEAM, { id: TEAM, name: '' }],
  ['a friend has recalled it', inPrivate, recall, `/direct-messages/${runnerId}`, undefined],
] as const)(
  'a runner who returns to a half-written reply sees the message to which it replies, unless %s',
  async (_, { draft, open }, withdraw, path, team) => {
    const service = await startService()
    await signPageInAs('runner')
    const captain = clientFor(service, 'captain')
    await captain('POST', '/sample/talk', { answers: false })
    const said = { kind: 'TEXT', body: '谁带水', clientRequestId: 'water' }
    const { data: asked } = await captain<{ id: number }>('POST', path, said)
    // `team` is set only where a private draft answers a message of the team's discussion. In the
    // other rows the message and the draft belong to the same talk.
    draft.value = { ...EMPTY_DRAFT, text: '我', replyTo: { id: asked.id, team } }

    let talk!: Pick<ReturnType<typeof open>, 'quote'>
    // The composables run in a component's `setup`, and `talk` hands their result to the test. The
    // component itself draws nothing.
    const openPage = () => mount({ setup: () => ((talk = open()), () => null) })
    const page = openPage()
    await expect.poll(() => talk.quote.value?.text).toBe('谁带水')
    page.unmount()
    await signPageOut()

    await signPageInAs('runner')
    // This has to follow the sign-in, because blocking is done with the runner's own session.
    await withdraw(captain, asked.id)
    const again = openPage()
    // Read without waiting: right after mounting there is a quote whose text is still empty. The
    // next line waits until the quote is gone altogether.
    expect(talk.quote.value?.text).toBe('')
    await expect.poll(() => talk.quote.value).toBeNull()
    // The typed text outlives the reply.
    expect(draft.value).toEqual({ ...EMPTY_DRAFT, text: '我' })
    again.unmount()
  },
)
