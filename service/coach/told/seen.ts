/*
 * Gathers what the asking runner may know of a teammate and boils it down to amounts, a usual pace
 * and best times. Sight is settled first: recordsOf drops activities that are not shown,
 * ofTraining answers for somebody who shows nothing, and bestOf makes a check of its own. What is
 * left travels as a Teller, which amountIn and usualPace read without asking about sight again.
 */
import { sumOf } from '../../../src/lib/checks.ts'
import { mondayOf, shiftDateKey } from '../../../src/lib/time.ts'
import { runOf, type Glance } from '../../figures/glance.ts'
import { periodsIn, type Period } from '../../figures/periods.ts'
import { bestEffortsOf } from '../../profile/best-efforts.ts'
import { dayOf, isRun, kilometresOf } from '../../runs/activity.ts'
import { seesActivity, sightOf } from '../../sight/sight.ts'
import { diaryOf } from '../../training/diary.ts'
import { distanceIn } from '../reading/figure-parts.ts'
import { ownRecords, type Teller } from './runs.ts'
import type { Mate } from './who.ts'

/** Of others' training and results as much as they let the asking one see */

export const ASK_THEM = '[做：想知道细的，直接问一句]。'

export function recordsOf(glance: Glance, { userId, name }: Mate): Teller {
  const sight = sightOf(glance.world, glance.userId, userId)
  // Results dated later than now are dropped too, as is one whose date doesn't parse, since NaN
  // fails the comparison.
  const activities = diaryOf(glance.world, userId).activities.filter(
    (activity) =>
      seesActivity(sight, activity) && Date.parse(activity.item.trainResult.date) <= glance.now.getTime(),
  )
  return { glance, userId, name, activities, isOwn: false }
}

/** Of anybody in the team, the asking one among them */
export const ownOrSeen = (glance: Glance, mate: Mate): Teller =>
  mate.userId === glance.userId ? ownRecords(glance) : recordsOf(glance, mate)

export const thisWeek = ({ today }: Glance): Period => ({
  from: mondayOf(today),
  to: today,
  name: '这周',
  of: 'week',
})
/**
 * Both ends count, hence the 1: four weeks up to the 28th begin on the 1st.
 */
export const lastWeeks = ({ today }: Glance, weeks: number, name: string): Period => ({
  from: shiftDateKey(today, 1 - 7 * weeks),
  to: today,
  name,
  of: 'month',
})

/**
 * These are 28 days that end the day before lastWeeks begins for four weeks, so the two spans
 * share no day.
 */
export const fourWeeksBefore = ({ today }: Glance) => ({
  from: shiftDateKey(today, -55),
  to: shiftDateKey(today, -28),
})

/** 他最近练得多吗 in 魏来说昨天太累了 他最近练得多吗: what leads up to it names another time. */
export function timeAsked({ question, today }: Glance): Period[] {
  const asking = question.split(/[\s，,。]+/).filter((part) => /[吗呢谁]|多少|几|怎么样/.test(part))
  const [period] = asking.flatMap((part) => periodsIn(part, today))
  // At most one period comes back; the whole question is read only when its asking parts name no
  // time.
  return period ? [period] : periodsIn(question, today).slice(0, 1)
}

export function amountIn({ activities }: Teller, { from, to }: Pick<Period, 'from' | 'to'>) {
  const runs = activities.filter((one) => isRun(one) && dayOf(one) >= from && dayOf(one) <= to)
  return { runs: runs.length, km: sumOf(runs.map(kilometresOf)) }
}

export const hidden = ({ name }: Mate) => [`${name}没把训练给你看，我也看不到。`, ASK_THEM]

/** What they did, where they show it */
export const ofTraining =
  (tell: (glance: Glance, mate: Mate, records: Teller) => string[]) => (glance: Glance, mate: Mate) => {
    // recordsOf has already filtered by sight, so MATCHED only needs the closing line that says
    // the picture is partial.
    const { training } = sightOf(glance.world, glance.userId, mate.userId)
    if (training === 'NONE') return hidden(mate)
    const told = tell(glance, mate, recordsOf(glance, mate))
    return training === 'MATCHED' ? [...told, '我只看得到跟团队课有关的。'] : told
  }

const SHORTEST_KM = 2

/** Seconds for a kilometre of the run in the middle, of the last weeks */
export function usualPace(glance: Glance, { activities }: Teller, weeks: number): number | undefined {
  const { from } = lastWeeks(glance, weeks, '')
  const paces = activities
    .filter((one) => isRun(one) && dayOf(one) >= from && kilometresOf(one) > SHORTEST_KM)
    .flatMap((run) => runOf(run).entry.paceSecondsPerKm ?? [])
    .sort((one, other) => one - other)
  // With an even number this is the slower of the middle two: 300, 310, 330 and 350 give 330. No
  // runs give undefined.
  return paces[Math.floor(paces.length / 2)]
}

/** Metres, the most telling first */
export const FASTEST = [10_000, 5000, 21_097, 42_195]
const RACES = new Map([
  [3, 3000],
  [5, 5000],
  [10, 10_000],
  [21.0975, 21_097],
  [42.195, 42_195],
])
export const metresAsked = (question: string) => RACES.get(distanceIn(question) ?? 0)

/** What somebody means to run in so many seconds: 破三 a marathon, 进 45 分 10 km */
const LIKELY_OVER = [
  [2.6 * 3600, 42_195],
  [1.15 * 3600, 21_097],
  [28 * 60, 10_000],
  [1, 5000],
] as const
/**
 * The first bound that is passed wins, so the list must fall: 3 hours is 10800, over 9360, a
 * marathon; 45 minutes is 2700, under 4140 but over 1680, so 10 km.
 */
export const likelyOver = (seconds: number): number =>
  LIKELY_OVER.find(([least]) => seconds > least)?.[1] ?? 21_097

export function bestOf({ world, userId, today }: Glance, id: number, metres: number): number | null {
  // Null stands both for a best that is hidden and for one that doesn't exist, so a caller can't
  // tell them apart.
  if (id !== userId && !sightOf(world, userId, id).bestEfforts) return null
  return (
    bestEffortsOf(world, id, today).distances.find(({ distanceM }) => distanceM === metres)?.best
      ?.elapsedSeconds ?? null
  )
}
