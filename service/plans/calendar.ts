import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { updatedSessionName } from '../../src/training/session/reps.ts'
import { treeDistanceKm } from '../../src/training/workout/walk.ts'
import { todayOf } from '../people.ts'
import { diaryOf, replaceRecord, trainSetWithId } from '../training/diary.ts'
import { removeTrainSets } from '../training/linking.ts'
import { planSession } from '../training/sessions.ts'
import { worldPart, type World } from '../world.ts'
import { changePlanDays, isRaceRun, isSame, planDayOn } from './changes.ts'
import {
  hasSessionsAhead,
  ownRaceTest,
  rememberDetails,
  replaceableSessions,
  updatePlansFromCalendar,
} from './day-changes.ts'
import { daysOf, markApplied, plansOf, takeSession, type SavedPlan } from './library.ts'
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
export function writeSession(world: World, kept: SavedPlan, date: DateKey, details: TrainSetDetails) {
  const diary = diaryOf(world, kept.userId)
  const race = isRaceRun(toPlanSession(details))
    ? diary.trainSets.find((one) => one.date === date && one.details?.raceGoalId)
    : undefined
  const own = race && ownRaceTest(world, kept.userId)(race) ? ownRaceDetails(world, race) : undefined
  if (own) ownFields(world).set(race!.id, Object.keys(own))
  const merged = { ...details, ...own, planCoach: details.planCoach }
  const written = race
    ? replaceRecord(diary.trainSets, race, { ...race, details: merged })
    : planSession(diary, { date, details })!
  const owner = takeSession(world, kept, written)
  rememberDetails(world, kept, [written])
  /** `race` as it was, and the plan to which it belonged */
  return { written, race, owner }
}

/**
 * The plan's sessions for a day, except its race if that was postponed, and those already done. Any session of `plans`
 * that was done that day counts for one of the same sport.
 */
function sessionsToDo(
  world: World,
  kept: SavedPlan,
  { date, sessions }: PlanDay,
  plans: readonly SavedPlan[],
): PlanSession[] {
  const { trainSets } = diaryOf(world, kept.userId)
  const isElsewhere = trainSets.some(
    (one) => kept.raceGoalId && one.details?.raceGoalId === kept.raceGoalId && one.date !== date,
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
function writeSessions(world: World, kept: SavedPlan, date: DateKey, sessions: readonly PlanSession[]) {
  for (const session of sessions) {
    const last = kept.lastDetails.get(session) ?? detailsOf(kept, weekOf(kept, date), session)
    const before = toPlanSession(last)
    const details = before === session ? last : refreshedDetails(kept, date, last, before, session)
    writeSession(world, kept, date, details)
  }
}

const unfinishedOf = (world: World, kept: SavedPlan) =>
  diaryOf(world, kept.userId).trainSets.filter(
    ({ id, correspondingTrainResultId }) => kept.trainSetIds.has(id) && !correspondingTrainResultId,
  )

/** Takes the runner's own race out of the plan. */
function releaseRace(world: World, kept: SavedPlan) {
  const { trainSets } = diaryOf(world, kept.userId)
  for (const race of unfinishedOf(world, kept).filter(ownRaceTest(world, kept.userId))) {
    replaceRecord(trainSets, race, { ...race, details: ownRaceDetails(world, race) })
    kept.trainSetIds.delete(race.id)
  }
}

/** The same for sessions that the runner can't tell apart */
const asEntered = ({ date, details }: TrainSet) =>
  JSON.stringify([date, details?.name, details?.description || null, treeDistanceKm(details?.trainTask)])

/**
 * The sessions that a plan has replaced return to the calendar, from today on, unless the runner has entered them again.
 * If a plan that was applied later has their day, they wait until that one is deleted, too.
 */
function returnReplaced(world: World, kept: SavedPlan) {
  const { userId, layer, replaced } = kept
  if (!replaced.length) return
  const diary = diaryOf(world, userId)
  const plans = plansOf(world, userId)
  const isOwn = ({ id }: TrainSet) => !plans.some(({ trainSetIds }) => trainSetIds.has(id))
  const above = plans.filter((plan) => plan.layer > layer).sort((one, other) => one.layer - other.layer)
  const today = todayOf(world, userId)
  const wasTrainedToday = diary.trainSets.some((one) => one.date === today && one.correspondingTrainResultId)
  const own = [...diary.trainSets, ...above.flatMap((plan) => plan.replaced)].filter(isOwn)
  const isThere = (session: TrainSet) =>
    session.details?.name && own.some((other) => asEntered(other) === asEntered(session))
  const returned: TrainSet[] = []
  for (const session of replaced.filter((one) => !isOwn(one) || !isThere(one))) {
    const { id, date } = session
    const next = above.find((plan) => planDayOn(plan.plan, date) && !plan.trainSetIds.has(id))
    if (next) next.replaced.push(session)
    else if (date > today || (date === today && !wasTrainedToday)) returned.push(session)
  }
  diary.trainSets.push(...returned)
  const wasFollowed = [daysOf(kept)[0]!.date, kept.followedSince ?? ''].every((date) => date < today)
  for (const plan of plans.filter((one) => one.layer && returned.some(({ id }) => one.trainSetIds.has(id)))) {
    plan.status = 'APPLIED'
    if (wasFollowed) plan.followedSince = wasTrainedToday ? shiftDateKey(today, 1) : today
    // The runner's own race had passed to the plan that was deleted.
    const race = diary.trainSets.find(
      ({ date, details }) => date === plan.plan.raceDate && details?.raceGoalId,
    )
    if (race && !plans.some(({ trainSetIds }) => trainSetIds.has(race.id)))
      writeSessions(world, plan, race.date, planDayOn(plan.plan, race.date)?.sessions.filter(isRaceRun) ?? [])
  }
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
export function deletePlan(world: World, kept: SavedPlan) {
  releaseRace(world, kept)
  removeTrainSets(diaryOf(world, kept.userId), unfinishedOf(world, kept))
  forgetReplaced(world, kept)
  const plans = plansOf(world, kept.userId)
  plans.splice(plans.indexOf(kept), 1)
  returnReplaced(world, kept)
}

export function applyPlan(world: World, kept: SavedPlan) {
  const { userId, trainSetIds } = kept
  const today = todayOf(world, userId)
  const days = daysOf(kept)
  const coming = days.filter(({ date }) => date >= today)
  const diary = diaryOf(world, userId)
  const plans = plansOf(world, userId)
  const wasReplaced = plans.flatMap((other) => other.replaced.filter(({ id }) => trainSetIds.has(id)))
  // If the plan is applied again, what it had replaced belongs below the plans that were applied since.
  forgetReplaced(world, kept)
  returnReplaced(world, kept)
  const others = plans.filter((other) => other.status === 'APPLIED' && hasSessionsAhead(world, other))
  const replaced = replaceableSessions(world, userId, coming)
  kept.replaced = replaced.filter(({ id }) => !trainSetIds.has(id))
  rememberDetails(world, kept, [...replaced, ...wasReplaced])
  removeTrainSets(diary, replaced)
  // Days that were over before the plan was applied again stay as planned.
  for (const id of trainSetIds.keys()) if (!trainSetWithId(diary, id)) trainSetIds.delete(id)
  for (const day of coming) writeSessions(world, kept, day.date, sessionsToDo(world, kept, day, plans))
  // A plan that has lost all its coming sessions can be applied again.
  for (const other of others.filter((one) => !hasSessionsAhead(world, one))) {
    releaseRace(world, other)
    other.status = 'DRAFT'
  }
  markApplied(world, kept)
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
export function restoreDay(world: World, kept: SavedPlan, date: string): string | null {
  const { userId, status, trainSetIds } = kept
  const [now, first] = [planDayOn(kept.plan, date), planDayOn(kept.first, date)]
  if (!now || !first) return 'plan-day-not-in-multi-week-plan'
  if (now === first) return 'plan-day-not-adjusted'
  if (date < todayOf(world, userId)) return 'plan-day-in-past'
  if (status === 'APPLIED') {
    const diary = diaryOf(world, userId)
    const isOwnRace = ownRaceTest(world, userId)
    const replaced = unfinishedOf(world, kept).filter(
      (one) => !isOwnRace(one) && (one.date === date || trainSetIds.get(one.id) === date),
    )
    const there = replaced.filter((one) => one.date === date).map(({ details }) => toPlanSession(details!))
    const wanted = sessionsToDo(world, kept, first, [kept])
    if (isSame(there, wanted)) return 'plan-day-not-restorable'
    removeTrainSets(diary, replaced)
    writeSessions(world, kept, date, wanted)
    updatePlansFromCalendar(world, userId, { source: 'RESTORE' })
  } else
    changePlanDays(kept, new Map([[date, first.sessions]]), {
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
  kept: SavedPlan,
  date: DateKey,
  { name, description = null, trainTask, source, planSkipped }: TrainSetDetails,
  before: PlanSession,
  after: PlanSession,
): TrainSetDetails {
  const week = weekOf(kept, date)
  const [byCoach, now] = [detailsOf(kept, week, before), detailsOf(kept, week, after)]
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
    replaceRecord(diary.trainSets, own, {
      ...own,
      details: refreshedDetails(kept, date, own.details!, before, after),
    })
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
