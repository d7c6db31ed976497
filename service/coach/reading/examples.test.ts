/*
 * Checks the learner with a few short texts of three kinds and the real `signsOf`: first what it
 * takes new sentences to mean, then when it has to read its examples again. The second test counts
 * calls through a spy.
 */
import { expect, test, vi } from 'vitest'
import { learner } from './examples.ts'
import { signsOf } from './signs.ts'

const told = {
  drink: ['比赛前一天能喝酒吗', '昨晚喝多了', '聚餐要喝两杯', '喝完酒第二天还能不能跑', '啤酒影响跑步吗'],
  reps: ['间歇怎么跑', '间歇歇多久', '六组间歇太累了', '间歇配速怎么定', '明天间歇要热身吗'],
  rain: ['下雨还跑吗', '外面在下雨', '雨天穿什么', '下大雨怎么办'],
}

const examples = Object.entries(told).flatMap(([of, texts]) => texts.map((text) => ({ text, of })))

test('the whole sentence tells what is meant, not its most striking word, and the likelihoods make one', () => {
  const { meaningOf } = learner(() => examples, signsOf)
  const meant = Object.fromEntries(
    ['间歇前一晚能喝酒吗', '喝了点啤酒还能去跑间歇不', '间歇歇几分钟', '雨下得好大'].map((text) => [
      text,
      meaningOf(text)[0]!.of,
    ]),
  )
  expect(meant).toEqual({
    间歇前一晚能喝酒吗: 'drink',
    喝了点啤酒还能去跑间歇不: 'drink',
    间歇歇几分钟: 'reps',
    雨下得好大: 'rain',
  })
  // Even a text unlike the examples gets likelihoods that make one; they are 32-bit floats, so the
  // sum is only close to it.
  const sum = meaningOf('完全不相干').reduce((all, { likelihood }) => all + likelihood, 0)
  expect(sum).toBeCloseTo(1, 4)
})

test('what was learned before is found again, and learned anew when anything of it changes', async () => {
  // A basis of its own for each run, so that nothing kept by an earlier one is found.
  const basis = `${process.pid} ${Math.random()}`
  const learn = async (given: typeof examples, of = basis) => {
    const read = vi.fn(signsOf)
    const { prepare, meaningOf } = learner(() => given, read, of)
    await prepare()
    // Counted before `meaningOf`, which reads the signs of its question, too.
    const texts = read.mock.calls.length
    return { texts, meant: meaningOf('间歇歇几分钟') }
  }
  const first = await learn(examples)
  expect(first.texts).toBe(examples.length)
  expect(await learn(examples)).toEqual({ ...first, texts: 0 })
  // The key holds each kind's place and not its name, so renaming reads nothing anew.
  const other = await learn(examples.map((one) => (one.of === 'reps' ? { ...one, of: 'sets' } : one)))
  expect([other.texts, other.meant[0]!.of]).toEqual([0, 'sets'])
  expect((await learn(examples.slice(1))).texts).toBe(examples.length - 1)
  expect((await learn(examples, `${basis}!`)).texts).toBe(examples.length)
})
