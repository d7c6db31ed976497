import type { LoadSegment } from '@/lib/api/records'
import { zoneIntensityClass, type IntensityClass } from '@/training/zones/anchors'
import { isAtLeastZero } from '@/lib/checks'
import { lapIntensities } from '@/training/zones/lap-zones'
import type { ActivitySegment, ActivitySegmentation, SegmentRole } from '@/training/zones/segmentation'
import type { ActivityTrack, SampleSpan } from '@/training/track'
import { samplesBetween, segmentSampleSpans } from './samples'

/** The stretches of an activity that were run with one effort. */
export interface Effort {
  span: SampleSpan
  /** 第 4 组, 热身 …; empty where the activity has no parts */
  name: string
  /** Null where nothing tells how hard it was */
  intensity: IntensityClass | null
  /** Warm-ups, jogs and cool-downs: only the work has the full colour. */
  isEasy: boolean
}

const EASY_NAMES: Partial<Record<SegmentRole, string>> = {
  WARMUP: '热身',
  RECOVERY: '组间',
  COOLDOWN: '放松',
}

/** For each segment its number among the repetitions, null for what is none. Segments of one bout share theirs. */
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

/** By the clock where it is known: whoever stands still stays in one place. */
export function spanOf(segment: ActivitySegment, { seconds, filledDistance }: ActivityTrack) {
  const { elapsedStartS, elapsedEndS, distanceStartM, distanceEndM } = segment
  return isAtLeastZero(elapsedStartS) && isAtLeastZero(elapsedEndS)
    ? samplesBetween(seconds, elapsedStartS, elapsedEndS)
    : samplesBetween(filledDistance, distanceStartM ?? NaN, distanceEndM ?? NaN)
}

function effortsOfLoads(track: ActivityTrack, loads: readonly LoadSegment[]): Effort[] {
  const spans = segmentSampleSpans(track, loads)
  return loads.flatMap(({ zone, trainingClass }, place) => {
    const span = spans[place]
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
  return segments.flatMap((segment, place) => {
    const span = spanOf(segment, track)
    const easyName = hasParts ? EASY_NAMES[segment.role!] : undefined
    const repName = hasParts && numbers[place] ? `第 ${numbers[place]} 组` : ''
    const intensity = intensities[place]?.intensity ?? null
    return span ? { span, name: easyName ?? repName, intensity, isEasy: easyName !== undefined } : []
  })
}

/** Between two stretches a clock may round, but not for longer. */
const ROUNDING = 2

/** What nobody divided was run all the same. */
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

/** All of the activity, in its order */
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
