import type { TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { positiveNumberOrNull } from '@/lib/checks'
import { leadingFigure, repsText, sessionFacts } from '@/training/session/facts'
import { distance, paceClockText, quantityText } from '@/training/quantities'
import { isAroundWork, singleRepeatBlock } from '@/training/workout/sport'
import { walkWorkout } from '@/training/workout/walk'
import type { PaceRange } from '../model/pace-bars'

/** Whether a run went as it was planned, in one line. */

/** What the session is run for: its repeats, or the one stretch between warm-up and cool-down */
function workOf(task: TrainTaskNode | null | undefined): TrainTaskNode | undefined {
  const block = singleRepeatBlock(task)
  if (block) return block.work
  const steps: TrainTaskNode[] = []
  walkWorkout(task, ({ node }) => void (isAroundWork(node) || steps.push(node)))
  return steps.length === 1 ? steps[0] : undefined
}

/** Of the work; null where only a zone was named */
export function plannedPace(details: TrainSetDetails | null | undefined): PaceRange | null {
  const { intensityType, intensityValue } = workOf(details?.trainTask) ?? {}
  const [from, to] = [positiveNumberOrNull(intensityValue?.from), positiveNumberOrNull(intensityValue?.to)]
  const isPace = intensityType === 'RUNNING_PACE' && intensityValue?.mode === 'ABSOLUTE'
  return isPace && from && to ? [Math.min(from, to), Math.max(from, to)] : null
}

/** What was run, as far as it is known */
export interface RunResult {
  km: number | null
  /** Of the whole way, and of the reps alone; seconds per kilometre */
  pace: number | null
  repPace: number | null
  repCount: number
}

function paceOutcome(pace: number, [fastest, slowest]: PaceRange): string {
  const seconds = Math.round(pace)
  if (seconds < fastest) return `快 ${fastest - seconds} 秒`
  return seconds > slowest ? `慢 ${seconds - slowest} 秒` : '在计划内'
}

/** Below this share of the way, or of a kilometre, nobody asks where the rest went. */
const LIKE = 0.05

function amountOutcome(planned: number, run: number | null): string | null {
  if (!planned || !run) return null
  const more = run - planned
  if (Math.abs(more) <= Math.max(0.5, planned * LIKE)) return null
  return `${more > 0 ? '多' : '少'} ${quantityText(distance(Number(Math.abs(more).toFixed(1))))}`
}

export interface PlanOutcome {
  /** 6 × 1000 米 · 3'49–3'53 */
  plan: string
  /** 组均 3'53，在计划内; empty where nothing can be compared */
  outcome: string
}

export function planOutcome(details: TrainSetDetails | null | undefined, run: RunResult): PlanOutcome {
  const facts = sessionFacts(details)
  const { reps, stretch, km, pace } = facts
  const amount = reps ? repsText(reps) : leadingFigure(facts)
  const plan = [typeof amount === 'string' ? amount : amount && quantityText(amount), pace?.value]

  const range = pace && plannedPace(details)
  const isPart = Boolean(reps ?? stretch)
  const done = isPart ? run.repPace : run.pace
  const missing = reps && run.repCount ? reps.count - run.repCount : 0
  const outcome = [
    done && range && `${reps ? '组均 ' : ''}${paceClockText(done)}，${paceOutcome(done, range)}`,
    missing ? `${missing > 0 ? '少' : '多'} ${Math.abs(missing)} 组` : amountOutcome(km, run.km),
  ].filter(Boolean)
  const isKnown = run.km && km
  return {
    plan: plan.filter(Boolean).join(' · '),
    outcome: outcome.join('，') || (isKnown ? '按计划跑完' : ''),
  }
}
