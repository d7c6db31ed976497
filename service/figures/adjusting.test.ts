/*
 * Checks how planned sessions are eased or dropped because of the runner's body or a nearby race,
 * and which races count for that. The first test reduces the outcome of `adjustSession` to a short
 * text, so that each table row reads as one case. The second feeds `racesOf` a calendar with one
 * race yesterday and one ahead, and varies only the recorded runs.
 */
import { expect, test } from 'vitest'
import type { TrainResultItem, TrainSetDetails } from '../../src/lib/api/records.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import type { AllowedTraining } from '../../src/training/body/injury.ts'
import { planEntryFromSchedule } from '../../src/training/entries/plan-entries.ts'
import { activity, plan, runner, today } from '../../src/training/test-records.ts'
import { adjustSession, racesOf } from './adjusting.ts'
import { runnerCalendar } from '../../src/training/days/runner-calendar.ts'
import { plannedSession } from '../../src/training/days/sessions.ts'

const run = (name: string, value: number, more: TrainSetDetails = {}): TrainSetDetails => ({
  activityType: 'RUN',
  name,
  trainTask: { targetType: 'DISTANCE', targetValue: { value, unit: 'KM' } },
  ...more,
})
const easy = run('有氧跑', 8)
/**
 * The “+ 6 ×” in the name is what marks strides, so rewording it would change the results below.
 */
const strides = run('有氧跑 + 6 × 100 米', 8.5)
const hard = run('节奏跑', 10, { category: '有氧阈值' })
const long = run('长距离', 28)
const strength: TrainSetDetails = { activityType: 'STRENGTH', name: '下肢力量' }
const core: TrainSetDetails = { activityType: 'OTHER', conditioningKind: 'CORE' }
const race = run('城市半马', 21.1, { raceGoalId: 'a' })
const recovery = run('恢复跑', 8, { category: '恢复' })

/** `raceIn` is the number of days from the session to a race, negative after it. */
function adjustedText(details: TrainSetDetails, allowed: AllowedTraining, raceIn?: number, km = 21.1) {
  const session = plannedSession(planEntryFromSchedule(plan(1, { date: today, details }), today))
  const raceOn = (days: number) => ({
    date: shiftDateKey(today, days),
    km,
    name: '',
    isOver: days < 0,
    about: '',
  })
  const races = raceIn === undefined ? [] : [raceOn(raceIn)]
  const adjusted = adjustSession(session, { today, allowed, races })
  if (!adjusted.session) return adjusted.race ? '只跑比赛' : '不练'
  // Compares identity, because `adjustSession` returns the very same object if nothing changes; an
  // equal copy would show up as a changed session.
  return adjusted.session === session ? '照旧' : `${adjusted.session.name} ${adjusted.session.target}`
}

// Each row holds the expected text, then the arguments of `adjustedText`. A hard 10 km becomes 10
// × 0.7 = 7, and a long 28 km with `less` becomes 28 × 0.6 = 16.8, rounded to 17. Within the short
// days around a race the limit is 5 km: three days after a half marathon still falls under it,
// four days after doesn't. Strides lose only their fast part, so 8.5 km stays 8.5, because the
// rounded 9 is capped by the distance that remains.
test.each<[string, ...Parameters<typeof adjustedText>]>([
  ['照旧', long, 'all'],
  ['照旧', easy, 'less'],
  ['有氧跑 7 公里', hard, 'less'],
  ['有氧跑 17 公里', long, 'less'],
  ['不练', strength, 'no-run'],
  ['照旧', core, 'no-run'],
  ['不练', easy, 'no-run'],
  ['不练', race, 'no-run'],
  ['不练', strength, 'nothing'],
  ['照旧', race, 'less', 0],
  ['只跑比赛', strength, 'all', 0],
  ['有氧跑 5 公里', easy, 'all', 2],
  ['有氧跑 7 公里', hard, 'all', 7],
  ['照旧', hard, 'all', 8],
  ['有氧跑 5 公里', hard, 'all', -3],
  ['有氧跑 7 公里', hard, 'all', -4],
  ['照旧', easy, 'all', -4],
  ['照旧', hard, 'all', -8],
  ['照旧', strides, 'all', 7],
  ['有氧跑 8.5 公里', strides, 'all', -4],
  ['有氧跑 8.5 公里', strides, 'less'],
  ['照旧', strength, 'all', 7],
  ['只跑比赛', strength, 'all', 2],
  ['恢复跑 5 公里', recovery, 'all', -1],
  ['有氧跑 5 公里', long, 'all', -14, 42.2],
  ['只跑比赛', strength, 'all', -14, 42.2],
  ['照旧', core, 'all', -1, 42.2],
  ['照旧', strength, 'all', -15, 42.2],
  ['有氧跑 7 公里', hard, 'all', -21, 42.2],
  ['照旧', hard, 'all', -22, 42.2],
  // A plan that leads to the race already includes the easy days.
  ['照旧', { ...hard, planRaceDate: shiftDateKey(today, 3) }, 'all', 3],
])(
  'adjusting gives “%s” for the planned session %o if the allowed training is “%s” (days until a race, if any: %s)',
  (text, ...morning) => expect(adjustedText(...morning)).toBe(text),
)

test('a race that the runner skipped no longer counts, while an unplanned run as long as a marathon counts as a race', () => {
  // The ids are 1 for yesterday's race and 2 for the one in two days; the linked run below refers
  // to id 1.
  const soloTrainSets = [-1, 2].map((days, index) =>
    plan(index + 1, { date: shiftDateKey(today, days), details: race }),
  )
  const racesWith = (trainResults: TrainResultItem[]) =>
    racesOf(
      runnerCalendar({ soloTrainSets, teamTrainSets: [], trainResults }, today, { id: runner, joined: '' }),
    ).map(({ date, km }) => [date, km])
  const [yesterday, ahead] = soloTrainSets.map(({ date }) => date)
  expect(racesWith([])).toEqual([[ahead, 21.1]])
  // An unlinked run counts with the smaller distance, so 21.3 km doesn't lengthen the race of
  // 21.1.
  expect(racesWith([activity(1, {}, { distance: 21.3 })])).toEqual([
    [yesterday, 21.1],
    [ahead, 21.1],
  ])
  // A race that was broken off counts with the distance that was run, unless the runner has linked the run to the race.
  const brokenOff = [{}, { correspondingTrainSetId: 1 }].map((link) => activity(1, link, { distance: 14 }))
  expect(brokenOff.map((one) => racesWith([one])[0])).toEqual([
    [yesterday, 14],
    [yesterday, 21.1],
  ])
  // The long run isn't taken for yesterday's half marathon, which therefore drops out as skipped.
  // Marathons found among the runs come after the planned races, hence the order, which isn't by
  // date.
  expect(racesWith([activity(1, {}, { distance: 42.4 })])).toEqual([
    [ahead, 21.1],
    [yesterday, 42.4],
  ])
})
