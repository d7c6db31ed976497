import { expect, test, vi } from 'vitest'
import { toast as notices } from 'vue-sonner'
import { markToastHostReady } from '../toast'
import { NOTHING, RefusedError, type ApiEnvelope } from './envelope'
import { RequestError } from './request-error'
import { useWrite } from './write'

markToastHostReady()
const done = { code: 200, data: 'kept' }
const refused = { code: 403, msg: 'note-too-long', data: '' }

test('a second press sends nothing, and a refusal is a failure with its own text', async () => {
  let answer!: (envelope: ApiEnvelope<string>) => void
  const send = vi.fn((_text: string) => new Promise<ApiEnvelope<string>>((resolve) => (answer = resolve)))
  const onFailed = vi.fn<(failure: unknown, text: string) => void>()
  const texts = { 'note-too-long': '太长了' }
  const { write, isSending, problem } = useWrite(send, { failed: '保存失败', texts, quiet: true, onFailed })

  const first = write('a')
  expect([isSending.value, await write('a'), send.mock.calls.length]).toEqual([true, null, 1])
  answer(refused)
  expect([await first, isSending.value, problem.value]).toEqual([null, false, '太长了'])
  expect(onFailed).toHaveBeenCalledWith(new RefusedError('note-too-long', ''), 'a')

  const second = write('b')
  expect(problem.value).toBe('')
  answer(done)
  expect(await second).toEqual(done)
})

test('who has signed out meanwhile reads nothing of a change that ended with the session', async () => {
  const error = vi.spyOn(notices, 'error')
  const { write, problem } = useWrite(() => Promise.reject(new RequestError('canceled')), {
    failed: '保存失败',
  })
  expect([await write(), problem.value, error.mock.calls.length]).toEqual([null, '', 0])
})

test('an answer with nothing in it is no success: a removal is looked up, a lost record is looked for', async () => {
  let isStored = true
  const removal = useWrite(async () => NOTHING, {
    failed: '删除失败',
    quiet: true,
    isDone: async () => !isStored,
  })
  expect([await removal.write(), removal.problem.value]).toEqual([null, '删除失败'])
  isStored = false
  expect(await removal.write()).toBe(NOTHING)

  const send = vi.fn(async (_text: string): Promise<ApiEnvelope<string | undefined>> => NOTHING)
  const findLost = vi.fn(async ([sent]: [string]) => ({ answer: { code: 200, data: sent }, remove: null }))
  const creation = useWrite(send, { failed: '保存失败', quiet: true, needsRecord: true, findLost })
  expect([await creation.write('a'), creation.problem.value]).toEqual([null, '保存失败'])
  expect([await creation.write('a'), send.mock.calls]).toEqual([{ code: 200, data: 'a' }, [['a']]])
})

/** A list at the service, on a bad line: what goes wrong next is said before each press. */
function openList(beginning: string[], canChange: boolean) {
  let next = 1
  const stored = beginning.map((text) => ({ id: next++, text }))
  const losses: ('on the way' | 'on the way back' | 'refused')[] = []
  async function asked<T>(work: () => T): Promise<ApiEnvelope<T>> {
    const loss = losses.shift()
    if (loss === 'refused') throw new RefusedError('no')
    if (loss === 'on the way') throw new RequestError('network')
    const data = work()
    if (loss) throw new RequestError('network')
    return { code: 200, data }
  }
  const add = (text: string) => stored[stored.push({ id: next++, text }) - 1]!
  const shown = [...stored]
  const { write } = useWrite((text: string) => asked(() => add(text)), {
    failed: '保存失败',
    quiet: true,
    shown: () => shown,
    async findLost([sent], isNew) {
      const found = stored.find((one) => isNew(one) && one.text === sent)
      if (!found) return null
      const answer = { code: 200, data: found }
      return canChange
        ? { answer, change: ([text]) => asked(() => Object.assign(found, { text })) }
        : { answer, remove: () => asked(() => stored.splice(stored.indexOf(found), 1)) }
    },
  })
  return {
    shown,
    stored,
    texts: () => stored.map(({ text }) => text),
    async press(text: string, ...next: typeof losses) {
      losses.push(...next)
      const isDone = (await write(text)) !== null
      losses.splice(0)
      return isDone
    },
  }
}

test.each([true, false])(
  'what is put right after a lost answer stands, once (by a change: %s)',
  async (canChange) => {
    const { press, texts, shown, stored } = openList(['南门'], canChange)
    // A like one was there before, and the new one never left.
    expect(await press('南门', 'on the way')).toBe(false)
    expect([await press('南门'), texts()]).toEqual([true, ['南门', '南门']])

    expect(await press('东门', 'on the way back')).toBe(false)
    expect([await press('东门'), texts()]).toEqual([true, ['南门', '南门', '东门']])

    // Each step on the way from the one to the other can get lost, too, and be refused.
    expect(await press('西门', 'on the way back')).toBe(false)
    expect(await press('北门', 'refused')).toBe(false)
    expect(await press('北门', 'on the way')).toBe(false)
    expect(await press('北门', 'on the way back')).toBe(false)
    expect([await press('北门'), texts()]).toEqual([true, ['南门', '南门', '东门', '北门']])

    // What the runner sees standing there is no longer lost: these are further words.
    expect(await press('中门', 'on the way back')).toBe(false)
    shown.splice(0, shown.length, ...stored)
    expect([await press('后门'), texts().slice(4)]).toEqual([true, ['中门', '后门']])
  },
)
