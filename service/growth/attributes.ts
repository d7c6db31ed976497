/*
 * Turns a runner's recent records into four scores and a combined fitness figure. attributesOf
 * takes one glance at the world for the runner and passes it to four independent calculations,
 * which each read their own kind of record. The results are then matched by key to the shared
 * attribute list, and only endurance and speed feed the fitness figure.
 */
import type { GrowthAttributeDetails } from '../../src/lib/api/growth.ts'
import { GROWTH_ATTRIBUTES, growthFitnessComposite } from '../../src/growth/attributes/attributes.ts'
import { clamp, sumOf } from '../../src/lib/checks.ts'
import { daysBetween, WEEK_LENGTH } from '../../src/lib/time.ts'
import { recoveryOf } from '../body/recovery.ts'
import { activitiesOfDays, glanceAt, type Glance } from '../figures/glance.ts'
import { round } from '../numbers.ts'
import { dayOf, isRun, kilometresOf } from '../runs/activity.ts'
import { EFFORT_DISTANCES } from '../runs/efforts.ts'
import { feedbackByActivity } from '../training/feedback.ts'
import { notesOn } from '../training/notes.ts'
import type { World } from '../world.ts'

/** Each score is from 0 to 100, or null without the records from which it is calculated. */

const percent = (share: number) => round(clamp(share, 0, 1) * 100)

const LONG_KM = 32
const LONG_DAYS = 90
const STEADY_WEEKS = 12

function endurance(glance: Glance): number | null {
  const runs = activitiesOfDays(glance, LONG_DAYS).filter(isRun)
  if (!runs.length) return null
  const weeks = Array.from({ length: STEADY_WEEKS }, () => 0)
  for (const run of runs) {
    const week = Math.floor(daysBetween(dayOf(run), glance.today) / WEEK_LENGTH)
    // Twelve weeks hold 84 days while LONG_DAYS is 90, so a run from 84 or more days ago has no
    // bucket. It still counts towards the longest run.
    if (week < STEADY_WEEKS) weeks[week]! += kilometresOf(run)
  }
  const mean = sumOf(weeks) / STEADY_WEEKS
  const spread = Math.sqrt(sumOf(weeks.map((km) => (km - mean) ** 2)) / STEADY_WEEKS)
  const longest = Math.max(...runs.map(kilometresOf))
  // Distance gives up to 60 points and steadiness up to 40. A longest run of 16 km with equal
  // weeks gives 0.6 * 0.5 + 0.4 * 1, so 70. `mean || 1` avoids a division by zero.
  return percent(0.6 * Math.min(1, longest / LONG_KM) + 0.4 * Math.max(0, 1 - spread / (mean || 1)))
}

/** Seconds per kilometre for a score of 0 and of 100 */
const [SLOW, FAST] = [480, 150]
const KILOMETRE = EFFORT_DISTANCES.indexOf(1000)
const YEAR = 365

function speed(glance: Glance): number | null {
  // A missing or zero time becomes an empty array, which flatMap drops; a 0 would otherwise win as
  // the fastest time.
  const times = activitiesOfDays(glance, YEAR).flatMap(({ bestTimes }) => bestTimes[KILOMETRE] || [])
  return times.length ? percent((SLOW - Math.min(...times)) / (SLOW - FAST)) : null
}

/** The side of the runner's usual range on which a value still counts as good */
const GOOD_SIDE: Record<string, string> = { sleep: 'ABOVE', hrv: 'ABOVE', 'resting-heart-rate': 'BELOW' }

function recovery({ world, userId }: Glance): number | null {
  const known = recoveryOf(world, userId).recovery.filter(({ low }) => low != null)
  // A key without an entry in GOOD_SIDE is good only in range. With 3 good values out of 4 the
  // score is 40 + 45 = 85.
  const good = known.filter(({ key, state }) => state === 'IN_RANGE' || state === GOOD_SIDE[key])
  return known.length ? percent(0.4 + (0.6 * good.length) / known.length) : null
}

const HABIT_DAYS = 30

function habit(glance: Glance): number | null {
  const ids = activitiesOfDays(glance, HABIT_DAYS).map(({ item }) => item.trainResult.id)
  // Feedback or a note is enough, and an activity with both counts once.
  const reported = ids.filter(
    (id) => feedbackByActivity(glance.world).has(id) || notesOn(glance.world, id).length,
  )
  return ids.length ? percent(reported.length / ids.length) : null
}

export function attributesOf(world: World, userId: number): GrowthAttributeDetails {
  const glance = glanceAt(world, userId)
  const scores = {
    neili: endurance(glance),
    shenfa: speed(glance),
    tipo: recovery(glance),
    wuxing: habit(glance),
  }
  return {
    attrs: GROWTH_ATTRIBUTES.map(({ key, plain, axis }) => ({ key, label: plain, axis, score: scores[key] })),
    fitnessScore: growthFitnessComposite(scores.neili, scores.shenfa),
  }
}
