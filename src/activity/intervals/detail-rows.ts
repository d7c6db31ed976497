/*
 * Turns a segmented activity into the rows of a table, sorted by where they start. Each segment
 * first gets a row of its own. Reps and recoveries then gather their segments into rows, other
 * multi-segment parts do the same, and segments that none of them took are added as they are. A
 * shared set of used ids links these steps, so their order matters: whatever runs first claims its
 * segments.
 */
import type { LoadSegment } from '@/lib/api/records'
import { positiveNumberOrNull, sumOf } from '@/lib/checks'
import { meanOverTime, paceOf, type RepBout, type RepStructure } from '@/training/zones/reps'
import { segmentIdsOf } from '@/training/zones/lap-zones'
import type { ActivitySegment, ActivitySegmentation, LapRecord } from '@/training/zones/segmentation'
import { repRows, type LapRow } from '../model/rep-rows'
import { segmentZoneOf, type SegmentZone, type SegmentZones } from '../model/segment-zones'

/** Every part of an activity as a row: its reps, the recoveries between them, and all else, such as the warm-up */

interface Measures {
  distanceM: number | null
  durationS: number | null
  paceSecPerKm: number | null
  equivalentPaceSecPerKm: number | null
  avgHeartRate: number | null
  avgCadence: number | null
}

export interface IntervalDetailRow extends Measures {
  id: string
  /** Of its first segment */
  index: number
  /** The number of a rep or a segment, R for a recovery between reps; empty if there is a `sourceLabel` */
  marker: string
  /**
   * Shown as a label and used for colouring, so it stays a plain string that may be a role unknown
   * to the table.
   */
  role: string | null
  /** Given if the row is a single segment, whose role may be corrected */
  segment?: ActivitySegment
  /** Of all segments that it covers */
  segmentIds: readonly string[]
  zone: SegmentZone | null
  /** For a lap or kilometre within a rep or recovery: 原始第 3 圈 */
  sourceLabel?: string
  /**
   * The segments of a row that covers several, otherwise the laps or kilometres of a rep that can
   * be expanded; empty for a plain segment.
   */
  children: IntervalDetailRow[]
}

// ---- Grade-adjusted pace ----

const MIN_COVERAGE = 0.8

/** Null unless there are loads that cover exactly these segments, with well-known slopes */
export function equivalentPaceOfSegments(
  ids: readonly string[],
  loads: readonly LoadSegment[],
): number | null {
  const uncovered = new Set(ids)
  // An id that is listed twice would be counted once, so such a list has no result.
  if (uncovered.size < ids.length) return null
  let seconds = 0
  let metres = 0
  // Loads that touch none of the segments are skipped; one that touches even a single segment must
  // pass every check below.
  for (const load of loads.filter((load) => segmentIdsOf(load).some((id) => ids.includes(id)))) {
    const pace = positiveNumberOrNull(load.equivalentPaceSecPerKm)
    const duration = positiveNumberOrNull(load.durationS)
    const coverage = positiveNumberOrNull(load.gradeCoverage) ?? 0
    // A missing coverage counts as 0 and fails; exactly 0.8 passes, and a share above 1 is refused
    // as impossible.
    const isKnown = load.gradeAdjustmentStatus === 'applied' && coverage >= MIN_COVERAGE && coverage <= 1
    // `delete` returns false for an id that wasn't asked for or that an earlier load already
    // covered. A load that reaches beyond these segments, or two loads that overlap, therefore
    // give null.
    if (!pace || !duration || !isKnown || !segmentIdsOf(load).every((id) => uncovered.delete(id))) return null
    seconds += duration
    // Distance is summed so that the result is total time over total distance, not a mean of
    // paces: 300 s at 300 s/km and 300 s at 200 s/km make 1000 + 1500 m, so 240 s/km rather than
    // 250.
    metres += (duration * 1000) / pace
  }
  // Ids still uncovered mean a gap in the loads. An empty list of ids ends here too, with 0
  // metres, and gives null.
  return !uncovered.size && metres ? (seconds * 1000) / metres : null
}

// ---- Rows ----

const totalOf = (rows: readonly Measures[], measure: 'distanceM' | 'durationS'): number | null =>
  rows.some((row) => row[measure] === null) ? null : sumOf(rows.map((row) => row[measure]!))

/**
 * A lap has no segment, role or zone of its own, so it takes those of its parent. The split number
 * in the id keeps several kilometres of one lap apart, and the grade-adjusted pace is null because
 * loads are known only for whole segments.
 */
const sourceRow =
  (parent: Omit<IntervalDetailRow, 'children'>) =>
  ({ lapIndex, splitNumber, ...measures }: LapRow): IntervalDetailRow => ({
    id: `${parent.id}:source:${lapIndex}:${splitNumber ?? 0}`,
    index: parent.index,
    marker: '',
    role: parent.role,
    segmentIds: parent.segmentIds,
    zone: parent.zone,
    sourceLabel: splitNumber ? `校正小段 ${splitNumber} · 估算` : `原始第 ${lapIndex + 1} 圈`,
    ...measures,
    equivalentPaceSecPerKm: null,
    children: [],
  })

interface DetailSources {
  snapshot: ActivitySegmentation | null
  structure: Pick<RepStructure, 'reps' | 'repRecoveries'>
  laps: readonly LapRecord[]
  /** Those that fit the snapshot */
  loads: readonly LoadSegment[]
  /**
   * By segment id
   */
  roleZones: ReadonlyMap<string, SegmentZone | null>
  boutZones: SegmentZones
  /** False for a continuous run */
  showRoles: boolean
}

/**
 * The index is the segment's place in the snapshot; it gives both the number shown and the later
 * sort order.
 */
const segmentRow =
  ({ loads, roleZones, showRoles }: DetailSources) =>
  (segment: ActivitySegment, index: number): IntervalDetailRow => {
    const { segmentId, distanceM = null, durationS = null, metrics } = segment
    return {
      id: segmentId,
      index,
      marker: String(index + 1),
      role: (showRoles && segment.role) || null,
      segment,
      segmentIds: [segmentId],
      zone: roleZones.get(segmentId) ?? null,
      distanceM,
      durationS,
      paceSecPerKm: paceOf(durationS, distanceM),
      equivalentPaceSecPerKm: equivalentPaceOfSegments([segmentId], loads),
      avgHeartRate: positiveNumberOrNull(metrics?.avgHeartRate),
      avgCadence: positiveNumberOrNull(metrics?.avgCadence),
      children: [],
    }
  }

export function buildIntervalDetailRows(sources: DetailSources): IntervalDetailRow[] {
  const { snapshot, structure, laps, loads, boutZones } = sources
  const segmentRows = (snapshot?.segments ?? []).map(segmentRow(sources))
  const rowOf = new Map(segmentRows.map((row) => [row.id, row]))
  // Skips ids without a row, so the result may be shorter than the list; `groupRow` checks for
  // that.
  const rowsOf = (ids: readonly string[]) => ids.flatMap((id) => rowOf.get(id) ?? [])
  // Keyed by the first segment of each work bout: if the second bout is [s3, s4], s3 maps to 2 and
  // s4 has no entry.
  const numbers = new Map(snapshot?.structure?.workBouts?.map(([first], index) => [first, String(index + 1)]))
  const used = new Set<string>()

  const boutRows = (bouts: readonly RepBout[]) =>
    repRows(bouts, laps).map((rep, index): IntervalDetailRow => {
      // Pairs rows with bouts by position, so `repRows` has to return one row per bout in the same
      // order.
      const bout = bouts[index]!
      const segmentIds = bout.segmentIds ?? (bout.segmentId ? [bout.segmentId] : [])
      const members = rowsOf(segmentIds)
      for (const id of segmentIds) used.add(id)
      // A rep of exactly one segment stands in for that segment's row: it takes over its id and
      // role, and the segment itself, so that the role can still be corrected.
      const single = segmentIds.length === 1 ? members[0] : undefined
      const isWork = rep.kind === 'work'
      const row = {
        id: single?.id ?? `group:${rep.kind}:${rep.fromIndex}`,
        index: members[0]?.index ?? rep.fromIndex,
        marker: isWork ? (numbers.get(segmentIds[0]) ?? String(rep.ordinal)) : 'R',
        role: single?.role ?? (isWork ? 'WORK' : 'RECOVERY'),
        segment: single?.segment,
        segmentIds,
        zone: segmentZoneOf(boutZones, rep) ?? single?.zone ?? null,
        distanceM: rep.distanceM,
        durationS: rep.durationS,
        paceSecPerKm: rep.paceSecPerKm,
        equivalentPaceSecPerKm: equivalentPaceOfSegments(segmentIds, loads),
        avgHeartRate: rep.avgHeartRate,
        avgCadence: rep.avgCadence ?? single?.avgCadence ?? null,
      }
      const sources = rep.expandable ? rep.children.map(sourceRow(row)) : []
      // With several segments the children are those segments, even if the rep also has laps to
      // show.
      return { ...row, children: segmentIds.length > 1 ? members : sources }
    })

  /** Other parts that consist of several segments, such as a long warm-up */
  const groupRow = (ids: readonly string[]): IntervalDetailRow[] => {
    const members = rowsOf(ids)
    // All or nothing: a part with one segment stays a plain row, and a part with an unknown or
    // already claimed segment makes no group, so its free segments appear singly.
    if (ids.length < 2 || members.length < ids.length || ids.some((id) => used.has(id))) return []
    for (const id of ids) used.add(id)
    const [first] = members as [IntervalDetailRow]
    // Null as soon as one member lacks the measure, since a partial sum would look like the whole.
    const distanceM = totalOf(members, 'distanceM')
    const durationS = totalOf(members, 'durationS')
    return [
      {
        id: `bout:${first.id}`,
        index: first.index,
        marker: first.role === 'RECOVERY' ? 'R' : (numbers.get(first.id) ?? first.marker),
        role: first.role,
        segmentIds: ids,
        zone: first.zone,
        distanceM,
        durationS,
        paceSecPerKm: paceOf(durationS, distanceM),
        equivalentPaceSecPerKm: equivalentPaceOfSegments(ids, loads),
        avgHeartRate: meanOverTime(members, 'avgHeartRate'),
        avgCadence: meanOverTime(members, 'avgCadence'),
        children: members,
      },
    ]
  }

  const { roleBouts, workBouts } = snapshot?.structure ?? {}
  // The spreads run from top to bottom, and each marks its segments as used. Groups come last, so
  // that a bout that is already shown as a rep isn't shown again.
  const grouped = [
    ...boutRows(structure.reps),
    ...boutRows(structure.repRecoveries),
    ...((roleBouts?.length ? roleBouts : workBouts) ?? []).flatMap(groupRow),
  ]
  // Has to follow the grouping, which fills `used`.
  const rest = segmentRows.filter(({ id }) => !used.has(id))
  return [...grouped, ...rest].sort((a, b) => a.index - b.index)
}
