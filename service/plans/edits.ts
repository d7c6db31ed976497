import { isRecord, sumOf } from '../../src/lib/checks.ts'
import { REPEAT_LIMITS, SESSION_KM_LIMITS } from '../../src/plans/session/edits.ts'
import { todayOf } from '../people.ts'
import type { World } from '../world.ts'
import { refreshSession } from './calendar.ts'
import { changePlanDays, planDayOn } from './changes.ts'
import type { SavedPlan } from './library.ts'
import type { PlanSegment, PlanSession } from '../plan-maker/records.ts'
import { workAndJogsOf } from '../plan-maker/runs.ts'
import { refreshProposal } from './proposals.ts'
import { pacesOf } from './changed-week.ts'

/** Changes a run in the plan as the runner has edited it, or restores the coach's version. */

function segmentFrom(value: unknown, kept: SavedPlan): PlanSegment | null {
  if (!isRecord(value)) return null
  const segment = value as PlanSegment
  if (segment.kind === 'technique') return segment
  const { distanceKm, repeat = 1 } = segment
  const isRight =
    Number(distanceKm) > 0 &&
    distanceKm! <= SESSION_KM_LIMITS.max &&
    repeat >= 1 &&
    repeat <= REPEAT_LIMITS.max
  return isRight ? { ...segment, workPaceRange: pacesOf(segment, kept) } : null
}

/** Null if a segment isn't valid, or if none is a run */
function edited(session: PlanSession, change: Record<string, unknown>, kept: SavedPlan): PlanSession | null {
  const [only] = session.segments ?? []
  const requested = Array.isArray(change.segments)
    ? change.segments
    : [{ ...only, distanceKm: change.distanceKm }]
  const segments = requested.flatMap((segment) => segmentFrom(segment, kept) ?? [])
  const run = segments.filter(({ kind }) => kind !== 'technique')
  if (segments.length < requested.length || !run.length) return null
  const parts = workAndJogsOf(run, kept)
  return {
    ...session,
    segments,
    distanceKm: Math.round(sumOf(parts.map(({ km }) => km)) * 100) / 100,
    durationMin: Math.round(sumOf(parts.map(({ minutes }) => minutes))),
    userEdited: true,
  }
}

/** Returns how many calendar sessions and proposals were updated, or an error code. */
export function editSession(world: World, kept: SavedPlan, change: Record<string, unknown>): number | string {
  const date = String(change.date)
  const index = Number(change.index)
  const day = planDayOn(kept.plan, date)
  const session = day?.sessions[index]
  if (!day || !session) return 'plan-session-not-found'
  if (date < todayOf(world, kept.userId)) return 'plan-day-in-past'
  if (session.activityType !== 'RUN' || session.purpose === '比赛') return 'plan-session-not-editable'
  const isRestored = change.restoreCoach === true
  const after = isRestored ? planDayOn(kept.first, date)?.sessions[index] : edited(session, change, kept)
  if (!after) return isRestored ? 'plan-session-not-found' : 'plan-session-invalid'
  const refreshed =
    refreshSession(world, kept, date, session, after) + refreshProposal(world, kept, date, index, after)
  changePlanDays(kept, new Map([[date, day.sessions.map((one, at) => (at === index ? after : one))]]), {
    source: isRestored ? 'RESTORE' : 'SELF',
    at: world.now().toISOString(),
  })
  return refreshed
}
