import { expect, test } from 'vitest'
import { NOTHING, type ApiEnvelope } from '../requests/envelope'
import { filled, listed } from './forms'

const answered = async <T>(data: T, code = 200): Promise<ApiEnvelope<T>> => ({ code, data })

test.each([
  [[{ id: 1 }], [{ id: 1 }]],
  [{ content: [{ id: 1 }], total: 1 }, [{ id: 1 }]],
  [[{ content: [{ id: 1 }] }], [{ id: 1 }]],
  [{ total: 0 }, []],
  [null, []],
  [undefined, []],
])('%j is the list %j', async (data, list) => {
  expect((await listed(answered(data))).data).toEqual(list)
  const record = { name: '晨跑', days: data as unknown[] }
  expect((await filled(answered(record), 'days')).data).toEqual({ name: '晨跑', days: list })
})

test('what is no answer stays so', async () => {
  expect(await listed(answered(null, 403))).toEqual({ code: 403, data: null })
  expect(await listed(Promise.resolve(NOTHING))).toBe(NOTHING)
  expect((await filled(answered<{ days: number[] } | null>(null), 'days')).data).toBeNull()
})
