import type { TrainSetDetails, TrainTaskNode } from '../../../src/lib/api/records.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { singleRepeatBlock } from '../../../src/training/workout/tree.ts'
import { treeDistanceKm } from '../../../src/training/workout/walk.ts'
import type { Amount } from '../../figures/parsed-question.ts'
import { secondsPerKm } from '../../figures/words.ts'
import { round } from '../../numbers.ts'
import { adjusted } from '../../plans/single.ts'

/** A planned run as the runner would rather have it: as long, as often and as fast as he says */

export interface Size {
  amount: Amount | null
  isMore: boolean
  /** Seconds a kilometre */
  pace: number | null
}

const SOME = { less: 0.8, more: 1.1 }

/** 减到 24 says what it becomes, 减掉 6 what goes; some of it where neither is said */
export function becomes(now: number, { amount, isMore }: Size): number {
  if (!amount) return now * (isMore ? SOME.more : SOME.less)
  const value = amount.unit === 'percent' ? (now * amount.value) / 100 : amount.value
  return amount.isBy ? now + (isMore ? value : -value) : value
}

// ---- Longer, shorter ----

export const kmOf = ({ trainTask }: TrainSetDetails) => treeDistanceKm(trainTask)
const paceOf = ({ paceRange }: TrainSetDetails) => secondsPerKm(paceRange ?? '')

/** What it is made of; strides after a run aren't. */
export const repeatsIn = ({ trainTask, name }: TrainSetDetails) =>
  name?.includes(' + ') ? null : singleRepeatBlock(trainTask)

/** All goes off the longest stretch. */
function withKm(task: TrainTaskNode, more: number): TrainTaskNode {
  const steps = task.children ?? [task]
  const lengthOf = (step: TrainTaskNode) => (step.children ? 0 : treeDistanceKm(step))
  const longest = steps.reduce((one, other) => (lengthOf(other) > lengthOf(one) ? other : one))
  const value = round(lengthOf(longest) + more, 1)
  const sized = { ...longest, targetValue: { targetType: 'DISTANCE', value, unit: 'KM' } }
  return task.children ? { ...task, children: steps.map((step) => (step === longest ? sized : step)) } : sized
}

/** So many kilometres; repeats become fewer or more. */
export function longerBy(details: TrainSetDetails, more: number): TrainSetDetails {
  const repeats = repeatsIn(details)
  if (repeats) {
    const each = treeDistanceKm({ kind: 'GROUP', children: repeats.steps })
    const reps = Math.max(1, Math.round(repeats.repeats + more / each))
    return reps === repeats.repeats ? details : adjusted(details, { reps })
  }
  // 节奏跑 5 公里 is called by the stretch between warming up and cooling down.
  const name = details.name?.replace(/[\d.]+(?= 公里)/, (now) => String(round(Number(now) + more, 1)))
  return more ? { ...details, name, trainTask: withKm(details.trainTask!, more) } : details
}

/** Half a kilometre matters only in a short run. */
export const inSteps = (km: number) => (km > 10 ? Math.round(km) : Math.round(km * 2) / 2)

/** Nobody runs more than twice of what was planned. */
const MOST = 2

function withAmount(details: TrainSetDetails, size: Size): TrainSetDetails {
  const { amount, isMore } = size
  const km = kmOf(details)
  const sets = singleRepeatBlock(details.trainTask)?.repeats
  if (sets && (amount ? amount.unit === 'reps' : repeatsIn(details))) {
    const reps = amount ? becomes(sets, size) : sets + (isMore ? 1 : -1)
    return reps > 0 && reps !== sets ? adjusted(details, { reps }) : details
  }
  const minutesPerKm = amount?.unit === 'minutes' ? paceOf(details) / 60 : 1
  if (!km || !minutesPerKm || amount?.unit === 'reps') return details
  const wanted = becomes(km * minutesPerKm, size) / minutesPerKm
  const rounded = amount?.unit === 'km' ? wanted : inSteps(wanted)
  return rounded > 0 && rounded <= km * MOST ? longerBy(details, round(rounded - km, 1)) : details
}

// ---- Faster, slower ----

function withPace(details: TrainSetDetails, { amount, isMore, pace }: Size): TrainSetDetails {
  const isPace = amount?.unit === 'secondsPerKm'
  const wanted = isPace && !amount.isBy ? amount.value : pace
  const by = isPace ? (isMore ? -amount.value : amount.value) : 0
  const paceRange = wanted
    ? `${formatClockDuration(wanted)}-${formatClockDuration(wanted)}`
    : by &&
      details.paceRange?.replaceAll(/(\d+)[':](\d\d)/g, (_, minutes: string, seconds: string) =>
        formatClockDuration(Number(minutes) * 60 + Number(seconds) + by),
      )
  return paceRange ? adjusted(details, { paceRange }) : details
}

/** What was written of its old length or pace holds no more, and it is another session than the plan's. */
export function withOwnNotes(details: TrainSetDetails, before: TrainSetDetails): TrainSetDetails {
  if (details === before || !details.planCoach) return details
  const secondsOf = (one: TrainSetDetails) => kmOf(one) * paceOf(one)
  const { detail: _, progression: __, durationMin, ...notes } = details.planCoach
  const minutes = Math.round(((durationMin ?? 0) * secondsOf(details)) / secondsOf(before))
  return { ...details, planCoach: { ...notes, ...(minutes && { durationMin: minutes }) } }
}

/** Null where nothing of it would change */
export function resized(details: TrainSetDetails, size: Size): TrainSetDetails | null {
  const isOfPace = size.amount ? size.amount.unit === 'secondsPerKm' : size.pace !== null
  const made = withPace(isOfPace ? details : withAmount(details, size), size)
  return made === details ? null : withOwnNotes(made, details)
}
