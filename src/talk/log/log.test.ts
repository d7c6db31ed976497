/*
 * Runs `useMessageLog` in a mounted component against a simulated service whose messages are
 * numbered from 0, so the first and last loaded id show which stretch is loaded. `say` adds
 * messages and invalidates the key, which loads the end again. The last test checks the pure list
 * helpers.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { markSignedIn } from '@/lib/session'
import { invalidate } from '@/lib/requests/read'
import {
  withNewMessages,
  withOlderMessages,
  withUnsentMessages,
  type LoadedMessages,
} from './loaded-messages'
import { useMessageLog, type MessageAnchor } from './useMessageLog'

const PAGE = 10
const message = (id: number, text = '') => ({ id, text })
/**
 * `to` is exclusive: 90 to 100 of 100 gives the ids 90 to 99, with older messages but no newer
 * ones.
 */
const stretch = (from: number, to: number, total: number): LoadedMessages<ReturnType<typeof message>> => ({
  messages: Array.from({ length: to - from }, (_, at) => message(from + at)),
  hasOlder: from > 0,
  ...(to < total && { hasNewer: true }),
})

/** A conversation of a hundred messages, to which others may add */
function openTalk() {
  let total = 100
  const key = ['talk', Math.random()]
  let log!: ReturnType<
    typeof useMessageLog<{ id: number; text: string }, LoadedMessages<{ id: number; text: string }>>
  >
  const loadAt = async ({ before, after, around }: MessageAnchor) => {
    // Before 90 comes 80 to 89, after 74 comes 75 to 84, and around 70 comes 65 to 74.
    const from = before
      ? Number(before) - PAGE
      : after
        ? Number(after) + 1
        : Math.max(0, Number(around) - PAGE / 2)
    return {
      code: 200,
      data: stretch(Math.max(0, from), Math.min(total, before ? Number(before) : from + PAGE), total),
    }
  }
  markSignedIn(7)
  mount({
    setup() {
      const load = async () => {
        // `log` is assigned only when `useMessageLog` returns, so a load that starts during setup
        // has to wait before reading it.
        await nextTick()
        return { code: 200, data: withOlderMessages(log.data.value, stretch(total - PAGE, total, total)) }
      }
      log = useMessageLog({ key: () => key, load, loadAt })
      return () => null
    },
  })
  const range = () => [log.messages.value[0]?.id, log.messages.value.at(-1)?.id]
  const say = (count: number) => {
    total += count
    return invalidate(...key)
  }
  return { log, range, say }
}

test('a conversation opens at its end, and older messages stay loaded when a few new ones arrive', async () => {
  const { log, range, say } = openTalk()
  await expect.poll(range).toEqual([90, 99])
  await log.older.load()
  await log.older.load()
  expect(range()).toEqual([70, 99])
  await say(3)
  // The new end is 93 to 102. As 93 was already loaded, 70 to 92 stay in front of it.
  expect(range()).toEqual([70, 102])
  // Only the newest page is loaded. The older messages are dropped, because some after them would be missing.
  await say(20)
  expect([range(), log.hasOlder.value]).toEqual([[113, 122], true])
})

test('a conversation that is opened at an old message can be read from there to its end', async () => {
  const { log, range, say } = openTalk()
  await expect.poll(range).toEqual([90, 99])
  expect(await log.openAt(70)).toBe(true)
  expect([range(), log.isApart.value]).toEqual([[65, 74], true])
  await log.older.load()
  await say(1)
  // The new message belongs to the end, so the part that is being read doesn't change.
  expect(range()).toEqual([55, 74])

  await log.newer.load()
  await log.newer.load()
  // The second page, 85 to 94, reaches into the end that was loaded before, and the two become one
  // stretch.
  expect([range(), log.isApart.value]).toEqual([[55, 100], false])

  expect(await log.openAt(20)).toBe(true)
  log.toNewest()
  expect(range()).toEqual([55, 100])
  // Around 4000 the service has no messages, so there is nothing to open.
  expect(await log.openAt(4000)).toBe(false)
})

test('new copies replace known messages, and unsent messages come last', () => {
  const known = [message(1), message(2)]
  expect(withNewMessages(known, [message(2, 'changed'), message(3)])).toEqual([
    message(1),
    message(2, 'changed'),
    message(3),
  ])
  expect(withUnsentMessages(known, [message(2), message(9)])).toEqual([message(1), message(2), message(9)])
  // With nothing to append, the very same array comes back, not a copy.
  expect(withUnsentMessages(known, [message(2)])).toBe(known)
})
