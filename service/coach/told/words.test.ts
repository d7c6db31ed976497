/*
 * Pins the wording and the figures that the word tellers and the record proposals give for typed
 * Chinese questions. The questions go through a glance at one sample world, which the tests share,
 * and most are put through plain first. The last test looks at what is said when data seems to be
 * missing.
 */
import { expect, test } from 'vitest'
import { daysBetween } from '../../../src/lib/time.ts'
import { createWorld } from '../../index.ts'
import { sampleId } from '../../people.ts'
import { glanceAt } from '../../figures/glance.ts'
import { plain } from '../reading/plain.ts'
import { proposeActivity, proposeStrength } from '../record-cards.ts'
import { wordTellers } from './words.ts'
import { coachIsReady } from '../../../tests/support/coach.ts'

coachIsReady()

const world = createWorld()
const asked = (question: string) => glanceAt(world, sampleId.runner, { question: plain(question) })

test('a word is explained by the longest that is named, two that are compared by both, and what is reckoned is right', () => {
  const first = (teller: string, question: string) => wordTellers[teller]!(asked(question))?.[0]
  const expected = [
    ['notion', '阈值配速是什么意思', '跑在阈值上的那个速度：吃力但稳得住，全力能撑一小时上下。'],
    ['notion', '关门兔是啥', '压着关门时间跑的领跑员，就叫关门兔。'],
    ['notion', '橙色是什么', undefined],
    // What names a figure is explained with it.
    ['notion', '配速600是啥意思', '就是每公里跑 6 分钟整。'],
    ['notion', '7分半的配速什么概念', '就是每公里跑 7 分 30 秒。'],
    ['notion', '步频180是啥', '一分钟脚落地 180 下，就是步频 180。'],
    ['notion', '负荷350是什么意思', expect.stringMatching(/^(?!就是每公里)/)],
    ['speed', '跑步机时速12是多少配速', '时速 12 公里，就是每公里 5:00。'],
    ['speed', '5分半配速跑步机调多少', '每公里 5:30，就是时速 10.9 公里，跑步机上调到这个数。'],
    ['speed', '跑步机5公里30分钟 时速多少', '每公里 6:00，就是时速 10.0 公里，跑步机上调到这个数。'],
    ['stamina', '体力38还能练长距离吗', '体力 38，偏低，今天歇着，或者慢跑 20 分钟。'],
  ] as const
  // Each row is rebuilt with its question, so a failure shows which one broke. The undefined row
  // stands for a teller that returned null, through the ?. above.
  expect(expected.map(([teller, question]) => [teller, question, first(teller, question)])).toEqual(expected)
  // Two words joined by 和 give one sentence each, in the order they are asked.
  expect(wordTellers.notion!(asked('E配和M配分别是啥'))).toEqual([
    expect.stringMatching(/^E /),
    expect.stringMatching(/^M /),
  ])
})

test('what was done without a watch is taken down as it is typed, and as it is mended', () => {
  const sets = (question: string) =>
    proposeStrength(asked(question)).items[0]!.strengthSession.exercises.map(
      ({ name, sets: [set, ...more] }) => [name, more.length + 1, set!.reps, set!.weightKg],
    )
  // A 斤 is half a kilogram, so 一百斤 comes out as 50.
  expect(sets('硬拉三组八个一百斤，帮我记下来')).toEqual([['硬拉', 3, 8, 50]])
  expect(sets('俯卧撑30个三组 深蹲十五个四组')).toEqual([
    ['俯卧撑', 3, 30, null],
    ['深蹲', 4, 15, null],
  ])
  // Here 50 is the total to be split, 50 / 5 = 10 a set, while 30个三组 above means 30 in each.
  expect(sets('昨晚俯卧撑50个 分5组')).toEqual([['俯卧撑', 5, 10, null]])
  // The mended figure replaces the first: 50 minutes are 3000 seconds, and there is still one
  // item.
  const [ride] = proposeActivity(asked('昨晚骑了40分钟动感单车 不对 是50分钟')).items
  expect(ride).toMatchObject({ activityType: 'RIDE', durationSeconds: 3000 })
  expect(sets('卧推4组10个40公斤 重量不对 是45')).toEqual([['卧推', 4, 10, 45]])

  const { today } = asked('')
  const days = (question: string) =>
    proposeActivity(asked(question)).items.map(({ date, distanceKm, durationSeconds }) => [
      daysBetween(date, today),
      distanceKm,
      durationSeconds,
    ])
  // A correction changes just what it names: the day becomes two days ago and the time 20 * 60 =
  // 1200, while the 2 km stay.
  expect(days('昨天慢跑了2公里 用了18分钟 说错了 是前天 时间是20分钟')).toEqual([[2, 2, 1200]])
  // Two runs in one sentence keep their own days, and two laps of the track count as 0.8 km.
  expect(days('前天3公里 昨天在操场跑了两圈')).toEqual([
    [2, 3, null],
    [1, 0.8, null],
  ])
})

test('what seems not to have come in is looked for first', () => {
  // The ! before [0] means that these tellers must answer; a null would throw here.
  const first = (name: keyof typeof sampleId, teller: string, question: string) =>
    wordTellers[teller]!(glanceAt(world, sampleId[name], { question }))![0]
  expect(first('runner', 'arrived', '我的跑步没进来')).toMatch(/^(进来了|先在手表)/)
  expect(first('newcomer', 'arrived', '昨天的跑步没进来')).toMatch(/^还没绑手表/)
  expect(first('veteran', 'nights', 'hrv 怎么不动了')).toMatch(/^高驰的授权断了/)
  expect(first('member', 'body-shown', '队里看得到我的伤吗')).toMatch(/^看得到/)
})
