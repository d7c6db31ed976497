// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { markSignedIn } from '../session'
import { withRequestId } from './request-id'
import { RequestError } from './request-error'

beforeEach(() => markSignedIn(1001))

test('a message keeps its id until the service accepts it; after that, the same text gets a new id', async () => {
  const ids: string[] = []
  const say = (words: string, accept: () => boolean) =>
    withRequestId(['talk', words], async (id) => {
      ids.push(id)
      return accept()
    })
  // Throws where `send` would, so `withRequestId` never reaches `removeSaved`, and the id it saved
  // before sending stays for the retry.
  const lost = () => {
    throw new RequestError('network')
  }
  await expect(say('加油！', lost)).rejects.toBeInstanceOf(RequestError)
  expect([await say('加油！', () => false), await say('加油！', () => true)]).toEqual([false, true])
  await say('加油！', () => true)
  await say('你好', () => true)
  // Five sends: the first three, lost, refused and accepted, share one id. The fourth repeats the
  // text after acceptance, and the fifth has another text.
  const [first, again, accepted, another, other] = ids
  expect([again, accepted]).toEqual([first, first])
  expect(new Set([first, another, other]).size).toBe(3)
})
