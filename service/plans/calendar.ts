import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { diaryOf, replace } from '../training/diary.ts'
import { removeTrainSets } from '../training/linking.ts'
import { planSession } from '../training/sessions.ts'
import type { World } from '../world.ts'
import { dayIn, rewrite } from './changes.ts'
import { followCalendar, isRace, replaceableOn } from './day-changes.ts'
import { daysOf, plansOf, type KeptPlan } from './library.ts'
import type { PlanDay, PlanSession } from '../plan-maker/records.ts'
import { detailsOf, plannedAs } from '../runs/plan-sessions.ts'

/** A plan in the calendar: all of it at once, single days as they were planned, sessions as the runner edits them */

export const weekOf = ({ plan }: KeptPlan, date: string) =>
  plan.weeks.find(({ days }) => days.some((day) => day.date === date))!

/** The race that a plan leads to stands there once: the runner's own keeps its name and its hour. */
export function writeSession(
  world: World,
  { userId, trainSetIds }: KeptPlan,
  date: DateKey,
  details: TrainSetDetails,
): { written: TrainSet; race: TrainSet | undefined } {
  const diary = diaryOf(world, userId)
  const isRaceRun = plannedAs(details).purpose === '比赛'
  const race = isRaceRun ? diary.trainSets.find((one) => one.date === date && isRace(one)) : undefined
  const written = race
    ? replace(diary.trainSets, race, {
        ...race,
        details: { ...details, ...race.details, planCoach: details.planCoach },
      })
    : planSession(diary, { date, details })!
  trainSetIds.set(written.id, date)
  return { written, race }
}

function writeDay(world: World, kept: KeptPlan, { date, sessions }: Pick<PlanDay, 'date' | 'sessions'>) {
  for (const session of sessions)
    writeSession(world, kept, date, detailsOf(kept, weekOf(kept, date), session))
}

/** Of which nothing is left to come: it may be put in once more. */
function isReplaced(world: World, kept: KeptPlan): boolean {
  const today = todayOf(world, kept.userId)
  const { trainSets } = diaryOf(world, kept.userId)
  return (
    daysOf(kept).at(-1)!.date >= today &&
    !trainSets.some(({ id, date }) => date >= today && kept.trainSetIds.has(id))
  )
}

export function applyPlan(world: World, kept: KeptPlan) {
  const today = todayOf(world, kept.userId)
  const days = daysOf(kept)
  const coming = days.filter(({ date }) => date >= today)
  const diary = diaryOf(world, kept.userId)
  removeTrainSets(diary, replaceableOn(diary, coming))
  for (const day of coming) writeDay(world, kept, day)
  for (const other of plansOf(world, kept.userId))
    if (other.status === 'APPLIED' && isReplaced(world, other)) other.status = 'DRAFT'
  kept.status = 'APPLIED'
  const isTraining = ({ isRestDay }: PlanDay) => !isRestDay
  return {
    /** One for each day */
    createdTrainSets: coming.filter(isTraining).map(({ date }) => ({ date })),
    skipped: days
      .filter((day) => isTraining(day) && day.date < today)
      .map(({ date }) => ({ date, reason: 'historical-date' })),
    sameDayOthers: [],
  }
}

const openOnes = (world: World, kept: KeptPlan) =>
  diaryOf(world, kept.userId).trainSets.filter(
    ({ id, correspondingTrainResultId }) => kept.trainSetIds.has(id) && !correspondingTrainResultId,
  )

/** What was trained of it stays. */
export const withdrawPlan = (world: World, kept: KeptPlan) =>
  removeTrainSets(diaryOf(world, kept.userId), openOnes(world, kept))

/** Why a day can't be as it was planned; null when it is so again */
export function restoreDay(world: World, kept: KeptPlan, date: string): string | null {
  const [now, first] = [dayIn(kept.plan, date), dayIn(kept.first, date)]
  if (!now || !first) return 'plan-day-not-in-multi-week-plan'
  if (now === first) return 'plan-day-not-adjusted'
  if (date < todayOf(world, kept.userId)) return 'plan-day-in-past'
  if (kept.status === 'APPLIED') {
    const open = openOnes(world, kept).filter(
      (one) => one.date === date || kept.trainSetIds.get(one.id) === date,
    )
    removeTrainSets(diaryOf(world, kept.userId), open)
    writeDay(world, kept, first)
    followCalendar(world, kept.userId, { source: 'RESTORE' })
  } else
    rewrite(kept, new Map([[date, first.sessions]]), { source: 'RESTORE', at: world.now().toISOString() })
  return null
}

/** The calendar's session becomes what the plan's has become; answers how many followed. */
export function refreshSession(
  world: World,
  kept: KeptPlan,
  date: string,
  before: PlanSession,
  after: PlanSession,
): number {
  const diary = diaryOf(world, kept.userId)
  const own = openOnes(world, kept).find((one) => one.date === date && plannedAs(one.details!) === before)
  if (own) replace(diary.trainSets, own, { ...own, details: detailsOf(kept, weekOf(kept, date), after) })
  return own ? 1 : 0
}

/** Of a session in the calendar */
export function placeOf(world: World, userId: number, trainSetId: number) {
  const kept = plansOf(world, userId).find(({ trainSetIds }) => trainSetIds.has(trainSetId))
  const { trainSets } = diaryOf(world, userId)
  const date = trainSets.find(({ id }) => id === trainSetId)?.date
  const day = kept && date ? dayIn(kept.plan, date) : undefined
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
