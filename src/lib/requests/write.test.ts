import { expect, test, vi } from 'vitest'
import { toast as notices } from 'vue-sonner'
import { markToastHostReady } from '../toast'
import { NOTHING, RefusedError, type ApiEnvelope } from './envelope'
import { RequestError } from './request-error'
import { findAdded, useWrite } from './write'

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
  const findLost = vi.fn(async ([sent]: [string]) => ({ code: 200, data: sent }))
  const creation = useWrite(send, { failed: '保存失败', quiet: true, needsRecord: true, findLost })
  expect([await creation.write('a'), creation.problem.value]).toEqual([null, '保存失败'])
  expect([await creation.write('b'), send.mock.calls]).toEqual([{ code: 200, data: 'a' }, [['a']]])
})

test('a picture whose answer was lost is found in its album, and another one goes', async () => {
  const album = [{ id: 1 }]
  const list = async () => ({ code: 200, data: [...album] })
  const send = vi.fn(async (_file: File, _known: typeof album): Promise<ApiEnvelope<{ id: number }>> => {
    album.push({ id: album.length + 1 })
    throw new RequestError('network')
  })
  const photos = useWrite(send, {
    failed: '上传失败',
    quiet: true,
    findLost: (sent, [file]) => findAdded(sent, file, list),
  })
  // What was known is read anew before each try.
  const write = (file: File) => photos.write(file, [...album])
  const shoes = () => new File(['x'], 'shoes.jpg')
  expect([await write(shoes()), album.length]).toEqual([null, 2])
  expect([await write(shoes()), album.length]).toEqual([{ code: 200, data: { id: 2 } }, 2])
  await write(shoes())
  await write(new File(['xy'], 'lake.jpg'))
  expect(album).toHaveLength(4)
})
