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
  const taper = 'taperFrom' in figures ? figures.taperFrom : null
  const left = `离${name}还有${Math.floor(days / WEEK)}周`
  if (!taper) return [`减量的阶段，离${name}还有${days}天。`, '跑平时的一半，快的留短的，别再加东西。']
  const specific = dayText(shiftDateKey(date, -SPECIFIC * WEEK), glance.today)
  return days > SPECIFIC * WEEK
    ? [`打底子的阶段，到${specific}为止，${left}。`, `之后练比赛配速，${taper}开始减量。`]
    : [`练比赛配速的阶段，到${taper}开始减量，${left}。`, '一周一堂快的、一次长的，长跑里带几公里比赛配速。']
}

/** 还来得及提速吗, 时间够准备吗 */
function inTimeTold(glance: Glance): string[] | null {
  const race = nextRace(glance)
  if (!race) return null
  const { name, days } = race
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

export const untilRaceTellers: Tellers = { phase: phaseTold, 'in-time': inTimeTold }
