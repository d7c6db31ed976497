/*
 * Makes up the morning answers of a sample person from training loads and random numbers drawn for
 * each date and user. More load in the days before raises fatigue and lowers the quality of sleep.
 */
import { sumOf } from '../../src/lib/checks.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import type { DailyFeedback } from '../../src/training/body/feedback.ts'
import { todayOf } from '../people.ts'
import { randomOn } from '../random.ts'
import { diaryOf } from '../training/diary.ts'
import { dailyLoadsUntil } from '../training/loads.ts'
import type { World } from '../world.ts'

const DAYS_FELT = 3

/** How somebody felt in the morning, on about three of four days: more tired after hard training */
export function morningFeedback(world: World, userId: number, from: DateKey, to: DateKey): DailyFeedback[] {
  const { activities } = diaryOf(world, userId)
  // Loads begin three days early, so that the first morning also has days before it.
  const days = dailyLoadsUntil(activities, todayOf(world, userId), shiftDateKey(from, -DAYS_FELT))
  return days.flatMap(({ date }, index): DailyFeedback[] => {
    const random = randomOn(date, userId)
    if (date < from || date > to || random.chance(0.25)) return []
    // Leaves out the day itself, whose training is still to come. With a load of 90 and no
    // randomness, fatigue is 2 + 2 = 4 and sleep 6.9, rounded to 7.
    const before = sumOf(days.slice(Math.max(0, index - DAYS_FELT), index).map(({ load }) => load))
    const score = (value: number) => Math.min(10, Math.max(0, Math.round(value)))
    return [
      {
        feedbackDate: date,
        fatigueScore: score(2 + before / 45 + random.normal()),
        sleepQualityScore: score(7.5 - before / 150 + 1.2 * random.normal()),
        painPresent: random.chance(0.04),
        illnessPresent: random.chance(0.01),
        submittedAt: `${date}T07:30:00+08:00`,
      },
    ]
  })
}
