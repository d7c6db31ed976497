import type { TrainSetDetails, TrainTaskNode } from '@/lib/api/records'
import { leadingFigure, sessionFacts } from '@/training/session/facts'
import { repCount, repsText } from '@/training/session/reps'
import { distance, paceClockText, quantityText } from '@/training/quantities'
import { paceOfNode } from '@/training/workout/pace'
import { singleRepeatBlock } from '@/training/workout/tree'
import { walkWorkout } from '@/training/workout/walk'
import type { PlannedPaces } from '@/training/activity/pace-bars'

/** Whether a run went as it was planned, in one line. */

/** Null without a planned pace */
function rangeOf(node: TrainTaskNode): PlannedPaces | null {
  const planned = paceOfNode(node)
  return planned && [planned.fast, planned.slow]
}

/**
 * `reps`: the pace of the repeated part, which may be strides. `stretch`: the pace of what is run once between warm-up
 * and cool-down. Either is null if there are several such parts, none, or no planned pace.
 */
export function plannedPaces(details: TrainSetDetails | null | undefined) {
  const task = details?.trainTask
  const block = singleRepeatBlock(task)
  const stretches: TrainTaskNode[] = []
  walkWorkout(task, ({ node, isRepeated, isWarmupOrRest }) => {
    if (!isRepeated && !isWarmupOrRest) stretches.push(node)
  })
  return {
    reps: block && rangeOf(block.work),
    stretch: stretches.length === 1 ? rangeOf(stretches[0]!) : null,
  }
}

/** What was run, as far as it is known */
export interface RunResult {
  km: number | null
  /** `pace` of the whole run, `repPace` of the reps alone; in seconds per kilometre */
  pace: number | null
  repPace: number | null
  repCount: number
}

function paceOutcome(pace: number, [fastest, slowest]: PlannedPaces): string {
  const seconds = Math.round(pace)
  if (seconds < fastest) return `快 ${fastest - seconds} 秒`
  return seconds > slowest ? `慢 ${seconds - slowest} 秒` : '在计划内'
}

/** Differences up to this share of the planned distance, or up to half a kilometre, aren't mentioned. */
const TOLERANCE = 0.05

function amountOutcome(planned: number, run: number | null): string | null {
  if (!planned || !run) return null
  const more = run - planned
  if (Math.abs(more) <= Math.max(0.5, planned * TOLERANCE)) return null
  return `${more > 0 ? '多' : '少'} ${quantityText(distance(Number(Math.abs(more).toFixed(1))))}`
}

export interface PlanOutcome {
  /** 6 × 1000 米 · 3'49–3'53 */
  plan: string
  /** 组均 3'53，在计划内; empty if nothing can be compared */
  outcome: string
}

export function planOutcome(details: TrainSetDetails | null | undefined, run: RunResult): PlanOutcome {
  const facts = sessionFacts(details)
  const { reps, stretch, whole, pace } = facts
  const amount = reps ? repsText(reps) : leadingFigure(facts)
  const plan = [typeof amount === 'string' ? amount : amount && quantityText(amount), pace?.value]

  const done = (reps ?? stretch) ? run.repPace : run.pace
  const paces = plannedPaces(details)
  const range = pace && (reps ? paces.reps : paces.stretch)
  const missing = reps && run.repCount ? repCount(reps) - run.repCount : 0
  // If part of the session is planned by time, there is no total distance to compare.
  const km = whole?.unit === '公里' ? facts.km : 0
  const difference = missing
    ? `${missing > 0 ? '少' : '多'} ${Math.abs(missing)} 组`
    : amountOutcome(km, run.km)
  // `plan` may name only a part of the session: 7 公里 of a tempo run of 11.
  const isPart = !missing && difference !== null && amount !== whole
  const outcome = [
    done && pace && `${reps ? '组均' : '跑了'} ${paceClockText(done)}`,
    done && range && paceOutcome(done, range),
    isPart ? `比整节课 ${quantityText(whole!)}${difference}` : difference,
  ].filter(Boolean)
  return {
    plan: plan.filter(Boolean).join(' · '),
    outcome: outcome.join('，') || (km && run.km ? '按计划跑完' : ''),
  }
}
