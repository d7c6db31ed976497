// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest'
import { ref } from 'vue'
import { markSignedIn } from '@/lib/session'
import {
  criteriaFault,
  farRaceTiming,
  planRequestOf,
  toggleDailyMatrix,
  USUAL_CRITERIA,
  withDays,
  type PlanCriteria,
} from './criteria'
import { cycleSlot } from './day-matrix'
import { comingRacesOf, usualDayChoices } from './known'
import { useCriteria } from './useCriteria'

/**
 * A Thursday, 80 days before the race in `marathon`, which is therefore within the 12 weeks that
 * can be planned.
 */
const TODAY = '2026-12-24'
const marathon = { raceDate: '2027-03-14', raceProject: '全程马拉松', goalTime: '3:05:00' }
const given = (choices: Partial<PlanCriteria>): PlanCriteria => ({ ...USUAL_CRITERIA, ...choices })

test('the request has the race, its target pace, the chosen days and the wishes for other training', () => {
  const days = { weekdays: [2, 4, 7], qualityWeekdays: [4] }
  // 3:05:00 is 11,100 seconds; over 42.195 km that makes 263 per kilometre. The three weekdays
  // give the number of training days.
  expect(planRequestOf(given({ ...marathon, ...days, core: true, metcon: false }), TODAY)).toEqual({
    startDate: TODAY,
    raceDate: '2027-03-14',
    raceProject: '全程马拉松',
    targetPaceSecPerKm: 263,
    weeklyTrainableDays: 3,
    availableWeekdays: [2, 4, 7],
    qualityWeekdays: [4],
    reasoningEffort: 'low',
    wantsEliteCasebook: false,
    wantsCore: true,
    wantsMetcon: false,
  })
})

test('a plan without a race starts next Monday, and a race that was chosen before isn’t sent', () => {
  // This day is itself a Monday, so the expected start is a full week later and not the same day.
  const { startDate, ...rest } = planRequestOf(
    given({ ...marathon, noRace: true, goal: 'BASE' }),
    '2026-12-28',
  )
  expect(startDate).toBe('2027-01-04')
  // The comparison is exact, so a leftover race date, project or target pace would fail the test.
  expect(rest).toEqual({
    goal: 'BASE',
    goalWeeks: 6,
    weeklyTrainableDays: 4,
    reasoningEffort: 'low',
    wantsEliteCasebook: false,
  })
})

test('the chosen days are kept when switching to the detailed week and back', () => {
  const simple = given({ ...marathon, weekdays: [2, 6], qualityWeekdays: [6] })
  const detailed = { ...simple, ...toggleDailyMatrix(simple) }
  // Two steps on Saturday afternoon lead to the `DOUBLE_THRESHOLD` expected below, while a single
  // step on Thursday afternoon gives an `EASY` day.
  const twice = [6, 6].reduce((matrix, day) => cycleSlot(matrix, day, 'pm'), detailed.dailyMatrix)
  const dailyMatrix = cycleSlot(twice, 4, 'pm')
  const criteria = { ...detailed, dailyMatrix }
  expect(planRequestOf(criteria, TODAY)).toMatchObject({
    weeklyTrainableDays: 3,
    qualityWeekdays: [6],
    dayProfiles: {
      1: { trainable: false, maxSessions: 0 },
      2: { trainable: true, maxSessions: 1, preferredTags: ['EASY'] },
      4: { trainable: true, maxSessions: 2, preferredTags: ['EASY'], interSessionGapHours: 7 },
      6: { maxSessions: 2, preferredTags: ['DOUBLE_THRESHOLD'] },
    },
  })
  // Thursday was added in the detailed week and must survive the way back, which raises the number
  // of days from the two chosen at first to three.
  expect(toggleDailyMatrix(criteria)).toEqual({
    dailyMatrixEnabled: false,
    weekdays: [2, 4, 6],
    weeklyDays: 3,
    qualityWeekdays: [6],
  })
})

// The last day that can be planned is 2027-03-18, exactly 84 days or 12 weeks after `TODAY`; one
// day more is a fault.
test.each<[string, Partial<PlanCriteria>, string | undefined]>([
  ['nothing in a complete request', marathon, undefined],
  ['a missing race day', { ...marathon, raceDate: '' }, '先选比赛日'],
  [
    'nothing for a race on the last day that can be planned',
    { ...marathon, raceDate: '2027-03-18' },
    undefined,
  ],
  [
    'a race that is a day too late',
    { ...marathon, raceDate: '2027-03-19' },
    '最多排 12 周，请换近一点的日期',
  ],
  [
    'a target faster than the world record',
    { ...marathon, goalTime: '1:50:00' },
    '目标配速异常，请修改或清空',
  ],
  ['neither a race nor a goal', { noRace: true }, '先选一个方向'],
  [
    'a week without a training day',
    { ...marathon, dailyMatrixEnabled: true, dailyMatrix: {} },
    '按天定制至少选 1 天',
  ],
])('what the runner is asked to correct: %s', (_, choices, text) => {
  const { dailyMatrix } = choices
  const rest = { am: 'rest', pm: 'rest', gapHours: 7, venue: 'any', maxDurationMin: null } as const
  // An empty matrix in a row stands for a week of rest: it is filled with seven days without
  // training. Rows without a matrix keep the usual one.
  const empty = dailyMatrix && Object.fromEntries([1, 2, 3, 4, 5, 6, 7].map((day) => [day, rest]))
  expect(criteriaFault(given({ ...choices, ...(empty && { dailyMatrix: empty }) }), TODAY)?.text).toBe(text)
})

// The start lies 84 days before the race. 2027-03-18 is near enough to start today, hence null.
// For 2027-03-21 only three days remain until the start, too few for a base plan. For 2027-05-23
// there are 62 days from Monday 2026-12-28 to 2027-02-28, room for 8 full weeks.
test.each([
  ['2027-03-18', null],
  ['2027-03-21', { from: '2026-12-27', baseWeeks: null }],
  ['2027-05-23', { from: '2027-02-28', baseWeeks: 8 }],
])(
  'when the plan for a race on %s can start, and how long a base plan until then can be: %o',
  (raceDate, way) => {
    expect(farRaceTiming(raceDate, TODAY)).toEqual(way)
  },
)

test('hard days that no longer fit the chosen training days are dropped', () => {
  const criteria = given({ weeklyDays: 2, qualityWeekdays: [2, 4] })
  // With one training day left, only the first of the two hard days can stay. In the next line
  // Tuesday is no longer a training day, so Thursday remains.
  expect(withDays(criteria, { weeklyDays: 1 }).qualityWeekdays).toEqual([2])
  expect(withDays(criteria, { weekdays: [4, 6] }).qualityWeekdays).toEqual([4])
})

// ---- What is known about the runner, and what they chose ----

test('the next road race and the runner’s usual days are found', () => {
  const race = (targetRaceDate: string, distanceKm: number, more = {}) => ({
    targetRaceDate,
    distanceKm,
    ...more,
  })
  // The first race is over and the second is a trail race, so the third is the next road race.
  const raceGoals = [
    race('2026-11-01', 42.195),
    race('2027-01-10', 10, { raceCategory: 'TRAIL' }),
    race('2027-02-07', 21.1, { targetResult: '4:10', targetMode: 'pace' }),
  ]
  // The target is a pace of 4:10, or 250 seconds. Over the official 21.0975 km that is 1:27:54,
  // whereas the stated 21.1 km would give 1:27:55.
  expect(comingRacesOf({ raceGoals }, TODAY)[0]).toEqual({
    name: '半程马拉松',
    raceDate: '2027-02-07',
    raceProject: '半程马拉松',
    goalTime: '1:27:54',
  })
  // Tuesday, Thursday and Sunday in two successive weeks.
  const habit = ['2026-12-01', '2026-12-03', '2026-12-06', '2026-12-08', '2026-12-10', '2026-12-13']
  // The first date is given twice but counts once: six days in two weeks make three a week.
  expect(usualDayChoices([...habit, habit[0]!])).toEqual({ weeklyDays: 3, weekdays: [2, 4, 7] })
  // One run in each of two weeks, on different weekdays, shows how often the runner trains but no
  // usual day.
  expect(usualDayChoices(['2026-12-01', '2026-12-10'])).toEqual({ weeklyDays: 1, weekdays: [] })
  // Runs from a single week, or none at all, don't show a habit yet, so nothing is suggested.
  for (const begun of [[], habit.slice(0, 1), habit.slice(0, 3)]) expect(usualDayChoices(begun)).toEqual({})
})

// Choices outlive a `useCriteria` call, so without clearing the storage one test would see those
// of another.
beforeEach(() => {
  localStorage.clear()
  markSignedIn(1001)
})

test('the runner’s choices survive a reload; once their race is over, the next known race replaces it, or else only its date is cleared', () => {
  const today = ref(TODAY)
  const known = ref<Partial<PlanCriteria>>({ ...marathon, weeklyDays: 5 })
  useCriteria(known, today).change({ raceDate: '2027-01-31', core: true })
  known.value = { raceDate: '2027-05-02', raceProject: '10 公里', weeklyDays: 6 }
  // A second call stands for the reload: it gets the choices of the first one only from what was
  // stored.
  const { criteria } = useCriteria(known, today)
  // The runner changed only the date, yet the project and goal time that belonged to it stay too,
  // instead of mixing with the newly known race. The number of days was never changed by hand and
  // follows what is known.
  expect(criteria.value).toMatchObject({ ...marathon, raceDate: '2027-01-31', core: true, weeklyDays: 6 })
  // The day after the chosen race. The wish for core training isn't tied to the race and remains.
  today.value = '2027-02-01'
  expect(criteria.value).toMatchObject({ raceDate: '2027-05-02', raceProject: '10 公里', core: true })
  // Without another known race, the project and goal time stay as a start for the next choice.
  known.value = {}
  expect(criteria.value).toMatchObject({ ...marathon, raceDate: '' })
})

test('if the runner told the coach another number of days, the simple week replaces the detailed one', () => {
  const { change } = useCriteria(ref(marathon), ref(TODAY))
  const every = { ...USUAL_CRITERIA, weeklyDays: 6 }
  // The detailed week is built from six days, while the three weekdays of the simple week are
  // stored beside it.
  change({ weekdays: [2, 4, 7], ...toggleDailyMatrix(every) })
  // Separate calls write and read here, so the result must have passed through the storage.
  useCriteria(ref(marathon), ref(TODAY)).prefill({ weeklyTrainableDays: 3 })
  const again = useCriteria(ref(marathon), ref(TODAY)).criteria.value
  expect(planRequestOf(again, TODAY)).toMatchObject({ weeklyTrainableDays: 3, availableWeekdays: [2, 4, 7] })
})

test('what the runner told the coach replaces their choices for the last plan, but not what they have just changed in the form', () => {
  const { criteria, change, prefill } = useCriteria(ref(marathon), ref(TODAY))
  change({ noRace: true, goal: 'BASE' })
  // A new call stands for a later visit, in which the stored choices count as those for the last
  // plan.
  const again = useCriteria(ref(marathon), ref(TODAY))
  again.prefill({ raceDate: '2027-02-07', raceProject: '半程马拉松', weeklyTrainableDays: 5 })
  // The goal time was meant for the marathon, so it is emptied when the coach's race replaces it.
  expect(again.criteria.value).toMatchObject({
    noRace: false,
    raceDate: '2027-02-07',
    raceProject: '半程马拉松',
    goalTime: '',
    weeklyDays: 5,
  })
  // `change` and `prefill` belong to the first call here, so the project counts as just changed in
  // this form and wins over the coach's.
  change({ raceProject: '10 公里' })
  prefill({ raceProject: '全程马拉松', raceDate: '2026-01-01' })
  expect(criteria.value.raceProject).toBe('10 公里')
})
