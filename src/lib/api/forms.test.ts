/*
 * Checks that lists and records come out in one form, however the service sent them, and that
 * answers without usable data pass through. Each test wraps its data in an envelope and compares
 * what `readList` or `readRecord` returns.
 */
import { expect, test } from 'vitest'
import { EMPTY_ANSWER, type ApiEnvelope } from '../requests/envelope'
import { readList, readRecord } from './forms'

const answered = async <T>(data: T, code = 200): Promise<ApiEnvelope<T>> => ({ code, data })

test.each([
  [[{ id: 1 }], [{ id: 1 }]],
  [{ content: [{ id: 1 }], total: 1 }, [{ id: 1 }]],
  [[{ content: [{ id: 1 }] }], [{ id: 1 }]],
  [{ total: 0 }, []],
  [null, []],
  [undefined, []],
])('the data %j is read as the list %j', async (data, list) => {
  expect((await readList(answered(data))).data).toEqual(list)
  // The same data as a field of a record must give the same list, and the other fields must stay.
  const record = { name: '晨跑', days: data as unknown[] }
  expect((await readRecord<{ days: unknown[] }>(answered(record), { days: [] })).data).toEqual({
    name: '晨跑',
    days: list,
  })
})

test('refusals, answers without a body and missing records stay as they are', async () => {
  expect(await readList(answered(null, 403))).toEqual({ code: 403, data: null })
  // `toBe`, because `convertAnswer` recognises this answer by identity.
  expect(await readList(Promise.resolve(EMPTY_ANSWER))).toBe(EMPTY_ANSWER)
  expect((await readRecord<{ days: number[] } | null>(answered(null), { days: [] })).data).toBeNull()
})

interface Group {
  name: string
  userIds: number[]
  notes?: { readers: number[] }[]
}
/**
 * An empty array stands for a list without inner lists; an entry describes what each record in the
 * list must have.
 */
const GROUP = { userIds: [], 'notes?': [{ readers: [] }] } as const

test('missing lists in records are read as empty, except those that may be absent', async () => {
  const sent = [{ name: '快组' }, { name: '慢组', userIds: [7], notes: [{}] }, null]
  const read = [{ name: '快组', userIds: [] }, { name: '慢组', userIds: [7], notes: [{ readers: [] }] }, null]
  expect((await readList<Group>(answered(sent), GROUP)).data).toEqual(read)
  expect(
    (await readRecord<{ groups: Group[] }>(answered({ groups: sent }), { groups: [GROUP] })).data.groups,
  ).toEqual(read)
})

test('records that have all their lists aren’t copied', async () => {
  const sent = [{ name: '慢组', userIds: [7] }]
  // `toBe` fails for an equal copy; the absent `notes` must not cause one either.
  expect((await readList<Group>(answered(sent), GROUP)).data).toBe(sent)
})
