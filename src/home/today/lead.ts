import { formatPaceMarks, type Quantity } from '@/training/quantities'
import type { TrainTaskNode } from '@/lib/api/records'
import { isAroundWork, singleRepeatBlock } from '@/training/workout/sport'
import { taskDistanceKm, taskDurationSeconds, trainTaskShape } from '@/training/workout/targets'
import { walkWorkout } from '@/training/workout/walk'
import type { PlannedSession } from '@/calendar/days/sessions'
import { plannedKmText } from '@/calendar/days/day-text'

/** What leads the first page: the figure that the day turns on, and the few that go with it. */
export interface SessionLead {
  figure: Quantity
  facts: { label: string; value: Quantity }[]
  /** 热身 2.5 公里 and 放松 2 公里, as far as there are any */
  around: string[]
}

const LONGEST_IN_METRES = 3
const kilometres = (km: number): Quantity => ({ value: plannedKmText(km), unit: '公里' })
const timed = (seconds: number): Quantity =>
  seconds % 60 ? { value: String(seconds), unit: '秒' } : { value: String(seconds / 60), unit: '分' }

/** 1000 米, 5 公里, 90 秒 */
function amountOf(step: TrainTaskNode): Quantity | null {
  const km = taskDistanceKm(step)
  if (km)
    return km < LONGEST_IN_METRES ? { value: String(Math.round(km * 1000)), unit: '米' } : kilometres(km)
  const seconds = taskDurationSeconds(step)
  return seconds ? timed(seconds) : null
}

function stepsAroundWork(task: TrainTaskNode | null | undefined) {
  const around: string[] = []
  const work: TrainTaskNode[] = []
  walkWorkout(task, ({ node }) => {
    if (!isAroundWork(node)) work.push(node)
    else if (node.name === '热身' || node.name === '放松') {
      const km = taskDistanceKm(node)
      const amount = km ? kilometres(km) : amountOf(node)
      if (amount) around.push(`${node.name} ${amount.value} ${amount.unit}`)
    }
  })
  return { around, work }
}

/** 3'50–3'55, without the marks of the seconds, which so large a figure doesn't need */
const paceOf = (session: PlannedSession, step?: TrainTaskNode): Quantity | null => {
  const { mode, from, to } = step?.intensityValue ?? {}
  const text =
    mode === 'ABSOLUTE' && from && to ? [...new Set([from, to])].map(formatPaceMarks).join('–') : session.pace
  return text ? { value: text.replaceAll('"', ''), unit: '' } : null
}

const known = (facts: readonly { label: string; value: Quantity | null }[]) =>
  facts.filter((fact): fact is SessionLead['facts'][number] => fact.value !== null)

export function sessionLead(session: PlannedSession): SessionLead {
  const { km, plan, isRun } = session
  const task = plan.details?.trainTask
  const { around, work } = stepsAroundWork(task)
  const whole = km > 0 ? kilometres(km) : null

  const block = isRun ? singleRepeatBlock(task) : null
  const rep = block && amountOf(block.work)
  if (block && rep) {
    const rest = block.recovery && amountOf(block.recovery)
    return {
      figure: { value: `${block.repeats}×${rep.value}`, unit: rep.unit },
      facts: known([
        { label: '每组配速', value: paceOf(session, block.work) },
        { label: taskDistanceKm(block.recovery) ? '组间慢跑' : '组间恢复', value: rest },
        { label: '全程', value: whole },
      ]),
      around,
    }
  }

  const main = work.length === 1 && around.length ? taskDistanceKm(work[0]) : null
  if (whole) {
    return {
      figure: main ? kilometres(main) : whole,
      facts: known([
        { label: '配速', value: paceOf(session, work[0]) },
        { label: '全程', value: main ? whole : null },
      ]),
      around,
    }
  }
  const { setCount, exercises } = trainTaskShape(task, { activityType: plan.details?.activityType })
  const seconds = taskDurationSeconds(task)
  return {
    figure: setCount
      ? { value: String(setCount), unit: '组' }
      : seconds
        ? timed(seconds)
        : { value: session.name, unit: '' },
    facts: known([
      { label: '动作', value: exercises ? { value: String(exercises.length), unit: '个' } : null },
    ]),
    around: [],
  }
}
