/*
 * Turns the days left until the next race into advice: the training phase, whether there is time
 * to get faster, and how many long runs still fit. Each teller starts from nextRace and returns
 * null without one. Weeks are whole weeks, rounded down, and an open injury replaces or adds to
 * the advice in the last two.
 */
import { shiftDateKey } from '../../../src/lib/time.ts'
import { injuryFigures, openInjuries } from '../../figures/body.ts'
import type { Glance } from '../../figures/glance.ts'
import { nextRace, raceFigures } from '../../figures/races.ts'
import { dayText } from '../../figures/words.ts'
import type { Tellers } from './tellers.ts'

/** What the weeks until the next race are for, and whether they are enough */

const WEEK = 7
/** Weeks before the race in which its pace is practised */
const SPECIFIC = 10
const ENOUGH = 8
const TIGHT = 4

/** 我现在处于什么阶段, 基础期到什么时候 */
function phaseTold(glance: Glance): string[] | null {
  const race = nextRace(glance)
  if (!race) return null
  const { name, date, days } = race
  const figures = raceFigures(glance)
  // Figures without a taperFrom are read as the taper having begun, which ends in the answer for
  // that phase.
  const taper = 'taperFrom' in figures ? figures.taperFrom : null
  const left = `离${name}还有${Math.floor(days / WEEK)}周`
  if (!taper) return [`减量的阶段，离${name}还有${days}天。`, '跑平时的一半，快的留短的，别再加东西。']
  const specific = dayText(shiftDateKey(date, -SPECIFIC * WEEK), glance.today)
  // The bound is 70 days: at 71 the base phase still holds, at 70 race pace has begun.
  return days > SPECIFIC * WEEK
    ? [`打底子的阶段，到${specific}为止，${left}。`, `之后练比赛配速，${taper}开始减量。`]
    : [`练比赛配速的阶段，到${taper}开始减量，${left}。`, '一周一堂快的、一次长的，长跑里带几公里比赛配速。']
}

/** 还来得及提速吗, 时间够准备吗 */
function inTimeTold(glance: Glance): string[] | null {
  const race = nextRace(glance)
  if (!race) return null
  const { name, days } = race
  // Rounded down, so 56 days are 8 weeks and enough, while 55 are 7 and tight.
  const weeks = Math.floor(days / WEEK)
  const [hurt] = openInjuries(glance)
  const verdict = weeks >= ENOUGH ? '来得及' : weeks >= TIGHT ? '有点紧' : '来不及变快了'
  const step =
    weeks >= ENOUGH
      ? '一个周期十二周，八周以上就够认真练一轮。'
      : weeks >= TIGHT
        ? '留住一周一堂快的、一次长的，别再加新东西。'
        : '守住现在的，睡够、跑少一点，比硬练有用。'
  return [
    `${verdict}，${name}还有${weeks}周。`,
    hurt ? `先养好${injuryFigures(glance).site}，不疼了再加长跑，快的最后回来。` : step,
  ]
}

/** The last long run lies so many weeks before the race. */
const REST_AFTER_LONG = 3
/** One of 30 km takes two or three weeks, with shorter ones between. */
const BETWEEN_LONG = [3, 2] as const

const LONG_RACE = 30
const LAST_LONG_BEFORE_HALF = 14
/** One a week, the last two weeks before */
function longBeforeHalf(glance: Glance, race: NonNullable<ReturnType<typeof nextRace>>): string[] {
  // The 1 is the last long run itself. With 35 days left there are 4, at 35, 28, 21 and 14 days
  // before the race; with 13 left the count is 0.
  const count = Math.floor((race.days - LAST_LONG_BEFORE_HALF) / WEEK) + 1
  const last = dayText(shiftDateKey(race.date, -LAST_LONG_BEFORE_HALF), glance.today)
  if (count < 1) return ['长的不跑了，这两周越跑越短。', `离${race.name}只剩${race.days}天。`]
  const [hurt] = openInjuries(glance)
  return [
    `还能跑${count}次，一周一次，最后一次在${last}。`,
    hurt ? `${injuryFigures(glance).site}不疼了才跑长的。` : '半马跑到 16 到 18 公里就够，不用跑满。',
  ]
}

/** 离全马还几周 来得及跑几个30k */
function longRunsTold(glance: Glance): string[] | null {
  const race = nextRace(glance)
  if (!race) return null
  const weeks = Math.floor(race.days / WEEK)
  if (race.km < LONG_RACE) return longBeforeHalf(glance, race)
  // The wider gap gives the smaller number. Twelve weeks leave 9 after the rest, so 3 to 4 runs.
  // Five weeks leave 2, so 0 and 1, and the answer names just the 1.
  const [least, most] = BETWEEN_LONG.map((each) => Math.floor((weeks - REST_AFTER_LONG) / each)) as [
    number,
    number,
  ]
  const left = `离${race.name}还有${weeks}周`
  if (most < 1) return [`${left}，来不及再跑 30 公里了。`, '长跑一次比一次短，把腿歇轻。']
  const [hurt] = openInjuries(glance)
  const last = dayText(shiftDateKey(race.date, -REST_AFTER_LONG * WEEK), glance.today)
  return [
    `${left}，来得及跑${least && least < most ? `${least}到${most}` : most}次 30 公里。`,
    `两三周一次，最后一次放在${last}前后。`,
    ...(hurt ? [`${injuryFigures(glance).site}不疼了才开始，少跑一两次也不要紧。`] : []),
  ]
}

export const untilRaceTellers: Tellers = {
  phase: phaseTold,
  'in-time': inTimeTold,
  'long-runs-left': longRunsTold,
}
