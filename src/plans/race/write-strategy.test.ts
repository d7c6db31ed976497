/*
 * Runs `writeStrategy` against a sample service whose coach can be told to fail, and compares the
 * list of conversations before and after. The same list must come back after a success, a failure,
 * a broken connection and a stop. At the end it covers the later cleanup of a conversation that
 * was left over.
 */
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { chatApi } from '@/lib/api/coach'
import { readSaved, saveForRunner } from '@/lib/runner-storage'
import { post } from '@/lib/requests/requests'
import { removeTemporaryConversation } from './temporary-conversation'
import { writeStrategy } from './write-strategy'

const conversations = async () => (await chatApi.listConversations()).data.map(({ id }) => id)

/**
 * The service must run before it can be told how the coach behaves. The returned ids are the
 * baseline for the later comparisons.
 */
async function meetCoach(manner: object) {
  await startService()
  await post('/sample/coach', manner)
  await signPageInAs('runner')
  return conversations()
}

test('the temporary conversation with the coach is deleted after a strategy, after a failure, and when the runner stops him', async () => {
  const before = await meetCoach({ pace: 0 })
  const said: string[] = []
  const listener = { onStatus: () => {}, onText: (text: string) => said.push(text) }
  const write = (signal = new AbortController().signal) =>
    writeStrategy('请结合我的最新成绩档案，写比赛日策略。', { ...listener, signal })

  const strategy = await write()
  expect(strategy).toContain('分四段跑')
  expect(strategy).not.toContain('可以接着问')
  // The last text that the listener heard must already lack the follow-up questions, just like the
  // result.
  expect(said.at(-1)!.trim()).toBe(strategy)
  // `writeStrategy` doesn't wait for the deletion, so the list has to be polled.
  await expect.poll(conversations).toEqual(before)

  await post('/sample/coach', { failures: ['ai-consent-required'] })
  await expect(write()).rejects.toThrow('ai-consent-required')
  await expect.poll(conversations).toEqual(before)

  // An incomplete strategy counts as a failure, whether the coach or the connection broke off.
  await post('/sample/coach', { failures: ['agent-loop-failed'] })
  await expect(write()).rejects.toThrow('agent-loop-failed')
  await post('/sample/cut', { path: '*chat-stream', after: 2000, times: 1 })
  await expect(write()).rejects.toThrow('aborted')
  await expect.poll(conversations).toEqual(before)

  await post('/sample/coach', { pace: 1 })
  const stop = new AbortController()
  const stopped = write(stop.signal)
  // Stopping makes sense only once the conversation exists; otherwise the test could pass without
  // anything to delete.
  await expect.poll(conversations).not.toEqual(before)
  stop.abort()
  await expect(stopped).rejects.toMatchObject({ name: 'AbortError' })
  await expect.poll(conversations).toEqual(before)

  // A conversation that is left over because the page closed is deleted later.
  const { id } = (await chatApi.createConversation()).data
  // The name must be the one under which `inTemporaryConversation` saves the id, or the cleanup
  // finds nothing.
  saveForRunner('strategy-conversation', id)
  await removeTemporaryConversation()
  expect(await conversations()).toEqual(before)
  expect(readSaved('strategy-conversation')).toBeUndefined()
  await signPageOut()
})
