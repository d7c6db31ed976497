import { type TrainSetDetails, type TrainTaskNode } from '@/lib/api/records'
import { trimmedText } from '@/lib/checks'
import { sumOf } from '@/lib/checks'
import { distance, EASY_PACE, paceClockText, quantityText, timeSpan, type Quantity } from '../quantities'
import { isAroundWork, singleRepeatBlock } from '../workout/tree'
import { isPlaceholderSessionName, paceFromText, parseWhyField } from '../workout/coach-words'
import { KEY_REP_MIN_KM, STRIDES_SHARE } from '../workout/zone-names'
import { normalizeSportType, strengthCategoryLabel } from '../workout/sport'
import {
  primaryTarget,
  strengthPlanOf,
  taskDistanceKm,
  taskDurationSeconds,
  taskLoad,
  type StrengthPlan,
} from '../workout/targets'
import { trainTaskTotals, treeDistanceKm, walkWorkout } from '../workout/walk'

/**
 * What there is to say of a planned session, in values. Rows, chips, heads and the large figure of the day choose among
 * them, so that one session reads the same wherever it stands.
 */
export interface SessionFacts {
  /** Null for one that nobody has named */
  title: string | null
  /** What the workout is built around: 6 × 1000 米 */
  reps: SessionReps | null
  /** The one stretch between warm-up and cool-down: 8 公里 of a tempo run of 12 */
  stretch: Quantity | null
  /** Whatever is planned by distance, for sums */
  km: number
  /** The whole way, else the whole time or load; null where a way and a time are mixed and have no honest sum */
  whole: Quantity | null
  /** Of the work: 3'50–3'55 /公里 */
  pace: Quantity | null
  /** 13 组 or 3 轮 of exercises */
  sets: Quantity | null
  exerciseCount: number
  warmup: Quantity | null
  cooldown: Quantity | null
}

export interface SessionReps {
  count: number
  /** Of a round, mostly one; empty where a step doesn't say how much */
  steps: readonly Quantity[]
  recovery: Quantity | null
  /** The recovery is so far, and not so long. */
  isJogged: boolean
}

type MaybeTask = TrainTaskNode | null | undefined

// ---- Steps ----

/** 2.5 公里, 400 米, 15 分钟 */
function amountOf(step: MaybeTask, kmInMetres = 1): Quantity | null {
  const km = taskDistanceKm(step)
  if (km) return km < kmInMetres ? { value: String(Math.round(km * 1000)), unit: '米' } : distance(km)
  const seconds = taskDurationSeconds(step)
  return seconds ? timeSpan(seconds) : null
}

/** Runners count repeats in metres: 1000 米, and 4000 米 where they were planned so. */
function repAmount(step: TrainTaskNode): Quantity | null {
  const target = primaryTarget(step)
  return amountOf(step, target?.targetType === 'DISTANCE' && target.unit === 'M' ? 10 : 3)
}

/** In kilometres, also what goes by time */
const lengthOf = (step: TrainTaskNode) => taskDistanceKm(step) ?? (taskDurationSeconds(step) ?? 0) / EASY_PACE

function stepsOf(task: MaybeTask) {
  const around: Record<string, TrainTaskNode> = {}
  /** What is run once between them */
  const own: TrainTaskNode[] = []
  let length = 0
  walkWorkout(task, ({ node, isRepeated, times }) => {
    length += times * lengthOf(node)
    if (isAroundWork(node)) around[trimmedText(node.name)] ??= node
    else if (!isRepeated) own.push(node)
  })
  return { warmup: around['热身'], cooldown: around['放松'], own, length }
}

function repsOf(task: MaybeTask, length: number) {
  const block = singleRepeatBlock(task)
  if (!block) return null
  const { repeats: count, recovery } = block
  const work = block.steps.filter((step) => step !== recovery)
  const round = sumOf(work.map(lengthOf))
  // Strides after a run are no interval session.
  if (round < KEY_REP_MIN_KM && count * round < length * STRIDES_SHARE) return null
  const steps = work.flatMap((step) => repAmount(step) ?? [])
  const reps: SessionReps = {
    count,
    steps: steps.length === work.length ? steps : [],
    recovery: amountOf(recovery),
    isJogged: taskDistanceKm(recovery) !== null,
  }
  return { reps, work: work.length === 1 ? work[0] : undefined }
}

// ---- The session ----

function titleOf(details: TrainSetDetails): string | null {
  const { trainTask: task, activityType, name, description, purpose, conditioningKind } = details
  const titles = [
    name,
    task?.name,
    parseWhyField(task?.description).text,
    parseWhyField(description).text,
    purpose,
    trimmedText(activityType).toUpperCase() === 'OTHER' ? strengthCategoryLabel(conditioningKind) : null,
  ]
  return titles.find((title) => !isPlaceholderSessionName(title))?.trim() ?? null
}

function paceOf(work: TrainTaskNode | undefined, paceRange: string | null | undefined): Quantity | null {
  const { mode, from, to } = work?.intensityValue ?? {}
  const isPace = work?.intensityType === 'RUNNING_PACE' && mode === 'ABSOLUTE' && from && to
  if (!isPace) return paceFromText(paceRange)
  return { value: [...new Set([from, to].map(paceClockText))].join('–'), unit: '/公里' }
}

function wholeOf(task: MaybeTask, isStrength: boolean, coachMinutes: number): Quantity | null {
  const load = taskLoad(task)
  if (load) return { value: String(load.value), unit: 'TL' }
  const { km = 0, seconds = 0 } = trainTaskTotals(task) ?? {}
  // The seconds of a plank are no training time.
  if (isStrength || !(km || seconds)) return coachMinutes ? timeSpan(coachMinutes * 60) : null
  if (km && seconds) return null
  return km ? distance(km) : timeSpan(seconds)
}

function setsOf({ exercises, rounds = 1 }: StrengthPlan): Quantity {
  if (rounds > 1) return { value: String(rounds), unit: '轮' }
  return { value: String(sumOf(exercises.map(({ sets }) => sets))), unit: '组' }
}

export function sessionFacts(details: TrainSetDetails | null | undefined): SessionFacts {
  const { trainTask: task, activityType, paceRange, planCoach } = details ?? {}
  const strength = strengthPlanOf(task, activityType)
  const { warmup, cooldown, own, length } = stepsOf(task)
  const { reps = null, work } = (!strength && repsOf(task, length)) || {}
  const only = own.length === 1 && !reps ? own[0] : undefined
  const isRun = normalizeSportType(activityType || 'RUN') === 'RUN'
  return {
    title: titleOf(details ?? {}),
    reps,
    stretch: warmup || cooldown ? amountOf(only) : null,
    km: treeDistanceKm(task),
    whole: wholeOf(task, strength !== null, planCoach?.durationMin ?? 0),
    pace: isRun ? paceOf(work ?? only, paceRange) : null,
    sets: strength && setsOf(strength),
    exerciseCount: strength?.exercises.length ?? 0,
    warmup: amountOf(warmup),
    cooldown: amountOf(cooldown),
  }
}

// ---- In figures and words ----

/** What the day turns on: 6×1000 米, 8 公里 of a tempo run, 13 组 */
export const leadingFigure = ({ reps, stretch, sets, whole }: SessionFacts): Quantity | null =>
  reps ? repsFigure(reps) : (stretch ?? sets ?? whole)

/** 6×1000 米; 8 组 where a round has several steps */
export function repsFigure({ count, steps: [step, another] }: SessionReps): Quantity {
  if (!step || another) return { value: String(count), unit: '组' }
  return { value: `${count}×${step.value}`, unit: step.unit }
}

/** 6 × 1000 米, 8 × (400 米 + 200 米) */
export function repsText({ count, steps }: SessionReps): string {
  const round = steps.map(quantityText).join(' + ')
  if (!round) return `${count} 组`
  return `${count} × ${steps.length > 1 ? `(${round})` : round}`
}

/** Beside a figure that is only part of it */
export const wholeLabel = ({ sets }: SessionFacts): string => (sets ? '时长' : '全程')

export const recoveryLabel = ({ isJogged }: SessionReps): string => (isJogged ? '组间慢跑' : '组间恢复')

// ---- Beside a name ----

/** 6 × 1000 米 needs no second 6 × 1000 米. */
export const tellsReps = (name: string, { count }: SessionReps): boolean =>
  new RegExp(`(?<!\\d)${count}\\s*(?:[×xX*]|组)`).test(name)
const tells = (name: string, { value, unit }: Quantity) =>
  new RegExp(`(?<![\\d.])${value}\\s*${unit}`).test(name)

/** What a name leaves open: 恢复跑 is 8 公里, 间歇 is 6 × 1000 米, and 6 × 1000 米 is 12.9 公里 in all. */
export function amountBeside(name: string, { reps, sets, whole }: SessionFacts): string {
  if (reps && !tellsReps(name, reps)) return repsText(reps)
  const amount = sets ?? whole
  return amount && !tells(name, amount) ? quantityText(amount) : ''
}

/** Nothing but its repeats, which the figure beside it says */
export const isNamedByReps = (name: string): boolean =>
  /^\d+\s*[×xX*]\s*[\d.]+\s*(?:米|公里|分钟|秒|k?m)?$/.test(name.trim())
