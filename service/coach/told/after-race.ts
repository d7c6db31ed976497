/*
 * Answers four kinds of question around a race: how long recovery takes, whether it is over,
 * whether the next race can be run hard, and whether to drop it. The first three build on
 * recoveryOf, which pairs the last race's day with a recovery length looked up by distance. In the
 * last three an injury decides the answer ahead of the day count. Each teller gives two lines of
 * text, or null when the race it needs is missing.
 */
import { daysBetween } from '../../../src/lib/time.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { bodySituations, injuryFigures } from '../../figures/body.ts'
import type { Glance } from '../../figures/glance.ts'
import { raceNamed } from '../../figures/question.ts'
import { nextRace } from '../../figures/races.ts'
import { lastRace } from '../../figures/which-run.ts'
import { distanceText, kmOf } from './amounts.ts'
import { signsOfTiredness } from './form.ts'
import type { Tellers } from './tellers.ts'

/** What a race leaves in the legs, and whether the next one stands */

/** Kilometres, and the days until the legs are light again */
const RECOVERY: [upTo: number, days: number, inWords: string][] = [
  [12, 4, '三四天'],
  [25, 10, '一周到十天'],
  [45, 21, '三周左右'],
  [85, 28, '四周左右'],
  [Infinity, 42, '六周左右'],
]

/**
 * A distance named in the question wins over the one recorded, but the days are still counted from
 * the last race, so without such a race the result is null. A distance of 0 gives null too.
 */
function recoveryOf(glance: Glance) {
  const race = lastRace(glance)
  const km = raceNamed(glance.question) ?? (race && kmOf(race))
  if (!race || !km) return null
  // The first row whose limit is not exceeded wins, so the rows must stay in ascending order. A
  // race of 21.1 km passes over 12 and lands on 25, which gives 10 days. The Infinity row is what
  // lets the `!` hold.
  const [, days, inWords] = RECOVERY.find(([upTo]) => km <= upTo)!
  return { km, days, inWords, ago: daysBetween(race.day, glance.today) }
}

/** 跑完这种多久能缓过来 */
function howLongTold(glance: Glance): string[] | null {
  const found = recoveryOf(glance)
  if (!found) return null
  const { days, inWords, ago } = found
  return [
    `${inWords}，早上下楼腿轻了，才算缓过来。`,
    ago < days
      ? `那场到今天才${ago}天，先只慢跑，快的往后放。`
      : '头几天走走、睡够，接着慢跑，快的最后回来。',
  ]
}

/** 我现在算恢复好了没, of whoever has raced of late */
function recoveredTold(glance: Glance): string[] | null {
  const found = recoveryOf(glance)
  if (bodySituations.injured(glance))
    return [`还没有，${injuryFigures(glance).site}还没好。`, '连着两周跑完不疼，才算好。']
  if (!found) return null
  const { km, days, inWords, ago } = found
  const { bad, good } = signsOfTiredness(glance)
  const since = `${distanceText(km)}要${inWords}，今天是第${ago}天`
  // Signs of tiredness outrank the calendar: even when enough days have passed, one bad sign makes
  // the answer no.
  if (bad.length) return [`还没有，${bad.join('，')}。`, `${since}。`]
  const beside = good.length ? `${good.join('、')}都正常` : '剩下的看腿'
  return ago < days
    ? [`还差几天，${since}。`, `${beside}；下楼腿还沉，就只慢跑。`]
    : [`差不多了，${since}，${beside}。`, '下楼腿不沉，就照常练。']
}

/** 那四周后的半马还能冲一下不 */
function raceAheadTold(glance: Glance): string[] | null {
  const race = nextRace(glance)
  // The question is left out here because a distance in it may be that of the race ahead, and
  // recoveryOf would take it for the one already run.
  const found = recoveryOf({ ...glance, question: '' })
  if (!race || !found) return null
  const { name, days, forecast } = race
  const left = `${name}还有${Math.floor(days / 7)}周`
  if (bodySituations.injured(glance))
    return [`先看${injuryFigures(glance).site}，${left}。`, '连着两周跑完不疼才冲，不然就慢慢跑完。']
  // The sum is the whole gap between the two races. After 42.2 km (21 days) run 5 days ago, a race
  // 30 days off gives 35, which just meets 21 + 14.
  const isRested = found.ago + days >= found.days + NEAR_DAYS
  return isRested
    ? [
        `能，${left}，腿缓得过来${forecast ? `；按最近的成绩能跑${formatClockDuration(forecast)}` : ''}。`,
        found.ago < found.days ? '这一周还只慢跑，腿轻了再上一两堂快的。' : '一周一堂快的，最后十天减下来。',
      ]
    : [`别冲了，${left}，${distanceText(found.km)}的累还没过去。`, '当长跑慢慢跑完就好。']
}

const NEAR_DAYS = 14

/** 那要不要干脆不参加了 */
function quitTold(glance: Glance): string[] | null {
  const race = nextRace(glance)
  if (!race) return null
  const { name, days } = race
  // Days are said below two weeks and whole weeks from there on: 13 is 13天, while 14 and 20 are
  // both 2周.
  const left = days < NEAR_DAYS ? `${days}天` : `${Math.floor(days / 7)}周`
  if (!bodySituations.injured(glance))
    return [
      `不用，${name}还有${left}，先留着。`,
      days < NEAR_DAYS
        ? '腿还沉，就当长跑慢慢跑完；发烧、走路都疼才不去。'
        : '到赛前一周腿还沉，就当长跑慢慢跑完。',
    ]
  const { site } = injuryFigures(glance)
  return days < NEAR_DAYS
    ? [`这场不去了，${site}还没好，只剩${left}。`, '先看报名页能不能延期。']
    : [`先不急着退，${name}还有${left}。`, `退赛截止日前再定：那时${site}不疼、能慢跑一小时，就留着。`]
}

export const afterRaceTellers: Tellers = {
  'race-recovery': howLongTold,
  'race-recovered': recoveredTold,
  'race-ahead': raceAheadTold,
  'quit-race': quitTold,
}
