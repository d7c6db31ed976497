/*
 * Builds the reduced copies of runs, calendars and plans that are shown to visitors. Objects are
 * mostly put together from named fields, so a field that is added to a record later stays out
 * until it is named here. A run shows only the figures asked for, and its route goes through
 * `withoutRouteEnds` unless that is switched off. A plan and each of its groups pass through the
 * same `prescriptionOf`.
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
import { orderedPaceRecord, parseWhyField } from '../../src/training/workout/coach-words.ts'
import { recordActivityDate } from '../../src/training/entries/activity-entries.ts'
import { quantityText } from '../../src/training/quantities.ts'
import { sessionFacts } from '../../src/training/session/facts.ts'
import { mergePlanVariant } from '../../src/training/entries/team-plans.ts'
import { personalTrainSetIdOf } from '../../src/training/entries/plan-match.ts'
import { cadenceUnitOf } from '../../src/training/activity/cadence.ts'
import { haversineMeters } from '../../src/maps/distance.ts'
import { decodePolyline, type TrackPoint } from '../../src/maps/polyline.ts'
import { encodePolyline } from '../runs/courses.ts'
import { round } from '../numbers.ts'
import { scheduleBetween, type Diary } from './diary.ts'

/** What visitors see of shared training */

const HIDDEN_METRES = 200
/**
 * Longer captions are cut without an error, after the spaces around them are removed.
 */
const LONGEST_CAPTION = 140

/**
 * Sets how exactly a route is cut. Without added points, a long straight line could enter and
 * leave the hidden area unnoticed between two points.
 */
const STEP_METRES = 2
/** Adds points to a line, so that neighbours are at most `STEP_METRES` apart. `isOwn` marks those that the line had. */
function withSteps(track: TrackPoint[]): { point: TrackPoint; isOwn: boolean }[] {
  return track.flatMap((to, at) => {
    // The first point has no predecessor and is compared with itself, which gives one step: the
    // point alone.
    const from = track[at - 1] ?? to
    // 5 metres give 3 steps, at one third, two thirds and the whole way. The last one is the
    // original point.
    const steps = Math.max(1, Math.ceil(haversineMeters(from, to) / STEP_METRES))
    return Array.from({ length: steps }, (_, step) => {
      const share = (step + 1) / steps
      const point: TrackPoint = [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share]
      return { point, isOwn: step === steps - 1 }
    })
  })
}

/**
 * The longest part of a route that never comes near its start or end. Cutting off both ends isn't enough, because
 * runners often pass their home again in between. Empty if nothing is left
 */
export function withoutRouteEnds(polyline: string): string {
  const track = decodePolyline(polyline)
  // If the line has no points, both ends are undefined, but then the loop below never runs and the
  // result is empty.
  const ends = [track[0]!, track.at(-1)!]
  const stretches: ReturnType<typeof withSteps>[] = [[]]
  for (const step of withSteps(track)) {
    // Every hidden step starts a new stretch. A row of them leaves empty stretches behind, which
    // can't win against one with points.
    if (ends.some((end) => haversineMeters(end, step.point) < HIDDEN_METRES)) stretches.push([])
    else stretches.at(-1)!.push(step)
  }
  // Compares the number of steps, which stands for length because steps are short. Of equal
  // stretches the first is kept.
  const longest = stretches.reduce((one, other) => (other.length > one.length ? other : one))
  // Drops the added points again, except where the stretch begins and ends. A straight line of
  // 1000 metres with two points is thus shown from about 200 to about 800.
  const shown = longest.filter(({ isOwn }, at) => isOwn || at === 0 || at === longest.length - 1)
  // A single point makes no line. The coordinates are swapped because the encoder expects east
  // before north.
  return shown.length < 2 ? '' : encodePolyline(shown.map(({ point: [north, east] }) => [east, north]))
}

/**
 * The keys are also the list of fields that may be requested. A figure that the run lacks becomes
 * undefined or is left out.
 */
const FIGURES: Record<string, (item: TrainResultItem) => Partial<ActivityShareSnapshot>> = {
  distance: ({ summary }) => ({ distanceKm: summary?.distance ?? undefined }),
  duration: ({ summary }) => ({ durationSeconds: parseDurationSeconds(summary?.exerciseTime) }),
  pace({ summary }) {
    const seconds = parseDurationSeconds(summary?.exerciseTime)
    // 3000 seconds over 10 km give 300 seconds per kilometre. Without a distance or a time there
    // is no pace, which also avoids dividing by zero.
    return summary?.distance && seconds ? { paceSecondsPerKm: round(seconds / summary.distance, 1) } : {}
  },
  heartRate: ({ summary }) => ({ avgBpm: summary?.avgBPM ?? undefined }),
  elevation: ({ trainResult }) => ({
    elevationGainMeters: trainResult.totalElevationGainMeters ?? undefined,
  }),
  cadence: ({ trainResult, summary }) =>
    summary?.avgCadence ? { avgCadence: summary.avgCadence * cadenceUnitOf(trainResult).multiplier } : {},
  // Has no figure, but must be listed so that a request for the route isn't filtered out. The line
  // is added in `activitySnapshot`.
  route: () => ({}),
}

/**
 * The values are checked where they are used, and unusable ones fall back to the default. Only
 * exactly `false` shows the ends of a route, and only exactly `true` shows the name.
 */
export interface SnapshotOptions {
  fields?: unknown
  caption?: unknown
  showName?: unknown
  /** True by default, so that nobody learns where the runner lives. */
  hideRouteEnds?: unknown
}

export function activitySnapshot(
  item: TrainResultItem,
  { fields: wanted, caption, showName, hideRouteEnds }: SnapshotOptions,
  ownerName: string,
): ActivityShareSnapshot {
  const requested = Array.isArray(wanted) ? wanted : ['distance', 'duration', 'pace']
  // `Object.hasOwn` also refuses names that every object inherits, such as `constructor`, which
  // would pass a test with `in`.
  const fields = requested.filter((field): field is string => Object.hasOwn(FIGURES, field))
  const { name, activityType } = item.trainResult
  // Stays null unless the route was requested, so that a run never shows its line unasked.
  const line = fields.includes('route') ? item.summary?.routePolyline : null
  return {
    name: name ?? undefined,
    activityType: activityType ?? undefined,
    date: recordActivityDate(item.trainResult),
    fields,
    ...Object.assign({}, ...fields.map((field) => FIGURES[field]!(item))),
    ...(line && { routePolyline: hideRouteEnds === false ? line : withoutRouteEnds(line) }),
    ...(typeof caption === 'string' &&
      caption.trim() && { caption: caption.trim().slice(0, LONGEST_CAPTION) }),
    ...(showName === true && { ownerName }),
  }
}

/** The whole session's distance and, because visitors don't see its steps, how much of it is run at its pace */
function amountsOf(details: TrainSetDetails | null | undefined) {
  // Without a distance, the session's own target is passed on, for example a duration. The pace
  // gets its prefix only if both a pace and a stretch are known.
  const { km, stretch } = sessionFacts(details)
  const pace = orderedPaceRecord(details?.paceRange)
  return {
    target: km ? { value: round(km, 3), unit: 'KM' } : (details?.trainTask?.targetValue ?? null),
    paceRange: pace && stretch ? `其中 ${quantityText(stretch)} ${pace}` : details?.paceRange,
  }
}

/** Leaves out skipped sessions, private activities, and the names, routes and laps of the other activities. */
export function calendarSnapshot(
  diary: Diary,
  from: DateKey,
  to: DateKey,
): Pick<SharedCalendarSnapshot, 'plans' | 'sessions'> {
  const { soloTrainSets, trainResults: all } = scheduleBetween(diary, from, to)
  // Private runs are removed before `done` is worked out, so a session that was completed by one
  // appears as not done and doesn't give the run away.
  const trainResults = all.filter(({ trainResult }) => trainResult.visibility !== 'PRIVATE')
  const done = new Set(trainResults.map(({ trainResult }) => personalTrainSetIdOf(trainResult)))
  return {
    plans: soloTrainSets
      .filter(({ details }) => !details?.planSkipped)
      .map(({ id, date, details }) => ({
        name: details?.name,
        description: parseWhyField(details?.description).text,
        purpose: details?.purpose,
        activityType: details?.activityType,
        ...amountsOf(details),
        slot: details?.slot,
        date: date.slice(0, 10),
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

/** The workout itself, without the people for whom it was written, and without the coach's reasons */
const prescriptionOf = (details: TrainSetDetails | null | undefined): TrainSetDetails => ({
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
 * Merges each variant into the plan before reducing it, so a group also shows what it takes over
 * from the plan. Who belongs to which group isn't passed on.
 */
export const sharedGroupsOf = (plan: TrainSet): SharedPlanGroup[] =>
  (plan.details?.teamPlanGroups?.variants ?? []).map((group) => ({
    id: group.id,
    name: group.name,
    details: prescriptionOf(mergePlanVariant(plan, group).details),
  }))

export const planSnapshot = (plan: TrainSet): PlanShareSnapshot => ({
  sourceType: plan.teamId ? 'TEAM_PLAN' : 'SOLO_PLAN',
  date: plan.date.slice(0, 10),
  details: prescriptionOf(plan.details),
  groups: sharedGroupsOf(plan),
})
