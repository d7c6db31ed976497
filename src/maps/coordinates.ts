/** In degrees, longitude first, as map SDKs expect it */
export type LngLatPoint = [longitude: number, latitude: number]

/**
 * SDKs may give a position as plain fields or through getters; `sdkLocationToLngLat` reads both.
 */
type SdkLocation = { lng: number; lat: number } | { getLng(): number; getLat(): number }

/** The function of a map SDK that converts GPS positions */
export interface PositionConverter {
  /**
   * Optional, because the SDK object may lack the function; the formula is used then.
   */
  convertPositions?(
    points: LngLatPoint[],
    from: 'gps',
    answer: (status: string, result?: { locations?: SdkLocation[] } | null) => void,
  ): void
}

const BATCH_SIZE = 40

/**
 * GPS records WGS-84; Chinese map services use GCJ-02, which is a few hundred metres off. If the SDK doesn't convert
 * every point, all of them are converted by the formula, so that no line mixes the two results.
 */
export async function wgs84ToGcj02(
  sdk: PositionConverter | null | undefined,
  points: LngLatPoint[],
  timeoutMs = 4000,
): Promise<LngLatPoint[]> {
  // Without points, the given array itself is returned and the SDK isn't called.
  if (!points.length) return points
  if (!sdk?.convertPositions) return gcj02OffsetPoints(points)
  const converted: LngLatPoint[] = []
  try {
    // One batch after another, which keeps the points in order. The time limit holds for each
    // batch, not for the track, so a slow SDK may take several times `timeoutMs`.
    for (let at = 0; at < points.length; at += BATCH_SIZE) {
      converted.push(...(await convertBatchWithSdk(sdk, points.slice(at, at + BATCH_SIZE), timeoutMs)))
    }
  } catch {
    // Drops the batches that had already succeeded.
    return gcj02OffsetPoints(points)
  }
  // `convertBatchWithSdk` doesn't compare counts, so a batch that came back too short or too long
  // is noticed here.
  return converted.length === points.length ? converted : gcj02OffsetPoints(points)
}

/**
 * Requires that `sdk.convertPositions` exists. Rejects on a timeout, on a status other than
 * `complete` and on unusable numbers, but leaves it to the caller to check the number of points.
 */
export async function convertBatchWithSdk(
  sdk: PositionConverter,
  batch: LngLatPoint[],
  timeoutMs: number,
): Promise<LngLatPoint[]> {
  let timer: ReturnType<typeof setTimeout> | undefined
  // If the SDK throws at once, the promise rejects as well, so all failures reach the caller in
  // the same way.
  const { status, locations } = await new Promise<{ status: string; locations?: SdkLocation[] }>(
    (resolve, reject) => {
      // The first outcome settles the promise; an answer that comes after the timeout has no
      // effect.
      timer = setTimeout(() => reject(new Error('The conversion timed out')), timeoutMs)
      sdk.convertPositions!(batch, 'gps', (status, result) =>
        resolve({ status, locations: result?.locations }),
      )
    },
  ).finally(() => clearTimeout(timer))
  if (status !== 'complete' || !Array.isArray(locations)) throw new Error(`The conversion failed: ${status}`)
  const points = locations.map(sdkLocationToLngLat)
  // `Number.isFinite` doesn't convert its argument, so strings and undefined are refused as well
  // as NaN.
  if (!points.flat().every(Number.isFinite)) throw new Error('The conversion gave unusable locations')
  return points
}

/**
 * `in` throws on null, so a missing position also makes its batch fail.
 */
export const sdkLocationToLngLat = (location: SdkLocation): LngLatPoint =>
  'lng' in location ? [location.lng, location.lat] : [location.getLng(), location.getLat()]

/**
 * The comparisons are strict, so a point on the edge counts as inside.
 */
export const outsideChina = (longitude: number, latitude: number) =>
  longitude < 72.004 || longitude > 137.8347 || latitude < 0.8293 || latitude > 55.8271

/**
 * Keeps the order and number of points; those outside the box are passed on unchanged.
 */
export const gcj02OffsetPoints = (points: LngLatPoint[]): LngLatPoint[] =>
  points.map((point) => (outsideChina(...point) ? point : gcj02Offset(...point)))

const SEMI_MAJOR_AXIS = 6378245
const ECCENTRICITY_SQUARED = 0.006693421622965943

/** The published formula; valid in China only */
export function gcj02Offset(longitude: number, latitude: number): LngLatPoint {
  const { sin, cos, sqrt, abs, PI } = Math
  // The formula works with the distance in degrees from 105° east and 35° north.
  const x = longitude - 105
  const y = latitude - 35
  // This part of the shift depends on the longitude alone and is the same in both directions.
  const ripple = ((20 * sin(6 * PI * x) + 20 * sin(2 * PI * x)) * 2) / 3
  // `north` and `east` are shifts in metres; they become degrees only in the last line.
  const north =
    -100 +
    2 * x +
    3 * y +
    0.2 * y * y +
    0.1 * x * y +
    0.2 * sqrt(abs(x)) +
    ripple +
    ((20 * sin(PI * y) + 40 * sin((PI * y) / 3)) * 2) / 3 +
    ((160 * sin((PI * y) / 12) + 320 * sin((PI * y) / 30)) * 2) / 3
  const east =
    300 +
    x +
    2 * y +
    0.1 * x * x +
    0.1 * x * y +
    0.1 * sqrt(abs(x)) +
    ripple +
    ((20 * sin(PI * x) + 40 * sin((PI * x) / 3)) * 2) / 3 +
    ((150 * sin((PI * x) / 12) + 300 * sin((PI * x) / 30)) * 2) / 3
  const radians = (latitude * PI) / 180
  const flattening = 1 - ECCENTRICITY_SQUARED * sin(radians) ** 2
  // The length of 180 degrees from north to south at this latitude, which takes the flattened
  // shape of the earth into account.
  const metresNorth = ((SEMI_MAJOR_AXIS * (1 - ECCENTRICITY_SQUARED)) / (flattening * sqrt(flattening))) * PI
  // Circles of latitude shrink towards the poles, hence the cosine. At latitude 39.908 a degree is
  // about 85.5 km, so the shift of 0.00624 degrees in the test is about 530 m.
  const metresEast = (SEMI_MAJOR_AXIS / sqrt(flattening)) * cos(radians) * PI
  return [longitude + (east * 180) / metresEast, latitude + (north * 180) / metresNorth]
}
