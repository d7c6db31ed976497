import { isRecord } from '../../src/lib/checks.ts'
import { REPEAT_LIMITS, SESSION_KM_LIMITS } from '../../src/plans/session/edits.ts'
import { sessionTypeLabel } from '../../src/training/session/texts.ts'
import { zoneNumber } from '../../src/training/workout/zone-names.ts'
import { todayOf } from '../people.ts'
import type { World } from '../world.ts'
import { refreshSession } from './applying-plans.ts'
import { changePlanDays, planDayOn } from './plan-days.ts'
import type { SavedPlan } from './saved-plans.ts'
import { keyOf, sessionWithKey } from './versions.ts'
import type { PlanSegment, PlanSession } from '../plan-maker/records.ts'
import { runOf, workKmOf } from '../plan-maker/runs.ts'
import { pacesOf, zonePacesOf } from './changed-week.ts'

/** Changes a run in the plan as the runner has edited it, or restores the coach's version. */

function segmentFrom(value: unknown, saved: SavedPlan): PlanSegment | null {
  if (!isRecord(value)) return null
  const segment = value as PlanSegment
  if (segment.kind === 'technique') return segment
  const { distanceKm, repeat = 1 } = segment
  const isRight =
    Number(distanceKm) > 0 &&
    distanceKm! <= SESSION_KM_LIMITS.max &&
    repeat >= 1 &&
    repeat <= REPEAT_LIMITS.max
  return isRight ? { ...segment, workPaceRange: pacesOf(segment, saved) } : null
}

/** Fewer kilometres in all are only strides. */
const WORK_FROM_KM = 1
const EASY_RUNS: Record<string, string | undefined> = { Z1: '恢复跑', Z2: '有氧跑' }

const isRun = ({ kind }: PlanSegment) => kind !== 'technique'

/** If harder work was added, such as 6 × 1500 米 to a recovery run, the session gets its name and pace. Otherwise null */
function asHarderSession(
  { zone, slot }: PlanSession,
  segments: readonly PlanSegment[],
  saved: SavedPlan,
): PlanSession | null {
  const harder = segments.find(
    (one) => isRun(one) && zoneNumber(one.zone) > zoneNumber(zone) && workKmOf(one) > WORK_FROM_KM,
  )
  if (!harder) return null
  const workPaceRange = harder.workPaceRange ?? zonePacesOf(harder, saved)
  const pace = workPaceRange?.text
  const paces = { zone: harder.zone, pace, paceBand: pace }
  const work: PlanSegment = { ...harder, ...paces, segmentRole: 'work', workPaceRange }
  const now = segments.map((one) => (one === harder ? work : one))
  const other = runOf(now, saved, { slot, ...paces })
  return { ...other, purpose: sessionTypeLabel(other) }
}

/** If nothing is left that is as hard as the session was, it becomes an easier run. Otherwise null */
function asEasierSession(
  { zone, slot }: PlanSession,
  segments: readonly PlanSegment[],
  saved: SavedPlan,
): PlanSession | null {
  if (segments.some((one) => isRun(one) && zoneNumber(one.zone) >= zoneNumber(zone))) return null
  const other = runOf([...segments], saved, { slot })
  return { ...other, purpose: EASY_RUNS[other.zone!] ?? sessionTypeLabel(other) }
}

/** Null if a segment isn't valid, or if none is a run */
function edited(session: PlanSession, change: Record<string, unknown>, saved: SavedPlan): PlanSession | null {
  const [only] = session.segments ?? []
  const requested = Array.isArray(change.segments)
    ? change.segments
    : [{ ...only, distanceKm: change.distanceKm }]
  const segments = requested.flatMap((segment) => segmentFrom(segment, saved) ?? [])
  if (segments.length < requested.length || segments.every(({ kind }) => kind === 'technique')) return null
  const { distanceKm, durationMin } = runOf(segments, saved, {})
  const isAlwaysSame = session.sessionRole === 'KEY' || !session.zone
  const other = isAlwaysSame
    ? null
    : (asHarderSession(session, segments, saved) ?? asEasierSession(session, segments, saved))
  return { ...(other ?? { ...session, segments, distanceKm, durationMin }), userEdited: true }
}

/** Returns how many calendar sessions and proposals were updated, or an error code. */
export function editSession(
  world: World,
  saved: SavedPlan,
  change: Record<string, unknown>,
): number | string {
  const date = String(change.date)
  const index = Number(change.index)
  const day = planDayOn(saved.plan, date)
  const session = day?.sessions[index]
  if (!day || !session) return 'plan-session-not-found'
  if (date < todayOf(world, saved.userId)) return 'plan-day-in-past'
  if (session.activityType !== 'RUN' || session.purpose === '比赛') return 'plan-session-not-editable'
  const isRestored = change.restoreCoach === true
  const after = isRestored
    ? sessionWithKey(saved, keyOf(saved, session), saved.first)
    : edited(session, change, saved)
  if (!after) return isRestored ? 'plan-session-not-found' : 'plan-session-invalid'
  const refreshed = refreshSession(world, saved, session, after)
  changePlanDays(saved, new Map([[date, day.sessions.map((one, at) => (at === index ? after : one))]]), {
    source: isRestored ? 'RESTORE' : 'SELF',
    at: world.now().toISOString(),
  })
  return refreshed
}
