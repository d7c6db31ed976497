/*
 * Puts messages to the coach in a single shared world under a fixed clock, and checks that two
 * questions in one message are both answered in order, that nothing is told twice, and that an
 * injury caps the kilometres.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { coachIsReady, talkWith } from '../../tests/support/coach.ts'
import { createWorld } from '../index.ts'
import type { SampleName } from '../people.ts'

coachIsReady()

/** A Monday: what stands in the next days depends on it. */
const setClock = () => void vi.setSystemTime('2026-12-28T12:00:00+08:00')
// Set here as well, because the world below is created while the file loads, before any beforeEach
// runs.
setClock()
beforeEach(setClock)

const world = createWorld()
/**
 * What follows 可以接着问 is cut off, so that it doesn't count as a paragraph of the answer.
 */
const answers = (name: SampleName, ...questions: string[]) =>
  talkWith(world, name, questions).map(({ text }) => text.split('\n\n可以接着问')[0]!)

test.each<[question: string, first: RegExp, second: RegExp]>([
  ['上周实际跑了多少 完成率几成', /跑了 [\d.]+ 公里/, /堂/],
  ['10k现在能跑多少 5k呢', /10 公里大约/, /5 公里能跑/],
  ['5公里最好成绩 和半马pb', /5 公里最快/, /半马最快/],
  ['程远山上周跑了多少 我比他少多少', /程远山上周/, /差 [\d.]+ 公里/],
  ['我乳酸阈值配速多少 对应心率', /阈值配速/, /阈值心率/],
])('both questions of a message are answered, the first one first: %s', (question, first, second) => {
  // The first answer must fill the opening paragraph; the second may stand in any later one.
  const [one = '', ...others] = answers('runner', question)[0]!.split('\n\n')
  expect(one).toMatch(first)
  expect(others.join('\n')).toMatch(second)
})

test('what is told with the first answer isn’t told again', () => {
  const [said] = answers('runner', '计划峰值周是哪周 跑多少')
  expect(said!.split('\n\n')).toHaveLength(1)
})

test('whoever is hurt and wants a number gets one, never more than half of what is planned', () => {
  const [week, tomorrow, again] = answers(
    'runner',
    '膝盖疼 这周跑量砍到多少 给个数',
    '那明天跑几公里',
    '那这周还照75跑吗',
  )
  expect(week).toMatch(/^这周 \d+ 公里封顶/)
  // Another wording leaves both undefined, and NaN fails the comparison; of 10 planned, 5 passes
  // and 5.1 doesn't.
  const [, km, planned] = /^([\d.]+) 公里，明天原来的 ([\d.]+) 公里/.exec(tomorrow!) ?? []
  expect(Number(km)).toBeLessThanOrEqual(Number(planned) / 2)
  expect(again).not.toMatch(/^够/)
})
