/*
 * Turns a planned session into one leading figure and a few facts. The steps are first split into
 * the work and what surrounds it, and then three forms are tried in turn: repeats, a known
 * distance, and at last sets, time or the bare name. Repeats must come first, because such a run
 * can have a total distance too and would otherwise lead with that.
 */
import { formatPaceMarks, type Quantity } from '@/training/quantities'
import type { TrainTaskNode } from '@/lib/api/records'
import { isAroundWork, singleRepeatBlock } from '@/training/workout/sport'
import { taskDistanceKm, taskDurationSeconds, trainTaskShape } from '@/training/workout/targets'
import { walkWorkout } from '@/training/workout/walk'
import type { PlannedSession } from '@/training/days/sessions'
import { plannedKilometres, plannedTime, repsFigure, stepAmount } from '@/training/session/reps-figure'

/** What leads the first page: the figure that the day turns on, and the few that go with it. */
interface SessionLead {
  figure: Quantity
  facts: { label: string; value: Quantity }[]
  /** 热身 2.5 公里 and 放松 2 公里, as far as there are any */
  around: string[]
}

function stepsAroundWork(task: TrainTaskNode | null | undefined) {
  const around: string[] = []
  const work: TrainTaskNode[] = []
  walkWorkout(task, ({ node }) => {
    // A step around the work that has another name than these two lands in neither list, so it
    // can't be mistaken for work.
    if (!isAroundWork(node)) work.push(node)
    else if (node.name === '热身' || node.name === '放松') {
      // Distance is preferred; a warm-up by time falls back to the step's own amount, and one
      // without an amount isn't mentioned.
      const km = taskDistanceKm(node)
      const amount = km ? plannedKilometres(km) : stepAmount(node)
      if (amount) around.push(`${node.name} ${amount.value} ${amount.unit}`)
    }
  })
  return { around, work }
}

/** 3'50–3'55, without the marks of the seconds, which so large a figure doesn't need */
const paceOf = (session: PlannedSession, step?: TrainTaskNode): Quantity | null => {
  // An absolute pace needs both bounds; otherwise the pace of the session is used. The set merges
  // equal bounds, so 240 to 240 gives one pace and not a range.
  const { mode, from, to } = step?.intensityValue ?? {}
  const text =
    mode === 'ABSOLUTE' && from && to ? [...new Set([from, to])].map(formatPaceMarks).join('–') : session.pace
  return text ? { value: text.replaceAll('"', ''), unit: '' } : null
}

/**
 * Drops the facts without a value and keeps the order of the rest, so callers can list every
 * candidate.
 */
const known = (facts: readonly { label: string; value: Quantity | null }[]) =>
  facts.filter((fact): fact is SessionLead['facts'][number] => fact.value !== null)

export function sessionLead(session: PlannedSession): SessionLead {
  const { km, plan, isRun } = session
  const task = plan.details?.trainTask
  const { around, work } = stepsAroundWork(task)
  const whole = km > 0 ? plannedKilometres(km) : null

  const figure = isRun ? repsFigure(task) : null
  if (figure) {
    // Relies on `repsFigure` giving a figure only for a task in which `singleRepeatBlock` finds
    // its block. If the two disagreed, this line would throw.
    const { work: rep, recovery } = singleRepeatBlock(task)!
    return {
      figure,
      facts: known([
        { label: '每组配速', value: paceOf(session, rep) },
        {
          label: taskDistanceKm(recovery) ? '组间慢跑' : '组间恢复',
          value: recovery && stepAmount(recovery),
        },
        { label: '全程', value: whole },
      ]),
      around,
    }
  }

  // One work step leads only if something surrounds it: with 2 + 8 + 2 kilometres, 8 leads and 12
  // becomes 全程. With several work steps, or nothing around a single one, the whole distance leads.
  const main = work.length === 1 && around.length ? taskDistanceKm(work[0]) : null
  if (whole) {
    return {
      figure: main ? plannedKilometres(main) : whole,
      facts: known([
        { label: '配速', value: paceOf(session, work[0]) },
        { label: '全程', value: main ? whole : null },
      ]),
      around,
    }
  }
  // Reached only without a distance. Sets go before time, and the name is the last resort, so
  // there is always a figure.
  const { setCount, exercises } = trainTaskShape(task, { activityType: plan.details?.activityType })
  const seconds = taskDurationSeconds(task)
  return {
    figure: setCount
      ? { value: String(setCount), unit: '组' }
      : seconds
        ? plannedTime(seconds)
        : { value: session.name, unit: '' },
    facts: known([
      { label: '动作', value: exercises ? { value: String(exercises.length), unit: '个' } : null },
    ]),
    around: [],
  }
}
