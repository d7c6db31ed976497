import type { AiPlanSession, PlanSegment, SegmentRecovery } from '@/lib/api/plan-sessions'
import { clamp } from '@/lib/checks'
import { sessionTotalKm } from '@/training/session/texts'
import { paceRangeText, type PaceRange } from '@/training/inputs/pace-range'
import { zoneNumber } from '@/training/workout/zone-names'
import { isTechnique, repeatsOf, segmentsOfRun } from '@/training/plan/segments'

/** Changes to a run of the plan: its repeats and distances, and added stretches */

export type StepDirection = 1 | -1

interface Limits {
  min: number
  max: number
}
export const REPEAT_LIMITS: Limits = { min: 2, max: 50 }
export const REP_KM_LIMITS: Limits = { min: 0.1, max: 5 }
export const SESSION_KM_LIMITS: Limits = { min: 0.5, max: 60 }

const within = ({ min, max }: Limits, value: number) => clamp(value, min, max)

export const stepRepeats = (count: number, direction: StepDirection) =>
  within(REPEAT_LIMITS, Math.round(count) + direction)

/** Usual lengths of repeats, in metres */
const REP_METRES = [
  100, 150, 200, 300, 400, 500, 600, 800, 1000, 1200, 1500, 1600, 2000, 2500, 3000, 4000, 5000,
]
export function stepRepDistance(km: number, direction: StepDirection): number {
  const metres = Math.round(km * 1000)
  const next =
    direction > 0
      ? REP_METRES.find((other) => other > metres)
      : REP_METRES.filter((other) => other < metres).at(-1)
  return next === undefined ? within(REP_KM_LIMITS, km) : next / 1000
}

/** To the next half kilometre up to 3 km, beyond that to the next whole one */
export function stepDistance(km: number, direction: StepDirection): number {
  const step = direction > 0 ? (km >= 3 ? 1 : 0.5) : km > 3 ? 1 : 0.5
  const steps = km / step
  const next = direction > 0 ? Math.floor(steps + 1e-9) + 1 : Math.ceil(steps - 1e-9) - 1
  return Number(within(SESSION_KM_LIMITS, next * step).toFixed(2))
}

// ---- What is edited ----

interface SessionEdit {
  /** Empty if the run isn't divided into segments */
  segments: PlanSegment[]
  distanceKm: number
}

export const editOf = ({ segments, distanceKm }: AiPlanSession): SessionEdit => ({
  segments: [...(segments ?? [])],
  distanceKm: distanceKm ?? 0,
})

export const editedKm = ({ segments, distanceKm }: SessionEdit): number =>
  segments.length ? (sessionTotalKm({ segments }) ?? 0) : distanceKm

/** If the session has segments, its distance follows from them and isn't sent. */
export const sessionEditPayload = ({ segments, distanceKm }: SessionEdit) =>
  segments.length ? { segments } : { distanceKm }

/** Also removes the paces of individual repeats, which no longer apply. */
export const changeSegment = (
  segments: readonly PlanSegment[],
  index: number,
  change: Pick<PlanSegment, 'repeat' | 'distanceKm'>,
): PlanSegment[] =>
  segments.map((segment, at) => {
    if (at !== index) return segment
    const { repPaces: _, repSummary: __, ...rest } = segment as PlanSegment & { repSummary?: unknown }
    return { ...rest, ...change }
  })

// ---- Adding a stretch ----

export interface NewStretch {
  kind: 'repeat' | 'steady'
  zone: string
  repeat: number
  repKm: number
  steadyKm: number
  recovery: number
  pace: PaceRange | null
}

export const ADDABLE_ZONES = ['Z2', 'Z3', 'Z4', 'Z5', 'Z6', 'Z7'] as const

export const RECOVERIES: readonly { label: string; recovery: SegmentRecovery }[] = [
  { label: '慢跑 200 米', recovery: { mode: 'jog', distanceKm: 0.2 } },
  { label: '慢跑 400 米', recovery: { mode: 'jog', distanceKm: 0.4 } },
  { label: '站着歇 60 秒', recovery: { mode: 'stand', durationS: 60 } },
  { label: '站着歇 90 秒', recovery: { mode: 'stand', durationS: 90 } },
]

/** The zone of the repeats, or else the hardest zone of the run; Z1 can't be chosen for a stretch */
function usualZone({ segments }: SessionEdit, session: AiPlanSession): string {
  const run = segmentsOfRun({ segments })
  const hardest = run.reduce<PlanSegment | undefined>(
    (best, segment) => (zoneNumber(segment.zone) > zoneNumber(best?.zone) ? segment : best),
    undefined,
  )
  const repeated = run.find((segment) => repeatsOf(segment) > 1)
  const zone = repeated?.zone || hardest?.zone || session.zone || 'Z2'
  return zoneNumber(zone) < 2 ? 'Z2' : zone
}

export const newStretch = (edit: SessionEdit, session: AiPlanSession): NewStretch => ({
  kind: 'repeat',
  zone: usualZone(edit, session),
  repeat: 6,
  repKm: 0.2,
  steadyKm: 1,
  recovery: 0,
  pace: null,
})

/** From this zone on, an added stretch counts as work even if it isn't repeated. */
const FIRST_WORK_ZONE = 3

function segmentOf({ kind, zone, repeat, repKm, steadyKm, recovery, pace }: NewStretch): PlanSegment {
  return {
    zone,
    ...(kind === 'repeat'
      ? { distanceKm: repKm, repeat, recovery: { ...RECOVERIES[recovery]!.recovery } }
      : {
          distanceKm: steadyKm,
          ...(zoneNumber(zone) >= FIRST_WORK_ZONE && { segmentRole: 'work' }),
        }),
    ...(pace && { pace: `${paceRangeText(pace)}/km` }),
  }
}

const isWork = (segment: PlanSegment) => repeatsOf(segment) > 1 || segment.segmentRole === 'work'

/** Before the cool-down or, if there is none, at the end */
function indexForNew(segments: readonly PlanSegment[]): number {
  const run = segments.filter((segment) => !isTechnique(segment))
  const last = run.at(-1)
  const isCooldown = last?.segmentRole === 'cooldown' || (last && !isWork(last) && run.some(isWork))
  return run.length > 1 && isCooldown ? segments.indexOf(last!) : segments.length
}

export function addStretch(edit: SessionEdit, session: AiPlanSession, stretch: NewStretch): PlanSegment[] {
  const { zone, pace } = session
  const whole = { zone: zone || 'Z2', distanceKm: edit.distanceKm, ...(pace && { pace }) }
  const segments = edit.segments.length ? edit.segments : [whole]
  const index = indexForNew(segments)
  return [...segments.slice(0, index), segmentOf(stretch), ...segments.slice(index)]
}
