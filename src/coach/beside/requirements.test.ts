/*
 * Feeds chat sentences to the extraction with a fixed today, so that dates without a year have one
 * right answer. Many cases expect undefined: what is unclear or contradictory must yield nothing
 * rather than a guess.
 */
import { expect, test } from 'vitest'
import { extractPlanRequirements, planRequirementsSummary } from './requirements'

const TODAY = '2026-03-01'

// On 1 March 2026, 28 February is over, so next year's is meant; 29 February doesn't exist in
// 2026. 3 May 2027 is more than a year ahead.
test.each([
  ['比赛在 2026.5.3', '2026-05-03'],
  ['2026 年 5 月 3 日', '2026-05-03'],
  ['5/3', '2026-05-03'],
  ['2 月 28 日', '2027-02-28'],
  ['2 月 29 日', undefined],
  ['2027-05-03', undefined],
  ['5 月 3 日或者 5 月 10 日', undefined],
  ['5 月 3 日，就是 5/3', '2026-05-03'],
  ['间歇 5-10 公里', undefined],
  ['每周 3-4 节课，想跑半马', undefined],
  ['跑步 2-3 年', undefined],
  ['左膝疼 4/10', undefined],
])('the day of the race in “%s” is %s', (text, day) => {
  expect(extractPlanRequirements(text, TODAY).raceDate).toBe(day)
})

test.each([
  ['10km', '10 公里'],
  ['15km', undefined],
  ['1.5km', undefined],
  ['先 10 公里，再半马', undefined],
  ['半马，也就是半程马拉松', '半程马拉松'],
])('the distance of the race in “%s” is %s', (text, project) => {
  expect(extractPlanRequirements(text, TODAY).raceProject).toBe(project)
})

test('requirements from several messages are put together, without contradictory or impossible ones', () => {
  const told = extractPlanRequirements('5 月 3 日有比赛\n跑半马\n每周能训练 4 天', TODAY)
  expect(planRequirementsSummary(told)).toBe('5 月 3 日 · 半程马拉松 · 每周 4 天')
  // Two different counts cancel each other, even if the later message sounds like a correction.
  expect(extractPlanRequirements('每周 3 天\n还是每周 4 天吧', TODAY)).toEqual({})
  expect(extractPlanRequirements('每周 8 天', TODAY)).toEqual({})
})
