import { type TrainSetDetails, type TrainTaskNode } from '@/lib/api/records'
import { sumOf, trimmedText } from '@/lib/checks'
import { distance, quantityText, timeSpan, type Quantity } from '../quantities'
import { isCooldownStep, isWarmupStep } from '../workout/tree'
import { isPlaceholderSessionName, parseWhyField } from '../workout/coach-words'
import { strengthCategoryLabel } from '../workout/sport'
import { strengthPlanOf, taskLoad, type StrengthPlan } from '../workout/targets'
import { areStrides, stretchOfStep } from '../workout/strides'
import { trainTaskTotals, treeDistanceKm, walkWorkout } from '../workout/walk'
import { sessionPace } from './display'
import {
  amountOf,
  amountPattern,
  repetitionsOf,
  repsFigure,
  repsText,
  tellsReps,
  type SessionReps,
} from './reps'

/**
 * What there is to say of a planned session, in values. Rows, chips, heads and the large figure of the day choose among
 * them, so that one session reads the same wherever it stands.
 */
export interface SessionFacts {
  /** Null for one that nobody has named */
  title: string | null
  /** What the workout is built around, kind after kind: 6 × 1000 米; null without any */
  reps: readonly SessionReps[] | null
  /** Between them, where it is the same throughout */
  recovery: Quantity | null
  /** The recovery is so far, and not so long. */
  isJogged: boolean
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

type MaybeTask = TrainTaskNode | null | undefined

function stepsOf(task: MaybeTask) {
  const around: TrainTaskNode[] = []
  /** What is run once between them */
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
    isJogged,
    stretch: warmup || cooldown ? amountOf(only) : null,
    km: treeDistanceKm(task),
    whole: wholeOf(task, strength !== null, planCoach?.durationMin ?? 0),
    pace: sessionPace(details),
    sets: strength && setsOf(strength),
    exerciseCount: strength?.exercises.length ?? 0,
    // What stands around strides is the run itself.
    warmup: hasStrides ? null : amountOf(warmup),
    cooldown: hasStrides ? null : amountOf(cooldown),
  }
}

// ---- In figures and words ----

/** What the day turns on: 6×1000 米, 8 公里 of a tempo run, 13 组 */
export const leadingFigure = ({ reps, stretch, sets, whole }: SessionFacts): Quantity | null =>
  reps ? repsFigure(reps) : (stretch ?? sets ?? whole)

/** Beside a figure that is only part of it */
export const wholeLabel = ({ sets }: SessionFacts): string => (sets ? '时长' : '全程')

export const recoveryLabel = ({ isJogged }: SessionFacts): string => (isJogged ? '组间慢跑' : '组间恢复')

// ---- Beside a name ----

const tells = (name: string, amount: Quantity) =>
  new RegExp(`(?<![\\d.])${amountPattern(amount)}`, 'i').test(name)

/**
 * What a name leaves open: 恢复跑 is 8 公里, 间歇 is 6 × 1000 米, and 6 × 1000 米 is 12.9 公里 in all. Where a pace stands
 * beside it, too, it is what is run at that: 10 公里 of a long run of 27.
 */
export function amountNotInName(
  name: string,
  { reps, sets, stretch, whole }: SessionFacts,
  isPaced = false,
): string {
  if (reps && !tellsReps(name, reps)) return repsText(reps)
  const amount = sets ?? ((isPaced && stretch) || whole)
  return amount && !tells(name, amount) ? quantityText(amount) : ''
}

/** Nothing but its repeats, which the figure beside it says */
export const isNamedByReps = (name: string): boolean =>
  /^\d+\s*[×xX*]\s*[\d.]+\s*(?:米|公里|分钟|秒|k?m)?$/.test(name.trim())
