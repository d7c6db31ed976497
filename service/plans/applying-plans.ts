import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { todayOf } from '../people.ts'
import { diaryOf, replaceRecord, trainSetWithId } from '../training/diary.ts'
import { removeTrainSets } from '../training/linking.ts'
import { planSession } from '../training/sessions.ts'
import { worldPart, type World } from '../world.ts'
import { changePlanDays, isRaceRun, isSame, planDayOn, weekOf } from './plan-days.ts'
import {
  hasSessionsAhead,
  missingIn,
  ownRaceTest,
  replaceableSessions,
  updatePlansFromCalendar,
} from './calendar-days.ts'
import { daysOf, markApplied, placeInPlan, plansOf, takeSession, type SavedPlan } from './saved-plans.ts'
import type { PlanDay, PlanSession } from '../plan-maker/records.ts'
import { toPlanSession } from '../runs/plan-sessions.ts'
import { addVersion, calendarDetails, dayOfKey, keyOf, sessionWithKey } from './versions.ts'

/**
 * Puts a whole plan into the calendar, restores single days, and updates sessions that the runner edits in the plan.
 */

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
export function writeSession(world: World, saved: SavedPlan, date: DateKey, session: PlanSession) {
  const diary = diaryOf(world, saved.userId)
  const details = calendarDetails(saved, session)
  const race = isRaceRun(session)
    ? diary.trainSets.find((one) => one.date === date && one.details?.raceGoalId)
    : undefined
  const own = race && ownRaceTest(world, saved.userId)(race) ? ownRaceDetails(world, race) : undefined
  if (own) ownFields(world).set(race!.id, Object.keys(own))
  const merged = { ...details, ...own, planCoach: details.planCoach }
  const written = race
    ? replaceRecord(diary.trainSets, race, { ...race, details: merged })
    : planSession(diary, { date, details })!
  const placeBefore = takeSession(world, written.id, { saved, key: keyOf(saved, session) })
  /** `race` as it was, and its place in the plan to which it belonged */
  return { written, race, placeBefore }
}

/**
 * The plan's sessions for a day, except its race if that was postponed, and those already done. Any session of `plans`
 * that was done that day counts for one of the same sport.
 */
function sessionsToDo(
  world: World,
  saved: SavedPlan,
  day: PlanDay,
  plans: readonly SavedPlan[],
): PlanSession[] {
  const { trainSets } = diaryOf(world, saved.userId)
  const isElsewhere = trainSets.some(
    (one) => saved.raceGoalId && one.details?.raceGoalId === saved.raceGoalId && one.date !== day.date,
  )
  const toDo = day.sessions.filter((session) => !isElsewhere || !isRaceRun(session))
  for (const { id, date, details } of trainSets.filter((one) => one.correspondingTrainResultId)) {
    const isOfPlans = date === day.date && plans.some(({ trainSetIds }) => trainSetIds.has(id))
    const same =
      toDo.find((session) => keyOf(saved, session) === saved.trainSetIds.get(id)) ??
      (isOfPlans && toDo.find(({ activityType }) => activityType === toPlanSession(details!).activityType))
    if (same) toDo.splice(toDo.indexOf(same), 1)
  }
  return toDo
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

/** Leaves out replaced sessions that are in `there` again, also if the runner has entered them again. */
function stillMissing(
  world: World,
  userId: number,
  there: readonly TrainSet[],
  replaced: readonly TrainSet[],
): readonly TrainSet[] {
  const isOwn = ({ id }: TrainSet) => !placeInPlan(world, userId, id)
  const own = new Set(there.filter((one) => one.details?.name && isOwn(one)).map(asEntered))
  return missingIn(world, userId, there, replaced).filter((one) => !isOwn(one) || !own.has(asEntered(one)))
}

/** A session that a plan has replaced, with what was changed in its own plan since, and what the runner has written */
function asItIsNow(world: World, userId: number, replaced: TrainSet): TrainSet {
  const { saved, key } = placeInPlan(world, userId, replaced.id) ?? {}
  if (!saved) return replaced
  const details = calendarDetails(saved, sessionWithKey(saved, key!) ?? toPlanSession(replaced.details!))
  // Only an unchanged record can still be undone.
  return details === replaced.details ? replaced : { ...replaced, details }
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
    for (const session of planDayOn(saved.plan, race.date)?.sessions.filter(isRaceRun) ?? [])
      writeSession(world, saved, race.date, session)
}

/**
 * The sessions that a plan has replaced return to the calendar, from today on, unless the runner has entered them again.
 * If a plan that was applied later has their day, they wait until that one is deleted, too.
 */
function returnReplaced(world: World, saved: SavedPlan) {
  const { userId, layer, replaced, trainSetIds } = saved
  if (!replaced.length) return
  const diary = diaryOf(world, userId)
  const plans = plansOf(world, userId)
  const above = plans.filter((plan) => plan.layer > layer).sort((one, other) => one.layer - other.layer)
  const today = todayOf(world, userId)
  const sportOf = ({ details }: TrainSet) => toPlanSession(details!).activityType
  const doneToday = diary.trainSets
    .filter((one) => one.date === today && one.correspondingTrainResultId && trainSetIds.has(one.id))
    .map(sportOf)
  /** Today's session of the deleted plan was done in place of this one. */
  const isDone = (one: TrainSet) =>
    one.date === today && doneToday.includes(sportOf(one)) && placeInPlan(world, userId, one.id)
  const returned: TrainSet[] = []
  const there = [...diary.trainSets, ...above.flatMap((plan) => plan.replaced)]
  for (const session of stillMissing(world, userId, there, replaced)) {
    const { id, date } = session
    const next = above.find((plan) => planDayOn(plan.plan, date) && !plan.trainSetIds.has(id))
    if (next) next.replaced.push(session)
    else if (date >= today && !isDone(session)) returned.push(asItIsNow(world, userId, session))
  }
  diary.trainSets.push(...returned)
  const wasFollowed = [daysOf(saved)[0]!.date, saved.followedSince ?? ''].every((date) => date < today)
  const next = doneToday.length ? shiftDateKey(today, 1) : today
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

/**
 * The runner's own sessions on the plan's days that were replaced since the plan was last applied. They no longer return
 * if one of the later plans is deleted.
 */
function takeOwnReplaced(world: World, { userId, plan, layer }: SavedPlan): TrainSet[] {
  const today = todayOf(world, userId)
  const isOwn = ({ id, date }: TrainSet) =>
    date >= today && planDayOn(plan, date) && !placeInPlan(world, userId, id)
  return plansOf(world, userId)
    .filter((other) => layer && other.layer > layer)
    .flatMap((other) => {
      const own = other.replaced.filter(isOwn)
      other.replaced = other.replaced.filter((one) => !own.includes(one))
      return own
    })
}

export function applyPlan(world: World, saved: SavedPlan) {
  const { userId, trainSetIds } = saved
  const today = todayOf(world, userId)
  const days = daysOf(saved)
  saved.proposals.clear()
  const coming = days.filter(({ date }) => date >= today)
  const diary = diaryOf(world, userId)
  const plans = plansOf(world, userId)
  const own = takeOwnReplaced(world, saved)
  // If the plan is applied again, what it had replaced belongs below the plans that were applied since.
  forgetReplaced(world, saved)
  returnReplaced(world, saved)
  const others = plans.filter((other) => other.status === 'APPLIED' && hasSessionsAhead(world, other))
  const replaced = replaceableSessions(world, userId, coming)
  saved.replaced = replaced.filter(({ id }) => !trainSetIds.has(id))
  removeTrainSets(diary, replaced)
  // Days that were over before the plan was applied again stay as planned.
  for (const id of trainSetIds.keys()) if (!trainSetWithId(diary, id)) trainSetIds.delete(id)
  for (const day of coming)
    for (const session of sessionsToDo(world, saved, day, plans))
      writeSession(world, saved, day.date, session)
  diary.trainSets.push(...stillMissing(world, userId, diary.trainSets, own))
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
  const today = todayOf(world, userId)
  const [now, first] = [planDayOn(saved.plan, date), planDayOn(saved.first, date)]
  if (!now || !first) return 'plan-day-not-in-multi-week-plan'
  if (now === first) return 'plan-day-not-adjusted'
  if (date < today) return 'plan-day-in-past'
  const diary = diaryOf(world, userId)
  const isOwnRace = ownRaceTest(world, userId)
  const own = unfinishedOf(world, saved).filter((one) => !isOwnRace(one))
  const firstDayOf = ({ id }: TrainSet) => dayOfKey(trainSetIds.get(id)!)
  const ofDay = own.filter((one) => firstDayOf(one) === date)
  /** Sessions that were moved to this day return to theirs, unless that is over. */
  const guests = own.filter(
    (one) => one.date === date && firstDayOf(one) !== date && firstDayOf(one) >= today,
  )
  if (status !== 'APPLIED' && !ofDay.length && !guests.length) {
    const isOf = (day: PlanDay) => (session: PlanSession) => dayOfKey(keyOf(saved, session)) === day.date
    const sessionsOn = (day: PlanDay) =>
      day === now
        ? first.sessions
        : [...day.sessions.filter((session) => !isOf(now)(session)), ...now.sessions.filter(isOf(day))]
    const change = { source: 'RESTORE', at: world.now().toISOString() } as const
    changePlanDays(saved, new Map(daysOf(saved).map((day) => [day.date, sessionsOn(day)])), change)
    return null
  }
  const there = ofDay.filter((one) => one.date === date).map(({ details }) => toPlanSession(details!))
  // While a plan is confirmed week by week, its other sessions still wait.
  const written = new Set(trainSetIds.values())
  const wanted = sessionsToDo(world, saved, first, [saved]).filter(
    (session) => status === 'APPLIED' || written.has(keyOf(saved, session)),
  )
  if (!guests.length && isSame(there, wanted)) return 'plan-day-not-restorable'
  removeTrainSets(diary, ofDay)
  for (const one of guests) replaceRecord(diary.trainSets, one, { ...one, date: firstDayOf(one) })
  for (const session of wanted) writeSession(world, saved, date, session)
  updatePlansFromCalendar(world, userId, { source: 'RESTORE' })
  return null
}

/**
 * After an edit in the plan, updates the session in the calendar unless it was done. Returns how many sessions and
 * proposals were updated.
 */
export function refreshSession(
  world: World,
  saved: SavedPlan,
  before: PlanSession,
  after: PlanSession,
): number {
  addVersion(saved, before, after)
  const key = keyOf(saved, after)
  const own = unfinishedOf(world, saved).find(({ id }) => saved.trainSetIds.get(id) === key)
  const details = calendarDetails(saved, after)
  if (own) replaceRecord(diaryOf(world, saved.userId).trainSets, own, { ...own, details })
  return own || saved.proposals.has(key) ? 1 : 0
}

/** Where in its plan a calendar session is; null if it isn't from a plan, or was moved to a day outside it */
export function planPositionOf(world: World, userId: number, trainSetId: number) {
  const { saved, key } = placeInPlan(world, userId, trainSetId) ?? {}
  const { date } = trainSetWithId(diaryOf(world, userId), trainSetId) ?? {}
  const day = saved && date ? planDayOn(saved.plan, date) : undefined
  const index = day?.sessions.findIndex((session) => keyOf(saved!, session) === key) ?? -1
  if (!saved || !date || index < 0) return null
  const { raceDate, raceProject, paceBandTable, raceModel } = saved.plan
  return {
    planId: saved.id,
    date,
    index,
    day,
    week: weekOf(saved, date).week,
    raceDate,
    raceProject,
    paceBandTable,
    raceModel,
  }
}
