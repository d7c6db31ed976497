import type { TrainSetDetails, TrainTaskNode } from '../../../src/lib/api/records.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { singleRepeatBlock } from '../../../src/training/workout/tree.ts'
import { treeDistanceKm } from '../../../src/training/workout/walk.ts'
import type { Amount } from '../../figures/parsed-question.ts'
import { secondsPerKm } from '../../figures/words.ts'
import { round } from '../../numbers.ts'
import { withOverride } from '../../plans/adjustable.ts'

/** Changes a planned run as the runner wants it: its length, its repeats or its pace. */

export interface SizeChange {
  amount: Amount | null
  isMore: boolean
  /** Seconds a kilometre */
  pace: number | null
}

const SOME = { less: 0.8, more: 1.1 }

/** 减到 24 names the new value, 减掉 6 the difference. By default, the value falls by a fifth or rises by a tenth. */
export function resizedValue(now: number, { amount, isMore }: SizeChange): number {
  if (!amount) return now * (isMore ? SOME.more : SOME.less)
  const value = amount.unit === 'percent' ? (now * amount.value) / 100 : amount.value
  return amount.isBy ? now + (isMore ? value : -value) : value
}

// ---- Longer, shorter ----

export const kmOf = ({ trainTask }: TrainSetDetails) => treeDistanceKm(trainTask)
const paceOf = ({ paceRange }: TrainSetDetails) => secondsPerKm(paceRange ?? '')

/** The repeats of an interval session; strides after an easy run don't count. */
export const repeatsIn = ({ trainTask, name }: TrainSetDetails) =>
  name?.includes(' + ') ? null : singleRepeatBlock(trainTask)

/** Only the longest step changes. */
function withKm(task: TrainTaskNode, more: number): TrainTaskNode {
  const steps = task.children ?? [task]
  const lengthOf = (step: TrainTaskNode) => (step.children ? 0 : treeDistanceKm(step))
  const longest = steps.reduce((one, other) => (lengthOf(other) > lengthOf(one) ? other : one))
  const value = round(lengthOf(longest) + more, 1)
  const sized = { ...longest, targetValue: { targetType: 'DISTANCE', value, unit: 'KM' } }
  return task.children ? { ...task, children: steps.map((step) => (step === longest ? sized : step)) } : sized
}

/** @param more in kilometres, negative if the run becomes shorter. Interval sessions get more or fewer repeats. */
export function lengthenedSession(details: TrainSetDetails, more: number): TrainSetDetails {
  const repeats = repeatsIn(details)
  if (repeats) {
    const each = treeDistanceKm({ kind: 'GROUP', children: repeats.steps })
    const reps = Math.max(1, Math.round(repeats.repeats + more / each))
    return reps === repeats.repeats ? details : withOverride(details, { reps })
  }
  // The distance in a name, such as 节奏跑 5 公里, leaves out warm-up and cool-down, so it changes by the same amount.
  const name = details.name?.replace(/[\d.]+(?= 公里)/, (now) => String(round(Number(now) + more, 1)))
  return more ? { ...details, name, trainTask: withKm(details.trainTask!, more) } : details
}

/** To half kilometres up to 10 km, to whole ones above */
export const roundedKm = (km: number) => (km > 10 ? Math.round(km) : Math.round(km * 2) / 2)

/** A new distance or duration of more than twice the planned one is ignored. */
const MAX = 2

function withAmount(details: TrainSetDetails, size: SizeChange): TrainSetDetails {
  const { amount, isMore } = size
  const km = kmOf(details)
  const sets = singleRepeatBlock(details.trainTask)?.repeats
  if (sets && (amount ? amount.unit === 'reps' : repeatsIn(details))) {
    const reps = amount ? resizedValue(sets, size) : sets + (isMore ? 1 : -1)
    return reps > 0 && reps !== sets ? withOverride(details, { reps }) : details
  }
  const minutesPerKm = amount?.unit === 'minutes' ? paceOf(details) / 60 : 1
  if (!km || !minutesPerKm || amount?.unit === 'reps') return details
  const wanted = resizedValue(km * minutesPerKm, size) / minutesPerKm
  const rounded = amount?.unit === 'km' ? wanted : roundedKm(wanted)
  return rounded > 0 && rounded <= km * MAX ? lengthenedSession(details, round(rounded - km, 1)) : details
}

// ---- Faster, slower ----

function withPace(details: TrainSetDetails, { amount, isMore, pace }: SizeChange): TrainSetDetails {
  const isPace = amount?.unit === 'secondsPerKm'
  const wanted = isPace && !amount.isBy ? amount.value : pace
  const by = isPace ? (isMore ? -amount.value : amount.value) : 0
  const paceRange = wanted
    ? `${formatClockDuration(wanted)}-${formatClockDuration(wanted)}`
    : by &&
      details.paceRange?.replaceAll(/(\d+)[':](\d\d)/g, (_, minutes: string, seconds: string) =>
        formatClockDuration(Number(minutes) * 60 + Number(seconds) + by),
      )
  return paceRange ? withOverride(details, { paceRange }) : details
}

/** Drops the plan's notes about the session's old length and pace, and adapts its duration. */
export function updateSessionNotes(details: TrainSetDetails, before: TrainSetDetails): TrainSetDetails {
  if (details === before || !details.planCoach) return details
  const secondsOf = (one: TrainSetDetails) => kmOf(one) * paceOf(one)
  const { detail: _, progression: __, durationMin, ...notes } = details.planCoach
  const minutes = Math.round(((durationMin ?? 0) * secondsOf(details)) / secondsOf(before))
  return { ...details, planCoach: { ...notes, ...(minutes && { durationMin: minutes }) } }
}

/** Null if nothing would change */
export function resizedSession(details: TrainSetDetails, size: SizeChange): TrainSetDetails | null {
  const isOfPace = size.amount ? size.amount.unit === 'secondsPerKm' : size.pace !== null
  const made = withPace(isOfPace ? details : withAmount(details, size), size)
  return made === details ? null : updateSessionNotes(made, details)
}
