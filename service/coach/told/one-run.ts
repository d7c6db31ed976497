import { formatClock } from '../../../src/lib/durations.ts'
import { meanOf, sumOf } from '../../../src/lib/checks.ts'
import { shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { planEntryFromSchedule } from '../../../src/training/entries/plan-entries.ts'
import { plannedSession } from '../../../src/training/days/sessions.ts'
import { METRICS, metricOf } from '../../body/recovery.ts'
import { injuriesOf } from '../../body/injuries.ts'
import { easyHeartRate, easyPaces } from '../../figures/ability.ts'
import { activitiesOf, latestRun, type Glance, type Run } from '../../figures/glance.ts'
import { openInjuries } from '../../figures/body.ts'
import { KIND_OF_RUN, kindOf, paceRun, usualFor, type RunKind, type Usual } from '../../figures/like-run.ts'
import type { Period } from '../../figures/periods.ts'
import { daysNamed, withoutDays } from '../../figures/question.ts'
import { halvesOf, kilometresOf } from '../../figures/runs.ts'
import { inWords } from '../../figures/plan.ts'
import {
  hasWrongHeart,
  isHard,
  isHilly,
  isLong,
  isRaceNamed,
  lastRun,
  mainOf,
  repsOf,
  runsOn,
} from '../../figures/which-run.ts'
import { dayText, paceText } from '../../figures/words.ts'
import { dayOf, isRun, piecesOfAll } from '../../runs/activity.ts'
import { effortsOver } from '../../runs/efforts.ts'
import { DISTANCES } from '../../figures/gains.ts'
import { bestEffortDistanceLabel } from '../../../src/home/bests/efforts.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { FASTEST_RUN } from '../../runs/outing.ts'
import { completionFeelingLabel } from '../../../src/training/body/feedback.ts'
import { feedbackOf } from '../../training/feedback.ts'
import { diaryOf } from '../../training/diary.ts'
import { daysTold, isOnlyPart } from '../reading/figure-follow-up.ts'
import { ALL_RUNS, figureIn, MEANS_LAST, type FigureAsked } from '../reading/figure.ts'
import { likeliestSide, runSideIn, type RunSide } from '../reading/run-side.ts'
import { highestHeart, kmText, runInWords, timeText } from './amounts.ts'
import { courseTold, driftTold, FADED } from './splits.ts'
import { zonesTold } from './heart.ts'
import { ownRecords, runsMeant } from './runs.ts'
import type { Tellers } from './tellers.ts'

/** How one run went, and why: yes or no, or the cause, before all figures */

interface Seen {
  glance: Glance
  run: Run
  when: string
  kind: RunKind
  /** 长跑 */
  name: string
  pace: number
  heart: number | null
  usual: Usual | null
}

function seenOf(glance: Glance, run: Run): Seen | null {
  const pace = paceRun(run)
  if (!pace) return null
  const kind = kindOf(run)
  return {
    glance,
    run,
    when: dayText(run.day, glance.today),
    kind,
    name: KIND_OF_RUN[kind],
    pace,
    heart: run.entry.heartRate && Math.round(run.entry.heartRate),
    usual: usualFor(glance, run),
  }
}

// ---- Causes ----

/** Nothing where it wasn't so */
type Cause = (seen: Seen) => string | false | null | undefined

/** Seconds per kilometre, and beats, that are no difference */
const SAME_PACE = 5
const SAME_HEART = 3

const hills: Cause = ({ run }) =>
  isHilly(run) && `坡多，那次爬升${Math.round(run.entry.elevationMeters!)}米。`

const tiredLegs: Cause = ({ glance, run }) => {
  const before = runsOn(glance, shiftDateKey(run.day, -1)).find((one) => isHard(one) || isLong(one))
  return before && `前一天刚跑完${before.entry.name}，身体还没歇过来。`
}

const shortNight: Cause = ({ glance: { world, userId }, run }) => {
  const { metric, nights = [] } = metricOf(
    world,
    userId,
    METRICS.find(({ key }) => key === 'sleep')!,
  )
  const night = nights.find(({ date }) => date === run.day)
  return night && metric.low && night.value < metric.low
    ? `前一晚只睡了${timeText(night.value * 3600)}，比平时少。`
    : null
}

const hurt: Cause = ({ glance: { world, userId }, run: { day } }) => {
  const injury = injuriesOf(world, userId).find(
    ({ startedOn, recoveredOn }) => startedOn <= day && (!recoveredOn || recoveredOn > day),
  )
  return injury && `那时${injury.bodySite.split(' · ')[0]}正伤着，跑不开很正常。`
}

const summer: Cause = ({ run: { day } }) => {
  const month = Number(day.slice(5, 7))
  return month > 5 && month < 10 && `${month}月天热，同样使劲每公里慢十来秒，心率也高几下。`
}

const fastStart: Cause = ({ run, pace }) => {
  const all = kilometresOf(run).flatMap((one) => one.pace ?? [])
  const begun = all.length > 4 ? meanOf(all.slice(0, 2)) : null
  return (
    begun !== null &&
    pace - begun > FADED &&
    `开头快了，头两公里${paceText(begun)}，全程平均${paceText(pace)}。`
  )
}

const lostAfter = (run: Run): number => {
  const { first, second } = halvesOf(run) ?? {}
  return first?.pace && second?.pace ? Math.round(second.pace - first.pace) : 0
}

const faded: Cause = ({ run }) =>
  lostAfter(run) > FADED && `慢在后半程，每公里比前半程慢了${lostAfter(run)}秒。`

const longest: Cause = ({ glance, run }) => {
  const since = shiftDateKey(run.day, -28)
  const isLonger = (one: Run) =>
    one.day >= since && one.day < run.day && (one.entry.distanceKm ?? 0) >= (run.entry.distanceKm ?? 0)
  return (
    isLong(run) &&
    !latestRun(glance, isLonger) &&
    `那是一个月里最长的一次，${kmText(run.entry.distanceKm!)}，腿还不习惯。`
  )
}

/** What it was, unless it wasn't so at all */
interface Reasons {
  denied: Cause
  causes: readonly Cause[]
}

const slow: readonly Cause[] = [
  ({ run, kind }) => {
    const reps = repsOf(run)
    const mean = meanOf(reps.flatMap(({ paceSecPerKm }) => paceSecPerKm ?? []))
    return kind === 'reps' && `慢在热身和组间的慢跑，${reps.length}组本身平均${paceText(mean)}。`
  },
  ({ kind, heart }) => kind === 'recovery' && `那是恢复跑，就该这么慢${heart ? `，心率${heart}` : ''}。`,
  hills,
  ({ usual, heart }) =>
    usual?.heart && heart && usual.heart - heart > SAME_HEART
      ? `你没使劲，心率${heart}，比平时低${Math.round(usual.heart - heart)}下。`
      : null,
  faded,
  tiredLegs,
  shortNight,
  hurt,
  summer,
]

const high: readonly Cause[] = [
  ({ run }) => hasWrongHeart(run) && '多半是手表记错了，有一段把步频当成了心率。',
  ({ kind, heart }) => kind === 'race' && `比赛就该这么高，平均${heart}。`,
  ({ kind, heart, usual, name }) =>
    (kind === 'reps' || kind === 'tempo') &&
    `那是${name}，心率就该上去，平均${heart}${usual?.heart ? `，你平时${name}${Math.round(usual.heart)}` : ''}。`,
  ({ usual, pace }) =>
    usual &&
    usual.pace - pace > SAME_PACE &&
    `跑快了，平均${paceText(pace)}，比平时每公里快${Math.round(usual.pace - pace)}秒。`,
  hills,
  ({ run }) => {
    const { warm, second } = halvesOf(run) ?? {}
    const [before, after] = [warm?.heartRate, second?.heartRate]
    return before && after && after > 1.05 * before
      ? `后半程才高上去的，从${Math.round(before)}到${Math.round(after)}，多半是热或者缺水。`
      : null
  },
  tiredLegs,
  shortNight,
  summer,
]

const fading: readonly Cause[] = [fastStart, longest, hills, tiredLegs, shortNight, hurt, summer]

const CAUSES: Partial<Record<RunSide, Reasons>> = {
  'why-slow': {
    denied: ({ usual, pace, name }) =>
      usual &&
      pace - usual.pace <= SAME_PACE &&
      `不算慢，平均${paceText(pace)}，你平时${name}${paceText(usual.pace)}。`,
    causes: slow,
  },
  'why-high': {
    denied: ({ usual, heart, name }) =>
      usual?.heart && heart && heart - usual.heart <= SAME_HEART
        ? `不算高，平均${heart}，你平时${name}${Math.round(usual.heart)}。`
        : null,
    causes: high,
  },
  'why-faded': { denied: ({ run }) => lostAfter(run) <= FADED && `没掉，${courseOf(run)}。`, causes: fading },
}

const wasSaid = ({ said }: Glance, text: string): boolean =>
  (said ?? '').replaceAll(/\s/g, '').includes(text.replaceAll(/\s/g, ''))

/** Whoever asks again, or knows that it wasn't that, hears the next one. */
function causeTold(seen: Seen, { denied, causes }: Reasons): string[] {
  const { glance, run, when, kind } = seen
  const which = `说的是${when}的${run.entry.name}，${runInWords(run)}。`
  // What was meant to be slow or hard needs no other word.
  const isMeant = kind === 'reps' || kind === 'recovery' || kind === 'tempo'
  const denial = isMeant ? null : denied(seen)
  if (denial)
    return wasSaid(glance, denial) ? ['真没有，数据上跟平时一样，感觉有时候会骗人。', which] : [denial, which]
  const found = causes.flatMap((cause) => cause(seen) || [])
  const open = found.find((text) => !wasSaid(glance, text))
  if (open) return [open, which]
  return [
    found.length ? '别的原因记录里看不出来，坡和前一天都查过了。' : '记录里找不到原因。',
    '天气、吃没吃够、心里烦不烦，你比记录清楚。一次说明不了什么，看下一次。',
  ]
}

// ---- Yes or no ----

function courseOf(run: Run): string {
  const { first, second } = halvesOf(run) ?? {}
  return `前半程${paceText(first?.pace)}，后半程${paceText(second?.pace)}`
}

const rangeText = ([fast, slowest]: readonly [number, number]) =>
  `${paceText(fast).replace('/公里', '')}–${paceText(slowest)}`

function easyTold({ glance, run, kind, pace, heart }: Seen): string[] | null {
  const range = easyPaces(glance)
  const beats = heart ? `，心率${heart}` : ''
  if (kind === 'race' || kind === 'reps' || kind === 'tempo')
    return [`不算，${run.entry.name}是强度课，平均${paceText(pace)}${beats}。`]
  if (!range) return null
  const limit = easyHeartRate(glance)
  if (pace < range[0] - SAME_PACE)
    return [`不算，跑快了：平均${paceText(pace)}，你的轻松跑在${rangeText(range)}。`]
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

function tooFastTold(seen: Seen): string[] | null {
  const { glance, run, kind, pace, when } = seen
  if (kind === 'race' || kind === 'tempo' || kind === 'reps') {
    const reps = repsOf(run).flatMap(({ paceSecPerKm }) => paceSecPerKm ?? [])
    const lost = reps.length ? Math.round(reps.at(-1)! - reps[0]!) : lostAfter(run)
    const told = reps.length ? `第一组${paceText(reps[0])}，最后一组${paceText(reps.at(-1))}` : courseOf(run)
    return [
      lost > FADED ? `开头快了，后面没守住：${told}。` : `不快，一直守得住：${told}。`,
      `说的是${when}的${run.entry.name}。`,
    ]
  }
  const range = easyPaces(glance)
  if (!range) return null
  const isFast = pace < range[0] - SAME_PACE
  return [
    `${isFast ? '快了' : '不快'}，平均${paceText(pace)}，你的轻松跑${isFast ? '该' : ''}在${rangeText(range)}。`,
    `说的是${when}的${run.entry.name}。`,
  ]
}

/** 跑得轻松吗: by the heart, and by what was said of it */
function effortTold({ glance, run, kind, heart, when }: Seen): string[] | null {
  const limit = easyHeartRate(glance)
  if (!heart || !limit) return null
  const isHardRun = kind === 'race' || kind === 'reps' || kind === 'tempo'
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

function normalTold({ glance, run, kind, pace, heart, usual, name }: Seen): string[] | null {
  const { question } = glance
  const isOfHeart = /心率/.test(question)
  if (/后半程/.test(question) || (kind === 'race' && !isOfHeart)) {
    const lost = lostAfter(run)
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
    return kind === 'race' || isHard(run)
      ? [`正常，跑快的时候冲到${most}很平常。`]
      : [`慢跑冲到${most}偏高，多半是手表没贴紧。`, '看平均心率更准。']
  }
  const reps = repsOf(run).flatMap(({ paceSecPerKm }) => paceSecPerKm ?? [])
  if (reps.length && !isOfHeart)
    return [
      `正常，${reps.length}组平均${paceText(meanOf(reps))}，最快和最慢差${Math.round(Math.max(...reps) - Math.min(...reps))}秒。`,
    ]
  const [own, mean] = isOfHeart ? [heart, usual?.heart] : [pace, usual?.pace]
  if (isOfHeart && kind === 'race' && heart) return [`正常，比赛就该这么高，平均${heart}。`]
  if (!own || !mean) return null
  const more = Math.round(own - mean)
  const text = (value: number) => (isOfHeart ? `心率${Math.round(value)}` : paceText(value))
  const level = isOfHeart
    ? `比平时${more > 0 ? '高' : '低'}${Math.abs(more)}下`
    : `比平时每公里${more > 0 ? '慢' : '快'}${Math.abs(more)}秒`
  const isUsual = Math.abs(more) <= (isOfHeart ? SAME_HEART : SAME_PACE)
  return [`${isUsual ? '正常' : level}，那次${text(own)}，你平时${name}${text(mean)}。`]
}

// ---- Beside the plan ----

function plannedFor({ world, userId, today }: Glance, { activity }: Run) {
  const id = activity.item.trainResult.correspondingTrainSetId
  const plan = id ? diaryOf(world, userId).trainSets.find((one) => one.id === id) : undefined
  return plan && plannedSession(planEntryFromSchedule(plan, today))
}

function hitTold({ glance, run, when }: Seen): string[] | null {
  const plan = plannedFor(glance, run)
  const reps = repsOf(run).flatMap(({ paceSecPerKm }) => paceSecPerKm ?? [])
  if (!plan)
    return [
      `${when}的${run.entry.name}没有对上的计划，比不了。`,
      reps.length
        ? `${reps.length}组在${paceText(Math.min(...reps))}到${paceText(Math.max(...reps))}之间。`
        : '换了一天跑的，打开那次跑步就能手动关联。',
    ]
  const bounds = [...(plan.facts.pace?.value ?? '').matchAll(/(\d+)['′:](\d\d)/g)].map(
    ([, minutes, seconds]) => Number(minutes) * 60 + Number(seconds),
  )
  const slowest = bounds.at(-1)
  if (reps.length && slowest) {
    const late = reps.flatMap((pace, place) => (pace > slowest + 2 ? place + 1 : []))
    return [
      late.length
        ? `${reps.length}组里${reps.length - late.length}组达标，第${late.join('、')}组慢了。`
        : `达标了，${reps.length}组都没慢过${paceText(slowest)}。`,
      `${when}的${run.entry.name}平均${paceText(meanOf(reps))}。`,
    ]
  }
  const [ran, wanted] = [run.entry.distanceKm ?? 0, plan.km]
  if (!ran || !wanted) return null
  const more = ran - wanted
  const planned = `计划是${inWords(plan)}，跑了${kmText(ran)}`
  return [
    Math.abs(more) < Math.max(0.5, 0.05 * wanted)
      ? `是按计划跑的，${planned}。`
      : `${more > 0 ? '多' : '少'}跑了${kmText(Math.abs(more))}，${planned}。`,
    '差一两成很平常，不用补。',
  ]
}

// ---- From piece to piece ----

const piecesOnFoot = ({ activity }: Run) =>
  piecesOfAll(activity.outings).filter(({ metres, seconds }) => metres && metres <= seconds * FASTEST_RUN)

/** Seconds per kilometre that nobody runs */
const WALKING = 510

function walkedTold({ run, when }: Seen): string[] | null {
  const pieces = piecesOnFoot(run)
  if (!pieces.length) return null
  const walked = pieces.filter(({ metres, seconds }) => (1000 * seconds) / metres > WALKING)
  const stops = pieces.flatMap(({ pause }) => (pause > 5 ? pause : []))
  const stopped = stops.length ? `停过${stops.length}次，一共${formatClock(sumOf(stops))}` : '没有停表'
  const slowest = Math.max(...kilometresOf(run).flatMap(({ pace }) => pace ?? []))
  return [
    walked.length
      ? `走了一段，大约${timeText(sumOf(walked.map(({ seconds }) => seconds)))}，中间${stopped}。`
      : `没走，最慢的一公里${paceText(slowest)}，中间${stopped}。`,
    `说的是${when}的${run.entry.name}。`,
  ]
}

/** Metres up for each metre */
const STEEP = 0.02

function uphillTold({ run, when }: Seen): string[] | null {
  const pieces = piecesOnFoot(run)
  const rise = ({ ascent, descent, metres }: (typeof pieces)[number]) => (ascent - descent) / metres
  const paceOver = (some: typeof pieces) =>
    (1000 * sumOf(some.map(({ seconds }) => seconds))) / sumOf(some.map(({ metres }) => metres))
  const up = pieces.filter((piece) => rise(piece) > STEEP)
  const level = pieces.filter((piece) => Math.abs(rise(piece)) <= STEEP)
  const climb = Math.round(run.entry.elevationMeters ?? 0)
  if (!up.length || !level.length) return [`${when}的${run.entry.name}没什么坡，一共爬升${climb}米。`]
  const lost = Math.round(paceOver(up) - paceOver(level))
  return [
    `上坡每公里${lost > 0 ? '慢' : '快'}${Math.abs(lost)}秒：坡上${paceText(paceOver(up))}，平路${paceText(paceOver(level))}。`,
    `说的是${when}的${run.entry.name}，一共爬升${climb}米。`,
  ]
}

// ---- Two of them ----

/** Less of a difference is none. */
const ALIKE = 0.015

function betterTold(one: Seen, other: Seen): string[] {
  const [first, both] = comparedTold(one, other) as [string, string]
  // 好在哪 wants the figures.
  return wasSaid(one.glance, first) ? [both] : [first, both]
}

function comparedTold(one: Seen, other: Seen): string[] {
  const told = ({ when, run }: Seen) => `${when}${run.entry.name}，${runInWords(run)}`
  const both = `${told(one)}；${told(other)}。`
  if (one.kind !== other.kind || !one.heart || !other.heart)
    return [`不好比，${one.when}是${one.name}，${other.when}是${other.name}。`, both]
  const [cost, otherCost] = [one.pace * one.heart, other.pace * other.heart]
  if (Math.abs(cost / otherCost - 1) < ALIKE) return ['差不多，配速和心率合起来看不出高低。', both]
  const [better, worse] = cost < otherCost ? [one, other] : [other, one]
  const [gain, beats] = [Math.round(worse.pace - better.pace), worse.heart! - better.heart!]
  const parts = [
    gain && `每公里${gain > 0 ? '快' : '慢'}${Math.abs(gain)}秒`,
    beats && `心率${beats > 0 ? '低' : '高'}${Math.abs(beats)}下`,
  ].filter(Boolean)
  return [`${better.when}的好，${parts.join('，')}。`, both]
}

// ---- All of it ----

function loadTold({ run, when }: Seen): string[] | null {
  const { avgTrainLoad, relativeLoadLevel } = run.activity.item.summary ?? {}
  if (!avgTrainLoad) return null
  return [
    `${relativeLoadLevel ? `${relativeLoadLevel}，` : ''}${when}的${run.entry.name}负荷${Math.round(avgTrainLoad)}。`,
    '高低是跟你平时一次的负荷比出来的。',
  ]
}

/** 昨天破PB了吗 */
function recordTold({ glance, run, when }: Seen): string[] {
  const all = activitiesOf(glance).filter((one) => isRun(one) && dayOf(one) <= run.day)
  const broken = DISTANCES.flatMap((metres) => {
    const [best, ...others] = effortsOver(all, metres).sort((a, b) => a.elapsedSeconds - b.elapsedSeconds)
    return best?.trainResultId === run.entry.id && others.length
      ? `${bestEffortDistanceLabel(metres)}${formatClockDuration(best.elapsedSeconds)}`
      : []
  })
  return [
    broken.length ? `破了，${broken.join('，')}。` : '没有，那次没破 PB。',
    `说的是${when}的${run.entry.name}，${runInWords(run)}。`,
  ]
}

const repsLost = (run: Run): number => {
  const paces = repsOf(run).flatMap(({ paceSecPerKm }) => paceSecPerKm ?? [])
  return paces.length > 2 ? Math.round(meanOf(paces.slice(-2))! - meanOf(paces.slice(0, -2))!) : 0
}

/** 组间歇得太短了吗 */
const restsTold = ({ run, kind }: Seen): string[] | null => {
  if (kind !== 'reps') return null
  const lost = repsLost(run)
  return lost > FADED
    ? [`有可能，最后两组每公里慢了${lost}秒。`, '[做：下次组间多歇半分钟]，后面几组跑得出来才算数。']
    : ['不短，最后两组没掉，歇够了。']
}

/** 下次跑快点还是照旧 */
function nextTold({ glance, run, kind }: Seen): string[] {
  const [injury] = openInjuries(glance)
  if (injury)
    return [`先别提速，${injury.bodySite.split(' · ')[0]}好了再说。`, '下一次只慢跑，疼过 3 分就停。']
  if (kind === 'reps')
    return repsLost(run) > FADED ? ['第一组慢两三秒，后面才守得住。'] : ['配速照旧，多跑一组，先别提速。']
  return lostAfter(run) > FADED
    ? ['下次头两公里比想跑的慢 10 秒，后面还有劲再加。']
    : ['照旧就好，想加先加十分钟，不加速度。']
}

/** The night before it */
function sleptTold({ glance: { world, userId }, run, when }: Seen): string[] {
  const { nights = [] } = metricOf(
    world,
    userId,
    METRICS.find(({ key }) => key === 'sleep')!,
  )
  const night = nights.find(({ date }) => date === run.day)
  return night
    ? [`那次前一晚睡了${timeText(night.value * 3600)}。`, `说的是${when}的${run.entry.name}。`]
    : [`${when}前一晚的睡眠看不到，只有最近四周的。`]
}

function warmupTold({ run, when }: Seen): string[] {
  const pieces = piecesOnFoot(run).filter(({ role }) => role === 'WARMUP')
  const metres = sumOf(pieces.map((piece) => piece.metres))
  return metres
    ? [`热身跑了${timeText(sumOf(pieces.map(({ seconds }) => seconds)))}，${kmText(metres / 1000)}。`]
    : [`${when}的${run.entry.name}没有单独记热身。`]
}

const TOLD: Partial<Record<RunSide, (seen: Seen) => string[] | null>> = {
  zones: ({ glance, run, when }) => zonesTold(glance, [run], when),
  load: loadTold,
  rests: restsTold,
  slept: sleptTold,
  warmup: warmupTold,
  next: nextTold,
  record: recordTold,
  easy: easyTold,
  'too-fast': tooFastTold,
  normal: normalTold,
  effort: effortTold,
  hit: hitTold,
  walked: walkedTold,
  uphill: uphillTold,
}

/** 昨天, 上次, 最近一次间歇: and no sum of many */
export const isOfOneRun = ({ periods, isThis, text }: FigureAsked): boolean =>
  !/最(?![近后])/.test(text) &&
  (isThis ||
    periods[0]?.of === 'day' ||
    /[那这]一?[次场趟]/.test(text) ||
    (!periods.length && MEANS_LAST.test(text)))

/** 秋天那场全马, 上次半马: the last of its kind in that time; else what the day, the name or the talk says */
function runMeant(glance: Glance): Run | undefined {
  const { question, today } = glance
  const asked = figureIn(question, today)
  const [period] = asked?.periods ?? []
  if (!asked || period?.of === 'day' || (!period && !asked.kind)) return lastRun(glance)
  const runs = runsMeant(ownRecords(glance), asked)
  return runs.filter((run) => isRaceNamed(run, question)).at(-1) ?? runs.at(-1)
}

/** Null where the question wants a figure, or something else */
export function runTold(
  glance: Glance,
  side: RunSide | null = runSideIn(glance.question, glance.today),
): string[] | null {
  const { question, today } = glance
  if (!side) return null
  const days = daysNamed(question, today, 'past').filter((day) => day <= today)
  const run = runMeant(glance)
  const seen = run && seenOf(glance, run)
  if (!seen) return null
  if (days[0] && run.day !== days[0])
    return [
      `${dayText(days[0], today)}没有跑步记录。`,
      `最近的一次是${seen.when}的${run.entry.name}，${runInWords(run)}。`,
    ]
  if (side === 'better') {
    const before = days[1]
      ? mainOf(runsOn(glance, days[1]))
      : latestRun(glance, (one) => one.day < run.day && kindOf(one) === seen.kind)
    const other = before && seenOf(glance, before)
    return other ? betterTold(seen, other) : null
  }
  const course = side === 'drift' ? driftTold(run) : courseTold(run, question, side)
  if (course) return [...course, `说的是${seen.when}的${run.entry.name}，${runInWords(run)}。`]
  if (side === 'harder') {
    const before = days[1] && mainOf(runsOn(glance, days[1]))
    const loadOf = (one: Run) => Math.round(one.activity.item.summary?.avgTrainLoad ?? 0)
    if (!before || !loadOf(run) || !loadOf(before)) return null
    const [more, less] = loadOf(run) >= loadOf(before) ? [run, before] : [before, run]
    return [
      `${dayText(more.day, today)}累，负荷${loadOf(more)}，${dayText(less.day, today)}${loadOf(less)}。`,
      `${dayText(more.day, today)}是${more.entry.name}，${dayText(less.day, today)}是${less.entry.name}。`,
    ]
  }
  const causes = CAUSES[side]
  return causes ? causeTold(seen, causes) : (TOLD[side]?.(seen) ?? null)
}

// ---- What is asked next ----

interface Before {
  question: string
  answer: string
}

/** What 为什么 and 正常吗 are about, after a heart rate, a pace, or a second half that was slower */
const MEANT: [told: RegExp, why: string, normal: string][] = [
  [/心率最?高|最高.{0,4}心率/, '心率为什么这么高', '最高心率正常吗'],
  [/心率/, '心率为什么这么高', '心率正常吗'],
  [/掉|半程|最后/, '后面为什么掉速', '后半程正常吗'],
  [/\/公里|慢/, '为什么跑这么慢', '配速正常吗'],
]

function inFull(side: RunSide, text: string, { question, answer }: Before): string | null {
  if (side === 'how') return '跑得怎么样'
  const isBare = side === 'why' || (side === 'normal' && !/心率|配速/.test(text))
  if (!isBare) return text
  const [first = ''] = answer.split('\n')
  const [, why, normal] =
    MEANT.find(([told]) => told.test(first)) ?? MEANT.find(([told]) => told.test(question)) ?? []
  return (side === 'why' ? why : normal) ?? null
}

const OTHER_ONE = /^(再|更)?[上前]一?[次回场趟]|^再?往前/

/** On which the runs were that are talked of */
function daysKnown({ question, answer }: Before, glance: Glance): DateKey[] {
  const { today } = glance
  const told = daysTold(answer, today, (day) => runsOn(glance, day).length > 0)
  return told.length ? told : daysNamed(question, today, 'past')
}

interface GoingOn {
  /** In full, with the day of its run */
  question: string
  side: RunSide
}

/** 跑得怎么样, 为什么这么慢, 那次呢 after a run that was told of; null for anything else */
export function runGoingOn(text: string, before: Before, glance: Glance): GoingOn | null {
  const { today } = glance
  const sideBefore = runSideIn(before.question, today)
  const known = daysKnown(before, glance)
  // 那次 after two of them is the one that was told last.
  const day = /^[那这]一?[次天场趟]/.test(text) ? known.at(-1) : known[0]
  const [other] = daysNamed(text, today, 'past')
  const again = (on: string | undefined): GoingOn | null =>
    on && sideBefore ? { question: on + withoutDays(before.question), side: sideBefore } : null
  if (OTHER_ONE.test(text)) {
    const run = day && mainOf(runsOn(glance, day))
    return again(run && latestRun(glance, (one) => one.day < run.day && kindOf(one) === kindOf(run))?.day)
  }
  // 那前天呢 after 昨天为什么这么慢
  if (other && isOnlyPart(text, today)) return again(other)
  const side = runSideIn(text, today)
  if (!day || !side) return null
  if (side === 'but') {
    if (sideBefore === 'faded') return { question: `${day}后面为什么掉速`, side: 'why-faded' }
    return sideBefore && CAUSES[sideBefore] ? again(day) : null
  }
  if (side === 'better') {
    const second = other ?? known[1]
    return second ? { question: `${day}和${second}哪个跑得好`, side } : null
  }
  const whole = inFull(side, text, before)
  if (!whole) return null
  const question = other && whole === text ? text : (other ?? day) + whole
  return { question, side: side === 'why' ? (runSideIn(whole, today) ?? side) : side }
}

/** 心率呢 after what was said of one run: its figures */
export function figuresOfThat(before: Before, glance: Glance): FigureAsked | null {
  const { today } = glance
  const [day] = daysKnown(before, glance)
  const run = day && mainOf(runsOn(glance, day))
  if (!run) return null
  const kind = kindOf(run)
  const period: Period = { from: run.day, to: run.day, name: dayText(run.day, today), of: 'day' }
  return { ...ALL_RUNS, turn: 'last', kind: kind === 'recovery' ? 'easy' : kind, periods: [period] }
}

export const runTellers: Tellers = {
  run: (glance) => runTold(glance, likeliestSide(glance.question, glance.today)),
}
