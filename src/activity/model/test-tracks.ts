import { readTrack, type ActivityTrack } from '@/training/track'

/** A track for tests from [second, metres, height], each at a place of its own. */
export const trackOf = (
  ...samples: [second: number, metres: number | null, height?: number][]
): ActivityTrack =>
  readTrack(
    {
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
    },
    2,
  )!
