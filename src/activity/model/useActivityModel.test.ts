/*
 * Runs the activity model on activities read through the API of a test service, to check which
 * figures exist for which sport. Activities are picked from the schedule's list, then read one by
 * one with their track before they reach the model. The later tests check figures against each
 * other, such as reps against their bars and splits against the moving time, so they don't depend
 * on exact values in the records.
 */
import { expect, test } from 'vitest'
import type { ScheduleData, TrainResultItem } from '@/lib/api/records'
import { parseDurationSeconds } from '@/lib/durations'
import { sumOf } from '@/lib/checks'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { withTrack, type Activity } from '@/training/reading/columns'
import { useActivityModel } from './useActivityModel'

const EVERYTHING = '/schedule/query?dateFrom=2000-01-01&dateTo=2100-01-01'

/**
 * The returned `call` is the client that did the reading, so a test can add or merge activities
 * and read them back as the same runner.
 */
async function readActivities() {
  const call = clientFor(await startService(), 'runner')
  const { trainResults } = (await call<ScheduleData>('GET', EVERYTHING)).data
  // The list serves only to choose an activity; the model gets the separately read record, to
  // which `withTrack` adds the track.
  const read = async (id: number) =>
    withTrack((await call<TrainResultItem>('GET', `/statistic/train/${id}`)).data)
  /** The latest activity that `isWanted` accepts */
  const latest = async (isWanted: (item: TrainResultItem) => boolean) =>
    read(trainResults.filter(isWanted).at(-1)!.trainResult.id)
  return { call, trainResults, read, latest }
}

/** What the page can show of an activity */
function contentOf(item: Activity) {
  // Works outside a component, since the model consists of computed values and also accepts a
  // plain activity.
  const model = useActivityModel(item)
  const { distance, avgPace, avgSpeed } = model.activityData.value
  return {
    distance: distance !== null,
    pace: avgPace !== null,
    speed: avgSpeed !== null,
    map: model.routeMarkers.value.length > 0,
    heights: model.elevationProfile.value.length,
    kilometres: model.kmSplits.value.length,
    laps: model.laps.value.length > 0,
    reps: model.repBars.value?.bars.length ?? 0,
    levelPace: model.gradeAdjustedPace.value !== null,
    highlight: model.highlight.value?.kind,
  }
}

/**
 * What an outdoor run shows. `kilometres` and `highlight` are left to the tests, as they depend on
 * the activity.
 */
const run = {
  distance: true,
  pace: true,
  speed: false,
  map: true,
  heights: 60,
  laps: true,
  reps: 0,
  levelPace: true,
}
/**
 * Keeps `speed: false` and `reps: 0` from `run` and turns off the rest.
 */
const nothing = {
  ...run,
  distance: false,
  pace: false,
  map: false,
  heights: 0,
  kilometres: 0,
  laps: false,
  levelPace: false,
}

test('runs, rides, strength training and entries by hand each have only the content that suits them', async () => {
  const { call, read, latest } = await readActivities()
  // Only full kilometres have a split, so 10.6 km must give 10.
  const wholeKm = ({ summary }: TrainResultItem) => Math.floor(summary!.distance!)

  const hills = await latest(({ trainResult }) => trainResult.activitySubType === 'trail_running')
  expect(contentOf(hills)).toEqual({ ...run, kilometres: wholeKm(hills), highlight: 'fastest-km' })
  const treadmill = await latest(({ trainResult }) => trainResult.activitySubType === 'treadmill_running')
  expect(contentOf(treadmill)).toMatchObject({
    map: false,
    heights: 0,
    levelPace: false,
    kilometres: wholeKm(treadmill),
  })
  const ride = await latest(({ trainResult }) => trainResult.activityType === 'RIDE')
  expect(contentOf(ride)).toEqual({
    ...run,
    pace: false,
    speed: true,
    kilometres: 0,
    levelPace: false,
    highlight: undefined,
  })
  const strength = await latest(({ trainResult }) => trainResult.activityType === 'STRENGTH')
  expect(contentOf(strength)).toEqual({ ...nothing, highlight: undefined })
  // Strength training does have a track, but one with heart rates only, so the missing figures
  // above don't come from a missing track.
  expect(useActivityModel(strength).track.value?.has).toMatchObject({
    heartRate: true,
    pace: false,
    position: false,
  })

  // No speed is sent. The pace expected below is built from the summary's average speed, so the
  // service has to derive that from 5.5 km in 2730 s.
  const entry = { date: '2026-03-08T07:00', activityType: 'RUN', distanceKm: 5.5, durationSeconds: 2730 }
  const { data: byHand } = await call<TrainResultItem>('POST', '/statistic/train/manual', entry)
  expect(contentOf(await read(byHand.trainResult.id))).toEqual({
    ...nothing,
    distance: true,
    pace: true,
    highlight: undefined,
  })
})

test('an interval session is evaluated rep by rep', async () => {
  const { latest } = await readActivities()
  // Sessions are recognised by names such as "8 × 400 米". Only a fully completed one will do,
  // because the number in the name is then compared with the reps found.
  const session = await latest(
    ({ trainResult, summary }) =>
      /^\d+ × \d+ 米$/.test(trainResult.name!) && summary!.completePercentage === 100,
  )
  // `parseInt` stops at the first character that isn't a digit, so "8 × 400 米" gives 8.
  const count = Number.parseInt(session.trainResult.name!, 10)
  const { highlight, repBars, repIntensities, thresholdPosition, segmentZones } = useActivityModel(session)
  expect(repBars.value?.bars).toHaveLength(count)
  expect(highlight.value).toMatchObject({
    kind: 'rep',
    value: repBars.value!.bars[repBars.value!.fastestIndex]!.paceText,
  })
  // The intensities cover the time of the reps alone, without the recoveries between them.
  expect(repIntensities.value?.totalSeconds).toBe(sumOf(repBars.value!.bars.map(({ rep }) => rep.durationS)))
  // The threshold is compared with the average of the reps, not with that of the whole session,
  // which the recoveries would slow down.
  expect(thresholdPosition.value?.averageValue).toBe(repBars.value!.average)
  expect([...segmentZones.value.values()]).not.toContain(null)
})

test('the kilometres of a merged run leave out the break between its parts', async () => {
  const { call, read, trainResults } = await readActivities()
  // The race is the entry that follows its warm-up in the list. If the warm-up were missing,
  // `race` would be 0 and the lookup of index -1 below would throw.
  const race = trainResults.findIndex(({ trainResult }) => trainResult.name === '赛前热身') + 1
  const ids = [race - 1, race].map((index) => trainResults[index]!.trainResult.id)
  const { data: merged } = await call<TrainResultItem>('POST', '/statistic/train/merge', { ids })
  const item = await read(merged.trainResult.id)
  const { kmSplits, laps, track } = useActivityModel(item)
  const moving = parseDurationSeconds(item.summary!.exerciseTime)
  expect(kmSplits.value).toHaveLength(Math.floor(item.summary!.distance!))
  // If a break were counted in the kilometre it falls in, the sum could exceed the moving time.
  expect(sumOf(kmSplits.value.map(({ seconds }) => seconds))).toBeLessThanOrEqual(moving)
  // Makes sure that there is a break to leave out: the track must last over a minute longer than
  // the moving time, or the check above would prove little.
  expect(track.value!.seconds.at(-1)).toBeGreaterThan(moving + 60)
  expect(laps.value.length).toBeGreaterThan(2)
})
