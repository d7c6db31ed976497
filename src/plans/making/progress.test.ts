/*
 * Checks how job events and the coach's notes become what the runner sees: stages, phases,
 * messages, the board of weeks, headlines and fact tiles. Most tests build events with `eventsOf`,
 * which sends them through `readPlanEvents`, and pass the result to `planProgress`, `planMessages`
 * or `draftedWeeks`. The views under test then take those results as input, so a change in how
 * events are read can break tests of the views as well. No service or page is needed.
 */
import { expect, test } from 'vitest'
import type { JobEvent } from '@/lib/api/jobs'
import { arcParts, readPhases } from './arc'
import { weekBoard } from './board'
import { basisTiles, factTiles } from './facts'
import { draftedWeeks, readPlanEvents } from './plan-events'
import { planMessages, planProgress } from './progress'
import { coachLine, headlineOf, queuePositionOf } from './words'

/**
 * Payloads alternate between JSON text and plain objects, so both forms that `payloadOf` accepts
 * are covered. The position in the list becomes the id.
 */
const eventsOf = (...events: [name: string, payload?: object][]) =>
  readPlanEvents(
    events.map(([name, payload], at): JobEvent => ({
      id: at + 1,
      eventType: `plan.skeleton.${name}`,
      payloadJson: at % 2 ? payload : JSON.stringify(payload ?? {}),
    })),
  )
const weekOf = (week: number, theme = '') => ({
  week,
  theme,
  days: [{ date: '2027-01-09', sessions: [{ zone: 'Z2' }] }],
})

test('the furthest event decides which stage is active, and the percentage never falls', () => {
  const { stages, percent, arc } = planProgress(
    eventsOf(
      ['profile_ready', { progress: 30 }],
      ['drafting', { progress: 55, weeks: 8, week: 0 }],
      ['x', {}],
      ['week_ready', { progress: 40, week: 1 }],
    ),
  )
  expect(stages.map(({ state }) => state)).toEqual(['done', 'done', 'active', 'pending'])
  // The percentage stays at 55 although the later event reports 40. The total of 8 comes from the
  // `drafting` event, since `week_ready` carries none.
  expect([percent, stages[2]!.draftedWeeks, stages[2]!.totalWeeks]).toEqual([55, 1, 8])
  expect(arc).toMatchObject({ arcWeeks: 8, scopeWeeks: 8, isSettled: true })
  const states = (...events: Parameters<typeof eventsOf>) =>
    planProgress(eventsOf(...events)).stages.map(({ state }) => state)
  // A failure counts only while nothing further has happened: `validated` after a failed draft
  // turns drafting into done, whereas a failed `validated` marks its own stage.
  expect(states(['drafting.failed'], ['validated'])).toEqual(['done', 'done', 'done', 'active'])
  expect(states(['drafting'], ['validated.failed'])).toEqual(['done', 'done', 'done', 'failed'])
  expect(states()).toEqual(Array(4).fill('pending'))
})

test.each([
  [
    { arcWeeks: 16, scopeWeeks: 4, firstWeek: 5 },
    ['前期阶段 第 1–4 周', '本次先排 第 5–8 周', '后续阶段 第 9–16 周 · 待排'],
  ],
  [{ arcWeeks: 1, scopeWeeks: 1, firstWeek: 1 }, ['本次排课 第 1 周 · 单周']],
  [{ arcWeeks: 6, scopeWeeks: 9, firstWeek: 1 }, ['本次排课 共 6 周']],
  [
    {
      arcWeeks: 8,
      scopeWeeks: 4,
      firstWeek: 1,
      phases: [{ name: '累积', weeks: 4 }, { name: '转化', weeks: 4 }, { name: '' }],
    },
    ['累积 第 1–4 周 · 本次先排', '转化 第 5–8 周 · 后续'],
  ],
])('a plan with %j is shown with its phases', (arc, parts) => {
  const phases = 'phases' in arc ? readPhases(arc.phases) : null
  // In the first case, 4 weeks from week 5 end at 5 + 4 − 1 = 8, which leaves 1–4 before and 9–16
  // after. A scope of 9 weeks is cut to the 6 of the whole plan, and the phase without a name gets
  // no part.
  expect(arcParts({ ...arc, phases }).map(({ name, sub }) => `${name} ${sub}`)).toEqual(parts)
})

test('while a plan is made, messages that are out of date aren’t shown', () => {
  // Each summary is the event's position, so the digit after a key tells which of several equal
  // events has survived.
  const keys = (...names: string[]) =>
    planMessages(eventsOf(...names.map((name, at): [string, object] => [name, { summary: String(at) }]))).map(
      ({ key, text }) => key + text,
    )
  expect(keys('profile_ready', 'week_ready', 'week_ready')).toEqual(['profile_ready0', 'week_ready2'])
  expect(keys('intensity_started', 'structure_week_ready')).toEqual(['structure_week_ready1'])
  expect(keys('structure_week_ready', 'intensity_ready', 'drafting_started')).toEqual([
    'intensity_ready1',
    'drafting_started2',
  ])
})

test('drafted weeks are shown in their places, even if they are counted from the beginning of their block', () => {
  // Six weeks from week 5 make the board run from 5 to 10.
  const scope = { weeks: 6, arcWeeks: 12, firstWeekNumber: 5 }
  const boardOf = (...numbers: number[]) => {
    const weeks = numbers.map((week): [string, object] => [
      'week_ready',
      { week, newWeeks: [weekOf(week, '强化（BUILD_UP）')] },
    ])
    const events = eventsOf(['period_computed', scope], ...weeks)
    return weekBoard(planProgress(events), draftedWeeks(events))
  }
  // Week 7 is the first gap, so it is the one being worked on, even though week 8 has already
  // arrived.
  expect(boardOf(5, 6, 8).map(({ number, state }) => number + state)).toEqual([
    '5placed',
    '6placed',
    '7working',
    '8placed',
    '9pending',
    '10pending',
  ])
  // Week 1 lies before the block's first week, so it is taken as the first of the block and lands
  // at 1 + 5 − 1 = 5. The bracketed part of the theme is dropped.
  const [first] = boardOf(1)
  expect(first).toMatchObject({ number: 5, theme: '强化', state: 'placed' })
  // The only day of that week is a Saturday.
  expect(first!.days.map(({ drawn }) => drawn !== null).indexOf(true)).toBe(5)
  expect(weekBoard(planProgress(eventsOf(['drafting', { weeks: 25 }])), [])).toEqual([])
})

test('the headline and the coach’s line say how far the plan is', () => {
  const drafting = planProgress(eventsOf(['drafting', { weeks: 8, week: 1 }]))
  const idle = planProgress([])
  const line = queuePositionOf('QUEUED', { aheadCount: 3, runningCount: 1 })
  const about = { line: null, status: 'RUNNING' }
  // The figure follows `liveCount`, not the week number in the event.
  expect(headlineOf(drafting, { ...about, liveCount: 2 })).toMatchObject({ figure: 2, after: '周 / 共 8 周' })
  // The figure is the number of jobs ahead; the running one isn't added.
  expect(headlineOf(idle, { line, status: 'QUEUED', liveCount: 0 })).toMatchObject({ figure: 3, after: '份' })
  const says = planMessages(eventsOf(['week_ready', { summary: '好了' }]))
  // One of the 8 weeks is live, so 7 are still to come.
  expect(coachLine(drafting, says, { ...about, liveWeeks: [1] })).toBe(
    '第 1 周排好了，你可以先往下看。还有 7 周在排。',
  )
  expect(coachLine(idle, [], { ...about, line, liveWeeks: [] })).toContain('前面还有 3 份在排')
})

// The bar of 32 is 32 / 41 = 78 percent of the peak. For 1500 metres, 4:20 means minutes: 260 s /
// 1.5 km = 173 s, or 2'53. Among the best times, 800 metres isn't below 800 and so falls into the
// second group, and a half marathon likewise reaches the last distance group. An entry without a
// distance goes under 其他, and empty groups are left out.
test.each([
  ['本周跑量', '42 km（近 4 周平均 38 km）', { main: '42 km', note: '近 4 周平均 38 km' }],
  ['最长一次', '27 公里（上周）', { main: '27 公里', note: '' }],
  [
    '课型锚点 · 间歇',
    '0 节（**他最近没练过，按参考资料定**）',
    { label: '近 4 周 · 间歇', main: '最近没练过' },
  ],
  [
    '近几周',
    '32 / 35 / 41 / 38 km',
    { series: { unit: '公里', bars: [{ percent: 78 }, {}, { isPeak: true }, {}] } },
  ],
  ['目标', '全程马拉松 目标 3:30:00', { goalPace: { value: "4'59", unit: '/公里' } }],
  ['目标', '1500 米 目标 4:20', { goalPace: { value: "2'53", unit: '/公里' } }],
  ['目标', '目标 3:30:00', { goalPace: null }],
  ['目标', '全程马拉松 目标 60 公里/周', { goalPace: null }],
  [
    '最好成绩',
    '800 米 2:31 · 5 公里 19:40 · 半马 1:32:10 · 越野',
    {
      bests: [
        { title: '中距离' },
        { title: '长距离' },
        { title: '马拉松', items: [{ time: '1:32:10' }] },
        { title: '其他' },
      ],
    },
  ],
])('the coach’s note “%s: %s” is shown as figures and plain words', (label, value, tile) => {
  // Only the fields named in a case are compared, but lists must have the same length, so the
  // empty objects hold the places of the other bars.
  expect(factTiles([{ label, value }])[0]).toMatchObject(tile)
})

test('the progress is shown with four short facts and the number of texts that the coach consulted', () => {
  const facts = ['60 公里/周', '4:08/公里', '32 / 35 km', '1', '2', '3', '长'.repeat(25)].map(
    (value, at) => ({ label: String(at), value }),
  )
  // The series is skipped, the text of 25 characters is one too long, and "3" would be a fifth
  // fact. The 12 is added after the limit of four.
  expect(basisTiles(factTiles(facts), 12).map(({ value, unit }) => value + unit)).toEqual([
    '60公里/周',
    "4'08/公里",
    '1',
    '2',
    '12条',
  ])
})
