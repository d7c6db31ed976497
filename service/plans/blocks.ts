/*
 * Compares a plan's training days before today with the days on which the runner trained, and adds
 * the wishes and dates for the block that follows. It only reads the plan and the diary, so the
 * result holds for the day on which it was asked for.
 */
import type { BlockCompletion, PlanRequest } from '../../src/lib/api/generated-plans.ts'
import { shiftDateKey, WEEK_LENGTH } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { dayOf } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import { daysOf, type SavedPlan } from './saved-plans.ts'

/** How a block of a long plan went, and what the next one starts from */

const INHERITED = [
  'availableWeekdays',
  'qualityWeekdays',
  'dayProfiles',
  'analyzeHistory',
  'wantsEliteCasebook',
  'wantsCrossTraining',
  'wantsPlyometric',
  'wantsCore',
  'wantsStrength',
  'wantsTechnique',
  'wantsMetcon',
  'wantsMobility',
] satisfies (keyof PlanRequest)[]

export function completionOf(world: World, saved: SavedPlan): BlockCompletion {
  const { userId, arc, firstWeekNumber, plan, nextBlock, request } = saved
  const today = todayOf(world, userId)
  const days = daysOf(saved)
  const { trainSets, activities } = diaryOf(world, userId)
  // Any activity counts for its day, even one that doesn't belong to the plan.
  const trained = new Set([
    ...activities.map(dayOf),
    ...trainSets.filter((one) => one.correspondingTrainResultId).map(({ date }) => date),
  ])
  // Today isn't due yet, so a session still to come doesn't lower the rate.
  const due = days.filter(({ date, isRestDay }) => !isRestDay && date < today)
  // A next block of four weeks ends 4 × 7 − 1 = 27 days after its start.
  const lastDay =
    plan.raceDate ?? (nextBlock && shiftDateKey(nextBlock.startDate, nextBlock.weeks * WEEK_LENGTH - 1))
  const done = due.filter(({ date }) => trained.has(date))
  // With 3 of 4 due days trained the rate is 0.75; before the first due day it is null, not 0.
  return {
    raceInThisBlock: days.some(({ date }) => date === plan.raceDate),
    blockEnded: days.at(-1)!.date < today,
    completionRate: due.length ? done.length / due.length : null,
    plannedDays: due.length,
    completedDays: done.length,
    firstWeekNumber,
    weekCount: plan.weeks.length,
    days,
    arcDesign: arc,
    inheritedConstraints: Object.fromEntries(
      INHERITED.flatMap((wish) => (request[wish] === undefined ? [] : [[wish, request[wish]]])),
    ),
    // The next block is offered until the race or, without a race, until its own last day.
    ...(nextBlock &&
      lastDay! >= today && {
        nextBlockStartDate: nextBlock.startDate,
        nextFirstWeekNumber: nextBlock.firstWeekNumber,
        nextBlockWeeks: nextBlock.weeks,
        nextStageName: nextBlock.stageName,
      }),
  }
}
