import type { TrainSetDetails, TrainTaskNode } from '../../src/lib/api/records.ts'
import { singleRepeatBlock } from '../../src/training/workout/tree.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { adjusted } from '../plans/single.ts'
import { round } from '../numbers.ts'
import { numberIn } from '../figures/question.ts'

/** A planned session as the runner would rather have it: fewer repeats, or fewer kilometres */

const ASKS_FOR_LESS =
  /(减|砍|缩|少(跑|做|练))(掉|到|成)?.{0,3}(组|公里|点|一半)|(?<!最)短(一)?(点|些)|(只[跑做]|[改换]成).{0,3}(组|公里)/

/** 少跑 5 公里 is so much less, 减到 4 组 so much. */
function wanted(question: string, unit: string, now: number): number | null {
  const amount = String.raw`(\d+|[一两二三四五六七八九十])${unit}`
  const less = new RegExp(String.raw`(?:[减砍]掉?|少[跑做练]?)${amount}`).exec(question)
  if (less) return now - numberIn(less[1]!)
  const told = [...question.matchAll(new RegExp(amount, 'g'))].at(-1)
  return told ? numberIn(told[1]!) : null
}

/** All that is taken off goes off the longest stretch. */
function withKm(task: TrainTaskNode, km: number): TrainTaskNode {
  const steps = task.children ?? [task]
  const lengthOf = (step: TrainTaskNode) => (step.children ? 0 : treeDistanceKm(step))
  const longest = steps.reduce((one, other) => (lengthOf(other) > lengthOf(one) ? other : one))
  const value = round(lengthOf(longest) - treeDistanceKm(task) + km, 1)
  const shortened = { ...longest, targetValue: { targetType: 'DISTANCE', value, unit: 'KM' } }
  if (!task.children) return shortened
  return { ...task, children: steps.map((step) => (step === longest ? shortened : step)) }
}

const USUAL_SHARE = 0.8

/** Null where the question doesn't ask for less of it */
export function shorter(details: TrainSetDetails, asked: string): TrainSetDetails | null {
  const { trainTask, name } = details
  const question = asked.replaceAll(/\s/g, '')
  if (!trainTask || !ASKS_FOR_LESS.test(question)) return null
  const repeats = singleRepeatBlock(trainTask)?.repeats
  if (repeats && !/公里/.test(question)) {
    const reps = wanted(question, '组', repeats) ?? repeats - 1
    return reps > 0 && reps < repeats ? adjusted(details, { reps }) : null
  }
  const before = treeDistanceKm(trainTask)
  const km = wanted(question, '公里', before) ?? Math.round(before * USUAL_SHARE)
  if (km <= 0 || km >= before) return null
  return { ...details, name: name?.replace(/[\d.]+(?= 公里)/, String(km)), trainTask: withKm(trainTask, km) }
}
