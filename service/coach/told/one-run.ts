import type { DateKey } from '../../../src/lib/time.ts'
import { latestRun, type Glance, type Run } from '../../figures/glance.ts'
import { kindOf } from '../../figures/like-run.ts'
import { periodsIn, type Period } from '../../figures/periods.ts'
import { daysNamed, withoutDays } from '../../figures/question.ts'
import { isRace, isRaceNamed, lastRace, lastRun, mainOf, repsOf, runsOn } from '../../figures/which-run.ts'
import { dayText } from '../../figures/words.ts'
import { ALL_RUNS, MEANS_LAST, type FigureAsked } from '../reading/figure-asked.ts'
import { isOnlyPart } from '../reading/figure-follow-up.ts'
import { daysTold } from '../reading/figure-times.ts'
import { figureIn } from '../reading/figure.ts'
import { likeliestSide, runSideIn, type RunSide } from '../reading/run-side.ts'
import { runInWords } from './amounts.ts'
import { CAUSES, causeTold } from './causes.ts'
import { zonesTold } from './heart.ts'
import {
  loadTold,
  nextTold,
  recordTold,
  restsTold,
  sleptTold,
  uphillTold,
  walkedTold,
  warmupTold,
} from './run-facts.ts'
import { easyTold, effortTold, hitTold, normalTold, tooFastTold } from './run-verdicts.ts'
import { oneMeant, ownRecords, runsMeant, within } from './runs.ts'
import { seenOf, wasSaid, type Seen } from './seen-run.ts'
import { courseTold, driftTold, setsTold } from './splits.ts'
import type { Tellers } from './tellers.ts'

/** How one run went, and why: yes or no, or the cause, before all figures */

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

/** 越野赛中间停了多久, 环湖半马我是不是起快了 */
const OF_ITS_COURSE = /(赛|半马|全马|马拉松).{0,6}(中间|中途|路上|半路|起快|起猛|(开头|前面|一开始).{0,2}快)/

/** 昨天, 上次, 最近一次间歇: and no sum of many */
export const isOfOneRun = ({ periods, isThis, text }: FigureAsked): boolean =>
  !/最(?![近后])/.test(text) &&
  (isThis ||
    periods[0]?.of === 'day' ||
    (!periods.length && OF_ITS_COURSE.test(text)) ||
    /[那这]一?[次场趟]/.test(text) ||
    (!periods.length && MEANS_LAST.test(text)))

/** 秋天那场全马, 上次半马: the last of its kind in that time; else what the day, the name or the talk says */
const NAMES_RACE = /(?<![前后上下])半马|全马|马拉松|比赛/
/** 上周日的半马, of a Sunday on which no race was run: the last one */
function raceOfOtherDay(glance: Glance): Run | undefined {
  const run = lastRun(glance)
  return NAMES_RACE.test(glance.question) && run && !isRace(run) ? lastRace(glance) : undefined
}

export function runMeant(glance: Glance): Run | undefined {
  const { question, today } = glance
  const race = raceOfOtherDay(glance)
  if (race) return race
  const asked = figureIn(question, today)
  const [period] = asked?.periods ?? []
  if (!asked || period?.of === 'day' || (!period && !asked.kind)) return lastRun(glance)
  const all = runsMeant(ownRecords(glance), asked)
  // 越野赛 is no run up the hill at home.
  const races = /越野赛/.test(question) ? all.filter(isRace) : []
  const runs = races.length ? races : all
  return runs.filter((run) => isRaceNamed(run, question)).at(-1) ?? oneMeant(runs, question)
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
  if (days[0] && run.day !== days[0] && run !== raceOfOtherDay(glance) && !runsOn(glance, days[0]).length)
    return [
      `${dayText(days[0], today)}没有跑步记录。`,
      `最近的一次是${seen.when}的${run.entry.name}，${runInWords(run)}。`,
    ]
  if (side === 'better') {
    const before = days[1]
      ? mainOf(runsOn(glance, days[1]))
      : latestRun(glance, (one) => one.day < run.day && kindOf(one) === seen.kind)
    const other = before && seenOf(glance, before)
    if (!other) return null
    const areReps = repsOf(run).length > 0 && repsOf(other.run).length > 0
    const sessions = [run, other.run].map(
      ({ day }) => ({ from: day, to: day, name: dayText(day, today), of: 'day' }) as const,
    )
    return areReps
      ? setsTold(ownRecords(glance), { ...ALL_RUNS, kind: 'reps', periods: sessions })
      : betterTold(seen, other)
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
  /** What was answered before that */
  earlier?: string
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

const OTHER_ONE = /^那?(再|更)?[上前]一?[次回场趟]|^那?再?往前/
const WHICH_ONE = /(上一?|最[近后]的?那?一?|那一?|再?往前那?一?)[次回场趟堂]/g
const ASKS_HOW = /怎么样|怎样|如何|咋样/

/** The one before it: of its kind where that was named, else of any */
function oneBefore(day: DateKey, { question }: Before, glance: Glance): Run | undefined {
  const run = mainOf(runsOn(glance, day))
  const isOfKind = run && figureIn(question, glance.today)?.kind
  const found =
    run && latestRun(glance, (one) => one.day < run.day && (!isOfKind || kindOf(one) === kindOf(run)))
  return found && (isOfKind ? found : mainOf(runsOn(glance, found.day)))
}

/** On which the runs were that are talked of */
function daysKnown({ question, answer }: Before, glance: Glance): DateKey[] {
  const { today } = glance
  const told = daysTold(answer, today, (day) => runsOn(glance, day).length > 0)
  if (told.length) return told
  const named = daysNamed(question, today, 'past')
  // 最近那场比赛跑得怎么样, where the answer calls it only by its name
  const asked = named.length ? null : figureIn(question, today)
  const run = asked && isOfOneRun(asked) ? runMeant({ ...glance, question }) : undefined
  return run ? [run.day] : named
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
    const other = day && oneBefore(day, before, glance)
    const side = sideBefore ?? (ASKS_HOW.test(before.question) ? 'how' : null)
    // 上一次 would name the last one again.
    const whole =
      other && isRace(other) ? '的比赛跑了多少' : withoutDays(before.question).replaceAll(WHICH_ONE, '')
    return other && side ? { question: other.day + whole, side } : null
  }
  // 去年那场也这样吗
  const [span] = /也(这样|一样|是)/.test(text) ? periodsIn(text, today) : []
  const run = span && span.of !== 'day' && day ? mainOf(runsOn(glance, day)) : undefined
  if (run) return again(latestRun(glance, (one) => within(span!)(one) && kindOf(one) === kindOf(run))?.day)
  const isBare = other !== undefined && isOnlyPart(text, today)
  // 跟上周三比呢 wants both of them, 那前天呢 the same of another day.
  const isBeside = isBare && /比(?!赛)/.test(text)
  if (isBare && !isBeside) return again(other)
  const side = isBeside ? 'better' : runSideIn(text, today)
  if (!day || !side) return null
  if (side === 'but') {
    if (sideBefore === 'faded') return { question: `${day}后面为什么掉速`, side: 'why-faded' }
    return sideBefore && CAUSES[sideBefore] ? again(day) : null
  }
  if (side === 'better') {
    // 哪次更好 after one and then the other
    const [earlier] = /哪|两/.test(text)
      ? daysTold(before.earlier ?? '', today, (on) => on !== day && runsOn(glance, on).length > 0)
      : []
    const second = other ?? known[1] ?? earlier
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
  return {
    ...ALL_RUNS,
    turn: 'last',
    kind: kind === 'recovery' ? 'easy' : kind,
    periods: [period],
    isMain: true,
  }
}

export const runTellers: Tellers = {
  run: (glance) => runTold(glance, likeliestSide(glance.question, glance.today)),
}
