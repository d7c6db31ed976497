import { type TrainSetDetails, type TrainTaskNode } from '@/lib/api/records'
import { sumOf, trimmedText } from '@/lib/checks'
import { distance, quantityText, timeSpan, type Quantity } from '../quantities'
import { isCooldownStep, isWarmupStep } from '../workout/tree'
import { isPlaceholderSessionName, parseWhyField } from '../workout/coach-words'
import { isPlannedRun, strengthCategoryLabel } from '../workout/sport'
import { strengthPlanOf, taskLoad, type StrengthPlan } from '../workout/targets'
import { areStrides, stretchOfStep } from '../workout/strides'
import { trainTaskTotals, treeDistanceKm, walkWorkout } from '../workout/walk'
import { sessionPace } from './display'
import {
  amountPattern,
  nameIncludesReps,
  repetitionsOf,
  repsFigure,
  repsText,
  stepAmountOf,
  type SessionReps,
} from './reps'

/**
 * What is shown of a planned session, as values. Rows, chips, headings and the large figure of the day choose among
 * them, so that they agree with each other.
 */
export interface SessionFacts {
  /** The name, or else a description, purpose or category; null if there is none, or only a placeholder */
  title: string | null
  /** The repetitions of an interval workout: 6 × 1000 米; null for other workouts */
  reps: readonly SessionReps[] | null
  /** The recovery between repetitions; null if there is none, or if it isn't always the same */
  recovery: Quantity | null
  /** In a run, whether the first recovery is planned by distance, not by time */
  isJogged: boolean
  /** The main part, if it is a single step beside a warm-up or cool-down: 8 公里 of a tempo run of 12 */
  stretch: Quantity | null
  /** All kilometres that are planned by distance, for sums */
  km: number
  /** The total distance, time or load; null without any, or with both distances and times, which can't be added up */
  whole: Quantity | null
  /** The pace of the work, only for runs: 3'50–3'55 /公里 */
  pace: Quantity | null
  /** 13 组 or 3 轮 of exercises */
  sets: Quantity | null
  exerciseCount: number
  warmup: Quantity | null
  cooldown: Quantity | null
}

type MaybeTask = TrainTaskNode | null | undefined

function stepsOf(task: MaybeTask) {
  const around: TrainTaskNode[] = []
  /** Steps that aren't repeated, without warm-up, cool-down and recoveries */
  const own: TrainTaskNode[] = []
  const stretches: ReturnType<typeof stretchOfStep>[] = []
  walkWorkout(task, (step) => {
    const { node, isRepeated, isWarmupOrRest } = step
    stretches.push(stretchOfStep(step))
    if (isWarmupOrRest) around.push(node)
    else if (!isRepeated) own.push(node)
  })
  return {
    warmup: around.find(isWarmupStep),
    cooldown: around.find(isCooldownStep),
    own,
    hasStrides: areStrides(stretches),
  }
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

function wholeOf(task: MaybeTask, isStrength: boolean, coachMinutes: number): Quantity | null {
  const load = taskLoad(task)
  if (load) return { value: String(load.value), unit: 'TL' }
  const { km = 0, seconds = 0 } = trainTaskTotals(task) ?? {}
  // The seconds of a plank don't say how long the session takes.
  if (isStrength || !(km || seconds)) return coachMinutes ? timeSpan(coachMinutes * 60) : null
  if (km && seconds) return null
  return km ? distance(km) : timeSpan(seconds)
}

function setsOf({ exercises, rounds = 1 }: StrengthPlan): Quantity {
  if (rounds > 1) return { value: String(rounds), unit: '轮' }
  return { value: String(sumOf(exercises.map(({ sets }) => sets))), unit: '组' }
}

export function sessionFacts(details: TrainSetDetails | null | undefined): SessionFacts {
  const { trainTask: task, activityType, planCoach } = details ?? {}
  const strength = strengthPlanOf(task, activityType)
  const { warmup, cooldown, own, hasStrides } = stepsOf(task)
  const repetitions = strength || hasStrides ? null : repetitionsOf(task)
  const { reps = null, recovery = null, isJogged = false } = repetitions ?? {}
  const only = own.length === 1 && !reps ? own[0] : undefined
  return {
    title: titleOf(details ?? {}),
    reps,
    recovery,
    isJogged: isJogged && isPlannedRun(details ?? {}),
    stretch: warmup || cooldown ? stepAmountOf(only) : null,
    km: treeDistanceKm(task),
    whole: wholeOf(task, strength !== null, planCoach?.durationMin ?? 0),
    pace: sessionPace(details),
    sets: strength && setsOf(strength),
    exerciseCount: strength?.exercises.length ?? 0,
    // In a run with strides, the steps called warm-up and cool-down may be the run itself.
    warmup: hasStrides ? null : stepAmountOf(warmup),
    cooldown: hasStrides ? null : stepAmountOf(cooldown),
  }
}

// ---- In figures and words ----

/** The most important figure: 6×1000 米, 8 公里 of a tempo run, 13 组 */
export const leadingFigure = ({ reps, stretch, sets, whole }: SessionFacts): Quantity | null =>
  reps ? repsFigure(reps) : (stretch ?? sets ?? whole)

/** The label of the total when it is shown beside another figure */
export const sessionTotalLabel = ({ sets }: SessionFacts): string => (sets ? '时长' : '全程')

export const recoveryLabel = ({ isJogged }: SessionFacts): string => (isJogged ? '组间慢跑' : '组间恢复')

// ---- Beside a name ----

const namesAmount = (name: string, amount: Quantity) =>
  new RegExp(`(?:^|[^\\d.])${amountPattern(amount)}`, 'i').test(name)

/**
 * The amount that a name leaves out: 8 公里 for 恢复跑, 6 × 1000 米 for 间歇, and 12.9 公里 in all for 6 × 1000 米. If a pace is
 * shown beside it (`isPaced`), `stretch` is preferred to the total: 10 公里 of a long run of 27.
 */
export function amountNotInName(
  name: string,
  { reps, sets, stretch, whole }: SessionFacts,
  isPaced = false,
): string {
  if (reps && !nameIncludesReps(name, reps)) return repsText(reps)
  const amount = sets ?? ((isPaced && stretch) || whole)
  return amount && !namesAmount(name, amount) ? quantityText(amount) : ''
}

/** Whether the name is nothing but the repetitions: 6 × 1000 米 */
export const isNamedByReps = (name: string): boolean =>
  /^\d+\s*[×xX*]\s*[\d.]+\s*(?:米|公里|分钟|秒|k?m)?$/.test(name.trim())
