/*
 * Turns the text of a TCX file into one recorded run, using regular expressions instead of an XML
 * parser. `readTcx` refuses files with several sports or activities, then searches inside ever
 * smaller pieces: the activity, its laps and trackpoints, and their fields. Sample times count in
 * seconds from the activity's first `Time`.
 */
import type { SportType } from '../../src/training/workout/sport.ts'
import type { RecordedRun } from './recorded-run.ts'

const SPORTS: Record<string, SportType> = { running: 'RUN', biking: 'RIDE' }

/**
 * The name must be followed by `>` or white space, so `Activity` doesn't match `<Activities>`.
 */
const all = (xml: string, tag: string) =>
  [...xml.matchAll(new RegExp(`<${tag}(?:\\s[^>]*)?>([\\s\\S]*?)</${tag}>`, 'g'))].map(([, inner]) => inner!)
const first = (xml: string, tag: string) => all(xml, tag)[0]
/**
 * Blank text has to become undefined here, because `Number('')` would be 0.
 */
const number = (text: string | undefined) => (text?.trim() ? Number(text) : undefined)

/** Returns an error code if the file has several activities, null if it has none with a start time. */
export function readTcx(xml: string): RecordedRun | string | null {
  if (xml.includes('<MultiSportSession')) return 'tcx-multisport-unsupported'
  const activities = all(xml, 'Activity')
  if (activities.length > 1) return 'tcx-multiple-activities'
  const [activity] = activities
  const startedAt = Date.parse(first(activity ?? '', 'Time') ?? '')
  if (!activity || Number.isNaN(startedAt)) return null
  const laps = all(activity, 'Lap')
  const lapSeconds = laps.map((lap) => number(first(lap, 'TotalTimeSeconds')) ?? 0)
  // Both totals run on while the arrays below are built in file order. Laps of 300 and 290 seconds
  // end at 300 and 590.
  let distance = 0
  let elapsed = 0
  return {
    startedAt,
    sport: SPORTS[/<Activity Sport="([^"]*)"/.exec(xml)?.[1]?.toLowerCase() ?? ''] ?? 'OTHER',
    kilocalories: laps.reduce((sum, lap) => sum + (number(first(lap, 'Calories')) ?? 0), 0),
    samples: all(activity, 'Trackpoint').map((point) => {
      // Distance never falls, and a point without one repeats the last: 100, none, 90, 120 becomes
      // 100, 100, 100, 120.
      distance = Math.max(distance, number(first(point, 'DistanceMeters')) ?? 0)
      return {
        second: Math.round((Date.parse(first(point, 'Time') ?? '') - startedAt) / 1000),
        distance,
        heartRate: number(first(first(point, 'HeartRateBpm') ?? '', 'Value')),
        cadence: number(first(point, 'Cadence') ?? first(point, 'RunCadence')),
        elevationMeters: number(first(point, 'AltitudeMeters')),
        positionLatitude: number(first(point, 'LatitudeDegrees')),
        positionLongitude: number(first(point, 'LongitudeDegrees')),
      }
    }),
    lapEnds: lapSeconds.map((seconds) => (elapsed += seconds)),
  }
}
