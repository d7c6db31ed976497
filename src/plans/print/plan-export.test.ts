// @vitest-environment happy-dom
import ICAL from 'ical.js'
import { expect, test } from 'vitest'
import { parsePlanSkeleton, type PlanSkeleton } from '@/lib/api/plan-skeleton'
import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { shiftDateKey } from '@/lib/time'
import { planCalendarFile } from './calendar-file'
import { printedPlan } from './printed-plan'
import type { WholePlan } from './words'

/**
 * Holds what either format treats as special: comma, semicolon and backslash for iCalendar, quote
 * and tag for HTML, and a line break before END:VEVENT, which would close the event early if it
 * were written raw.
 */
const HOSTILE = 'A, B; C:\\ 家"<img src=x onerror=alert(1)>\r\nEND:VEVENT'
/**
 * The repeated sentence makes the intent far longer than 75 bytes, so its line in the calendar
 * file has to be folded.
 */
const key: AiPlanSession = {
  activityType: 'RUN',
  purpose: '阈值间歇',
  zone: 'Z3',
  distanceKm: 12,
  sessionRole: 'KEY',
  segments: [{ zone: 'Z3', distanceKm: 1, repeat: 5, pace: '4:14-4:08', recovery: { distanceKm: 0.2 } }],
  coachIntent: `${'稳住节奏，最后一组仍有余力。'.repeat(6)}${HOSTILE}`,
}

/**
 * Has no purpose, so its summary falls back on the type, 力量.
 */
const strength: AiPlanSession = {
  activityType: 'STRENGTH',
  durationMin: 30,
  exercises: [
    { name: '分腿蹲', sets: 3, reps: 10 },
    { name: '平板支撑', sets: 2, durationS: 40 },
  ],
}

/** Begins on Monday, 4 January 2027, so that long plans contain the change to summer time. */
function planOf(weeks: number, race: Partial<PlanSkeleton> = { raceProject: '全程马拉松' }): WholePlan {
  const dayOf = (index: number) => shiftDateKey('2027-01-04', index)
  // The race falls on the last Sunday, at index weeks × 7 − 1, unless the race argument overrides
  // it. Sunday is listed first in each week, so the printed week can't rely on the order of the
  // days.
  const plan = parsePlanSkeleton({
    raceDate: dayOf(weeks * 7 - 1),
    ...race,
    weeks: Array.from({ length: weeks }, (_, week) => ({
      week: week + 1,
      theme: '有氧积累（BASE_BUILD）',
      targetKm: 40 + week,
      keySession: '01-06 阈值间歇 12km',
      days: [
        { date: dayOf(week * 7 + 6), sessions: [{ activityType: 'RUN', zone: 'Z4', distanceKm: 42.2 }] },
        { date: dayOf(week * 7), sessions: [strength] },
        { date: dayOf(week * 7 + 2), sessions: [key, { ...key, slot: 'PM' }] },
        { date: dayOf(week * 7 + 3), isRestDay: true, sessions: [] },
      ],
    })),
  })!
  return { ...plan, id: 7, weeks: plan.weeks.map((week) => ({ ...week, planId: 7 })), weekCount: weeks }
}

test('the calendar file has an all-day event for each training day of thirty weeks, and special characters in its texts arrive intact', async () => {
  const { file, name } = planCalendarFile(planOf(30))
  const text = await file.text()
  expect(name).toBe('课表-2027-08-01-全程马拉松.ics')
  // The limit is counted in bytes, and a Chinese character takes three, so string lengths would be
  // too low.
  const lengths = text.split('\r\n').map((line) => new TextEncoder().encode(line).length)
  expect(Math.max(...lengths)).toBeLessThanOrEqual(75)

  const events = new ICAL.Component(ICAL.parse(text))
    .getAllSubcomponents('vevent')
    .map((event) => new ICAL.Event(event))
  // Three of the four listed days have sessions: 30 × 3 = 90. The rest day gives no event.
  expect(events).toHaveLength(90)
  expect(new Set(events.map(({ uid }) => uid)).size).toBe(90)
  for (const { startDate, duration } of events) {
    expect([startDate.isDate, duration.toString()]).toEqual([true, 'P1D'])
  }
  const wednesday = events.find(({ startDate }) => startDate.toString() === '2027-03-31')!
  expect(wednesday.summary).toBe('阈值间歇 12km + 下午 阈值间歇 12km')
  // iCalendar escapes a line break as a single newline, so the carriage return doesn't come back.
  expect(wednesday.description).toContain(HOSTILE.replace('\r\n', '\n'))
  expect(events.find(({ startDate }) => startDate.toString() === '2027-03-29')!.summary).toBe('力量 30分钟')
})

const print = (plan: WholePlan, today = '2027-01-01') =>
  new DOMParser().parseFromString(printedPlan(plan, today), 'text/html')
/**
 * Texts of neighbouring elements run together where the markup has no space between them, hence
 * 距比赛212 天.
 */
const textsOf = (page: Document, selector: string) =>
  Array.from(page.querySelectorAll(selector), ({ textContent }) => textContent.replaceAll(/\s+/g, ' ').trim())

test('every week has a printed page, and markup in people’s texts is escaped', () => {
  const page = print(planOf(30))
  expect(textsOf(page, '.week h2')).toEqual(Array.from({ length: 30 }, (_, week) => `第 ${week + 1} 周`))
  // If the tag in HOSTILE were written unescaped, the parser would make an img element of it.
  expect(page.querySelector('img, script')).toBeNull()
  expect(textsOf(page, 'article p')[0]).toContain('C:\\ 家"<img src=x onerror=alert(1)>')
  expect(textsOf(page, '.countdown')).toEqual(['距比赛212 天'])
  expect(textsOf(page, '.point')[0]).toBe('第 1 周 有氧积累 重点课：1/6 阈值间歇 12 公里 40 公里')
})

test('a printed plan begins with the current week, and its title names the day of the race', () => {
  // 18 January is the Monday of week 3. Weeks 1 and 2 ended on the 10th and 17th, so they move to
  // the end.
  const page = print(planOf(4), '2027-01-18')
  expect(textsOf(page, '.week h2')).toEqual(['第 3 周', '第 4 周', '第 1 周', '第 2 周'])
  expect(page.title).toBe('全程马拉松 · 1 月 31 日比赛 · 课表')
})

test('a printed week begins on Monday, and shows rest days, key sessions and the race', () => {
  const page = print(planOf(1))
  // Tuesday, Friday and Saturday aren't listed in the plan and get a dash, unlike Thursday, which
  // is listed as a rest day. The run on the race date is shown as the race.
  expect(textsOf(page, '.week li')).toEqual([
    '周一 1/4 力量30 分钟',
    '周二 —',
    expect.stringMatching(/^周三 1\/6 .*关键课$/),
    '周四 1/7 休息',
    '周五 —',
    '周六 —',
    '周日 1/10 比赛 · 全程马拉松42.2 公里',
  ])
  expect(textsOf(page, 'article:first-of-type dd > span')).toEqual([
    '分腿蹲 3 组 × 10 次',
    '平板支撑 2 组 × 40 秒',
  ])
  // Counted from the steps, not from distanceKm, which is 12: 5 × 1 km and four recoveries of 0.2
  // km between them make 5.8 km.
  expect(textsOf(page, 'article h3')[1]).toBe('周三 · 阈值间歇 关键课 5.8 公里')
  expect(textsOf(page, 'article:nth-of-type(2) dd')).toEqual([
    `5 × 1000 米 · 阈值强度 · 4'08"–4'14" /公里`,
    '慢跑 200 米',
  ])
})

test('the printed key points name what a changed day has now', () => {
  const plan = planOf(2)
  // Index 2 is the Wednesday, in the order in which planOf lists the days: 6 and 13 January.
  const [cleared, moved] = plan.weeks.map(({ days }) => days[2]!)
  // The first week has lost its key session and the second has a recovery run in its place, while
  // originalDay keeps the former sessions and keySession still names the intervals.
  Object.assign(cleared!, { originalDay: { ...cleared }, sessions: [] })
  Object.assign(moved!, { originalDay: { ...moved }, sessions: [{ activityType: 'RUN', purpose: '恢复跑' }] })
  for (const week of plan.weeks) week.keySession = `${week.days[2]!.date.slice(5)} 阈值间歇 12km`
  expect(textsOf(print(plan), '.point > :nth-child(3)')).toEqual(['', '重点课：1/13 恢复跑'])
})

test('a plan without a race or without sessions can be printed, too', () => {
  const page = print(planOf(1, { raceDate: '', raceProject: '', goal: 'BASE' }))
  expect(textsOf(page, 'h1, .countdown')).toEqual(['打基础 · 1 周'])
  const empty = planOf(1)
  // With today after the race of 10 January, no countdown may appear either.
  empty.weeks[0]!.days = []
  expect(textsOf(print(empty, '2027-03-01'), '.countdown, .week > p')).toEqual(['这一周没有排课。'])
})
