import type { LoadSegment } from '@/lib/api/records'
import { zoneIntensityClass, type IntensityClass } from '@/training/zones/anchors'
import { isAtLeastZero } from '@/lib/checks'
import { lapIntensities } from '@/training/zones/lap-zones'
import type { ActivitySegment, ActivitySegmentation, SegmentRole } from '@/training/zones/segmentation'
import type { ActivityTrack, SampleSpan } from '@/training/track'
import { samplesBetween, segmentSampleSpans } from './samples'

/** A stretch of an activity that is drawn in one colour */
export interface Effort {
  span: SampleSpan
  /** 第 4 组, 热身 …; may be empty */
  name: string
  /** Null if no load segments cover it, or if they disagree */
  intensity: IntensityClass | null
  /** True for the warm-up, recoveries and cool-down of a session with work intervals; they are drawn paler. */
  isEasy: boolean
}

const EASY_NAMES: Partial<Record<SegmentRole, string>> = {
  WARMUP: '热身',
  RECOVERY: '组间',
  COOLDOWN: '放松',
}

/** The number of the rep to which each segment belongs, from 1; null if it belongs to none */
export function repNumbers({ segments, structure }: ActivitySegmentation): (number | null)[] {
  const bouts = new Map(structure?.workBouts?.flatMap((ids, bout) => ids.map((id) => [id, bout])))
  const numbers = new Map<string | number, number>()
  return (segments ?? []).map(({ role, segmentId }) => {
    if (role !== 'WORK') return null
    const bout = bouts.get(segmentId) ?? segmentId
    if (!numbers.has(bout)) numbers.set(bout, numbers.size + 1)
    return numbers.get(bout)!
  })
}

/** By time if it is known, because somebody who stands still covers no distance. */
export function spanOf(segment: ActivitySegment, { seconds, filledDistance }: ActivityTrack) {
  const { elapsedStartS, elapsedEndS, distanceStartM, distanceEndM } = segment
  return isAtLeastZero(elapsedStartS) && isAtLeastZero(elapsedEndS)
    ? samplesBetween(seconds, elapsedStartS, elapsedEndS)
    : samplesBetween(filledDistance, distanceStartM ?? NaN, distanceEndM ?? NaN)
}

function effortsOfLoads(track: ActivityTrack, loads: readonly LoadSegment[]): Effort[] {
  const spans = segmentSampleSpans(track, loads)
  return loads.flatMap(({ zone, trainingClass }, index) => {
    const span = spans[index]
    return span ? { span, name: '', intensity: zoneIntensityClass(zone, trainingClass), isEasy: false } : []
  })
}

function effortsOfSegments(
  track: ActivityTrack,
  segmentation: ActivitySegmentation,
  loads: readonly LoadSegment[],
): Effort[] {
  const { revision: segmentationRevision } = segmentation
  const segments = segmentation.segments ?? []
  const hasParts =
    segments.some(({ role }) => role === 'WORK') && segments.some(({ role }) => EASY_NAMES[role!])
  const numbers = repNumbers(segmentation)
  const laps = segments.map(({ segmentId }) => ({ segmentationRevision, segmentId }))
  const intensities = lapIntensities(laps, loads, segmentation)
  return segments.flatMap((segment, index) => {
    const span = spanOf(segment, track)
    const easyName = hasParts ? EASY_NAMES[segment.role!] : undefined
    const repName = hasParts && numbers[index] ? `第 ${numbers[index]} 组` : ''
    const intensity = intensities[index]?.intensity ?? null
    return span ? { span, name: easyName ?? repName, intensity, isEasy: easyName !== undefined } : []
  })
}

/** In samples: gaps of up to this length only come from rounded times or distances. */
const ROUNDING = 2

/** Fills gaps: those up to `ROUNDING` by extending the next effort, others with an effort of unknown intensity. */
function withoutGaps(efforts: readonly Effort[], count: number): Effort[] {
  const all: Effort[] = []
  let reached = 0
  const fillUntil = (from: number) => {
    const isRounding = from - reached <= ROUNDING
    if (!isRounding) all.push({ span: { from: reached, to: from }, name: '', intensity: null, isEasy: false })
    return isRounding ? Math.min(from, reached) : from
  }
  for (const effort of efforts) {
    const { from, to } = effort.span
    const start = fillUntil(from)
    all.push({ ...effort, span: { from: start, to } })
    reached = Math.max(reached, to)
  }
  fillUntil(count - 1)
  return all
}

/** In order, including stretches of unknown intensity */
export function effortsOf(
  track: ActivityTrack,
  segmentation: ActivitySegmentation | null,
  loads: readonly LoadSegment[],
): Effort[] {
  const efforts = segmentation?.segments?.length
    ? effortsOfSegments(track, segmentation, loads)
    : effortsOfLoads(track, loads)
  return withoutGaps(efforts, track.count)
}
