/*
 * Turns the segmentation of a run into its repetitions and the values to draw for each. Work
 * segments are grouped first, then each group is added up, given a colour and a label, and made
 * into a bar. Without a usable segmentation, or with a continuous structure, there are no groups
 * and hence no bars.
 */
import type { TrainResultItem } from '@/lib/api/records'
import { paceZoneOf } from '@/training/zones/anchors'
import { isAtLeastZero, sumOf } from '@/lib/checks'
import { isContinuousStructure } from '@/training/zones/reps'
import { lapIntensities } from '@/training/zones/lap-zones'
import {
  segmentationOf,
  type ActivitySegment,
  type ActivitySegmentation,
} from '@/training/zones/segmentation'
import { segmentRoleColor } from '@/training/zones/segment-colors'
import { zoneName } from '@/training/workout/zone-names'

/** The repetitions of a finished run: the totals of each, and how hard it was. */

export interface BoutAggregate {
  distanceM: number | null
  durationS: number | null
  /** Seconds per km */
  pace: number | null
  /**
   * The mean weighted by time, over the segments that have both a duration and a heart rate above
   * 0
   */
  heartRate: number | null
}

export interface WorkBoutBar extends BoutAggregate {
  /** From 1 */
  ordinal: number
  color: string
  intensityLabel: string
  /** m/s */
  speed: number | null
}

export const UNKNOWN_INTENSITY = '强度未知'

export function usableSegmentation(
  activity: TrainResultItem | null | undefined,
): ActivitySegmentation | null {
  const segmentation = segmentationOf(activity?.trainResult)
  // A missing status counts as usable, a missing or empty revision doesn't.
  return segmentation?.revision && segmentation.status !== 'UNAVAILABLE' ? segmentation : null
}

/** The segments of each repetition. A work segment that no entry of `workBouts` lists is a repetition by itself. */
export function workBoutGroups(activity: TrainResultItem | null | undefined): ActivitySegment[][] {
  const segmentation = usableSegmentation(activity)
  if (!segmentation || isContinuousStructure(segmentation)) return []
  const bouts = segmentation.structure?.workBouts ?? []
  // Each id leads to the very array that lists it, and that array's identity is the key of the
  // group below. If two entries list an id, the later one wins.
  const boutOf = new Map(bouts.flatMap((ids) => ids.map((id) => [id, ids] as const)))
  const groups = new Map<unknown, ActivitySegment[]>()
  for (const segment of segmentation.segments ?? []) {
    if (segment.role !== 'WORK') continue
    // An unlisted segment is its own key, so no other segment joins it.
    const bout = boutOf.get(segment.segmentId) ?? segment
    const group = groups.get(bout)
    if (group) group.push(segment)
    else groups.set(bout, [segment])
  }
  // A Map keeps the order of insertion, so groups are sorted by their first work segment.
  return [...groups.values()]
}

/** Null if any value is unknown */
const totalOf = (values: readonly unknown[]): number | null =>
  values.every(isAtLeastZero) ? sumOf(values) : null

export function boutAggregate(segments: readonly ActivitySegment[]): BoutAggregate {
  // One segment without a known value makes the total null, so that a partial sum never passes for
  // the whole.
  const distanceM = totalOf(segments.map((segment) => segment.distanceM))
  const durationS = totalOf(segments.map((segment) => segment.durationS))
  const beating = segments.flatMap(({ durationS: seconds, metrics }) => {
    const beats = metrics?.avgHeartRate
    // The empty array makes `flatMap` leave the segment out, so its seconds don't count in the
    // divisor either.
    return seconds && seconds > 0 && beats && beats > 0 ? { seconds, beats } : []
  })
  const beatingS = sumOf(beating.map(({ seconds }) => seconds))
  return {
    distanceM,
    durationS,
    pace: durationS && distanceM ? (durationS * 1000) / distanceM : null,
    heartRate: beatingS ? sumOf(beating.map(({ seconds, beats }) => seconds * beats)) / beatingS : null,
  }
}

/** The segments' common intensity, from the service or else from their pace. Without it, the colour shows the role. */
export function segmentsIntensity(
  activity: TrainResultItem,
  segments: readonly ActivitySegment[],
  { distanceM, durationS, pace }: BoutAggregate,
  role: string,
): { color: string; intensityLabel: string } {
  const segmentation = segmentationOf(activity.trainResult)
  const { trainingLoadSegments, loadProfile } = activity
  const lap = {
    segmentationRevision: segmentation?.revision,
    segmentIds: segments.map(({ segmentId }) => segmentId),
  }
  // The segments go in as a single lap, so the first result is the only one of interest.
  const [known] = lapIntensities([lap], trainingLoadSegments, segmentation)
  const color = segmentRoleColor(role, { distanceM, durationS }, loadProfile, known?.intensity)
  const zone = zoneName(paceZoneOf(pace, loadProfile), 'RUNNING_PACE')
  // An empty label also falls through to the zone of the pace, and a missing zone to the text for
  // unknown.
  return { color, intensityLabel: known?.label || zone || UNKNOWN_INTENSITY }
}

/** False for colours that only show the role of a segment */
export const isIntensityColor = (color: string) => color.startsWith('var(--intensity-')

export function workBoutPaceBars(activity: TrainResultItem | null | undefined): {
  bars: WorkBoutBar[]
  summary: BoutAggregate
} {
  const bouts = workBoutGroups(activity)
  const bars = bouts.map((segments, index): WorkBoutBar => {
    const totals = boutAggregate(segments)
    // There are groups only if there is an activity, so it can't be null here.
    const effort = segmentsIntensity(activity!, segments, totals, 'WORK')
    return {
      ...totals,
      ...effort,
      intensityLabel: isIntensityColor(effort.color)
        ? effort.intensityLabel
        : `训练角色 · ${UNKNOWN_INTENSITY}`,
      ordinal: index + 1,
      speed: totals.pace && 1000 / totals.pace,
    }
  })
  // Added up from the segments, not averaged over the bars, so long repetitions weigh more and one
  // unknown duration leaves the overall pace unknown.
  return { bars, summary: boutAggregate(bouts.flat()) }
}
