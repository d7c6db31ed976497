import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { diaryOf, replaceRecord } from '../training/diary.ts'
import { removeTrainSets } from '../training/linking.ts'
import { planSession } from '../training/sessions.ts'
import type { World } from '../world.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { changePlanDays, planDayOn } from './changes.ts'
import { isRace, replaceableSessions, updatePlansFromCalendar } from './day-changes.ts'
import { daysOf, plansOf, type SavedPlan } from './library.ts'
import type { PlanDay, PlanSession } from '../plan-maker/records.ts'
import { detailsOf, toPlanSession } from '../runs/plan-sessions.ts'

/**
 * Puts a whole plan into the calendar, restores single days, and updates sessions that the runner edits in the plan.
 */

export const weekOf = ({ plan }: SavedPlan, date: string) =>
  plan.weeks.find(({ days }) => days.some((day) => day.date === date))!

/**
 * If the calendar already has the runner's own race on that day, the plan's race is merged into it. What the runner has
 * entered stays.
 */
export function writeSession(
  world: World,
  { userId, trainSetIds }: SavedPlan,
  date: DateKey,
  details: TrainSetDetails,
): { written: TrainSet; race: TrainSet | undefined } {
  const diary = diaryOf(world, userId)
  const isRaceRun = toPlanSession(details).purpose === '比赛'
  const race = isRaceRun ? diary.trainSets.find((one) => one.date === date && isRace(one)) : undefined
  const written = race
    ? replaceRecord(diary.trainSets, race, {
        ...race,
        details: { ...details, ...race.details, planCoach: details.planCoach },
      })
    : planSession(diary, { date, details })!
  trainSetIds.set(written.id, date)
  return { written, race }
}

function writeDay(world: World, kept: SavedPlan, { date, sessions }: Pick<PlanDay, 'date' | 'sessions'>) {
  for (const session of sessions)
    writeSession(world, kept, date, detailsOf(kept, weekOf(kept, date), session))
}

/** Has the calendar lost all coming sessions of a plan that isn't over? Then the plan can be applied again. */
function isReplaced(world: World, kept: SavedPlan): boolean {
  const today = todayOf(world, kept.userId)
  const { trainSets } = diaryOf(world, kept.userId)
  return (
    daysOf(kept).at(-1)!.date >= today &&
    !trainSets.some(({ id, date }) => date >= today && kept.trainSetIds.has(id))
  )
}

export function applyPlan(world: World, kept: SavedPlan) {
  const today = todayOf(world, kept.userId)
  const days = daysOf(kept)
  const coming = days.filter(({ date }) => date >= today)
  const diary = diaryOf(world, kept.userId)
  removeTrainSets(diary, replaceableSessions(diary, coming))
  for (const day of coming) writeDay(world, kept, day)
  for (const other of plansOf(world, kept.userId))
    if (other.status === 'APPLIED' && isReplaced(world, other)) other.status = 'DRAFT'
  kept.status = 'APPLIED'
  const isTraining = ({ isRestDay }: PlanDay) => !isRestDay
  return {
    /** One entry for each day with training, however many sessions it has */
    createdTrainSets: coming.filter(isTraining).map(({ date }) => ({ date })),
    skipped: days
      .filter((day) => isTraining(day) && day.date < today)
      .map(({ date }) => ({ date, reason: 'historical-date' })),
    sameDayOthers: [],
  }
}

const unfinishedOf = (world: World, kept: SavedPlan) =>
  diaryOf(world, kept.userId).trainSets.filter(
    ({ id, correspondingTrainResultId }) => kept.trainSetIds.has(id) && !correspondingTrainResultId,
  )

/** Removes a plan's sessions from the calendar, except those that were done. The runner's own race only leaves the plan. */
export function withdrawPlan(world: World, kept: SavedPlan) {
  const { trainSets } = diaryOf(world, kept.userId)
  const goals = new Set(profileOf(world, kept.userId).raceGoals.map(({ goalId }) => goalId))
  const unfinished = unfinishedOf(world, kept)
  const races = unfinished.filter(({ details }) => goals.has(details?.raceGoalId))
  removeTrainSets(
    diaryOf(world, kept.userId),
    unfinished.filter((session) => !races.includes(session)),
  )
  for (const race of races) {
    const own = Object.entries(race.details!).filter(([field]) => !/^plan(?!Skipped)|^source$/.test(field))
    replaceRecord(trainSets, race, { ...race, details: Object.fromEntries(own) })
  }
}

/** Restores a day as it was first planned. Returns null, or an error code if that isn't possible. */
export function restoreDay(world: World, kept: SavedPlan, date: string): string | null {
  const [now, first] = [planDayOn(kept.plan, date), planDayOn(kept.first, date)]
  if (!now || !first) return 'plan-day-not-in-multi-week-plan'
  if (now === first) return 'plan-day-not-adjusted'
  if (date < todayOf(world, kept.userId)) return 'plan-day-in-past'
  if (kept.status === 'APPLIED') {
    const unfinished = unfinishedOf(world, kept).filter(
      (one) => one.date === date || kept.trainSetIds.get(one.id) === date,
    )
    removeTrainSets(diaryOf(world, kept.userId), unfinished)
    writeDay(world, kept, first)
    updatePlansFromCalendar(world, kept.userId, { source: 'RESTORE' })
  } else
    changePlanDays(kept, new Map([[date, first.sessions]]), {
      source: 'RESTORE',
      at: world.now().toISOString(),
    })
  return null
}

/** After an edit in the plan, updates the session in the calendar unless it was done. Returns how many were updated. */
export function refreshSession(
  world: World,
  kept: SavedPlan,
  date: string,
  before: PlanSession,
  after: PlanSession,
): number {
  const diary = diaryOf(world, kept.userId)
  const own = unfinishedOf(world, kept).find(
    (one) => one.date === date && toPlanSession(one.details!) === before,
  )
  if (own)
    replaceRecord(diary.trainSets, own, { ...own, details: detailsOf(kept, weekOf(kept, date), after) })
  return own ? 1 : 0
}

/** Where in its plan a calendar session is; null if it isn't from a plan, or was moved to a day outside it */
export function planPositionOf(world: World, userId: number, trainSetId: number) {
  const kept = plansOf(world, userId).find(({ trainSetIds }) => trainSetIds.has(trainSetId))
  const { trainSets } = diaryOf(world, userId)
  const date = trainSets.find(({ id }) => id === trainSetId)?.date
  const day = kept && date ? planDayOn(kept.plan, date) : undefined
  if (!kept || !date || !day) return null
  const own = trainSets.filter((one) => one.date === date && kept.trainSetIds.has(one.id))
  const { raceDate, raceProject, paceBandTable, raceModel } = kept.plan
  return {
    planId: kept.id,
    date,
    index: own.findIndex(({ id }) => id === trainSetId),
    day,
    week: weekOf(kept, date).week,
    raceDate,
    raceProject,
    paceBandTable,
    raceModel,
  }
}
