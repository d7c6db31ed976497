/*
 * Compares easy runs from two periods by holding one quantity still and averaging the other: pace
 * at a like heart rate, or heart rate at a like pace. It first settles the two periods, then keeps
 * the flat, measured easy runs in each, then reads from the question which quantity is fixed and
 * at what value. Both sides go through near with that same value, and if either has too few runs
 * the answer says so instead of giving a difference.
 */
import { meanOf, medianOf } from '../../../src/lib/checks.ts'
import { shiftDateKey } from '../../../src/lib/time.ts'
import { isEasy } from '../../figures/which-run.ts'
import type { Run } from '../../figures/glance.ts'
import type { Period } from '../../figures/periods.ts'
import { paceText } from '../../figures/words.ts'
import { ALL_RUNS, type FigureAsked } from '../reading/figure-asked.ts'
import { runsMeant, type Teller } from './runs.ts'

/** 同样的心率我快了没, 一样的配速心率低了吗: easy runs then and now that were alike in the one, by the other */

const LATE_DAYS = 42
const FEWEST = 3
const LEAST_KM = 3
/** Metres up for each kilometre */
const FLAT = 10
const BEATS = [3, 6, 9]
const SECONDS = [6, 12, 18]
/** Nobody feels less. */
const EVEN = 1

/**
 * The `!` here and in paceOf holds only for runs that have passed the filter in alikeTold, which
 * drops those without a heart rate or pace.
 */
const heartOf = ({ entry }: Run) => entry.heartRate!
const paceOf = ({ entry }: Run) => entry.paceSecondsPerKm!

/** As near as there are enough of them */
function near(runs: readonly Run[], valueOf: (run: Run) => number, value: number, steps: readonly number[]) {
  // Widens the window only as far as needed. Around 140, heart rates of 138, 145 and 146 give one
  // run within 3 beats but all three within 6, so the 9 is not tried.
  for (const step of steps) {
    const found = runs.filter((run) => Math.abs(valueOf(run) - value) <= step)
    if (found.length >= FEWEST) return found
  }
  return null
}

export function alikeTold(teller: Teller, { periods, near: pace, text }: FigureAsked): string[] {
  const { today } = teller.glance
  // 比上个月高了吗: that month, and what came after it
  const [then, ...others] = periods.filter(({ to }) => to < today).sort((a, b) => (a.from < b.from ? -1 : 1))
  const lately = shiftDateKey(today, 1 - LATE_DAYS)
  // When the earlier period ended inside the last 42 days, the recent one starts the day after it,
  // so no run is counted on both sides.
  const late: Period = others[0] ?? {
    from: then && then.to >= lately ? shiftDateKey(then.to, 1) : lately,
    to: today,
    name: '现在',
    of: 'days',
  }
  // This default spans 84 days and ends 84 days ago, which leaves six weeks between it and the
  // default recent period.
  const before: Period = {
    from: shiftDateKey(today, 1 - 4 * LATE_DAYS),
    to: shiftDateKey(today, -2 * LATE_DAYS),
    name: '三四个月前',
    of: 'days',
  }
  const former = then ?? before
  const [now, old] = [late, former].map((period) =>
    runsMeant(teller, ALL_RUNS, period).filter(
      (run) =>
        isEasy(run) &&
        heartOf(run) &&
        paceOf(run) &&
        (run.entry.distanceKm ?? 0) >= LEAST_KM &&
        (run.entry.elevationMeters ?? 0) < FLAT * run.entry.distanceKm!,
    ),
  ) as [Run[], Run[]]
  // Takes a standalone number from 100 to 199 as a heart rate, unless 公里, 米 or 分 follows: 心率145
  // gives 145, 1500米 gives nothing. Such a number also overrules a pace in the question.
  const [, beats] = /(?<!\d)(1\d\d)(?!\d|公里|米|分)/.exec(text) ?? []
  const isOfPace =
    !beats && (pace !== null || /(同样?|一样|相同|同个)的?配速|配速.{0,3}(一样|相同|没变)/.test(text))
  const [fixed, asked] = isOfPace ? [paceOf, heartOf] : [heartOf, paceOf]
  // With no value named, the median of the recent runs is used, and the earlier runs are then
  // matched to it.
  const value = isOfPace ? (pace ?? medianOf(now.map(paceOf))) : Number(beats) || medianOf(now.map(heartOf))
  const steps = isOfPace ? SECONDS : BEATS
  const [runs, earlier] = value ? [near(now, fixed, value, steps), near(old, fixed, value, steps)] : []
  if (!runs || !earlier || !value)
    return [
      `${former.name}和${late.name}能比的慢跑太少，比不出来。`,
      '要平路、心率戴准的慢跑，每边至少三次。',
    ]
  const [mean, meanThen] = [runs, earlier].map((own) => Math.round(meanOf(own.map(asked))!)) as [
    number,
    number,
  ]
  // Positive is better in both modes, since fewer beats and fewer seconds are both gains: 148 then
  // and 144 now give 4, said as 低了4下.
  const gain = meanThen - mean
  const alike = isOfPace ? `${paceText(value)}左右` : `心率${Math.round(value)}左右`
  const [better, worse, unit] = isOfPace ? ['低了', '高了', '下'] : ['快了，每公里', '慢了，每公里', '秒']
  const textOf = (one: number) => (isOfPace ? `心率${one}` : paceText(one))
  return [
    `${Math.abs(gain) <= EVEN ? '没变' : `${gain > 0 ? better : worse}${Math.abs(gain)}${unit}`}：${alike}，${former.name}${textOf(meanThen)}，${late.name}${textOf(mean)}。`,
    gain > EVEN
      ? '底子在涨。天冷了，心率也会低一点。'
      : gain < -EVEN
        ? '热、累、没睡好，都会这样，再看两周。'
        : '稳着就好。',
  ]
}
