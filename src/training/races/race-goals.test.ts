/*
 * Checks the way of a race goal from stored record to form and back, and what is derived from it
 * on the way: order, countdown, distance, category and target parts. The last table checks the
 * message for each kind of invalid input. Dates are passed in as fixed texts, so the results don't
 * depend on the day of the run.
 */
import { expect, test } from 'vitest'
import {
  emptyRaceGoal,
  joinTimeParts,
  raceCategoryOf,
  raceCountdown,
  raceDistanceSelection,
  raceGoalDistanceKm,
  raceGoalFormRow,
  raceGoalsFromProfile,
  raceGoalsPayload,
  targetResultParts,
  validateRaceGoal,
  type RaceGoalForm,
} from './race-goals'

const goal = (fields: Partial<RaceGoalForm>): RaceGoalForm => ({ ...emptyRaceGoal(), ...fields })

test('a goal that was stored in an older form can be read, and an unreadable date is saved again as it was', () => {
  const form = raceGoalFormRow({
    goalId: 'race-1',
    race_date: '2026-10-18T07:30:00',
    event: '半马',
    note: null,
  })
  expect(form).toMatchObject({
    targetRaceDate: '2026-10-18',
    storedDate: '2026-10-18T07:30:00',
    raceType: '半马',
    customType: true,
    extra: { goalId: 'race-1' },
  })
  // The record has no distance of its own, so this comes from the race type 半马.
  expect(raceGoalDistanceKm(form)).toBe(21.0975)

  // The form shows no date, but `storedDate` still holds the text and saving falls back to it. The
  // empty form beside it is dropped.
  const vague = raceGoalFormRow({ targetRaceDate: '明年春天', raceType: '10km' })
  expect(vague.targetRaceDate).toBe('')
  expect(raceGoalsPayload([vague, emptyRaceGoal()])).toEqual([
    { targetRaceDate: '明年春天', raceType: '10km' },
  ])
  expect(raceGoalsPayload([emptyRaceGoal()])).toBeNull()
})

test('races are listed from the next one on, then those without a date, then past ones from the latest back', () => {
  const days = ['2026-12-24', '2026-12-23', '2026-12-22', undefined, '2027-01-20', '2026-05-01']
  // The index serves as id; the entry without a date becomes a form with an empty one.
  const stored = days.map((targetRaceDate, index) => ({ goalId: index, targetRaceDate }))
  expect(raceGoalsFromProfile(stored, '2026-12-23').map(({ targetRaceDate }) => targetRaceDate)).toEqual([
    '2026-12-23',
    '2026-12-24',
    '2027-01-20',
    '',
    '2026-12-22',
    '2026-05-01',
  ])
})

// Weeks are only added from seven days on, and the rest in days only if there is one: 10 days are
// 1 week and 3 days, 14 just 2 weeks.
test.each([
  ['2027-01-02', '还有 10 天（约 1 周 3 天）'],
  ['2027-01-06', '还有 14 天（约 2 周）'],
  ['2026-12-26', '还有 3 天'],
  ['2026-12-23', '就是今天'],
  ['2026-12-20', '已结束 3 天'],
  ['', ''],
])('the countdown to a race on "%s" says "%s"', (date, label) => {
  expect(raceCountdown(date, '2026-12-23').label).toBe(label)
})

// 马拉松 only means the full distance when it stands alone, so 马拉松赛 has none. In the last row 米 gives
// the distance, 5000 / 1000, but 公里 keeps the race off the track.
test.each([
  ['800米', 0.8, 'TRACK'],
  ['场地 5000m', 5, 'TRACK'],
  ['全程马拉松', 42.195, 'ROAD'],
  ['马拉松赛', null, 'ROAD'],
  ['25k 越野跑', 25, 'TRAIL'],
  ['１０ 公里', 10, 'ROAD'],
  ['50 mile', null, 'ROAD'],
  ['5000米 公里赛', 5, 'ROAD'],
])('the race type "%s" means %s km in the category %s', (raceType, km, category) => {
  expect(raceGoalDistanceKm(goal({ raceType }))).toBe(km)
  expect(raceCategoryOf(goal({ raceType }))).toBe(category)
})

test('the distance list selects the stored distance, or “custom” if it doesn’t offer that', () => {
  expect(raceDistanceSelection(goal({ distanceKm: '21.0975' }))).toBe('half')
  // Options are compared exactly, so 21.1 isn't taken for a half marathon.
  expect(raceDistanceSelection(goal({ distanceKm: '21.1' }))).toBe('custom')
  expect(raceDistanceSelection(emptyRaceGoal())).toBe('')
})

test('a target time is the same after it was split for the wheels and joined again', () => {
  // As seconds this is 11109.5, which splits into 3, 5 and 9.5; joining pads the later parts to
  // two digits again.
  const targetResult = '3:05:09.5'
  expect(joinTimeParts(targetResultParts(goal({ targetResult })))).toBe(targetResult)
})

/**
 * Valid as it stands, so a message in the table comes from the fields that its row replaces.
 */
const sound = { targetRaceDate: '2027-03-21', raceType: '全程马拉松', targetResult: '3:30:00' }
// 越野赛 names no distance. That is a fault once a category is chosen or a target time is set, but
// not with neither. 200 hours are 720,000 seconds, over the limit of 604,800.
test.each<[Partial<RaceGoalForm>, string]>([
  [{}, ''],
  [{ targetRaceDate: '2027-02-30' }, '请选择比赛日期'],
  [{ raceType: ' ' }, '请选择比赛距离'],
  [{ targetRaceName: '跑'.repeat(101) }, '名称和距离限 100 字内'],
  [{ scheduledTime: '24:00' }, '出发时间无效'],
  [{ distanceKm: '十公里' }, '比赛距离无效'],
  [{ distanceKm: '1001' }, '比赛距离无效'],
  [{ raceType: '越野赛', raceCategory: 'TRAIL' }, '请填写比赛距离'],
  [{ raceType: '越野赛' }, '请补充比赛距离'],
  [{ raceType: '越野赛', targetResult: '' }, ''],
  [{ elevationGainM: '-5' }, '爬升/下降需在 0–100000 米'],
  [{ targetMode: 'pace' }, '目标时间或配速无效'],
  [{ targetMode: 'pace', targetResult: '4:60' }, '目标时间或配速无效'],
  [{ targetResult: '0:00:00' }, '目标时间或配速须大于 0'],
  [{ targetResult: '200:00:00' }, '目标时间或配速须大于 0'],
])('checking a race with %o says "%s"', (fields, message) => {
  expect(validateRaceGoal(goal({ ...sound, ...fields }))).toBe(message)
})
