/*
 * Generates the training history of one sample runner for fixed dates and checks that its figures
 * agree with each other and look plausible. Totals are worked out again from samples, laps and
 * load segments, then compared with the stored summaries. Other tests check the best efforts, the
 * recognised repetitions, and that a later date adds training without changing what came before.
 * Sessions are found by their exact Chinese names, so renaming one in the catalogue, or changing a
 * distance that is part of its name, breaks these tests.
 */
import { expect, test } from 'vitest'
import type { TrainResultItem } from '../../src/lib/api/records.ts'
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import { daysBetween, weekdayIndex } from '../../src/lib/time.ts'
import { PACE_LOAD_METHOD } from '../../src/training/zones/intensity-distribution.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { buildRepStructure } from '../../src/training/zones/reps.ts'
import { segmentationLaps, segmentationOf } from '../../src/training/zones/segmentation.ts'
import { sampleId } from '../people.ts'
import { dayOf, type Activity } from './activity.ts'
import { detailOf } from '../training/diary.ts'
import { EFFORT_DISTANCES } from './efforts.ts'
import { trainingHistoryOf } from './training-history.ts'
import { SAMPLE_RUNNERS } from './runners.ts'

/**
 * Fixed, so that the results do not depend on the day on which the tests run.
 */
const TODAY = '2026-12-23'
/**
 * Generates the whole history anew at each call, so tests share no activities that one of them
 * could change.
 */
const runnerUntil = (today: string) =>
  trainingHistoryOf(SAMPLE_RUNNERS.runner!, sampleId.runner, today, 'Asia/Shanghai')

/**
 * The newest activity with exactly this name. If there is none, the result is undefined despite
 * the type, and the test fails where it is used.
 */
const lastNamed = (name: string) =>
  runnerUntil(TODAY)
    .activities.filter(({ item }) => item.trainResult.name === name)
    .at(-1)!

const meanOf = (values: readonly number[]) => sumOf(values) / values.length

/** The figures as calculated from the samples, laps and load segments */
function readDetail({ trainResult, trainingLoadSegments }: TrainResultItem) {
  const data = trainResult.data!
  // The first sample marks the start, and each later one stands for a second of recording, so
  // counting them gives a duration. elapsed uses the timestamps instead, which also cover pauses.
  const timed = data.slice(1)
  const clock = data.map(({ timestamp }) => Date.parse(timestamp as string) / 1000)
  const laps = segmentationLaps(segmentationOf(trainResult))
  return {
    moving: timed.filter(({ enhancedSpeed }) => enhancedSpeed !== 0).length,
    elapsed: clock.at(-1)! - clock[0]!,
    metres: data.at(-1)!.distance ?? 0,
    lapMetres: sumOf(laps.map((lap) => lap.totalDistanceMeters!)),
    heartRate: meanOf(timed.map(({ heartRate }) => heartRate!)),
    cadence: meanOf(timed.flatMap(({ cadence }) => cadence || [])) || 0,
    load: sumOf(trainingLoadSegments!.map((segment) => segment.trainLoad as number)),
  }
}

/**
 * Returns the same fields as readDetail, so that the two can be compared one by one. Distance is
 * converted from kilometres, and serves for both samples and laps. Loads found by another method
 * count as 0, since such activities should have no load segments to add up.
 */
function readSummary({ summary }: TrainResultItem): ReturnType<typeof readDetail> {
  const { exerciseTime, totalTime, distance, avgBPM, avgCadence, avgTrainLoad, trainLoadMethod } = summary!
  const metres = (distance ?? 0) * 1000
  return {
    moving: parseDurationSeconds(exerciseTime),
    elapsed: parseDurationSeconds(totalTime),
    metres,
    lapMetres: metres,
    heartRate: avgBPM!,
    cadence: avgCadence ?? 0,
    load: trainLoadMethod === PACE_LOAD_METHOD ? avgTrainLoad! : 0,
  }
}

test('an activity has the same totals in lists, laps and samples', () => {
  const lastOfEachKind = new Map<string, Activity>()
  for (const activity of runnerUntil(TODAY).activities) {
    const { route, sport, steps } = activity.outings[0]!
    // Later activities replace earlier ones with the same sport, course and kind of structure, so
    // the slow detailed comparison runs once for each combination.
    lastOfEachKind.set([sport, route?.course, steps.length > 1].join(), activity)
  }
  // Guards against a history with too little variety, with which the loop below would prove
  // little.
  expect(lastOfEachKind.size).toBeGreaterThan(14)

  /** Lists round some values, so these may differ slightly. */
  const rounding = { heartRate: 0.051, cadence: 0.051, load: 2 }
  for (const activity of lastOfEachKind.values()) {
    const [listed, read] = [readSummary(activity.item), readDetail(detailOf(activity))]
    for (const [figure, value] of Object.entries(read)) {
      const difference = Math.abs(value - listed[figure as keyof typeof listed])
      // Figures without an entry in rounding must agree except for floating-point error.
      const allowed = rounding[figure as keyof typeof rounding] ?? 1e-6
      expect(difference, `${figure} of ${activity.item.trainResult.name}`).toBeLessThan(allowed)
    }
  }
})

test('a best effort is the fastest stretch in the samples', () => {
  const race = lastNamed('滨江 10 公里赛')
  const { data } = detailOf(race).trainResult
  const seconds = data!.map((sample, end) => {
    // Finds the last sample at least 5000 m behind this one: the first that is nearer, minus one.
    // Before 5 km have been run, the first sample is already nearer, so the result is -1 and the
    // stretch is left out as Infinity.
    const start = data!.findIndex(({ distance }) => distance! > sample.distance! - 5000) - 1
    return start < 0 ? Infinity : end - start
  })
  expect(Math.abs(Math.min(...seconds) - race.bestTimes[EFFORT_DISTANCES.indexOf(5000)]!)).toBeLessThan(3)
})

test('the sample runner’s heart rates, efforts, race times and missed sessions are realistic', () => {
  const { activities, trainSets } = runnerUntil(TODAY)
  const named = (name: string) =>
    activities.filter(({ item }) => item.trainResult.name === name).map(({ item }) => item.summary!)
  const heartRateOf = (name: string) => meanOf(named(name).map(({ avgBPM }) => avgBPM!))
  const inOrder = ['恢复跑', '有氧跑', '节奏跑 8 公里', '环湖半程马拉松'].map(heartRateOf)
  // Average heart rate must rise from recovery run to easy run, tempo run and half marathon.
  expect(inOrder).toEqual([...inOrder].sort((a, b) => a - b))
  // The effort score follows the hardest part of a session, however long the jogs around it are.
  const hardestOf = (name: string) => named(name).at(-1)!.effortScore!
  expect(hardestOf('恢复跑')).toBeLessThan(0.52)
  expect(hardestOf('6 × 1000 米')).toBeGreaterThan(0.72)

  const runs = activities.filter(({ item }) => item.trainResult.activityType === 'RUN')
  for (const { item } of runs) {
    // Doubled because the summary counts the strides of one leg, while the limits are steps per
    // minute.
    const steps = item.summary!.avgCadence! * 2
    expect(steps).toBeGreaterThan(165)
    expect(steps).toBeLessThan(190)
  }
  const easy = runs.filter(({ item }) => ['Z1', 'Z2'].includes(item.summary!.dominantZone!))
  const km = (list: Activity[]) => sumOf(list.map(({ item }) => item.summary!.distance!))
  expect(km(easy) / km(runs)).toBeGreaterThan(0.6)

  const halves = named('环湖半程马拉松').map(({ exerciseTime }) => parseDurationSeconds(exerciseTime))
  expect(halves.length).toBeGreaterThan(2)
  // Sorted from slowest to fastest, this must equal the order in time: no half marathon may be
  // slower than the one before it.
  expect(halves).toEqual([...halves].sort((a, b) => b - a))

  const race = trainSets.at(-1)!
  expect(race.details).toMatchObject({ name: '春季马拉松', raceGoalId: expect.stringMatching(/^race-/) })
  expect(weekdayIndex(race.date)).toBe(6)
  expect(daysBetween(TODAY, race.date)).toBeGreaterThan(80)

  // The nine days before today. Sessions without a completion count as 0 below, so missed,
  // complete and shortened ones must all occur in this short period.
  const lately = trainSets.filter(({ date }) => date < TODAY && daysBetween(date, TODAY) < 10)
  const completions = lately.map(({ completionPercentage }) => completionPercentage ?? 0)
  expect(completions).toContain(0)
  expect(completions).toContain(100)
  expect(completions.some((share) => share > 40 && share < 90)).toBe(true)
})

test('each repetition of an interval session is recognised, and is in the planned zone', () => {
  const { trainResult, trainingLoadSegments, summary } = detailOf(lastNamed('6 × 1000 米'))
  const { reps, repRecoveries } = buildRepStructure(segmentationOf(trainResult))
  // There are as many recoveries as repetitions, because a jog also follows the last one.
  expect([reps.length, repRecoveries.length]).toEqual([6, 6])
  // A pace under 250 seconds per kilometre picks out the repetitions; the warm-up, jogs and
  // cool-down are slower.
  const zones = trainingLoadSegments!.filter((segment) => (segment.paceSecPerKm as number) < 250)
  expect(new Set(zones.map(({ zone }) => zone))).toEqual(new Set(['Z5']))
  expect(summary!.dominantZone).toBe('Z5')
})

test('on a later day, a sample runner has new training, and the earlier training is unchanged', () => {
  const earlier = runnerUntil('2026-12-21').activities
  const later = runnerUntil('2026-12-27').activities
  expect(later.length).toBeGreaterThan(earlier.length + 3)
  // Compares whole activities, so ids, names, loads and links must also stay the same when the
  // history is generated for a later day.
  expect(later.slice(0, earlier.length)).toEqual(earlier)
  expect(later.every((activity) => dayOf(activity) < '2026-12-27')).toBe(true)
})
