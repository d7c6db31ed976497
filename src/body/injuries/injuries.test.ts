/*
 * Checks the logic behind the injury pages without mounting a component: texts for dates and
 * events, the order of the history, the pain chart, the spots on the body map, and the form with
 * the payload made from it. Small factories build records from defaults, and each test overrides
 * only the fields it is about. The clock is fixed before each test, because some texts depend on
 * the current year.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { InjuryEvent, InjuryPainReport, InjuryRecord } from '@/lib/api/injuries'
import { setUserTimeZone } from '@/lib/time'
import { injuryForm, injuryPayload, remainingNoteLength, siteOf, toggleSpot } from './injury-form'
import { healedDatesText, injuryAt, injurySummaryText, inkedSpots } from './injury-list'
import { injuryPainChart } from './pain-chart'
import { injurySpots } from '@/training/body/sites'
import { buildInjuryTimeline, describeInjuryEvent, injuryDetailChips, postRunPainSummary } from './timeline'

// Sets the date only; timers keep running as usual. With 2026 as the current year, dates in 2026
// are written without it.
beforeEach(() => void vi.setSystemTime('2026-12-24T12:00+08:00'))
afterEach(() => void vi.useRealTimers())

/**
 * `changes` is spread last, so it overrides the defaults. `dayCount` is a given value and isn't
 * derived from `startedOn`.
 */
const injury = (changes: Partial<InjuryRecord> = {}): InjuryRecord => ({
  id: 1,
  userId: 1,
  bodySite: '左膝',
  status: 'REDUCED',
  startedOn: '2026-03-01',
  dayCount: 5,
  ...changes,
})
/**
 * A null score stands for a check-in that gave no pain score, which differs from a score of 0.
 */
const checkin = (createdAt: string, painScore: number | null, id = 1): InjuryEvent => ({
  id,
  kind: 'CHECKIN',
  painScore,
  createdAt,
})
const report = (changes: Partial<InjuryPainReport> = {}): InjuryPainReport => ({
  trainResultId: 7,
  activityDate: '2026-03-02',
  painPresent: true,
  ...changes,
})

test('the days of an injury have their year if it isn’t the current one', () => {
  const datesText = (startedOn: string, recoveredOn: string) =>
    healedDatesText(injury({ startedOn, recoveredOn }))
  expect(datesText('2026-03-01', '2026-03-09')).toBe('03/01–03/09')
  // Both days lie in the same past year, so the year is written once, in front of the first.
  expect(datesText('2018-03-01', '2018-03-09')).toBe('2018/03/01–03/09')
  // Eight years, not nine days
  expect(datesText('2018-12-25', '2026-01-02')).toBe('2018/12/25–2026/01/02')
  // The day number comes from the record's `dayCount` of 5, although the start date lies years
  // back.
  expect(injurySummaryText(injury({ startedOn: '2018-12-25' }))).toBe('2018/12/25 · 第 5 天')
})

// The rows include the gaps: a change without `fromStatus` shows a dash, a check-in without a
// score gets a general text, and a score of 0 is still written out.
test.each<[Partial<InjuryEvent>, string, string]>([
  [{ kind: 'OPENED', toStatus: 'STOPPED' }, 'stop', '记下：左膝，停练'],
  [{ kind: 'STATUS', fromStatus: 'STOPPED', toStatus: 'REDUCED' }, 'reduce', '停练 → 减量练（复训）'],
  [{ kind: 'STATUS', toStatus: 'RECOVERED' }, 'ok', '— → 已恢复'],
  [{ kind: 'CHECKIN' }, 'muted', '打卡：记了一下'],
  [{ kind: 'CHECKIN', painScore: 0, trend: 'WORSE' }, 'muted', '打卡：疼痛 0 分，加重'],
])('the event %j has the tone “%s” and the text “%s”', (event, tone, text) => {
  // `NOTE` merely completes the type; the `kind` of the row replaces it, as it is spread
  // afterwards.
  expect(describeInjuryEvent({ id: 1, kind: 'NOTE', ...event }, '左膝')).toMatchObject({ tone, text })
})

test.each<[Partial<InjuryPainReport>, string]>([
  [{ painPresent: false }, '跑完不疼'],
  [{}, '跑后反馈：有疼痛'],
  [
    { painLocations: ['左膝', '右踝'], painSeverity: 2, painKind: 'SORE', painImpact: 'NONE' },
    '跑后反馈：左膝、右踝，中等，酸痛',
  ],
])('the feedback %j after a run is summed up as %s', (changes, text) => {
  expect(postRunPainSummary(report(changes))).toBe(text)
})

test('the history has the newest entry first, doesn’t repeat the injury’s note, and leaves out dismissed suggestions', () => {
  // The opening text differs from the injury's note by a trailing space, and one event has no date
  // at all, so both trimming and sorting are put to the test.
  const events: InjuryEvent[] = [
    { id: 1, kind: 'OPENED', text: '下坡时疼 ', createdAt: '2026-03-01T10:00:00Z', authorName: '林越' },
    { id: 2, kind: 'DISMISS', createdAt: '2026-03-04T10:00:00Z' },
    { id: 3, kind: 'ACK' },
    { id: 4, kind: 'NOTE', text: '先歇两天', createdAt: '2026-03-03T10:00:00Z' },
  ]
  const items = buildInjuryTimeline(injury({ note: '下坡时疼', events, painReports: [report()] }))
  // By date: the note of 3 March, the run report of 2 March, then the opening of 1 March. The
  // undated event comes last, and the dismissed suggestion is gone. The opening has no quote
  // because the injury's note already says the same.
  expect(items.map(({ key, quote }) => [key, quote])).toEqual([
    ['e4', '先歇两天'],
    ['p7', null],
    ['e1', null],
    ['e3', null],
  ])
})

test('a pain score of 0 is shown, a missing diagnosis isn’t', () => {
  // The score must be tested for presence, not truthiness, or 0 would vanish. An onset of `NEW`
  // adds no chip.
  expect(injuryDetailChips(injury({ painScore: 0, medical: 'SEEN', diagnosis: '', onset: 'NEW' }))).toEqual([
    '0/10',
    '看过医生',
  ])
})

test('the pain chart shows the worst score of each day, in the runner’s time zone', () => {
  setUserTimeZone('Asia/Shanghai')
  // 17:00 UTC on 3 March is 01:00 on 4 March in Shanghai, so the first two check-ins share a day
  // and the worse score, 6, counts. The third has no score and must not stretch the axis to 5
  // March.
  const events = [
    checkin('2026-03-03T17:00:00Z', 3),
    checkin('2026-03-04T10:00:00Z', 6),
    checkin('2026-03-05T10:00:00Z', null),
  ]
  const painReports = [report({ painSeverity: 2 }), report({ painPresent: false })]
  const chart = injuryPainChart(injury({ events, painReports }))!
  // The axis runs from 1 to 4 March at 96 units a day: 2 March is at 120 and 4 March at 312.
  // Higher scores are drawn further up, 7.6 units a point: 10 is at 10, so 6 is at 10 + 4 × 7.6 =
  // 40.4.
  expect(chart.dots).toEqual([{ cx: 312, cy: 40.4, label: '03/04 6 分' }])
  // Only the report with pain leaves a mark; the painless one of the same day is dropped.
  expect(chart.runs).toEqual([{ cx: 120, severity: 2, label: '03/02 跑完报疼（中等）' }])
  expect([chart.firstLabel, chart.lastLabel]).toEqual(['03/01', '03/04'])

  const firstDay = injuryPainChart(injury({ events: [checkin('2026-03-01T04:00:00Z', 10)] }))!
  // With a single day there is no distance to divide, and the dot sits at 168, midway between 24
  // and 312.
  expect(firstDay.dots).toEqual([{ cx: 168, cy: 10, label: '03/01 10 分' }])
  // A painless report alone gives nothing to draw, so there is no chart.
  expect(injuryPainChart(injury({ painReports: [report({ painPresent: false })] }))).toBeNull()
})

test.each<[Partial<InjuryRecord>, string[]]>([
  [{ bodySite: '左跟腱' }, ['ANKLE LEFT 跟腱']],
  [{ bodySite: '左手腕', bodyRegion: 'OTHER' }, ['UPPER LEFT 手臂']],
  [{ bodySite: '双侧膝', bodyRegion: 'KNEE', side: 'BOTH' }, ['KNEE LEFT ', 'KNEE RIGHT ']],
  [{ bodySite: '没睡好' }, []],
])('the injury %j is drawn at these spots of the body map: %j', (site, spots) => {
  // Spots without a part get an empty one, which is why the expected knee texts end in a space.
  expect(injurySpots(injury(site)).map(({ region, side, part = '' }) => `${region} ${side} ${part}`)).toEqual(
    spots,
  )
})

test('of two injuries at one spot, the body map shows and opens the worse one', () => {
  const knees = [
    injury(),
    injury({ id: 2, status: 'STOPPED' }),
    injury({ id: 3, bodySite: '右膝', status: 'STOPPED' }),
  ]
  // The stopped injury wins over the reduced one, although that comes first in the list.
  expect(injuryAt(knees, { region: 'KNEE', side: 'LEFT' })?.id).toBe(2)
  expect(injuryAt(knees, { region: 'SHIN', side: 'LEFT' })).toBeUndefined()
  // An injury without a side is found at the left knee, too, so it can be opened from the map.
  expect(injuryAt([injury({ bodySite: '膝' })], { region: 'KNEE', side: 'LEFT' })).toBeDefined()
  expect(inkedSpots(knees)[0]).toMatchObject({ side: 'LEFT', ink: '--destructive' })
})

/**
 * The second argument is the default start day. It differs from the fixed clock, so a form that
 * took today's date instead would be noticed.
 */
const writing = (initial: Partial<InjuryRecord> = {}) => injuryForm(initial, '2026-03-05')

test('pressing the body map chooses a site, pressing elsewhere changes it, and pressing the same spot clears it', () => {
  const form = writing()
  toggleSpot(form, { region: 'SHIN', side: 'LEFT' })
  expect(injuryPayload(form)).toMatchObject({
    bodySite: '左小腿',
    bodyRegion: 'SHIN',
    side: 'LEFT',
    bodyPart: null,
  })
  toggleSpot(form, { region: 'ANKLE', side: 'RIGHT', part: '跟腱' })
  expect(siteOf(form)).toBe('右踝 · 跟腱')
  // With both sides chosen, pressing the right one takes away only that side and leaves the left.
  // Pressing the left one afterwards clears the site.
  form.side = 'BOTH'
  toggleSpot(form, { region: 'ANKLE', side: 'RIGHT', part: '跟腱' })
  expect(siteOf(form)).toBe('左踝 · 跟腱')
  toggleSpot(form, { region: 'ANKLE', side: 'LEFT', part: '跟腱' })
  expect(siteOf(form)).toBe('')
})

// A site known only as text is split into region and side where it is recognised; a left wrist
// falls under `OTHER`, with the side kept in the text. A recovered injury starts the form as
// `REDUCED`, without a score and from the default day.
test.each<[Partial<InjuryRecord>, object]>([
  [{ bodySite: '左小腿' }, { bodyRegion: 'SHIN', side: 'LEFT', bodySite: '左小腿' }],
  [{ bodySite: '左手腕' }, { bodyRegion: 'OTHER', side: null, bodySite: '左手腕' }],
  [
    { bodySite: '左膝 · 髌腱', bodyRegion: 'KNEE', bodyPart: '髌腱', side: 'LEFT' },
    { bodySite: '左膝 · 髌腱' },
  ],
  [{ status: 'RECOVERED' }, { status: 'REDUCED', painScore: null, startedOn: '2026-03-05' }],
])('the injury %j is sent as %j', (initial, sent) => {
  expect(injuryPayload(writing(initial))).toMatchObject(sent)
})

test('the description of the pain is sent as a part of the note, and both share its maximum length', () => {
  const form = writing({ note: '晚上也疼' })
  form.painWords = ' 按压酸痛 '
  form.diagnosis = '髌腱炎'
  // The words about the pain are trimmed and put before the note, joined by a full-width
  // semicolon. The diagnosis is sent as null here, so filling in that field alone isn't enough.
  expect(injuryPayload(form)).toMatchObject({ note: '按压酸痛；晚上也疼', diagnosis: null })
  // After an attempt without an answer, the form has taken over what that attempt stored.
  expect(injuryPayload({ ...form, note: '按压酸痛；晚上也疼' }).note).toBe('按压酸痛；晚上也疼')
  // The limit is 200 with the separator counted: 200 − 190 − 1 = 9. Two empty texts leave the
  // field's own maximum of 80. In the last case no room is left, yet the result is 3, the length
  // of what is already written, so existing text still fits.
  expect([
    remainingNoteLength('', 'x'.repeat(190), 80),
    remainingNoteLength('', '', 80),
    remainingNoteLength('abc', 'x'.repeat(200)),
  ]).toEqual([9, 80, 3])
})
