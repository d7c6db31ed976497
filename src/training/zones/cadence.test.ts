/*
 * Runs fillSegmentCadence on a made-up four-minute run whose cadence starts at 80 and rises by one
 * each minute. Helpers build the samples, four one-minute segments and two two-minute laps, then
 * flatten the result to a list of cadences, segments first. One group matches by time; the other
 * removes the laps' start times, so that distance has to serve. The last tests cover object
 * identity and speed.
 */
import { describe, expect, it } from 'vitest'
import type { TrainSample } from '@/lib/api/records'
import { fillSegmentCadence } from './cadence'
import type { ActivitySegmentation, LapMetrics, NativeLap } from './segmentation'

const START = Date.parse('2026-03-08T22:00:00Z')
const utc = (second: number) => new Date(START + second * 1000).toISOString()
/**
 * Cuts off the milliseconds and the Z, so the text has no zone: second 0 becomes
 * 2026-03-09T06:00:00, already the next day.
 */
const shanghaiClock = (second: number) => utc(second + 8 * 3600).slice(0, 19)

/** Four minutes at 3 m/s, one sample a second; each minute has another cadence. */
const samplesWith = (
  timestamp: (second: number) => string | number,
  more: Partial<TrainSample> = {},
): TrainSample[] =>
  Array.from({ length: 241 }, (_, second) => ({
    timestamp: timestamp(second),
    distance: second * 3,
    cadence: 80 + Math.floor(second / 60),
    ...more,
  }))

const replaceAt = (samples: TrainSample[], at: number, sample: TrainSample) =>
  samples.map((known, index) => (index === at ? sample : known))

const lap = (index: number, metrics: LapMetrics = {}, more: Partial<NativeLap> = {}): NativeLap => ({
  evidenceId: `lap-${index}`,
  metrics: {
    startTime: utc(index * 120),
    totalElapsedTimeSeconds: 120,
    totalDistanceMeters: 360,
    ...metrics,
  },
  ...more,
})

function segmentationWith(more: Partial<ActivitySegmentation> = {}): ActivitySegmentation {
  const segments = [0, 1, 2, 3].map((minute) => ({
    segmentId: `seg-${minute}`,
    elapsedStartS: minute * 60,
    elapsedEndS: minute * 60 + 60,
    distanceStartM: minute * 180,
    distanceEndM: minute * 180 + 180,
  }))
  return { status: 'READY', segments, nativeLaps: [lap(0), lap(1)], ...more }
}

function cadencesOf(segmentation: ActivitySegmentation | null) {
  const parts = [...(segmentation?.segments ?? []), ...(segmentation?.nativeLaps ?? [])]
  return parts.map((part) => part.metrics?.avgCadence ?? null)
}

const filled = (samples: TrainSample[], segmentation = segmentationWith()) =>
  cadencesOf(fillSegmentCadence(segmentation, samples))

/**
 * Lap 0 averages 60 samples of 80 and 60 of 81, hence 80.5. The sample at second 240 has cadence
 * 84 but lies on the last end limit, so it counts nowhere.
 */
const ALL = [80, 81, 82, 83, 80.5, 82.5]
const NONE = ALL.map(() => null)

describe('the cadence of segments and laps, matched by time', () => {
  it.each<[string, (second: number) => string | number]>([
    ['texts in UTC', utc],
    ['texts with an offset', (second) => `${shanghaiClock(second)}+08:00`],
    ['epoch seconds', (second) => START / 1000 + second],
    ['epoch milliseconds as text', (second) => String(START + second * 1000)],
  ])('is found if timestamps are given as %s', (_, timestamp) => {
    // These samples have distances too, but matching by distance would drop the sample at 0 m and
    // give lap 0 about 80.504. Exactly 80.5 therefore proves that the times were used.
    expect(filled(samplesWith(timestamp))).toEqual(ALL)
  })

  it('includes the sample at the start of a range, but not the one at the end', () => {
    const samples = samplesWith(utc, { cadence: null })
    for (const [second, cadence] of [
      [60, 70],
      [119, 90],
      [120, 200],
    ] as const)
      samples[second]!.cadence = cadence
    // Second 60 belongs to the second segment, where 70 and 90 average 80. The first segment has a
    // valid time range without cadence, so it stays null and distance isn't tried.
    expect(filled(samples)).toEqual([null, 80, 200, null, 80, 200])
  })

  it('covers a lap until its end time or, if that can’t be read, for its duration', () => {
    // Lap 0 ends at second 60 despite its duration of 120 s, which leaves only samples of 80.
    const nativeLaps = [lap(0, { timestamp: utc(60) }), lap(1, { timestamp: 'later' })]
    expect(filled(samplesWith(utc), segmentationWith({ nativeLaps })).slice(4)).toEqual([80, 82.5])
  })

  // Without distances, samples can only be matched by time.
  const timed = samplesWith(utc, { distance: null })
  const localLaps = [0, 1].map((index) => lap(index, { startTime: shanghaiClock(index * 120) }))
  // `startUtc` has to confirm the offset: a local lap start minus eight hours must fall within 30
  // s of it, or no shift is applied.
  const timing = { sourceTimezoneOffsetSeconds: 8 * 3600, startUtc: utc(0) }

  it('is found if either the laps or the samples are in local time, and the others in UTC', () => {
    expect(filled(timed, segmentationWith({ nativeLaps: localLaps, timing }))).toEqual(ALL)
    const localSamples = samplesWith(shanghaiClock, { distance: null })
    expect(filled(localSamples, segmentationWith({ timing }))).toEqual(ALL)
  })

  // No sample here has a distance, so there is nothing to fall back on. An offset of one hour puts
  // the lap start seven hours from `startUtc`, `slice(40)` begins 40 s late where 30 s is the
  // limit, and a repeated time or a mix of zoned and unzoned texts discards the whole series.
  it.each<[string, TrainSample[], Partial<ActivitySegmentation>]>([
    ['laps are in local time and the offset is missing', timed, { nativeLaps: localLaps }],
    [
      'laps are in local time and the offset is wrong',
      timed,
      { nativeLaps: localLaps, timing: { ...timing, sourceTimezoneOffsetSeconds: 3600 } },
    ],
    ['the samples start much later than the laps', timed.slice(40), {}],
    ['two samples have the same time', replaceAt(timed, 7, timed[6]!), {}],
    ['one sample has no time zone', replaceAt(timed, 7, { cadence: 80, timestamp: shanghaiClock(7) }), {}],
  ])('stays unknown if %s', (_, samples, more) => {
    expect(filled(samples, segmentationWith(more))).toEqual(NONE)
  })

  it('ignores samples without a readable time', () => {
    // 30 February fits the pattern but isn't a real day, so this one sample is skipped and the
    // others still count. Laps aren't compared, because lap 0 then averages about 80.504.
    const samples = replaceAt(timed, 7, { cadence: 999, timestamp: '2026-02-30T00:00:00Z' })
    expect(filled(samples).slice(0, 4)).toEqual([80, 81, 82, 83])
  })
})

describe('the cadence of segments and laps, matched by distance if the times can’t be used', () => {
  const untimedLaps = (more: Partial<NativeLap> = {}) => [
    lap(0, { startTime: null }),
    lap(1, { startTime: null }, more),
  ]
  const samples = samplesWith(utc)

  it('includes neither the sample at the start of a range nor the one at the end', () => {
    // This sample lies at 180 m, the limit between the first two segments, so 500 would show if
    // limits counted. It is well inside lap 0, hence the slice below. The changed array is shared
    // with the cases that follow, which expect no filling whatever the cadence.
    samples[60] = { ...samples[60], cadence: 500 }
    expect(filled(samples, segmentationWith({ nativeLaps: untimedLaps() })).slice(0, 4)).toEqual([
      80, 81, 82, 83,
    ])
  })

  // Besides the corrected lap, the cases have a last sample at 687 m where the laps add up to 720
  // m (0.72 m is tolerated), a step back from 24 m to 3 m, and segments that jump from 180 m to
  // 360 m.
  it.each<[string, TrainSample[], ActivitySegmentation]>([
    [
      'the runner corrected a lap',
      samples,
      segmentationWith({ nativeLaps: untimedLaps({ effectiveCorrection: 'MERGED' }) }),
    ],
    [
      'the samples end well before the laps',
      samples.slice(0, 230),
      segmentationWith({ nativeLaps: untimedLaps() }),
    ],
    [
      'the distance decreases',
      replaceAt(samples, 9, { ...samples[9], distance: 3 }),
      segmentationWith({ nativeLaps: untimedLaps() }),
    ],
    [
      'the segments leave a gap',
      samples,
      segmentationWith({
        nativeLaps: untimedLaps(),
        segments: segmentationWith().segments!.filter((_, minute) => minute !== 1),
      }),
    ],
  ])('stays unknown if %s', (_, track, segmentation) => {
    expect(fillSegmentCadence(segmentation, track)).toBe(segmentation)
  })
})

it('a cadence that the device measured is kept, and the same object is returned if nothing can be filled in', () => {
  const measured = { segmentId: 'seg-0', elapsedStartS: 0, elapsedEndS: 60, metrics: { avgCadence: 77 } }
  const segmentation = segmentationWith({ segments: [measured] })
  const result = fillSegmentCadence(segmentation, samplesWith(utc))
  expect(result.segments?.[0]).toBe(measured)
  expect(cadencesOf(result)).toEqual([77, 80.5, 82.5])
  // The input must not be modified; the loop below also relies on its laps still lacking cadence.
  expect(cadencesOf(segmentation)).toEqual([77, null, null])

  for (const [untouched, samples] of [
    [segmentationWith({ status: 'UNAVAILABLE' }), samplesWith(utc)],
    [segmentation, []],
    [segmentation, samplesWith(utc, { cadence: 0 })],
    [null, samplesWith(utc)],
  ] as const) {
    expect(fillSegmentCadence(untouched, samples)).toBe(untouched)
  }
})

it(
  'filling in the cadence takes no longer than parsing the answer, even for a run of ten hours',
  { retry: 2 },
  () => {
    const hours = 10
    const samples = Array.from({ length: hours * 3600 }, (_, second) => ({
      timestamp: utc(second),
      distance: second * 3,
      cadence: 85,
      heartRate: 140,
      enhancedSpeed: 3.02,
      elevationMeters: 12.4,
      positionLatitude: 31.230416,
      positionLongitude: 121.473701,
    }))
    // Without start times the distance path is measured. The last sample is at 107,997 m and the
    // laps end at 108,000 m, within the 5 m tolerated for a run this long.
    const nativeLaps = Array.from({ length: hours * 30 }, (_, index) => lap(index, { startTime: null }))
    const segments = nativeLaps.map((_, index) => ({
      segmentId: `seg-${index}`,
      distanceStartM: index * 360,
      distanceEndM: index * 360 + 360,
    }))
    const answer = JSON.stringify({ samples, segmentation: { status: 'READY', segments, nativeLaps } })

    const rounds = Array.from({ length: 8 }, () => {
      const start = performance.now()
      const parsed = JSON.parse(answer) as { samples: TrainSample[]; segmentation: ActivitySegmentation }
      const read = performance.now()
      // Makes sure that cadence was really filled in, since an early return would be fast for the
      // wrong reason. Parsing anew gives each round unfilled objects.
      expect(fillSegmentCadence(parsed.segmentation, parsed.samples)).not.toBe(parsed.segmentation)
      return { reading: read - start, filling: performance.now() - read }
    })
    // Takes the fastest round for each part separately, so a pause in a single round doesn't
    // decide the result.
    const best = (part: 'reading' | 'filling') => Math.min(...rounds.map((round) => round[part]))
    expect(best('filling')).toBeLessThan(best('reading'))
  },
)
