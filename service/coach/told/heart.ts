/*
 * Turns heart rates into sentences: how running time splits around the easy and threshold rates,
 * how long a run stayed above a given rate, how repetitions compare with the threshold, and
 * whether the first kilometre starts higher than a year ago. zonesTold does the split for whatever
 * runs it is given; usualZonesTold chooses the period, calls it and may reorder its two sentences.
 * Where too little heart data is at hand the answer is mostly null, while timeOverTold answers
 * regardless.
 */
import { meanOf, sumOf } from '../../../src/lib/checks.ts'
import { shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { easyHeartRate, meFigures } from '../../figures/ability.ts'
import { runsOfDays, type Glance, type Run } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { kilometresOf } from '../../figures/runs.ts'
import { isEasy, repsOf } from '../../figures/which-run.ts'
import { dayText } from '../../figures/words.ts'
import { piecesOfAll } from '../../runs/activity.ts'
import { within } from './runs.ts'
import type { Tellers } from './tellers.ts'

/** Where the heart was while running */

/** The same two that he names for whoever asks what zones are */
const boundsOf = (glance: Glance): [easy: number, threshold: number] | null => {
  // Number makes 0 of a null threshold and NaN of an undefined one. Neither is above the easy
  // rate, so both end in null.
  const [easy, threshold] = [easyHeartRate(glance), Number(meFigures(glance).thresholdHr)]
  return easy && threshold > easy ? [easy, threshold] : null
}

/** How much of the time was easy, in between, and hard */
export function zonesTold(glance: Glance, runs: readonly Run[], when: string): string[] | null {
  const bounds = boundsOf(glance)
  // Pieces without a heart rate are dropped, so the shares are of the time measured, not of all
  // the time run.
  const pieces = runs
    .flatMap(({ activity }) => piecesOfAll(activity.outings))
    .filter(({ heartSum }) => heartSum)
  const all = sumOf(pieces.map(({ seconds }) => seconds))
  if (!bounds || !all) return null
  const [easy, threshold] = bounds
  // A piece counts whole, by its mean rate heartSum / seconds. With bounds 145 and 165, 600
  // seconds at 140 and 200 at 170 give 75% easy and 25% hard.
  const shareOf = (isMeant: (beats: number) => boolean) =>
    Math.round(
      (100 *
        sumOf(pieces.filter((one) => isMeant(one.heartSum / one.seconds)).map(({ seconds }) => seconds))) /
        all,
    )
  // Both bounds are inclusive. The middle share is what remains of 100, so the three add up
  // despite rounding: 62 and 25 leave 13.
  const [low, high] = [shareOf((beats) => beats <= easy), shareOf((beats) => beats >= threshold)]
  // usualZonesTold reads the middle share back from the second sentence by 之间 and the digits after
  // it; change that wording in both places.
  return [
    `${when}${low}%的时间在轻松区，也就是一区二区，心率${easy}以下。`,
    `${easy}到${threshold}之间${100 - low - high}%，${threshold}以上${high}%。`,
  ]
}

/** 昨天心率 160 以上跑了多久 */
export function timeOverTold({ activity, entry, day }: Run, heart: number, today: DateKey): string[] {
  const pieces = piecesOfAll(activity.outings).filter(({ heartSum }) => heartSum)
  const over = sumOf(
    pieces.filter((one) => one.heartSum / one.seconds >= heart).map(({ seconds }) => seconds),
  )
  // Anything over zero is told as at least 1 minute, since 20 seconds would otherwise round to 0.
  return [
    over ? `大约${Math.max(1, Math.round(over / 60))}分钟。` : `没有，心率没到过${heart}。`,
    `说的是${dayText(day, today)}的${entry.name}，平均心率${Math.round(entry.heartRate ?? 0)}。`,
  ]
}

/** Beats above the threshold that a hard repetition may well reach */
const ABOVE = 10

/** 间歇心率高吗: each repetition beside the threshold, without the jogs in between */
export function repsHeartTold(glance: Glance, run: Run): string[] | null {
  // Repetitions without a heart rate fall out here, so the number of 组 told counts the measured
  // ones.
  const hearts = repsOf(run).flatMap(({ avgHeartRate }) => (avgHeartRate ? Math.round(avgHeartRate) : []))
  const threshold = Number(meFigures(glance).thresholdHr)
  if (!hearts.length || !threshold) return null
  // One repetition is enough. With a threshold of 170, 180 still passes and 181 is high.
  const isHigh = Math.max(...hearts) > threshold + ABOVE
  return [
    `${isHigh ? '偏高' : '不高'}，${hearts.length}组${hearts.join('、')}，你的阈值心率是${threshold}。`,
    isHigh
      ? '下次每公里慢 3 到 5 秒，最后一组还跑得出来才对。'
      : `说的是${dayText(run.day, glance.today)}的${run.entry.name}。`,
  ]
}

const LATE_DAYS = 28
/** In per cent of the time: more of it is neither easy nor hard. */
const MOST_BETWEEN = 20

function usualZonesTold(glance: Glance): string[] | null {
  const { question, today } = glance
  // Periods that start after today are skipped, as they hold no runs yet.
  const [named] = periodsIn(question, today).filter(({ from }) => from <= today)
  // Today counts as one of the 28 days, hence 1 - LATE_DAYS.
  const period = named ?? { from: shiftDateKey(today, 1 - LATE_DAYS), to: today, name: '最近四周' }
  const told = zonesTold(glance, runsOfDays(glance, 400).filter(within(period)), period.name)
  // 三区跑太多了吗
  const between = Number(/之间(\d+)%/.exec(told?.[1] ?? '')?.[1])
  // Whoever asks about too much zone 3 gets a verdict with the middle share first, and the easy
  // share after it.
  return told && /(三|3)区.*(多|过)/.test(question)
    ? [`${between > MOST_BETWEEN ? '多了点' : '不多'}，${told[1]}`, told[0]!]
    : told
}

// ---- The first kilometre ----

const FEWEST = 4
/**
 * Beats of difference, up or down, that still count as no change.
 */
const SAME = 3

/** 跑一公里内就窜到 160, 以前也这样吗 */
function firstKilometreTold(glance: Glance): string[] | null {
  const { today } = glance
  // Both arguments are days ago: (28, 0) is the last four weeks, and (393, 365) the same four
  // weeks a year earlier, so that the season is alike.
  const meansOf = (from: number, to: number) => {
    const runs = runsOfDays(glance, from).filter((run) => run.day <= shiftDateKey(today, -to) && isEasy(run))
    const hearts = runs.flatMap((run) => kilometresOf(run)[0]?.heartRate ?? [])
    // Too few first kilometres make no mean, and one side without a mean drops the whole
    // comparison.
    return hearts.length < FEWEST ? null : Math.round(meanOf(hearts)!)
  }
  const [now, before] = [meansOf(LATE_DAYS, 0), meansOf(365 + LATE_DAYS, 365)]
  if (!now || !before) return null
  const more = now - before
  // With 152 now and 146 then, more is 6 and the answer says 6 beats higher; a difference of -2 is
  // within SAME.
  return [
    `${Math.abs(more) <= SAME ? '以前也这样' : more > 0 ? `以前低一点，现在高了${more}下` : `以前还高一点，现在低了${-more}下`}：慢跑头一公里最近平均心率${now}，去年这时候${before}。`,
    '一出门就特别高，多半是没热身，或者手表没贴紧。[做：先走五分钟再跑]。',
  ]
}

/**
 * Tellers that need just the glance are listed here; the exported ones take runs or a rate from
 * their caller.
 */
export const heartTellers: Tellers = { zones: usualZonesTold, 'first-kilometre': firstKilometreTold }
