/*
 * Follows a runner's goals through sorting, the choice of the next race and both texts made from
 * it.
 */
import { expect, test } from 'vitest'
import { raceGoalsFromProfile } from '@/training/races/race-goals'
import { firstWeekQuestion, profileGoalOf, profileGoalText } from './first-week'

const TODAY = '2026-12-24'
const half = (targetRaceDate: string) => ({ raceType: '半程马拉松', targetRaceDate })

// 24 days are 3.4 weeks, rounded to 3; a single day still counts as 1 week. A past race leaves the
// general fitness goal.
test.each([
  [[half('2027-01-17')], '距「半程马拉松」约 3 周', '，参考跑力约 47.5，目标是 3 周后的半程马拉松。'],
  [[half('2026-12-25')], '距「半程马拉松」约 1 周', '，参考跑力约 47.5，目标是 1 周后的半程马拉松。'],
  [[half('')], '当前目标「半程马拉松」', '，参考跑力约 47.5，目标是半程马拉松。'],
  [[half('2026-12-01')], '当前目标「提升体能」', '，参考跑力约 47.5。'],
])('the goals %o are summed up as %s', (goals, summary, facts) => {
  const aim = profileGoalOf(raceGoalsFromProfile(goals, TODAY), TODAY)
  expect(profileGoalText(aim)).toBe(summary)
  expect(firstWeekQuestion(aim, 47.5, false)).toContain(`我刚建好了训练档案${facts}请按我刚校准的 5 档配速`)
})
