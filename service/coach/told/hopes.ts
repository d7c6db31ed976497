/*
 * Sets the time forecast for now beside the best effort or an earlier race, and tells what days
 * off or an injury mean for running. distanceMeant settles which distance is talked of, and
 * besideBest joins it with the forecast and the record for the tellers that compare with the best.
 * Times are in seconds, and a positive difference means slower now than then. An open injury
 * changes the advice, and without a forecast or a time to compare with, the comparing tellers give
 * null.
 */
import { bestEffortDistanceLabel, gainText } from '../../../src/home/bests/efforts.ts'
import { daysBetween } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { injuryStatusLabel } from '../../../src/training/body/injury.ts'
import { forecastOver } from '../../figures/ability.ts'
import { openInjuries } from '../../figures/body.ts'
import { latestRun, type Glance } from '../../figures/glance.ts'
import { periodsIn } from '../../figures/periods.ts'
import { daysNamed, raceNamed } from '../../figures/question.ts'
import { nextRace } from '../../figures/races.ts'
import { dayText, paceText } from '../../figures/words.ts'
import { bestEffortsOf } from '../../profile/best-efforts.ts'
import { ALL_RUNS } from '../reading/figure-asked.ts'
import { ownRecords, runsMeant } from './runs.ts'
import type { Tellers } from './tellers.ts'

/** What may be run now beside the best ever, and what a break takes away */

export const siteOf = ({ bodySite }: { bodySite: string }) => bodySite.split(' · ')[0]!

// ---- Beside the best ----

const IS_FORECAST = /大约能跑|值\s*\d|成绩是?\s*\d|大约\s*\d{1,2}:\d\d/

/** 按最近的成绩是 18:01 names no distance, but is the forecast of one. */
const distanceForecast = (glance: Glance, said: string): number | null =>
  [5, 10, 21.0975, 42.195].find((km) => {
    // Recognises the distance by its time: the forecast, formatted as it would be told, has to
    // appear in the text. A distance without a forecast is passed over.
    const seconds = forecastOver(glance, km)
    return seconds && said.includes(formatClockDuration(seconds))
  }) ?? null

/** 那 24 号能破吗 is of that day's race, 比 PB 慢多少 of the distance that was just talked of. */
function distanceMeant(glance: Glance, race: ReturnType<typeof nextRace>): number | null {
  // Tried from the surest hint to the weakest: a distance in the question, the next race if its
  // day is named, the forecast in the first line of what was said, then the next race whatever its
  // day.
  const { question, said, today } = glance
  const [day] = daysNamed(question, today, 'future')
  const [first = ''] = (said ?? '').split('\n')
  return (
    raceNamed(question.replace(/破(?!\d)/g, '')) ??
    (race && day === race.date ? race.km : null) ??
    (IS_FORECAST.test(first) ? (raceNamed(first) ?? distanceForecast(glance, first)) : null) ??
    race?.km ??
    null
  )
}

function besideBest(glance: Glance) {
  const race = nextRace(glance)
  const km = distanceMeant(glance, race)
  const now = km && forecastOver(glance, km)
  const { activities } = ownRecords(glance)
  // Distances match within 1%, so 21.0975 km finds a record kept as 21097 m. The empty object lets
  // the destructuring go through when none matches.
  const { best, distanceM } =
    bestEffortsOf(glance.world, glance.userId, glance.today, activities).distances.find(
      (one) => km && Math.abs(one.distanceM / (1000 * km) - 1) < 0.01,
    ) ?? {}
  if (!now || !best || !distanceM) return null
  // The race is kept only when it has the distance compared; a goal for another distance would
  // mean nothing beside this best.
  return {
    race: race?.km === km ? race : null,
    name: bestEffortDistanceLabel(distanceM),
    now,
    best: best.elapsedSeconds,
    day: best.date && dayText(best.date.slice(0, 10), glance.today),
    behind: Math.round(now - best.elapsedSeconds),
  }
}

/** 能破 PB 吗 */
function mayBeatTold(glance: Glance): string[] | null {
  const found = besideBest(glance)
  if (!found) return null
  const { race, name, now, best, behind } = found
  const [hurt] = openInjuries(glance)
  const told = `按最近的成绩${name}大约${formatClockDuration(now)}，你最好的是${formatClockDuration(best)}`
  // With a best of 2400 seconds, 0.5% is 12: 13 or more behind is 悬, 1 to 12 is 五五开, and level or
  // faster is 有机会.
  const chance = behind > 0.005 * best ? '悬' : behind > 0 ? '五五开' : '有机会'
  // A goal is mentioned only when it is slower than the best, where it can be within reach
  // although the record isn't.
  const goal =
    race?.wanted && race.wanted > best
      ? `你定的目标${formatClockDuration(race.wanted)}${race.wanted >= now ? '够得着' : '也还差一点'}。`
      : null
  // When hurt, the chance is told as it stood before the injury, and the words about recent
  // results are cut from the sentence.
  return [
    hurt
      ? `先等${siteOf(hurt)}好了再说，伤之前${chance}：${told.replace('按最近的成绩', '')}。`
      : `${chance}，${told}。`,
    ...(goal ? [goal] : []),
  ]
}

/** 用什么配速去冲 PB */
function paceToBeatTold(glance: Glance): string[] | null {
  // Asked for again because besideBest doesn't return the distance, which the pace needs.
  const km = distanceMeant(glance, nextRace(glance))
  const found = besideBest(glance)
  if (!found || !km) return null
  const { name, now, best, behind } = found
  const [hurt] = openInjuries(glance)
  // As slow as it may be to be faster than that
  const pace = Math.floor((best - 1) / km)
  // A best of 2400 seconds over 10 km gives floor(2399 / 10) = 239 seconds a kilometre, finishing
  // in 2390; 240 would only equal it.
  return [
    `要跑进${paceText(pace)}，${name}你最好的是${formatClockDuration(best)}。`,
    hurt
      ? `先等${siteOf(hurt)}好了再冲。`
      : behind > 0
        ? `按最近的成绩大约能跑${formatClockDuration(now)}，还差一点。`
        : `按最近的成绩大约能跑${formatClockDuration(now)}，够得着；头一公里慢 3 秒。`,
  ]
}

/**
 * Zero has its own words, as there is no gain to put into text.
 */
const changeText = (behind: number) =>
  behind ? `${behind > 0 ? '慢' : '快'}${gainText(Math.abs(behind))}` : '一样快'

/** 比上次全马快多少, 比 2023 那次差多少: the last race over that distance, or that year's */
function besideRace(glance: Glance): string[] | null {
  const { question, today } = glance
  const km = distanceMeant(glance, nextRace(glance))
  const now = km && forecastOver(glance, km)
  // A single day is passed over here, so that a period such as a year narrows the search for the
  // race.
  const period = periodsIn(question, today).find(({ from, of }) => from <= today && of !== 'day')
  // Starts from ALL_RUNS so that just the kind, the distance and the period choose the races.
  const races = runsMeant(ownRecords(glance), { ...ALL_RUNS, kind: 'race', km }, period)
  const race = races.at(-1)
  const ran = race?.entry.durationSeconds
  // A race without a duration, or a distance without a forecast, leaves nothing to subtract.
  if (!now || !race || !ran) return null
  return [
    `${changeText(Math.round(now - ran))}，${dayText(race.day, today)}的${race.entry.name}跑了${formatClockDuration(ran)}。`,
    `现在大约能跑${formatClockDuration(now)}。`,
  ]
}

/** 比最好那次慢多少 after what may be run now */
export function forecastBesideBest(glance: Glance): string[] | null {
  const { question, said } = glance
  const [first = ''] = (said ?? '').split('\n')
  // Either the first line of the last answer held a forecast, or the question itself asks what can
  // be run now.
  const isOfForecast = IS_FORECAST.test(first) || /现在.{0,8}能[跑快]/.test(question)
  // A 最 keeps the question from being about one former race, even with a year in it.
  const isOfRace = /上一?[次场回]|\d{4}|[去前]年|\d月/.test(question) && !/最/.test(question)
  // Comes before the test for the best effort. The lookahead keeps 比赛 from being read as a
  // comparison.
  if (isOfForecast && isOfRace && /比(?!赛)|差/.test(question)) return besideRace(glance)
  if (!isOfForecast || !/最[好快]|PB|纪录|巅峰/i.test(question) || !/比(?!赛)|差|[跟和]/.test(question))
    return null
  const found = besideBest(glance)
  if (!found) return null
  const { name, now, best, day, behind } = found
  return [
    `${changeText(behind)}，${name}最好的是${formatClockDuration(best)}${day ? `，${day}跑的` : ''}。`,
    `现在大约能跑${formatClockDuration(now)}。`,
  ]
}

// ---- After some days without a run ----

/** Days without a run, and what they take away */
const LOST: [upTo: number, text: string][] = [
  [3, '没掉'],
  [10, '几乎没掉'],
  [21, '掉了一点'],
  [Infinity, '掉了一些'],
]

/** 体能掉了没 */
function lostTold(glance: Glance): string[] | null {
  const last = latestRun(glance)
  if (!last) return null
  const days = daysBetween(last.day, glance.today)
  // A run today or yesterday is no break.
  if (days < 2) return [`没掉，${dayText(last.day, glance.today)}刚跑过。`]
  const [hurt] = openInjuries(glance)
  // The first row whose limit isn't below the days is taken, so LOST must stay in rising order;
  // its Infinity row makes the find succeed. Day 10 gives 几乎没掉 with 才停, day 11 gives 掉了一点 with 停了.
  return [
    `${LOST.find(([upTo]) => days <= upTo)![1]}，才停${days}天。`.replace(
      '才停',
      days > 10 ? '停了' : '才停',
    ),
    days > 10 ? '停多久，差不多就要多久找回来。' : '停一周，成绩几乎看不出来；停一个月，才要一个月找回来。',
    ...(hurt ? [`[做：挑${siteOf(hurt)}不疼的动一动]，骑车、游泳都能留住心肺。`] : []),
  ]
}

/**
 * From this pain score on, the advice is to see a doctor now instead of waiting a week.
 */
const BAD = 5

/** 还得歇几天: no number of days, but what must be so first; null for whoever isn't hurt */
export function restLeftTold(glance: Glance): string[] | null {
  const [hurt] = openInjuries(glance)
  if (!hurt) return null
  const site = siteOf(hurt)
  const { painScore, startedOn, status } = hurt
  // Compared with null, not by truth, so that a score of 0 is still told.
  const score = painScore === null ? '' : `，最近记的是疼${painScore}分`
  // The day it started is day 1, so an injury from today counts as one day.
  const days = daysBetween(startedOn, glance.today) + 1
  // With any status but STOPPED, easy running goes on at half the usual amount; STOPPED waits for
  // walking and hopping without pain.
  if (status !== 'STOPPED')
    return [
      `不用全歇，${site}疼不过3分就慢跑平时的一半；连着两周跑完不疼，再照常练。`,
      `到今天${days}天了，现在${injuryStatusLabel(status)}${score}。`,
    ]
  // No score counts as 0 here and so gets the milder advice.
  return [
    `歇到走路、单脚跳${site}都不疼，那天才轮到慢跑，说不准是几天。`,
    `到今天伤了${days}天${score}。${(painScore ?? 0) >= BAD ? '疼得不轻，[做：这两天去看运动医学科]。' : '一周不见轻，就去看医生。'}`,
  ]
}

/** 停了多久了我, of whoever is hurt; the days without a run are counted elsewhere. */
function stoppedSinceTold(glance: Glance): string[] | null {
  const [hurt] = openInjuries(glance)
  const last = latestRun(glance)
  // Both sentences are needed: one dates the injury, the other the last run.
  if (!hurt || !last) return null
  const days = daysBetween(hurt.startedOn, glance.today) + 1
  return [
    `${siteOf(hurt)}伤了${days}天，从${dayText(hurt.startedOn, glance.today)}算起，现在${injuryStatusLabel(hurt.status)}。`,
    `最近一次跑步是${dayText(last.day, glance.today)}。`,
  ]
}

/**
 * forecastBesideBest isn't listed, so a caller has to ask for it by itself; restLeftTold can be
 * reached both ways.
 */
export const hopeTellers: Tellers = {
  'may-beat': mayBeatTold,
  'pace-to-beat': paceToBeatTold,
  'fitness-lost': lostTold,
  'rest-left': restLeftTold,
  'stopped-since': stoppedSinceTold,
}
