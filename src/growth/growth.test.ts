/*
 * Checks the figures and texts of growth at their edges: the points at which levels begin, the
 * mascot's forms and halo, the days of a week, and the poster.
 */
import { expect, test } from 'vitest'
import { haloRingsOf } from './figures/halo'
import { growthTierOf, nextGrowthTier } from './figures/tiers'
import { growthWeekOf } from './page/week'
import { buildGrowthPosterModel } from './poster/model'
import { sampleProgress } from './test-progress'
import { ALL_LEVELS_TOTAL, experienceAt, levelForExperience } from './rules/rules'

test('level 10 begins at 63 points of experience, and level 100, the highest, at 3123', () => {
  expect(ALL_LEVELS_TOTAL).toEqual({ total: 3123, days: 52 })
  // Pairs such as 62 and 63 stand on either side of a threshold, and 9999 shows that the level
  // stops at 100. The next check goes the other way, from a level to its first point.
  expect([0, 6, 7, 62, 63, 482, 483, 3122, 3123, 9999].map(levelForExperience)).toEqual([
    1, 1, 2, 9, 10, 39, 40, 99, 100, 100,
  ])
  expect([1, 10, 40, 100].map(experienceAt)).toEqual([0, 63, 483, 3123])
})

test('each level has a form of the mascot and up to ten halo rings, and no form follows the last one', () => {
  // Levels are rounded down and kept from 1 to 100 before the search, so 10.9 is still in the
  // first form, 0 counts as 1 and 240 as 100.
  expect([0, 10, 10.9, 11, 90, 91, 240].map((level) => growthTierOf(level).key)).toEqual([
    'chuti',
    'chuti',
    'chuti',
    'guanyu',
    'shenghui',
    'chuanshuo',
    'chuanshuo',
  ])
  expect([nextGrowthTier(30)?.key, nextGrowthTier(100)]).toEqual(['huanyu', null])
  // Text is read as a number and rounded down, 25 is cut to ten rings, and what is negative or no
  // number gives none.
  expect(['3.7', 25, -1, undefined].map((level) => haloRingsOf(level).length)).toEqual([3, 10, 0, 0])
  // The tenth ring lies 10 × 0.08 = 0.8 outside, with an opacity of 0.62 − 9 × 0.045 = 0.215.
  expect(haloRingsOf(10).at(-1)).toEqual({ index: 10, inset: -0.8, opacity: 0.215 })
})

test('if the service sends no details of a day, the growth page takes them from other fields', () => {
  // The given day is a Sunday. The week begins on the Monday before, runs across the end of
  // February and has today as its last day, so none of its days is in the future.
  const week = growthWeekOf(sampleProgress, '2026-03-01')
  expect(week.map(({ date }) => date.slice(8)).join()).toBe('23,24,25,26,27,28,01')
  expect(week.filter(({ trained }) => trained).map(({ label }) => label)).toEqual(['一', '三', '日'])
  expect(week.some(({ isFuture }) => isFuture)).toBe(false)
  expect(week[6]).toMatchObject({ isToday: true, expTotal: 5, runningKm: 0 })
  expect(week[6]!.tasks.map(({ key }) => key)).toEqual(['plan_match', 'checkin'])
})

test('a growth poster has three chips, whether or not the runner has reached a milestone', () => {
  const given = {
    badgeText: '',
    subtitle: '',
    level: 12,
    spiritPower: 3123,
    weekRhythmText: '4 天',
    weekRunningKm: null,
    dateLabel: '2026-03-01',
  }
  const one = { title: '总里程', tierTitle: '千里之行' }
  // Without a milestone the level fills the first chip; with one, its tier title does. The level
  // then still appears in the bullets. As `weekRunningKm` is null, the bullet on the week names
  // only the days.
  expect(buildGrowthPosterModel({ ...given, milestones: [] }).chips).toEqual([
    '成长 Lv.12',
    '本周 4 天',
    '经验 3,123',
  ])
  expect(buildGrowthPosterModel({ ...given, milestones: [one] })).toMatchObject({
    chips: ['千里之行', '本周 4 天', '经验 3,123'],
    filename: 'Strivon-成长-Lv12-2026-03-01.png',
    bullets: ['Lv.12 · 经验 3,123', '本周训练 4 天', '里程碑：千里之行'],
  })
})
