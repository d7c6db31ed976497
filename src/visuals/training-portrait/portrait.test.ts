/*
 * Reads one sample portrait and checks the weekly counts, the questions to the coach and the
 * places of sessions on the time axis.
 */
import { expect, test } from 'vitest'
import { isKindNeglected, readPortrait, sessionKindQuestion, sessionPlot } from './portrait'

const portrait = readPortrait({
  clusters: [
    { id: 4, name: '有氧跑', count: '3', typical: '10 公里', last: '2026-12-23', weekly: [2, 0, 1] },
    { id: 7, name: '上坡跑', count: 2, typical: '8 × 60 秒', weekly: [0, 0, 1, 1, 0, 0], intensity: 'speed' },
    { id: 9, name: '间歇' },
  ],
  points: [
    { minutes: 5, effort: 10, c: 4 },
    { minutes: 10, effort: 30, c: 7 },
    { minutes: 40, effort: null, c: 7 },
  ],
  weeks: 4,
  gapWeeks: 2,
})

test('weeks without a value count as empty, and the last value is this week’s', () => {
  // The counts are lined up at their end: of six weeks the last four remain, while three weeks get
  // a 0 in front.
  expect(portrait.kinds.map(({ weekly }) => weekly.join(' '))).toEqual(['0 2 0 1', '1 1 0 0', '0 0 0 0'])
  // Only the last two weeks matter here, so the two sessions of 上坡跑 before them don't help.
  expect(portrait.kinds.map((kind) => isKindNeglected(kind, portrait.gapWeeks))).toEqual([false, true, true])
})

test('the coach is asked to bring back a kind of session that was neglected, and to assess any other', () => {
  const [easy, hills] = portrait.kinds.map((kind) => sessionKindQuestion(kind, portrait))
  expect(easy!.question).toBe(
    '我看训练画像里「有氧跑」（近 4 周共 3 次，典型：10 公里），帮我评估这类训练现在的比例和配速安排，下周怎么延续更稳。',
  )
  expect([hills!.actionKind, hills!.label]).toEqual(['balance_cluster', '让 Orv教练下周补一节「上坡跑」'])
})

test('very short sessions are drawn at the edge, and one without a load isn’t drawn', () => {
  const { positionOf, span } = sessionPlot(portrait)
  // 5 minutes is raised to 10, where the axis starts, so both sessions share a position. The third
  // has no effort and is dropped on reading.
  expect(portrait.sessions.map(positionOf)).toEqual([span.from, span.from])
})
