// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { effectScope, shallowRef } from 'vue'
import { toast as sonner } from 'vue-sonner'
import { useConfirmDialog } from '../confirm'
import { markToastHostReady } from '../toast'
import { EMPTY_ANSWER, RefusedError, type ApiEnvelope } from './envelope'
import { RequestError } from './request-error'
import { useWrite } from './write'

markToastHostReady()
const done = { code: 200, data: 'kept' }
/**
 * A refusal arrives as a resolved envelope, not as a rejection, so `useWrite` has to recognize it
 * by its content.
 */
const refused = { code: 403, msg: 'note-too-long', data: '' }

test('while a change is being sent, a second press sends nothing; a refusal is a failure with its own text', async () => {
  // Holds the `resolve` of the latest request, so that the test decides when the service answers.
  let answer!: (envelope: ApiEnvelope<string>) => void
  const send = vi.fn((_text: string) => new Promise<ApiEnvelope<string>>((resolve) => (answer = resolve)))
  const onFailed = vi.fn<(failure: unknown, text: string) => void>()
  const texts = { 'note-too-long': '太长了' }
  const { write, isSending, problem } = useWrite(send, { failed: '保存失败', texts, quiet: true, onFailed })

  const first = write('a')
  // The elements are evaluated in order: the first write is still open when the second is tried,
  // which gives `null` at once and leaves the number of calls at 1.
  expect([isSending.value, await write('a'), send.mock.calls.length]).toEqual([true, null, 1])
  answer(refused)
  expect([await first, isSending.value, problem.value]).toEqual([null, false, '太长了'])
  // The handler gets the refusal as an error, followed by the arguments of the `write` that
  // failed.
  expect(onFailed).toHaveBeenCalledWith(new RefusedError('note-too-long', ''), 'a')

  const second = write('b')
  // The old problem is gone as soon as the next attempt begins, not only when it succeeds.
  expect(problem.value).toBe('')
  answer(done)
  expect(await second).toEqual(done)
})

test('a form reports a refusal itself, and a notice does if the form was closed while it was sending', async () => {
  const error = vi.spyOn(sonner, 'error')
  // Takes the place of a component's scope; stopping it is what closing the form does.
  const place = effectScope()
  const form = { lost: shallowRef(null), duringSave: <T>(save: Promise<T>) => save }
  const { write, problem } = place.run(() =>
    useWrite(
      async () => refused,
      { failed: '发送失败', texts: { 'note-too-long': '太长了' }, quiet: true },
      form,
    ),
  )!
  await write()
  expect([problem.value, error.mock.calls.length]).toEqual(['太长了', 0])
  // Begun before the scope stops and refused afterwards. Nobody sees `problem` by then, so the
  // text has to appear as a toast, even with `quiet`.
  const sending = write()
  place.stop()
  await sending
  await expect.poll(() => error.mock.calls.map(([text]) => text)).toEqual(['太长了'])
})

test('a change that was canceled by signing out isn’t reported as a failure', async () => {
  const error = vi.spyOn(sonner, 'error')
  const { write, problem } = useWrite(() => Promise.reject(new RequestError('canceled')), {
    failed: '保存失败',
  })
  expect([await write(), problem.value, error.mock.calls.length]).toEqual([null, '', 0])
})

test('an answer without a body only counts as success if the service confirms the removal or the new record', async () => {
  let isStored = true
  const removal = useWrite(async () => EMPTY_ANSWER, {
    failed: '删除失败',
    quiet: true,
    isDone: async () => !isStored,
  })
  // The record is still stored, so the empty answer counts as a failure although nothing was
  // thrown.
  expect([await removal.write(), removal.problem.value]).toEqual([null, '删除失败'])
  isStored = false
  expect(await removal.write()).toBe(EMPTY_ANSWER)

  // Gets the arguments of `write` as an array. What it finds replaces the empty answer, so the
  // caller receives the record; `null` for `b` makes that write fail.
  const findSent = vi.fn(async ([sent]: [string]) => (sent === 'a' ? { code: 200, data: sent } : null))
  const creation = useWrite(async (_text: string): Promise<ApiEnvelope<string | undefined>> => EMPTY_ANSWER, {
    failed: '保存失败',
    quiet: true,
    needsRecord: true,
    findSent,
  })
  expect([await creation.write('b'), creation.problem.value]).toEqual([null, '保存失败'])
  expect([await creation.write('a'), creation.problem.value]).toEqual([{ code: 200, data: 'a' }, ''])
})

/** A list at the service. `press` sends an entry, and its second parameter says what the connection does. */
function openList(beginning: string[], { isKnown = true, isForm = true } = {}) {
  let next = 1
  const stored = beginning.map((text) => ({ id: next++, text }))
  // A copy, so that entries added by `press` don't slip into the records known from before.
  const before = [...stored]
  let line: Line = 'good'
  const isHeard = () => {
    if (line === 'gone') throw new RequestError('network')
  }
  const { write } = useWrite(
    async (text: string) => {
      // The order matters: `gone` throws before the entry is stored, while the two states with a
      // lost answer throw after it, when the service already has the record.
      isHeard()
      const data = stored[stored.push({ id: next++, text }) - 1]!
      if (line !== 'good') throw new RequestError('network')
      return { code: 200, data }
    },
    {
      failed: '保存失败',
      quiet: true,
      known: () => (isKnown ? before : undefined),
      async findSent([sent], isNew) {
        // Here the search fails as well, so `useWrite` can't learn within this press whether the
        // entry was stored.
        if (line === 'lost both ways') throw new RequestError('network')
        isHeard()
        const data = stored.find((one) => isNew(one) && one.text === sent)
        return data && { code: 200, data }
      },
    },
    isForm ? { lost: shallowRef(null), duringSave: (save) => save } : undefined,
  )
  return {
    texts: () => stored.map(({ text }) => text).join(' '),
    async press(text: string, state: Line = 'good') {
      // Set before the write and kept until the next press, so it also applies to the search that
      // follows a lost answer.
      line = state
      return (await write(text)) !== null
    },
  }
}
type Line = 'good' | 'loses the answer' | 'lost both ways' | 'gone'

const { confirmState, handleConfirm, handleCancel } = useConfirmDialog()
/**
 * The write stays pending until the question is answered, so this waits for the dialog before it
 * returns the promise; awaiting `pressed` first would never end.
 */
async function answered<T>(pressed: Promise<T>, isWanted: boolean): Promise<T> {
  await expect.poll(() => confirmState.open && confirmState.title).toBe('再存一条？')
  if (isWanted) handleConfirm()
  else handleCancel()
  return pressed
}

test('after a lost answer, the new record is found at once and isn’t created again', async () => {
  const { press, texts } = openList(['南门'])
  // Entry 1 was known before, so only entry 2 can be the one just sent. It serves as the answer,
  // and the press succeeds without a second request to save.
  expect([await press('南门', 'loses the answer'), texts()]).toEqual([true, '南门 南门'])
  expect([await press('东门'), texts()]).toEqual([true, '南门 南门 东门'])
})

test('after a lost answer and a failed search for the new record, the next press searches again, and leaves what it finds unchanged', async () => {
  const { press, texts } = openList(['南门'])
  // The first attempt never arrived, and the similar note was there before.
  expect([await press('南门', 'gone'), await press('南门'), texts()]).toEqual([false, true, '南门 南门'])

  // The first press fails although 东门 was stored. The second finds it and succeeds, so the list
  // contains it once.
  expect([await press('东门', 'lost both ways'), await press('东门'), texts()]).toEqual([
    false,
    true,
    '南门 南门 东门',
  ])

  // Meanwhile something else was typed.
  expect(await press('西门', 'lost both ways')).toBe(false)
  // 西门 was stored in spite of the failure, but the text is another now, so the runner is asked.
  // Declining sends nothing; accepting adds 北门 beside it.
  expect([await answered(press('北门'), false), texts()]).toEqual([false, '南门 南门 东门 西门'])
  expect([await answered(press('北门'), true), texts()]).toEqual([true, '南门 南门 东门 西门 北门'])
})

test('if a similar record may be an older one, the runner decides whether to save again', async () => {
  const { press, texts } = openList(['南门'], { isKnown: false })
  expect([await press('南门', 'gone'), texts()]).toEqual([false, '南门'])
  // Without a list from before, the old 南门 can't be told from the one that was sent, although that
  // one never arrived. Declining leaves one entry, accepting makes it two.
  expect([await answered(press('南门'), false), texts()]).toEqual([false, '南门'])
  expect([await answered(press('南门'), true), texts()]).toEqual([true, '南门 南门'])
})

test('outside a form, different text after a lost answer becomes another record without a question', async () => {
  const { press, texts } = openList([], { isForm: false })
  expect(await press('周一', 'lost both ways')).toBe(false)
  // 周一 had reached the list although its press failed. No dialog is answered here, so a question
  // would leave this write hanging.
  expect([await press('周二'), texts()]).toEqual([true, '周一 周二'])
})
