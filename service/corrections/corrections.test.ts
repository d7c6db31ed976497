/*
 * Tests corrections mostly through the service's own API, as a runner's client would use them.
 * `beforeEach` starts a new service and sets `call` and `recent`, which the helpers share, so no
 * test sees another's corrections. Most tests take the figures of a run before a correction, apply
 * it, compare list, laps and samples with each other, and then check what reverting brings back.
 * The marathon test asks the detection directly, and a table covers the refusals.
 */
import { beforeEach, expect, test } from 'vitest'
import { clientFor } from '../../tests/support/people.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import type {
  HeartRateCorrectionState,
  LapCorrectionRecord,
  LapCorrectionState,
} from '../../src/lib/api/corrections.ts'
import type { ScheduleData, TrainResultItem } from '../../src/lib/api/records.ts'
import type { TrainNote } from '../../src/lib/api/schedule.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { segmentationLaps, segmentationOf } from '../../src/training/zones/segmentation.ts'
import { sampleId } from '../people.ts'
import { diaryOf } from '../training/diary.ts'
import { createWorld } from '../world.ts'
import { heartRateState as stateOf } from './heart-rates.ts'

let call: ReturnType<typeof clientFor>
/** The runner's last activities; the watch recorded three of them with errors. */
let recent: TrainResultItem[]
/**
 * Passes on just the data and drops the code of the answer, so a test that cares about the code
 * uses `call` itself.
 */
const get = async <T>(path: string) => (await call<T>('GET', path)).data
const idOf = ({ trainResult }: TrainResultItem) => trainResult.id
const activity = (id: number) => get<TrainResultItem>(`/statistic/train/${id}`)
const heartRateState = (id: number) =>
  get<HeartRateCorrectionState>(`/statistic/train/${id}/heart-rate-correction`)
const lapState = (id: number) => get<LapCorrectionState>(`/statistic/train/${id}/lap-correction`)

beforeEach(async () => {
  const service = await startOwnService()
  call = clientFor(service, 'runner')
  // These items are read once, before any correction, and serve to find ids. Current figures have
  // to be fetched again, as `figuresOf` does.
  recent = diaryOf(service.world, sampleId.runner)
    .activities.slice(-60)
    .map(({ item }) => item)
})

/**
 * Finds the one run of this name for which the service offers a correction. The expectation fails
 * if a flawless run of the same name is flagged, too, or if the faulty one is missed.
 */
async function only<T>(name: string, states: (id: number) => Promise<T>, isOffered: (state: T) => unknown) {
  const runs = recent.filter(({ trainResult }) => trainResult.name === name).map(idOf)
  const answers = await Promise.all(runs.map(states))
  // `Promise.all` keeps the order of its input, so the answer at an index belongs to the run at
  // that index.
  const offered = runs.filter((_, index) => isOffered(answers[index]!))
  expect(offered).toHaveLength(1)
  return offered[0]!
}
const shortTrack = () => only('8 × 400 米', lapState, ({ prominent }) => prominent)
// On hot days, the high heart rate at the end of a long run looks the same.
const lockedHeart = () => only('有氧跑', heartRateState, ({ suspected }) => suspected?.length)
const latest = (name: string) => idOf(recent.filter(({ trainResult }) => trainResult.name === name).at(-1)!)

/** The figures of a run in lists, in its laps and in its samples */
async function figuresOf(id: number) {
  const detail = await activity(id)
  const { data, date, segmentation } = detail.trainResult
  // The first ten characters are the day: '2026-01-05T08:00' gives '2026-01-05'. The query for
  // that day may return several runs, hence the search by id.
  const day = date.slice(0, 10)
  const listed = (
    await get<ScheduleData>(`/schedule/query?dateFrom=${day}&dateTo=${day}&userId=${sampleId.runner}`)
  ).trainResults.find((item) => idOf(item) === id)!
  const laps = segmentationLaps(segmentationOf({ ...detail.trainResult, segmentation }))
  // The distances are all in metres but come from three places, so a correction that misses one of
  // them shows up as a difference. The samples count distance from the start, so the last minus
  // the first is the length. The average heart rate leaves out the first sample.
  return {
    summary: listed.summary!,
    detail,
    metres: {
      list: listed.summary!.distance! * 1000,
      laps: sumOf(laps.map((lap) => lap.totalDistanceMeters!)),
      samples: data!.at(-1)!.distance! - data![0]!.distance!,
    },
    heartRate: sumOf(data!.slice(1).map(({ heartRate }) => heartRate!)) / (data!.length - 1),
  }
}

test('trimming shortens a run in lists, laps and samples, and undoing it restores the whole run', async () => {
  const id = latest('长距离')
  const { segments, revision } = segmentationOf((await activity(id)).trainResult)!
  // The role is changed before `before` is taken, so the comparison at the end also proves that
  // untrimming keeps a role the runner has set.
  const role = { segmentId: segments![0]!.segmentId, segmentationRevision: revision, role: 'WARMUP' }
  expect(await call('PUT', `/statistic/train/${id}/segment-role`, role)).toMatchObject({ code: 200 })
  const before = await figuresOf(id)
  for (const offsetSeconds of [60, 300])
    await call('POST', `/statistic/train/${id}/notes`, { offsetSeconds, note: '上坡' })
  const notes = async () => (await get<{ content: TrainNote[] }>(`/statistic/train/${id}/notes`)).content
  const noted = async () => (await notes()).map(({ offsetSeconds }) => offsetSeconds)
  // Keeps 3600 seconds. With a sample at both ends that makes 3601, the number from which the gaps
  // are counted below.
  const window = { keepFromSeconds: 120, keepToSeconds: 3720 }
  expect(await call('POST', `/statistic/train/${id}/trim`, window)).toMatchObject({ code: 200 })
  const { detail, metres, summary } = await figuresOf(id)
  // There is a sample for each second, except at red lights.
  expect(3601 - detail.trainResult.data!.length).toBeLessThan(90)
  // With 0 digits, `toBeCloseTo` allows a difference of less than half a metre.
  expect(metres.laps).toBeCloseTo(metres.list, 0)
  expect(metres.samples).toBeCloseTo(metres.list, 0)
  // The run now starts 120 seconds later, which is 120,000 milliseconds.
  expect(Date.parse(detail.trainResult.date) - Date.parse(before.detail.trainResult.date)).toBe(120_000)
  expect(summary.avgTrainLoad!).toBeLessThan(before.summary.avgTrainLoad!)
  // The notes move with the new start: 300 − 120 = 180, while 60 lies before it and is shown at 0.
  expect(await noted()).toEqual([0, 180])
  const [cutOff] = await notes()
  // This sends the note back with its shifted offset of 0. The last line of the test checks that
  // its true offset of 60 isn't lost through that.
  await call('PUT', `/statistic/train/notes/${cutOff!.id}`, { ...cutOff, note: '第一个上坡' })

  // The rest can be trimmed again.
  await call('POST', `/statistic/train/${id}/trim`, { keepFromSeconds: 0, keepToSeconds: 600 })
  // Seconds 0 to 600 count from the start of the trimmed run, and both ends are included.
  expect((await activity(id)).trainResult.data).toHaveLength(601)
  await call('POST', `/statistic/train/${id}/untrim`)
  // A single untrim undoes both trims.
  expect(await figuresOf(id)).toEqual(before)
  expect(await noted()).toEqual([60, 300])
})

test('the heart rate of a marathon, which is as high as the step rate for hours, isn’t suspicious', () => {
  const world = createWorld()
  const races = [sampleId.runner, sampleId.captain, sampleId.masiyuan, sampleId.huyang].flatMap((id) =>
    diaryOf(world, id).activities.filter(({ item }) => item.trainResult.name?.endsWith('马拉松')),
  )
  // Without any races, the next expectation would hold trivially.
  expect(races.length).toBeGreaterThan(3)
  expect(races.flatMap((race) => stateOf(race).suspected)).toEqual([])
})

test('correcting laps that were too short makes the run longer and faster, and undoing that keeps a corrected heart rate', async () => {
  const id = await shortTrack()
  const before = await figuresOf(id)
  const { suggestedReps, sourceFingerprint } = await lapState(id)
  expect(suggestedReps).toEqual([{ distanceMeters: 400, count: 8 }])
  const preview = `/statistic/train/${id}/lap-correction/preview`
  const { data: matching } = await call<{ matches: { lapNumber: number }[] }>('POST', preview, {
    reps: suggestedReps,
  })
  // Each matched lap becomes a group of its own, so that each is set to 400 m separately.
  const groups = matching.matches.map(({ lapNumber }) => ({ lapNumbers: [lapNumber], distanceMeters: 400 }))
  // No laps are acknowledged here, so the request succeeds just if no lap changes by more than the
  // share that needs confirmation.
  const { data: saved } = await call<LapCorrectionRecord>('POST', `/statistic/train/${id}/lap-corrections`, {
    groups,
    sourceFingerprint,
  })
  const after = await figuresOf(id)
  expect(after.metres.list - before.metres.list).toBeCloseTo(saved.preview!.deltaMeters!, 0)
  expect(after.metres.laps).toBeCloseTo(after.metres.list, 0)
  expect(after.metres.samples).toBeCloseTo(after.metres.list, 0)
  // The time stays the same while the distance grows, so the speed has to rise.
  expect(after.summary.avgSpeed!).toBeGreaterThan(before.summary.avgSpeed!)
  expect(after.summary.avgTrainLoad!).toBeGreaterThan(before.summary.avgTrainLoad!)

  // The heart rate is corrected while the laps are, too. Reverting the laps afterwards must bring
  // back the exact old distances and still keep these windows.
  const repair = { windows: [{ fromSecond: 300, toSecond: 600 }] }
  await call('POST', `/statistic/train/${id}/heart-rate-corrections`, repair)
  await call('POST', `/statistic/train/lap-corrections/${saved.id}/revert`)
  const { detail, metres } = await figuresOf(id)
  expect(metres).toEqual(before.metres)
  expect(detail.trainResult.nativeMetricsJson).toMatchObject({ heartRateCorrection: repair })
})

test('steps that a watch took for heartbeats are found and corrected', async () => {
  const id = await lockedHeart()
  const before = await figuresOf(id)
  const { suggestedPreview } = await heartRateState(id)
  // Without windows in the body, the service corrects those that it suspects itself.
  const { data } = await call<{ id: number }>('POST', `/statistic/train/${id}/heart-rate-corrections`, {})
  const after = await figuresOf(id)
  expect(after.summary.avgBPM!).toBeCloseTo(suggestedPreview!.avgBpmAfter!, 0)
  expect(after.heartRate).toBeCloseTo(after.summary.avgBPM!, 0)
  expect(after.summary.effortScore!).toBeLessThan(before.summary.effortScore!)
  // A corrected run offers no further windows, even though its correction can still be reverted.
  expect(await heartRateState(id)).toMatchObject({ applied: true, suspected: [] })
  await call('POST', `/statistic/train/heart-rate-corrections/${data.id}/revert`)
  expect(await figuresOf(id)).toEqual(before)
})

/**
 * Sets the distance of the second lap alone.
 */
const lap = (distanceMeters: number) => ({ groups: [{ lapNumbers: [2], distanceMeters }] })
// A body that depends on the run is a function of its last second and the recorded length of its
// second lap. The 420 m row needs a second lap of roughly 382 to 400 m: the change must exceed 5%
// to call for a confirmation but stay within 10%, while 500 m goes beyond that.
test.each<[code: string, path: string, body: object | ((end: number, secondLap: number) => object)]>([
  ['trim-range-nothing', 'trim', (end) => ({ keepFromSeconds: 0, keepToSeconds: end })],
  ['trim-range-too-short', 'trim', { keepFromSeconds: 30, keepToSeconds: 89 }],
  ['trim-range-invalid', 'trim', { keepFromSeconds: 30, keepToSeconds: 9000 }],
  ['train-result-not-trimmed', 'untrim', {}],
  ['lap-correction-stale', 'lap-corrections', { ...lap(400), sourceFingerprint: 'of yesterday' }],
  ['lap-correction-invalid-spec', 'lap-corrections', lap(500)],
  ['lap-correction-nothing-to-correct', 'lap-corrections', (_, secondLap) => lap(secondLap)],
  ['lap-correction-warnings-unacknowledged', 'lap-corrections', lap(420)],
  ['total-distance-unacknowledged', 'lap-corrections', { totalDistanceMeters: 8000 }],
  ['heart-rate-correction-nothing-detected', 'heart-rate-corrections', {}],
  [
    'heart-rate-correction-invalid-window',
    'heart-rate-corrections',
    { windows: [{ fromSecond: 9, toSecond: 3 }] },
  ],
  [
    'heart-rate-correction-no-anchor',
    'heart-rate-corrections',
    (end) => ({ windows: [{ fromSecond: 0, toSecond: end + 1 }] }),
  ],
])('a correction that can’t be made as requested is refused with %s', async (code, path, body) => {
  const id = latest('8 × 400 米')
  // The index of the last sample equals the last second as long as the recording has no gaps.
  const end = (await activity(id)).trainResult.data!.length - 1
  const { originalLaps } = await lapState(id)
  const sent = typeof body === 'function' ? body(end, originalLaps![1]!.totalDistanceMeters!) : body
  expect(await call('POST', `/statistic/train/${id}/${path}`, sent)).toMatchObject({ code: 400, msg: code })
})

test('the distance of a run that the runner has entered by hand can be corrected, too', async () => {
  // The entered 9.7 km in 3000 s are corrected to 10 km, which gives 10 / (3000 / 3600) = 12 km/h.
  // As there are no samples to adjust, `streamCorrected` is false.
  const entry = { date: '2026-01-05T08:00', activityType: 'RUN', distanceKm: 9.7, durationSeconds: 3000 }
  const { data } = await call<TrainResultItem>('POST', '/statistic/train/manual', entry)
  const total = { totalDistanceMeters: 10_000, acknowledgedTotalDistance: true }
  await call('POST', `/statistic/train/${idOf(data)}/lap-corrections`, total)
  expect(await activity(idOf(data))).toMatchObject({
    summary: { distance: 10, avgSpeed: 12 },
    trainResult: { manualDistanceKm: 10, nativeMetricsJson: { lapCorrection: { streamCorrected: false } } },
  })
})
