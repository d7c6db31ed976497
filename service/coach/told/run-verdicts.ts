/*
 * Gives verdicts on one run: whether it was easy, too fast, tiring, normal or as planned. Each
 * function weighs the run's pace, heart rate or repetitions against a yardstick, which is the
 * runner's easy range, their usual figures or the linked plan, and tells the verdict together with
 * the numbers behind it. Paces are seconds per kilometre, so a smaller number is faster and a
 * positive difference means slower. Where the yardstick is missing the answer is null, and the
 * order of the checks decides which yardstick applies.
 */
import { meanOf } from '../../../src/lib/checks.ts'
import { completionFeelingLabel } from '../../../src/training/body/feedback.ts'
import { plannedSession } from '../../../src/training/days/sessions.ts'
import { planEntryFromSchedule } from '../../../src/training/entries/plan-entries.ts'
import { easyHeartRate, easyPaces } from '../../figures/ability.ts'
import type { Glance, Run } from '../../figures/glance.ts'
import { inWords } from '../../figures/plan.ts'
import { isHard, repsOf } from '../../figures/which-run.ts'
import { paceText } from '../../figures/words.ts'
import { diaryOf } from '../../training/diary.ts'
import { feedbackOf } from '../../training/feedback.ts'
import { highestHeart, kmText } from './amounts.ts'
import { repsHeartTold } from './heart.ts'
import { courseOf, lostAfter, SAME_HEART, SAME_PACE, type Seen } from './seen-run.ts'
import { FADED } from './splits.ts'

/** Yes or no of one run: was it easy, too fast, normal, as planned */

const rangeText = ([fast, slowest]: readonly [number, number]) =>
  `${paceText(fast).replace('/公里', '')}–${paceText(slowest)}`

export function easyTold({ glance, run, kind, pace, heart }: Seen): string[] | null {
  const range = easyPaces(glance)
  const beats = heart ? `，心率${heart}` : ''
  // Stands before the range check, so a hard session gets its answer even when no easy range is
  // known.
  if (kind === 'race' || kind === 'reps' || kind === 'tempo')
    return [`不算，${run.entry.name}是强度课，平均${paceText(pace)}${beats}。`]
  if (!range) return null
  const limit = easyHeartRate(glance)
  // Pace is judged before heart rate: a run that was too fast is not easy, however low the heart
  // stayed. Running slower than the range still counts as easy.
  if (pace < range[0] - SAME_PACE)
    return [`不算，跑快了：平均${paceText(pace)}，你的轻松跑在${rangeText(range)}。`]
  // Without a limit or a measured heart rate this check is skipped, and pace alone decides.
  if (limit && heart && heart > limit + SAME_HEART)
    return [
      `配速算，心率高了一点：平均${heart}，轻松跑不过${limit}。`,
      `平均${paceText(pace)}，你的轻松跑在${rangeText(range)}。`,
    ]
  return [
    `算，平均${paceText(pace)}${beats}。`,
    `你的轻松跑在${rangeText(range)}${limit ? `，心率不过${limit}` : ''}。`,
  ]
}

export function tooFastTold(seen: Seen): string[] | null {
  const { glance, run, kind, pace, when } = seen
  if (kind === 'race' || kind === 'tempo' || kind === 'reps') {
    // Repetitions without a pace are dropped, so first and last below mean those that have one.
    const reps = repsOf(run).flatMap(({ paceSecPerKm }) => paceSecPerKm ?? [])
    // A first repetition at 240 and a last at 250 give 10 seconds lost. Without repetitions the
    // loss over the whole run stands in for it.
    const lost = reps.length ? Math.round(reps.at(-1)! - reps[0]!) : lostAfter(run)
    const told = reps.length ? `第一组${paceText(reps[0])}，最后一组${paceText(reps.at(-1))}` : courseOf(run)
    return [
      lost > FADED ? `开头快了，后面没守住：${told}。` : `不快，一直守得住：${told}。`,
      `说的是${when}的${run.entry.name}。`,
    ]
  }
  const range = easyPaces(glance)
  if (!range) return null
  // The tolerance keeps a pace just outside the range from being called fast; the slow end gets
  // the same margin below.
  const isFast = pace < range[0] - SAME_PACE
  // 是不是太慢了
  if (/慢/.test(glance.question.replaceAll('慢跑', '')))
    return [
      `${pace > range[1] + SAME_PACE ? '慢了点，没关系' : '不慢'}，平均${paceText(pace)}，你的轻松跑在${rangeText(range)}。`,
      `说的是${when}的${run.entry.name}。`,
    ]
  return [
    `${isFast ? '快了' : '不快'}，平均${paceText(pace)}，你的轻松跑${isFast ? '该' : ''}在${rangeText(range)}。`,
    `说的是${when}的${run.entry.name}。`,
  ]
}

/** 跑得轻松吗: by the heart, and by what was said of it */
export function effortTold({ glance, run, kind, heart, when }: Seen): string[] | null {
  const limit = easyHeartRate(glance)
  // Both numbers appear in the answer, so it can't be given without either.
  if (!heart || !limit) return null
  const isHardRun = kind === 'race' || kind === 'reps' || kind === 'tempo'
  // A hard session is never called easy, even if its average heart rate is under the limit, since
  // slow parts pull the average down.
  const level = isHardRun
    ? '不轻松，那是强度课'
    : heart <= limit
      ? '轻松'
      : heart <= limit + 2 * SAME_HEART
        ? '还行，不算太轻松'
        : '不轻松'
  const said = completionFeelingLabel(feedbackOf(glance.world).get(run.entry.id)?.completionFeeling)
  return [
    `${level}，平均心率${heart}，轻松跑不过${limit}。`,
    `说的是${when}的${run.entry.name}${said ? `，你自己填的是「${said}」` : ''}。`,
  ]
}

/** Of a race's second half, in per cent */
const USUALLY_LOST = 4

/**
 * The checks run from the narrowest question to the broadest: heart rate in repetitions, the
 * second half, the highest heart rate, the spread of repetitions, and last the comparison with the
 * runner's usual figures.
 */
export function normalTold({ glance, run, kind, pace, heart, usual, name }: Seen): string[] | null {
  const { question } = glance
  const isOfHeart = /心率/.test(question)
  const ofReps = isOfHeart && !/最高/.test(question) ? repsHeartTold(glance, run) : null
  if (ofReps) return ofReps
  if (/后半程/.test(question) || (kind === 'race' && !isOfHeart)) {
    const lost = lostAfter(run)
    // Losing 10 seconds at a pace of 300 is 3.3 per cent and within USUALLY_LOST; 15 seconds are 5
    // per cent and too much. This only matters once the loss exceeds FADED.
    const share = (100 * lost) / pace
    const verdict =
      lost <= FADED
        ? '正常，没掉速'
        : share <= USUALLY_LOST
          ? `正常，每公里慢${lost}秒，很多人后半程都这样`
          : `掉得多了点，每公里慢${lost}秒`
    return [`${verdict}。`, `${courseOf(run)}。`]
  }
  if (/最高/.test(question)) {
    const most = highestHeart(run)
    if (!most) return null
    // The same peak is normal in a race or hard run and suspicious in a slow one, so the kind of
    // run decides and not the number.
    return kind === 'race' || isHard(run)
      ? [`正常，跑快的时候冲到${most}很平常。`]
      : [`慢跑冲到${most}偏高，多半是手表没贴紧。`, '看平均心率更准。']
  }
  const reps = repsOf(run).flatMap(({ paceSecPerKm }) => paceSecPerKm ?? [])
  if (reps.length && !isOfHeart)
    return [
      `正常，${reps.length}组平均${paceText(meanOf(reps))}，最快和最慢差${Math.round(Math.max(...reps) - Math.min(...reps))}秒。`,
    ]
  // Heart rate or pace is picked once here, so the rest works on one pair of numbers, with the
  // unit following isOfHeart.
  const [own, mean] = isOfHeart ? [heart, usual?.heart] : [pace, usual?.pace]
  // A race is not measured against the usual heart rate, which it would exceed.
  if (isOfHeart && kind === 'race' && heart) return [`正常，比赛就该这么高，平均${heart}。`]
  if (!own || !mean) return null
  // Positive means a higher heart rate or a slower pace, which is why the wording below differs
  // for the two.
  const more = Math.round(own - mean)
  const text = (value: number) => (isOfHeart ? `心率${Math.round(value)}` : paceText(value))
  const level = isOfHeart
    ? `比平时${more > 0 ? '高' : '低'}${Math.abs(more)}下`
    : `比平时每公里${more > 0 ? '慢' : '快'}${Math.abs(more)}秒`
  const isUsual = Math.abs(more) <= (isOfHeart ? SAME_HEART : SAME_PACE)
  // A question that contains 高 is answered in its own terms, with 不高 instead of 正常.
  const same = /高/.test(question) ? '不高' : '正常'
  return [`${isUsual ? same : level}，那次${text(own)}，你平时${name}${text(mean)}。`]
}

// ---- Beside the plan ----

function plannedFor({ world, userId, today }: Glance, { activity }: Run) {
  // The link between run and plan is stored with the activity. Without it, or when the diary no
  // longer holds that session, the result is undefined and the caller explains that there is
  // nothing to compare.
  const id = activity.item.trainResult.correspondingTrainSetId
  const plan = id ? diaryOf(world, userId).trainSets.find((one) => one.id === id) : undefined
  return plan && plannedSession(planEntryFromSchedule(plan, today))
}

export function hitTold({ glance, run, when }: Seen): string[] | null {
  const plan = plannedFor(glance, run)
  const reps = repsOf(run).flatMap(({ paceSecPerKm }) => paceSecPerKm ?? [])
  if (!plan)
    return [
      `${when}的${run.entry.name}没有对上的计划，比不了。`,
      reps.length
        ? `${reps.length}组在${paceText(Math.min(...reps))}到${paceText(Math.max(...reps))}之间。`
        : '换了一天跑的，打开那次跑步就能手动关联。',
    ]
  // Reads the target paces out of the plan's text: 4'30 and 4:30 both become 270 seconds.
  const bounds = [...(plan.facts.pace?.value ?? '').matchAll(/(\d+)['′:](\d\d)/g)].map(
    ([, minutes, seconds]) => Number(minutes) * 60 + Number(seconds),
  )
  // The last pace in the text is taken as the slowest allowed, which relies on ranges being
  // written with the fast end first. A single pace is its own limit.
  const slowest = bounds.at(-1)
  if (reps.length && slowest) {
    // Two seconds of grace: with a limit of 270, a repetition at 272 passes and one at 273 is
    // late. Places are counted from 1 for the reader.
    const late = reps.flatMap((pace, place) => (pace > slowest + 2 ? place + 1 : []))
    return [
      late.length
        ? `${reps.length}组里${reps.length - late.length}组达标，第${late.join('、')}组慢了。`
        : `达标了，${reps.length}组都没慢过${paceText(slowest)}。`,
      `${when}的${run.entry.name}平均${paceText(meanOf(reps))}。`,
    ]
  }
  // Sessions without repetitions or without a target pace are compared by distance; if either
  // distance is missing or 0 there is no answer.
  const [ran, wanted] = [run.entry.distanceKm ?? 0, plan.km]
  if (!ran || !wanted) return null
  const more = ran - wanted
  const planned = `计划是${inWords(plan)}，跑了${kmText(ran)}`
  // The tolerance is the larger of half a kilometre and 5 per cent: 0.5 for a planned 8, but 1 for
  // a planned 20, so 19.2 is still as planned.
  return [
    Math.abs(more) < Math.max(0.5, 0.05 * wanted)
      ? `是按计划跑的，${planned}。`
      : `${more > 0 ? '多' : '少'}跑了${kmText(Math.abs(more))}，${planned}。`,
    '差一两成很平常，不用补。',
  ]
}
