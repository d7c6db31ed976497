import { fillDistance, readTrack, type ActivityTrack } from '@/training/track'

/** A track for tests, from samples of [second, metres, height], each at a different position */
export const trackOfSamples = (
  ...samples: [second: number, metres: number | null, height?: number][]
): ActivityTrack =>
  readTrack({
    id: 1,
    userId: 1,
    date: '2026-03-08T06:00:00+08:00',
    data: samples.map(([second, distance, elevationMeters]) => ({
      timestamp: 1_772_920_800 + second,
      heartRate: 150,
      distance,
      elevationMeters,
      positionLongitude: 121 + second / 1e5,
      positionLatitude: 31,
    })),
  })!

/** A track for tests, from the columns given; its samples are a second apart, unless `seconds` says otherwise. */
export function trackOfColumns(
  columns: Partial<Record<'heartRate' | 'speed' | 'distance' | 'seconds', number[]>>,
) {
  const count = Object.values(columns)[0]!.length
  const column = (values?: number[]) => Float64Array.from(values ?? Array<number>(count).fill(NaN))
  const seconds = column(columns.seconds ?? Array.from({ length: count }, (_, second) => second))
  const track: ActivityTrack = {
    count,
    startedAt: Date.parse('2026-12-01T06:00:00Z'),
    seconds,
    heartRate: column(columns.heartRate),
    cadence: column(),
    speed: column(columns.speed),
    elevation: column(),
    distance: column(columns.distance),
    filledDistance: fillDistance(column(columns.distance), seconds),
    longitude: column(),
    latitude: column(),
    route: new Uint32Array(),
    has: {
      heartRate: Boolean(columns.heartRate),
      cadence: false,
      pace: Boolean(columns.speed),
      elevation: false,
      position: false,
    },
  }
  return track
}
