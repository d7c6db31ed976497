import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { updatedSessionName } from '../../src/training/session/reps.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { todayOf } from '../people.ts'
import { diaryOf, replaceRecord, trainSetWithId } from '../training/diary.ts'
import { removeTrainSets } from '../training/linking.ts'
import { planSession } from '../training/sessions.ts'
import { worldPart, type World } from '../world.ts'
import { changePlanDays, isRaceRun, isSame, planDayOn } from './plan-days.ts'
import {
  hasSessionsAhead,
  ownRaceTest,
  rememberDetails,
  replaceableSessions,
  updatePlansFromCalendar,
} from './calendar-days.ts'
import { daysOf, markApplied, plansOf, takeSession, type SavedPlan } from './saved-plans.ts'
import type { PlanDay, PlanSession } from '../plan-maker/records.ts'
import { detailsOf, toPlanSession } from '../runs/plan-sessions.ts'

/**
 * Puts a whole plan into the calendar, restores single days, and updates sessions that the runner edits in the plan.
 */

export const weekOf = ({ plan }: SavedPlan, date: string) =>
  plan.weeks.find(({ days }) => days.some((day) => day.date === date))!

/** The fields that the runner's races had before a plan added its own, by the race's id */
const ownFields = worldPart('own-race-fields', () => new Map<number, readonly string[]>())

/** The details of the runner's own race without what plans have added */
function ownRaceDetails(world: World, { id, details }: TrainSet): TrainSetDetails {
  const fields = ownFields(world).get(id)
  const isOwn = ([field]: [string, unknown]) => !fields || fields.includes(field) || field === 'planSkipped'
  return Object.fromEntries(Object.entries(details!).filter(isOwn))
}

/**
 * If the calendar already has a race on that day, it becomes the plan's. What the runner has entered for their own race
 * stays.
 */
export function writeSession(world: World, saved: SavedPlan, date: DateKey, details: TrainSetDetails) {
  const diary = diaryOf(world, saved.userId)
  const race = isRaceRun(toPlanSession(details))
    ? diary.trainSets.find((one) => one.date === date && one.details?.raceGoalId)
    : undefined
  const own = race && ownRaceTest(world, saved.userId)(race) ? ownRaceDetails(world, race) : undefined
  if (own) ownFields(world).set(race!.id, Object.keys(own))
  const merged = { ...details, ...own, planCoach: details.planCoach }
  const written = race
    ? replaceRecord(diary.trainSets, race, { ...race, details: merged })
    : planSession(diary, { date, details })!
  const owner = takeSession(world, saved, written)
  rememberDetails(world, saved, [written])
  /** `race` as it was, and the plan to which it belonged */
  return { written, race, owner }
}

/**
 * The plan's sessions for a day, except its race if that was postponed, and those already done. Any session of `plans`
 * that was done that day counts for one of the same sport.
 */
function sessionsToDo(
  world: World,
  saved: SavedPlan,
  { date, sessions }: PlanDay,
  plans: readonly SavedPlan[],
): PlanSession[] {
  const { trainSets } = diaryOf(world, saved.userId)
  const isElsewhere = trainSets.some(
    (one) => saved.raceGoalId && one.details?.raceGoalId === saved.raceGoalId && one.date !== date,
  )
  const toDo = sessions.filter((session) => !isElsewhere || !isRaceRun(session))
  const done = trainSets.filter(
    (one) =>
      one.date === date &&
      one.correspondingTrainResultId &&
      plans.some(({ trainSetIds }) => trainSetIds.has(one.id)),
  )
  for (const one of done.map(({ details }) => toPlanSession(details!))) {
    const same = toDo.includes(one) ? one : toDo.find(({ activityType }) => activityType === one.activityType)
    if (same) toDo.splice(toDo.indexOf(same), 1)
  }
  return toDo
}

/** Sessions that were in the calendar before come back as they were there, at the plan's present paces. */
function writeSessions(world: World, saved: SavedPlan, date: DateKey, sessions: readonly PlanSession[]) {
  for (const session of sessions) {
    const last = saved.lastDetails.get(session) ?? detailsOf(saved, weekOf(saved, date), session)
    const before = toPlanSession(last)
    const details = before === session ? last : refreshedDetails(saved, date, last, before, session)
    writeSession(world, saved, date, details)
  }
}

const unfinishedOf = (world: World, saved: SavedPlan) =>
  diaryOf(world, saved.userId).trainSets.filter(
    ({ id, correspondingTrainResultId }) => saved.trainSetIds.has(id) && !correspondingTrainResultId,
  )

/** Takes the runner's own race out of the plan. */
function releaseRace(world: World, saved: SavedPlan) {
  const { trainSets } = diaryOf(world, saved.userId)
  for (const race of unfinishedOf(world, saved).filter(ownRaceTest(world, saved.userId))) {
    replaceRecord(trainSets, race, { ...race, details: ownRaceDetails(world, race) })
    saved.trainSetIds.delete(race.id)
  }
}

/** The same for sessions that the runner can't tell apart */
const asEntered = ({ date, details }: TrainSet) =>
  JSON.stringify([date, details?.name, details?.description || null, treeDistanceKm(details?.trainTask)])

/** The sessions that a plan has replaced, except those that the runner has entered again since */
function stillMissing(
  world: World,
  { userId, replaced }: SavedPlan,
  above: readonly SavedPlan[],
): readonly TrainSet[] {
  const plans = plansOf(world, userId)
  const isOwn = ({ id }: TrainSet) => !plans.some(({ trainSetIds }) => trainSetIds.has(id))
  const own = [...diaryOf(world, userId).trainSets, ...above.flatMap((plan) => plan.replaced)].filter(isOwn)
  const isThere = (session: TrainSet) =>
    session.details?.name && own.some((other) => asEntered(other) === asEntered(session))
  return replaced.filter((one) => !isOwn(one) || !isThere(one))
}

/** Some sessions of a plan have returned to the calendar, so the runner follows it again, from `since` on if given. */
function followAgain(world: World, saved: SavedPlan, since: DateKey | undefined) {
  saved.status = 'APPLIED'
  if (since) saved.followedSince = since
  // The runner's own race had passed to the plan that was deleted.
  const race = diaryOf(world, saved.userId).trainSets.find(
    ({ date, details }) => date === saved.plan.raceDate && details?.raceGoalId,
  )
  if (race && !plansOf(world, saved.userId).some(({ trainSetIds }) => trainSetIds.has(race.id)))
    writeSessions(world, saved, race.date, planDayOn(saved.plan, race.date)?.sessions.filter(isRaceRun) ?? [])
}

/**
 * The sessions that a plan has replaced return to the calendar, from today on, unless the runner has entered them again.
 * If a plan that was applied later has their day, they wait until that one is deleted, too.
 */
function returnReplaced(world: World, saved: SavedPlan) {
  const { userId, layer, replaced } = saved
  if (!replaced.length) return
  const diary = diaryOf(world, userId)
  const plans = plansOf(world, userId)
  const above = plans.filter((plan) => plan.layer > layer).sort((one, other) => one.layer - other.layer)
  const today = todayOf(world, userId)
  const wasTrainedToday = diary.trainSets.some((one) => one.date === today && one.correspondingTrainResultId)
  const returned: TrainSet[] = []
  for (const session of stillMissing(world, saved, above)) {
    const { id, date } = session
    const next = above.find((plan) => planDayOn(plan.plan, date) && !plan.trainSetIds.has(id))
    if (next) next.replaced.push(session)
    else if (date > today || (date === today && !wasTrainedToday)) returned.push(session)
  }
  diary.trainSets.push(...returned)
  const wasFollowed = [daysOf(saved)[0]!.date, saved.followedSince ?? ''].every((date) => date < today)
  const next = wasTrainedToday ? shiftDateKey(today, 1) : today
  for (const plan of plans.filter((one) => one.layer && returned.some(({ id }) => one.trainSetIds.has(id))))
    followAgain(world, plan, wasFollowed ? next : undefined)
  updatePlansFromCalendar(world, userId, { source: 'RESTORE' })
}

/** These sessions of the plan no longer return if another plan is deleted. */
function forgetReplaced(world: World, { userId, trainSetIds }: SavedPlan) {
  for (const plan of plansOf(world, userId))
    plan.replaced = plan.replaced.filter(({ id }) => !trainSetIds.has(id))
}

/**
 * Removes a plan, and its sessions in the calendar except those that were done. What it had replaced there returns. The
 * runner's own race only leaves the plan.
 */
export function deletePlan(world: World, saved: SavedPlan) {
  releaseRace(world, saved)
  removeTrainSets(diaryOf(world, saved.userId), unfinishedOf(world, saved))
  forgetReplaced(world, saved)
  const plans = plansOf(world, saved.userId)
  plans.splice(plans.indexOf(saved), 1)
  returnReplaced(world, saved)
}

export function applyPlan(world: World, saved: SavedPlan) {
  const { userId, trainSetIds } = saved
  const today = todayOf(world, userId)
  const days = daysOf(saved)
  const coming = days.filter(({ date }) => date >= today)
  const diary = diaryOf(world, userId)
  const plans = plansOf(world, userId)
  const wasReplaced = plans.flatMap((other) => other.replaced.filter(({ id }) => trainSetIds.has(id)))
  // If the plan is applied again, what it had replaced belongs below the plans that were applied since.
  forgetReplaced(world, saved)
  returnReplaced(world, saved)
  const others = plans.filter((other) => other.status === 'APPLIED' && hasSessionsAhead(world, other))
  const replaced = replaceableSessions(world, userId, coming)
  saved.replaced = replaced.filter(({ id }) => !trainSetIds.has(id))
  rememberDetails(world, saved, [...replaced, ...wasReplaced])
  removeTrainSets(diary, replaced)
  // Days that were over before the plan was applied again stay as planned.
  for (const id of trainSetIds.keys()) if (!trainSetWithId(diary, id)) trainSetIds.delete(id)
  for (const day of coming) writeSessions(world, saved, day.date, sessionsToDo(world, saved, day, plans))
  // A plan that has lost all its coming sessions can be applied again.
  for (const other of others.filter((one) => !hasSessionsAhead(world, one))) {
    releaseRace(world, other)
    other.status = 'DRAFT'
  }
  markApplied(world, saved)
  // Plans of which it has only replaced some weeks no longer have these, either.
  updatePlansFromCalendar(world, userId)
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

/**
 * Restores a day as it was first planned. The runner's own race stays on its day, and so do sessions that don't belong
 * to the plan. Returns null, or an error code if that isn't possible.
 */
export function restoreDay(world: World, saved: SavedPlan, date: string): string | null {
  const { userId, status, trainSetIds } = saved
  const [now, first] = [planDayOn(saved.plan, date), planDayOn(saved.first, date)]
  if (!now || !first) return 'plan-day-not-in-multi-week-plan'
  if (now === first) return 'plan-day-not-adjusted'
  if (date < todayOf(world, userId)) return 'plan-day-in-past'
  if (status === 'APPLIED') {
    const diary = diaryOf(world, userId)
    const isOwnRace = ownRaceTest(world, userId)
    const replaced = unfinishedOf(world, saved).filter(
      (one) => !isOwnRace(one) && (one.date === date || trainSetIds.get(one.id) === date),
    )
    const there = replaced.filter((one) => one.date === date).map(({ details }) => toPlanSession(details!))
    const wanted = sessionsToDo(world, saved, first, [saved])
    if (isSame(there, wanted)) return 'plan-day-not-restorable'
    removeTrainSets(diary, replaced)
    writeSessions(world, saved, date, wanted)
    updatePlansFromCalendar(world, userId, { source: 'RESTORE' })
  } else
    changePlanDays(saved, new Map([[date, first.sessions]]), {
      source: 'RESTORE',
      at: world.now().toISOString(),
    })
  return null
}

/**
 * A session's details after it has changed in the plan. What the runner has written in the calendar stays, and so does
 * 今天不练.
 */
export function refreshedDetails(
  saved: SavedPlan,
  date: DateKey,
  { name, description = null, trainTask, source, planSkipped }: TrainSetDetails,
  before: PlanSession,
  after: PlanSession,
): TrainSetDetails {
  const week = weekOf(saved, date)
  const [byCoach, now] = [detailsOf(saved, week, before), detailsOf(saved, week, after)]
  return {
    ...now,
    source,
    planSkipped,
    ...(name && name !== byCoach.name && { name: updatedSessionName(name, trainTask, now.trainTask) }),
    ...(description !== byCoach.description && { description }),
  }
}

/** After an edit in the plan, updates the session in the calendar unless it was done. Returns how many were updated. */
export function refreshSession(
  world: World,
  saved: SavedPlan,
  date: string,
  before: PlanSession,
  after: PlanSession,
): number {
  const diary = diaryOf(world, saved.userId)
  const own = unfinishedOf(world, saved).find(
    (one) => one.date === date && toPlanSession(one.details!) === before,
  )
  if (own)
    replaceRecord(diary.trainSets, own, {
      ...own,
      details: refreshedDetails(saved, date, own.details!, before, after),
    })
  return own ? 1 : 0
}

/** Where in its plan a calendar session is; null if it isn't from a plan, or was moved to a day outside it */
export function planPositionOf(world: World, userId: number, trainSetId: number) {
  const saved = plansOf(world, userId).find(({ trainSetIds }) => trainSetIds.has(trainSetId))
  const { trainSets } = diaryOf(world, userId)
  const date = trainSets.find(({ id }) => id === trainSetId)?.date
  const day = saved && date ? planDayOn(saved.plan, date) : undefined
  if (!saved || !date || !day) return null
  const own = trainSets.filter((one) => one.date === date && saved.trainSetIds.has(one.id))
  const { raceDate, raceProject, paceBandTable, raceModel } = saved.plan
  return {
    planId: saved.id,
    date,
    index: own.findIndex(({ id }) => id === trainSetId),
    day,
    week: weekOf(saved, date).week,
    raceDate,
    raceProject,
    paceBandTable,
    raceModel,
  }
}
