/*
 * Checks what `useScreenReaderAnswer` announces once an answer has ended: whole, broken off,
 * stopped at once, or never begun. The chat is a plain object of refs, so the test sets every
 * change of state itself and lets the watcher run before it reads the text.
 */
import { expect, test } from 'vitest'
import { effectScope, nextTick, ref, shallowRef } from 'vue'
import { newMessage } from '../conversation/records'
import type { AiChat } from '../conversation/useAiChat'
import { useScreenReaderAnswer } from './useScreenReaderAnswer'

const BROKEN = '连接刚刚中断了，请重试。'

test.each([
  ['the whole answer, without its markup', newMessage('assistant', '**先歇两天。**'), '先歇两天。'],
  ['the message that the answer broke off', newMessage('assistant', BROKEN), BROKEN],
  ['nothing if the answer was stopped at once', newMessage('assistant', '', { stopped: true }), ''],
  ['nothing if the question couldn’t be sent', null, ''],
])('when the coach has finished, screen readers get %s', async (_, reply, heard) => {
  const earlier = [newMessage('user', '昨天跑了多少'), newMessage('assistant', '十公里。')]
  const chat = { id: ref(1), isAnswering: ref(false), streaming: ref(null), messages: shallowRef(earlier) }
  const spoken = effectScope().run(() => useScreenReaderAnswer(chat as unknown as AiChat))!
  chat.isAnswering.value = true
  // Without this tick, `isAnswering` would be back at false before the watcher ran, and it would
  // see no change at all.
  await nextTick()
  expect(spoken.value).toBe('Orv 正在回答')
  // In the `null` row the old answer “十公里。” stays last. It must not be read out, because it was
  // there when the answering began.
  if (reply) chat.messages.value = [...earlier, newMessage('user', '膝盖疼'), reply]
  chat.isAnswering.value = false
  await nextTick()
  expect(spoken.value).toBe(heard)
})
