/*
 * Checks how a hoped-for time and a raced result are told apart in short questions. Each question
 * goes through plain before hopeNamed or resultNamed reads it.
 */
import { expect, test } from 'vitest'
import { plain } from '../coach/reading/plain.ts'
import { hopeNamed, resultNamed } from './race-times.ts'

const MARATHON = 42.195
const HALF = 21.0975

test('the time that a runner hopes for is told from results, paces and old goals', () => {
  const expected: [question: string, minutes: number | undefined, km?: number | null][] = [
    ['目标改成 3:10', 190, null],
    ['目标改到三小时零八吧', 188, null],
    ['目标改成三个半小时', 210, null],
    ['把目标从305改成三小时十分', 190, null],
    ['上个半马跑了1小时33 破三有谱没', 180, MARATHON],
    ['半马想跑130以内 有戏没', 90, HALF],
    ['我想十公里进45 现在行不行', 45, 10],
    ['这场目标82分 前10公里几分过', 82, null],
    ['配速4:30跑全马行吗', undefined],
    ['半马1:33 全马能跑多少', undefined],
  ]
  const read = expected.map(([question]) => {
    const hope = hopeNamed(plain(question))
    // Seconds become minutes to match the table. A question without a hoped-for time shrinks to a
    // pair, so its rows carry no distance.
    return hope?.seconds ? [question, hope.seconds / 60, hope.km] : [question, undefined]
  })
  expect(read).toEqual(expected)
})

test('a result is worth something over the distance that is asked for', () => {
  expect(resultNamed(plain('10公里45分 半马大概多少'))).toEqual({ km: 10, seconds: 2700, over: HALF })
  expect(resultNamed(plain('半马122能推全马多少'))).toEqual({ km: HALF, seconds: 4920, over: MARATHON })
  // Nothing but a space parts them.
  expect(resultNamed(plain('半马想跑122 5公里要有多快'))).toEqual({ km: HALF, seconds: 4920, over: 5 })
  // 129 is read as 1:29, or 5340 seconds, and 310 as 3:10, or 11,400. The same object is expected
  // twice because the order of result and hope must not matter.
  const beside = { km: HALF, seconds: 5340, over: MARATHON, wanted: 11_400 }
  expect(resultNamed(plain('半马129 全马能进310吗'))).toEqual(beside)
  expect(resultNamed(plain('全马能进310吗，半马129'))).toEqual(beside)
})
