import type { TrainSetDetails, TrainTaskNode } from '../../src/lib/api/records.ts'
import { singleRepeatBlock } from '../../src/training/workout/tree.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { adjusted } from '../plans/single.ts'
import { round } from '../numbers.ts'
import { numberIn, secondsPerKm } from '../figures/words.ts'

/** A planned session as the runner would rather have it: fewer repeats, or fewer kilometres */

const ASKS_FOR_LESS =
  /(减|砍|缩|少(跑|做|练|安?排)?|降)(掉|到|成|去)?.{0,4}(组|公里|点|一半|\d)|(?<!最)短(一)?(点|些)|(只[跑做练]|[改换变]成).{0,3}(组|公里|\d)|太[长难累重多]|跑不了\d|跑一半|不想跑|小时以内|只[跑做练]/

/** 少跑 5 公里 is so much less, 减到 4 组 so much. */
function wanted(question: string, unit: string, now: number): number | null {
  const amount = String.raw`(\d+|[一两二三四五六七八九十])${unit}`
  if (/一半|半程/.test(question)) return Math.round(now / 2)
  const [, share] = /(\d+)%/.exec(question) ?? []
  if (share) return Math.round(now * (1 - Number(share) / 100))
  const less = new RegExp(String.raw`(?:[减砍]掉?|少[跑做练]?)${amount}`).exec(question)
  if (less) return now - numberIn(less[1]!)
  const told = [...question.matchAll(new RegExp(amount, 'g'))].at(-1)
  const become = numberIn(/(?:[到成]\D{0,2}|(?<!想)跑)(\d+)/.exec(question)?.[1] ?? told?.[1] ?? '')
  // 跑不了 28 公里 says what it is now.
  return become > 0 && become !== now ? become : null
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

/** As far as one gets in 一小时 or 40 分钟 */
function kmWithin(question: string, { paceRange }: TrainSetDetails): number | null {
  const [, hours, half, minutes] = /(\d|一|两)个?小时(半)?|(\d+)分钟/.exec(question) ?? []
  const time = minutes ? Number(minutes) : hours ? numberIn(hours) * 60 + (half ? 30 : 0) : 0
  return time && paceRange ? Math.round((time * 60) / secondsPerKm(paceRange)) : null
}

const LESS = 0.8
const MORE = 1.1

/** 加到 32 公里 is so much, 加 5 公里 so much more. */
function longerBy(question: string, now: number): number {
  const [, to] = /(?:[加提增涨]|[改换变])[到成].{0,3}?(\d+)/.exec(question) ?? []
  if (to) return Number(to)
  const [, more] = /(?:加|多)[跑练]?(\d+|[一两二三四五])(?:公里|$)/.exec(question) ?? []
  return more ? now + numberIn(more) : Math.max(now + 1, Math.round(now * MORE))
}

const named = ({ name }: TrainSetDetails, km: number) => name?.replace(/[\d.]+(?= 公里)/, String(km))

/** Of repeats one more, else some kilometres; null where it has neither */
export function longer(details: TrainSetDetails, asked: string): TrainSetDetails | null {
  const { trainTask } = details
  const question = asked.replaceAll(/\s/g, '')
  const repeats = trainTask && singleRepeatBlock(trainTask)?.repeats
  if (repeats) {
    const [, told] = [...question.matchAll(/(\d+|[一两二三四五六七八九十])组/g)].at(-1) ?? []
    const reps = told && !/加.{0,2}组|多.{0,2}组/.test(question) ? numberIn(told) : repeats + 1
    return reps > repeats ? adjusted(details, { reps }) : null
  }
  const before = trainTask ? treeDistanceKm(trainTask) : 0
  const km = longerBy(question, before)
  return trainTask && before && km > before
    ? { ...details, name: named(details, km), trainTask: withKm(trainTask, km) }
    : null
}

/** Null where the question doesn't ask for less of it */
export function shorter(details: TrainSetDetails, asked: string): TrainSetDetails | null {
  const { trainTask } = details
  const question = asked.replaceAll(/\s/g, '')
  if (!trainTask || !ASKS_FOR_LESS.test(question)) return null
  const repeats = singleRepeatBlock(trainTask)?.repeats
  if (repeats && !/公里/.test(question)) {
    const reps = wanted(question, '组', repeats) ?? repeats - 1
    return reps > 0 && reps < repeats ? adjusted(details, { reps }) : null
  }
  const before = treeDistanceKm(trainTask)
  const km = kmWithin(question, details) ?? wanted(question, '公里', before) ?? Math.round(before * LESS)
  if (km <= 0 || km >= before) return null
  return { ...details, name: named(details, km), trainTask: withKm(trainTask, km) }
}
