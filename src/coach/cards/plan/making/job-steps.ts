import type { JobEvent } from '@/lib/api/jobs'
import { momentMillis } from '@/lib/time'

/** A step of a job, as the card shows it */
interface JobStep {
  label: string
  isDone: boolean
  /** Null until the step is done, or if the service has no times for it */
  seconds: number | null
}

/** Each step with the events that begin and end it */
const STEPS: readonly [label: string, begins: string | null, ends: readonly string[]][] = [
  ['准备上下文', 'input_loaded.completed', ['training_query_built.completed']],
  ['提炼要求', 'requirements_started.started', ['requirements_completed.completed']],
  ['设计方案', 'candidate_design_started.started', ['candidate_design_completed.completed']],
  ['生成计划', 'final_plan_started.started', ['final_plan_completed.completed']],
  [
    '评估修订',
    'plan_review_started.started',
    ['plan_review_completed.completed', 'planning_completed.completed'],
  ],
  ['校验结构', 'validation_started.started', ['validation_completed.completed']],
  ['保存草案', null, ['generated_plan_saved']],
]

/** Some event types have one more part: `plan.engine.input_loaded.completed`. */
const nameOf = ({ eventType }: JobEvent) => eventType.replace(/^plan\.(?:[^.]+\.(?=[^.]+\.))?/, '')

/** The steps so far. The last of them is the current one, unless all are done. */
export function jobSteps(events: readonly JobEvent[]): JobStep[] {
  const times = new Map<string, number>()
  for (const event of events) {
    const name = nameOf(event)
    if (!times.has(name)) times.set(name, momentMillis(event.createdAt))
  }
  let before: number | undefined
  const steps = STEPS.flatMap(([label, begins, ends]) => {
    const end = ends.map((name) => times.get(name)).find((time) => time !== undefined)
    const start = times.get(begins ?? '') ?? (end === undefined ? undefined : before)
    before = end ?? start ?? before
    if (start === undefined && end === undefined) return []
    const seconds = end === undefined || start === undefined ? Number.NaN : (end - start) / 1000
    return { label, isDone: end !== undefined, seconds: seconds >= 0 ? seconds : null }
  })
  const last = steps.at(-1)
  const next = STEPS[STEPS.findIndex(([label]) => label === last?.label) + 1]
  return next && last?.isDone !== false ? [...steps, { label: next[0], isDone: false, seconds: null }] : steps
}

/** 12.3s, 2m05s */
export function stepTime(seconds: number): string {
  const tenths = Math.round(seconds * 10) / 10
  if (tenths < 60) return `${tenths.toFixed(1)}s`
  const whole = Math.round(seconds)
  return `${Math.floor(whole / 60)}m${String(whole % 60).padStart(2, '0')}s`
}
