/*
 * Builds reduced copies of a training, a calendar or a plan by naming what goes out, so a new
 * top-level field of a record stays inside until it is listed here. For an activity, the requested
 * figures are looked up in a table and merged into the snapshot; the route is added separately,
 * because its ends are cut first. The details of a plan and of each of its groups go through
 * prescriptionOf, so that reasons and notes are dropped from both.
 */
import { parseDurationSeconds } from '../../src/lib/durations.ts'
import type { TrainResultItem, TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import type {
  ActivityShareSnapshot,
  PlanShareSnapshot,
  SharedCalendarSnapshot,
  SharedPlanGroup,
} from '../../src/lib/api/shares.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { parseWhyField } from '../../src/training/workout/coach-words.ts'
import { mergePlanVariant } from '../../src/training/entries/team-plans.ts'
import { personalTrainSetIdOf } from '../../src/training/entries/plan-match.ts'
import { cadenceMultiplier } from '../../src/training/track.ts'
import { haversineMeters } from '../../src/maps/distance.ts'
import { decodePolyline, type TrackPoint } from '../../src/maps/polyline.ts'
import { encodePolyline } from '../runs/courses.ts'
import { round } from '../numbers.ts'
import { scheduleBetween, type Diary } from './diary.ts'

/** What people without an account see of a training: only what the runner chose leaves the service. */

const HIDDEN_METRES = 200
const LONGEST_CAPTION = 140

/** Cut exactly there, not at the next point: on a long line that would be far off. */
function withoutStart(track: TrackPoint[], metres: number): TrackPoint[] {
  let left = metres
  for (let at = 1; at < track.length; at++) {
    const [from, to] = [track[at - 1]!, track[at]!]
    const length = haversineMeters(from, to)
    // Strictly longer: a segment that just uses up the distance is passed whole, and the next one
    // is then cut at its first point. A track no longer than the distance never gets in here and
    // ends up empty.
    if (length > left) {
      const share = left / length
      const cut: TrackPoint = [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share]
      return [cut, ...track.slice(at)]
    }
    left -= length
  }
  return []
}

/** Empty where nothing is left between its ends */
export function withoutEnds(polyline: string): string {
  // Two equal passes: cut the start, turn the line round, cut what is now the start, and turn it
  // back. The numbers 1 and 2 only count the passes. Of 1000 metres, 800 are left and then 600, in
  // the old direction.
  const [track] = [1, 2].reduce(
    ([rest]) => [withoutStart(rest!, HIDDEN_METRES).reverse()],
    [decodePolyline(polyline)],
  )
  // Decoded points have north first, while the encoder takes east first; without the swap, the
  // route would be drawn in the wrong place.
  return track!.length < 2 ? '' : encodePolyline(track!.map(([north, east]) => [east, north]))
}

const FIGURES: Record<string, (item: TrainResultItem) => Partial<ActivityShareSnapshot>> = {
  distance: ({ summary }) => ({ distanceKm: summary?.distance ?? undefined }),
  duration: ({ summary }) => ({ durationSeconds: parseDurationSeconds(summary?.exerciseTime) }),
  pace({ summary }) {
    const seconds = parseDurationSeconds(summary?.exerciseTime)
    // With a missing or zero distance or time there is no pace at all, rather than a division by
    // zero. 5 kilometres in 1500 seconds give 300.
    return summary?.distance && seconds ? { paceSecondsPerKm: round(seconds / summary.distance, 1) } : {}
  },
  heartRate: ({ summary }) => ({ avgBpm: summary?.avgBPM ?? undefined }),
  elevation: ({ trainResult }) => ({
    elevationGainMeters: trainResult.totalElevationGainMeters ?? undefined,
  }),
  cadence: ({ trainResult, summary }) =>
    summary?.avgCadence ? { avgCadence: summary.avgCadence * cadenceMultiplier(trainResult) } : {},
  // Adds no figure, but the key has to exist: activitySnapshot drops names that aren't in this
  // table, and then no line would be sent.
  route: () => ({}),
}

export interface ShownOptions {
  fields?: unknown
  caption?: unknown
  showName?: unknown
  /** Unless told otherwise, nobody learns where the runner lives. */
  hideRouteEnds?: unknown
}

export function activitySnapshot(
  item: TrainResultItem,
  { fields: wanted, caption, showName, hideRouteEnds }: ShownOptions,
  ownerName: string,
): ActivityShareSnapshot {
  const asked = Array.isArray(wanted) ? wanted : ['distance', 'duration', 'pace']
  // Own keys only, so an inherited name such as toString can't reach the table call below. An
  // empty list stays empty; the defaults are for a missing one.
  const fields = asked.filter((field): field is string => Object.hasOwn(FIGURES, field))
  const { name, activityType, date } = item.trainResult
  const line = fields.includes('route') ? item.summary?.routePolyline : null
  // Options are compared exactly: only false keeps the route's ends and only true adds the owner's
  // name, so a missing or odd value reveals less.
  return {
    name: name ?? undefined,
    activityType: activityType ?? undefined,
    date,
    fields,
    ...Object.assign({}, ...fields.map((field) => FIGURES[field]!(item))),
    ...(line && { routePolyline: hideRouteEnds === false ? line : withoutEnds(line) }),
    ...(typeof caption === 'string' &&
      caption.trim() && { caption: caption.trim().slice(0, LONGEST_CAPTION) }),
    ...(showName === true && { ownerName }),
  }
}

/** Neither names, places nor laps */
export function calendarSnapshot(
  diary: Diary,
  from: DateKey,
  to: DateKey,
): Pick<SharedCalendarSnapshot, 'plans' | 'sessions'> {
  const { soloTrainSets, trainResults } = scheduleBetween(diary, from, to)
  // Built from the results of the same period, so a run outside it doesn't mark a plan as done.
  const done = new Set(trainResults.map(({ trainResult }) => personalTrainSetIdOf(trainResult)))
  return {
    plans: soloTrainSets
      .filter(({ details }) => !details?.planSkipped)
      .map(({ id, date, details }) => ({
        name: details?.name,
        description: details?.description,
        purpose: details?.purpose,
        activityType: details?.activityType,
        paceRange: details?.paceRange,
        slot: details?.slot,
        date: date.slice(0, 10),
        target: details?.trainTask?.targetValue ?? null,
        done: done.has(id),
      })),
    sessions: trainResults.map(({ trainResult, summary }) => ({
      date: trainResult.date.slice(0, 10),
      distanceKm: summary?.distance ?? null,
      durationSeconds: parseDurationSeconds(summary?.exerciseTime) || null,
      activityType: trainResult.activityType ?? null,
      dominantPurpose: summary?.dominantPurpose ?? null,
    })),
  }
}

/** What there is to run, without for whom it was written and why */
export const prescriptionOf = (details: TrainSetDetails | null | undefined): TrainSetDetails => ({
  setType: details?.setType,
  activityType: details?.activityType,
  conditioningKind: details?.conditioningKind,
  name: details?.name,
  description: parseWhyField(details?.description).text,
  paceRange: details?.paceRange,
  trainTask: details?.trainTask,
  planAuxiliary: details?.planAuxiliary?.map(({ why: _why, note: _note, ...exercise }) => exercise),
})

/**
 * The variant is merged into the plan before the details are reduced, so what the merge brings in
 * is filtered, too. A plan without variants gives an empty list.
 */
export const groupsShown = (plan: TrainSet): SharedPlanGroup[] =>
  (plan.details?.teamPlanGroups?.variants ?? []).map((group) => ({
    id: group.id,
    name: group.name,
    details: prescriptionOf(mergePlanVariant(plan, group).details),
  }))

export const planSnapshot = (plan: TrainSet): PlanShareSnapshot => ({
  sourceType: plan.teamId ? 'TEAM_PLAN' : 'SOLO_PLAN',
  date: plan.date.slice(0, 10),
  details: prescriptionOf(plan.details),
  groups: groupsShown(plan),
})
