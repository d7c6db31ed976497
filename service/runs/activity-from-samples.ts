/*
 * Builds an activity from an outing that has recorded samples. `activityFromOutings` makes the
 * whole record first; then the summary's route and elevation are overwritten with figures from the
 * samples, and heart figures are blanked if no sample has a heart rate.
 */
import type { ActivitySummary, TrainResult, TrainSample } from '../../src/lib/api/records.ts'
import { sumOf } from '../../src/lib/checks.ts'
import type { Activity } from './activity.ts'
import { encodePolyline } from './courses.ts'
import { round } from '../numbers.ts'
import type { Outing, Piece } from './outing.ts'
import { activityFromOutings } from './record.ts'

const climbOf = (pieces: readonly Piece[]) => ({
  totalElevationGainMeters: round(sumOf(pieces.map(({ ascent }) => ascent))),
  totalElevationLossMeters: round(sumOf(pieces.map(({ descent }) => descent))),
})

const MAX_LINE_POINTS = 100

function placeFigures(places: readonly TrainSample[]): ActivitySummary {
  if (!places.length) return {}
  // Rounded up to keep the line short, and the last place is added so that it reaches the finish:
  // 1000 places give a step of 10, so 0 to 990 and then 999, 101 points in all.
  const every = Math.ceil(places.length / MAX_LINE_POINTS)
  const line = places.filter((_, place) => place % every === 0 || place === places.length - 1)
  // Missing elevations drop out here, but 0 stays. If none are left, the elevation fields are
  // omitted, as `Math.min` of nothing would be Infinity.
  const heights = places.flatMap(({ elevationMeters }) => elevationMeters ?? [])
  return {
    routePolyline: encodePolyline(
      line.map(({ positionLatitude, positionLongitude }) => [positionLongitude!, positionLatitude!]),
    ),
    ...(heights.length && {
      avgElevationMeters: round(sumOf(heights) / heights.length, 1),
      minElevationMeters: round(Math.min(...heights), 1),
      maxElevationMeters: round(Math.max(...heights), 1),
    }),
  }
}

/** The activity of an outing with `recorded` samples; its route and elevation are read from these. */
export function activityFrom(
  outing: Outing,
  usualLoad: number | null,
  given: Pick<TrainResult, 'id' | 'userId'> & Partial<TrainResult>,
): Activity {
  // The caller must pass an outing whose `recorded` is set.
  const { pieces, samples } = outing.recorded!
  const places = samples.filter(({ positionLatitude }) => positionLatitude)
  // Climbs are included only if some sample has a position, and `given` comes last, so its values
  // win.
  const activity = activityFromOutings([outing], usualLoad, {
    ...(places.length && climbOf(pieces)),
    ...given,
  })
  // Without a heart rate sensor, these two figures would be made up.
  const hasHeart = samples.some(({ heartRate }) => heartRate)
  Object.assign(
    activity.item.summary!,
    placeFigures(places),
    hasHeart ? {} : { avgBPM: null, effortScore: null },
  )
  return activity
}
