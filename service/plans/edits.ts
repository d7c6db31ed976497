import { isRecord } from '../../src/lib/checks.ts'
import { REPEAT_LIMITS, SESSION_KM_LIMITS } from '../../src/plans/session/edits.ts'
import { sessionTypeLabel } from '../../src/training/session/texts.ts'
import { zoneNumber } from '../../src/training/workout/zone-names.ts'
import { todayOf } from '../people.ts'
import type { World } from '../world.ts'
import { refreshSession } from './calendar.ts'
import { changePlanDays, planDayOn } from './changes.ts'
import type { SavedPlan } from './library.ts'
import type { PlanSegment, PlanSession } from '../plan-maker/records.ts'
import { runOf, workKmOf } from '../plan-maker/runs.ts'
import { refreshProposal } from './proposals.ts'
import { pacesOf, zonePacesOf } from './changed-week.ts'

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

/** Fewer kilometres in all are only strides. */
const WORK_FROM_KM = 1
const EASY_RUNS: Record<string, string | undefined> = { Z1: '恢复跑', Z2: '有氧跑' }

/**
 * The run as another session, if harder work was added or removed again: 6 × 1500 米 in a recovery run need a name and a
 * pace of their own. Null if it is still the same session; a key session always is.
 */
function asOtherSession(
  { zone, sessionRole, slot }: PlanSession,
  segments: readonly PlanSegment[],
  kept: SavedPlan,
): PlanSession | null {
  if (sessionRole === 'KEY' || !zone) return null
  const before = zoneNumber(zone)
  const run = segments.filter(({ kind }) => kind !== 'technique')
  const harder = run.find((one) => zoneNumber(one.zone) > before && workKmOf(one) > WORK_FROM_KM)
  if (harder) {
    const workPaceRange = harder.workPaceRange ?? zonePacesOf(harder, kept)
    const pace = workPaceRange?.text
    const paces = { zone: harder.zone, pace, paceBand: pace }
    const work: PlanSegment = { ...harder, ...paces, segmentRole: 'work', workPaceRange }
    const now = segments.map((one) => (one === harder ? work : one))
    const other = runOf(now, kept, { slot, ...paces })
    return { ...other, purpose: sessionTypeLabel(other) }
  }
  if (run.some((one) => zoneNumber(one.zone) >= before)) return null
  const other = runOf([...segments], kept, { slot })
  return { ...other, purpose: EASY_RUNS[other.zone!] ?? sessionTypeLabel(other) }
}

/** Null if a segment isn't valid, or if none is a run */
function edited(session: PlanSession, change: Record<string, unknown>, kept: SavedPlan): PlanSession | null {
  const [only] = session.segments ?? []
  const requested = Array.isArray(change.segments)
    ? change.segments
    : [{ ...only, distanceKm: change.distanceKm }]
  const segments = requested.flatMap((segment) => segmentFrom(segment, kept) ?? [])
  if (segments.length < requested.length || segments.every(({ kind }) => kind === 'technique')) return null
  const { distanceKm, durationMin } = runOf(segments, kept, {})
  const now = asOtherSession(session, segments, kept) ?? { ...session, segments, distanceKm, durationMin }
  return { ...now, userEdited: true }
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
