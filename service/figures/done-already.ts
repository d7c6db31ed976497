/*
 * Sets a hoped-for finishing time beside the runner's best effort at that distance and words the
 * answer in Chinese. One shared lookup pairs the hope with the best; a second check keeps the pair
 * only if the best already meets the hope. That check decides between the two sets of texts: the
 * gap still to close, or what to say of a time already run. A faster goal for the next race is
 * added only in the second case.
 */
import { gainText } from '../../src/home/bests/efforts.ts'
import { formatClockDuration } from '../../src/training/format.ts'
import { bestEffortsOf } from '../profile/best-efforts.ts'
import { bodySituations, injuryFigures } from './body.ts'
import { activitiesOf, once, type Glance } from './glance.ts'
import { hoped, nextRace } from './races.ts'
import { dayText, paceText, spaced } from './words.ts'

/** A time that is hoped for, of somebody who has run it already, and what is left to reach then */

const NEAR = 0.01

const besideBest = once((glance) => {
  const found = hoped(glance)
  if (!found) return null
  const { distances } = bestEffortsOf(glance.world, glance.userId, glance.today, activitiesOf(glance))
  // Compares by ratio, so rounded distances still match: 21,097 m against 21.1 km is off by
  // 0.00014, within 0.01, while 5 km against 10 km is far outside.
  const known = distances.find(({ distanceM }) => Math.abs(distanceM / (1000 * found.km) - 1) < NEAR)
  const best = known?.best
  return best ? { ...found, best } : null
})

const doneBefore = (glance: Glance) => {
  const found = besideBest(glance)
  // An equal time counts as done, so every pair that fails here has a gap above zero.
  return found && found.best.elapsedSeconds <= found.wanted ? found : null
}

/** 离全马破 310 还差多远 */
export const asksGap = (glance: Glance): boolean =>
  /差(多|几|得)|还差/.test(glance.question) && besideBest(glance) !== null && !doneBefore(glance)

export const hopesDone = (glance: Glance): boolean => doneBefore(glance) !== null

/** The race that comes, where it is wanted faster than ever before */
function goalBeyond(glance: Glance) {
  const [done, race] = [doneBefore(glance), nextRace(glance)]
  if (!done || !race?.wanted || Math.abs(race.km - done.km) > 0.1) return null
  // With a best of 11,100 s and a goal of 10,800 s, 300 s are left. A goal no faster than the best
  // gives null.
  const left = done.best.elapsedSeconds - race.wanted
  return left > 0 ? { time: formatClockDuration(race.wanted), left: gainText(left), race } : null
}

/** What the best run of late says to it */
function nowText(glance: Glance): string {
  // Call this only once besideBest has found a pair; doneFigures returns before it otherwise.
  const { wanted, forecast } = besideBest(glance)!
  const { site } = injuryFigures(glance)
  if (!forecast) return '最近没有全力跑过，现在能跑多少说不准。'
  const able = formatClockDuration(forecast)
  // Must come before the comparison below, or a runner who has stopped training would be told what
  // they can run now.
  if (bodySituations.stopped(glance)) return `停练前的成绩值${able}。`
  const isHurt = bodySituations.injured(glance)
  if (forecast > wanted) return `按最近的成绩，现在能跑${able}。`
  return isHurt ? `${site}好了照样跑得到，伤之前的成绩值${able}。` : `现在照样跑得到，按最近的成绩是${able}。`
}

export function doneFigures(glance: Glance) {
  const found = besideBest(glance)
  const done = doneBefore(glance)
  if (!done) {
    if (!found) return {}
    const { wanted, best } = found
    const gap = `还差${gainText(best.elapsedSeconds - wanted)}，你最好的是${formatClockDuration(best.elapsedSeconds)}。`
    return { gap: spaced(gap), now: spaced(nowText(glance)) }
  }
  const { wanted, best, forecast } = done
  const [time, ran] = [wanted, best.elapsedSeconds].map((seconds) => formatClockDuration(seconds))
  const day = best.date
    ? `，${dayText(best.date.slice(0, 10), glance.today)}${best.name ? `的${best.name}` : ''}`
    : ''
  const goal = goalBeyond(glance)
  // Also false without a forecast, so the texts below then speak of the time as run in the past.
  const isNow = Boolean(forecast && forecast <= wanted)
  const further = goal ? `离你的目标${goal.time}，最好成绩还差${goal.left}。` : ''
  const texts = {
    first:
      forecast && forecast > wanted
        ? `以前跑进过${time}，现在还差${gainText(forecast - wanted)}：最好${ran}${day}。`
        : `${/差/.test(glance.question) ? '不差了' : '能'}，你已经跑进过${time}了：${ran}${day}。`,
    now: nowText(glance) + further,
    missing: isNow
      ? `${bodySituations.injured(glance) ? `速度够了，就差${injuryFigures(glance).site}养好` : '不差什么'}，${time}你已经跑进过了。${further}`
      : `差在现在的状态，${time}你以前跑进过，底子还在。${nowText(glance)}`,
    /** 全马破 4 配速要多少 */
    goalPace: goal
      ? `你的目标${goal.time}要跑到${paceText(Math.floor(goal.race.wanted / goal.race.km))}。`
      : null,
    inTime: goal
      ? `${time}不用赶，你已经跑进过；冲${goal.time}还有${Math.floor(goal.race.days / 7)}周${goal.race.days >= 56 ? '，来得及' : '，有点紧'}。`
      : isNow
        ? `来得及，${time}你现在就跑得到。`
        : `来得及，${time}你以前跑进过，练一个周期就找得回来。`,
  }
  // A null text stays null and keeps its key.
  return Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, text && spaced(text)]))
}
