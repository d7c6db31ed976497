/*
 * Asks the coach a question in front of another person and checks how much of his work that person
 * can read. The same steps run in a team's discussion and in a friend's chat, on a service started
 * for each case. The runner asks first; the other person then pins, forwards and reads the
 * message. Only after those readings is the question deleted, and consent is withdrawn last
 * because questions are refused from then on.
 */
import { expect, test } from 'vitest'
import type { MessageRecord } from '../../src/lib/api/coach.ts'
import type { DirectMessage } from '../../src/lib/api/talk.ts'
import { AI_CONSENT_VERSION } from '../../src/lib/host/legal.ts'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { coachBehaviour } from '../coach/behaviour.ts'
import { sampleId, type SampleName } from '../people.ts'

const TEAM = '/team/501/discussion'
const CHATS = '/direct-messages'

test.each<{
  kind: string
  other: SampleName
  /** Where the runner asks, and what the other person can read of it */
  talk: string
  /**
   * `${one}/${id}` addresses a single message. In a chat it differs from `talk`, which ends with
   * the other person's id.
   */
  one: string
  readings: readonly string[]
  source: object
}>([
  {
    kind: 'a team’s discussion',
    other: 'captain',
    talk: `${TEAM}/messages`,
    one: `${TEAM}/messages`,
    readings: [`${TEAM}/messages`, `${TEAM}/messages?updatedSince=0`, `${TEAM}/pins`],
    source: { forwardTeamId: 501 },
  },
  {
    kind: 'a friend’s chat',
    other: 'friend',
    talk: `${CHATS}/${sampleId.friend}`,
    one: `${CHATS}/messages`,
    readings: [`${CHATS}/${sampleId.runner}`, `${CHATS}/${sampleId.runner}?since=0`, '/friends'],
    source: {},
  },
])(
  'in $kind, the coach’s draft is only for the runner who asked him; others read his words',
  async ({ other, talk, one, readings, source }) => {
    const service = await startOwnService()
    coachBehaviour(service.world).pace = 0
    const [runner, reader] = [clientFor(service, 'runner'), clientFor(service, other)]
    // `ai` is the record as the POST returned it and doesn't fill up later; what the coach did and
    // said is in `turn`.
    const ask = async (question: string, more = {}) => {
      const asked = { kind: 'AI', question, clientRequestId: question, ...more }
      const { id, ai } = (await runner<DirectMessage>('POST', talk, asked)).data
      const turn = async () => (await runner<MessageRecord[]>('GET', `${one}/${id}/ai-turn`)).data
      await expect.poll(async () => (await turn()).at(-1)?.content).toBeTruthy()
      return { id, ai: ai!, turn: await turn() }
    }
    const { id, ai, turn } = await ask('补记：昨天慢跑 8 公里')
    // A question that follows in the same conversation isn't part of the answer.
    const next = await ask('跑前要热身吗', { followUpOf: id })
    // Only the answers are read with the coach's marks, such as [做：…].
    expect(next.ai.followUpPreview).toMatch(/草稿写好了.* 核对日期/)
    const draft = turn.find(({ toolName }) => toolName === 'proposeManualActivity')!
    const { draftId } = JSON.parse(draft.content!).items[0]
    expect(turn.filter(({ role }) => role === 'USER')).toMatchObject([{ content: '补记：昨天慢跑 8 公里' }])

    // Gives the `/pins` reading of the team's case something to show; the friend's case doesn't
    // read pins.
    await reader('PUT', `${TEAM}/messages/${id}/pin?pinned=true`)
    const forwarded = { kind: 'FORWARD', clientRequestId: 'on', forwardMessageId: id, ...source }
    // With `forwardTeamId` the message is looked up in the team's discussion, and without it among
    // the direct messages.
    const passedOn = await reader('POST', `${CHATS}/${sampleId.runner}`, forwarded)
    const seen = await Promise.all(readings.map((path) => reader('GET', path)))
    // JSON escapes line breaks, so only a single line of the answer can be found in the serialized
    // text.
    const words = turn.at(-1)!.content!.split('\n')[0]!
    for (const answer of [passedOn, ...seen]) expect(answer.code).toBe(200)
    expect(JSON.stringify([passedOn, ...seen])).toContain(words)
    // The check above shows that the answer did arrive, so this one can't pass merely because the
    // readings were empty.
    expect(JSON.stringify([passedOn, ...seen])).not.toMatch(
      new RegExp(`${draftId}|${draft.toolCallId}|toolName`),
    )
    // Both paths lead to the whole turn, including the draft, so they must refuse the reader even
    // with the right ids.
    for (const path of [`${one}/${id}/ai-turn`, `/langchain/conversations/${ai.conversationId}`])
      expect(await reader('GET', path)).not.toMatchObject({ code: 200 })

    // Once the question is deleted, those that follow it don't show how its answer began, not even new ones.
    expect(JSON.stringify(await reader('GET', readings[0]!))).toMatch(/"followUpPreview":"/)
    expect(await runner('DELETE', `${one}/${id}`)).toMatchObject({ code: 200 })
    // This follow-up refers to a message that is already deleted, so its preview must be left out
    // when it is created.
    await ask('跑后要拉伸吗', { followUpOf: id })
    expect(JSON.stringify(await reader('GET', readings[0]!))).not.toMatch(/"followUpPreview":"/)

    const consent = { type: 'AI_DATA_PROCESSING', version: AI_CONSENT_VERSION, granted: false }
    expect(await runner('POST', '/user/consents', consent)).toMatchObject({ code: 200 })
    expect(await runner('POST', talk, { kind: 'AI', question: '这周跑了多少' })).toMatchObject({
      msg: 'ai-consent-required',
    })
  },
)
