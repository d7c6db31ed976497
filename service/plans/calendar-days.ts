import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import { linkedGroups } from '../../src/lib/linked-groups.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { diaryOf, type Diary } from '../training/diary.ts'
import { profileOf } from '../profile/athlete-profile.ts'
import { toPlanSession } from '../runs/plan-sessions.ts'
import { removeTrainSets } from '../training/linking.ts'
import { planSession } from '../training/sessions.ts'
import type { World } from '../world.ts'
import type { PlanDay } from '../plan-maker/records.ts'
import { changePlanDays, type PlanChangeOrigin } from './plan-days.ts'
import { daysOf, placeInPlan, planOn, plansOf, takeSession, type SavedPlan } from './saved-plans.ts'
import { keyOf, writeWords } from './versions.ts'

/** Changes the sessions of days in the calendar, and updates the plans to which they belong. */

export interface DayChange {
  date: DateKey
  /** The sessions still to do, before and after the change */
  before: readonly TrainSetDetails[]
  after: readonly TrainSetDetails[]
}

/** The sessions that a change has added to the calendar, and those that it has removed */
export interface CalendarReplacement {
  created: readonly TrainSet[]
  replaced: readonly TrainSet[]
  /** All that was still to do on the changed days, in order */
  before?: readonly TrainSet[]
}

const detailsOn = (diary: Diary, day: DateKey) =>
  unfinishedTrainSets(diary, day).flatMap(({ details }) => details ?? [])

/**
 * A session that was removed and then restored in its plan has new details. This finds them, so that it counts as the
 * same session.
 */
function withRestored(days: readonly DayChange[], standing: ReadonlySet<TrainSetDetails>): DayChange[] {
  const planned = new Map(
    days
      .flatMap(({ before, after }) => [...before, ...after])
      .map((details) => [details, toPlanSession(details)]),
  )
  const now = new Map([...standing].map((details) => [toPlanSession(details), details]))
  const asItIs = (details: TrainSetDetails) =>
    standing.has(details) ? details : (now.get(planned.get(details)!) ?? details)
  return days.map(({ date, before, after }) => ({
    date,
    before: before.map(asItIs),
    after: after.map(asItIs),
  }))
}

/**
 * The days on which a draft is void: a session that it replaces is on another day by now, or one that it moves was
 * changed or removed. Days between which it moves sessions belong together, or a session could be lost or doubled.
 */
function voidDays(diary: Diary, days: readonly DayChange[], standing: ReadonlySet<TrainSetDetails>) {
  const drafted = new Set(days.flatMap(({ before }) => before))
  const moved = days.flatMap(({ before, after }) =>
    after.filter((details) => drafted.has(details) && !before.includes(details)),
  )
  const movedOn = ({ before, after }: DayChange) =>
    moved.filter((details) => before.includes(details) || after.includes(details))
  const isElsewhere = (details: TrainSetDetails, day: DateKey) =>
    diary.trainSets.some((session) => session.details === details && session.date !== day)
  const isVoid = (day: DayChange) =>
    movedOn(day).some((details) => !standing.has(details)) ||
    day.before.some(
      (details) => !day.after.includes(details) && !moved.includes(details) && isElsewhere(details, day.date),
    )
  const together = linkedGroups(days, (one, other) =>
    movedOn(one).some((details) => movedOn(other).includes(details)),
  )
  return new Set(together.filter((group) => group.some(isVoid)).flat())
}

/**
 * Adapts drafted changes to the days as they are now. Sessions that were added since stay, and so does a day on which
 * the draft is void. If a session that was to be replaced was removed, those of the same sport that were added since are
 * replaced instead.
 */
export function refreshChanges(diary: Diary, asDrafted: readonly DayChange[]): DayChange[] {
  const standing = new Set(asDrafted.flatMap(({ date }) => detailsOn(diary, date)))
  const days = withRestored(asDrafted, standing)
  const drafted = new Set(days.flatMap(({ before }) => before))
  const wanted = new Set(days.flatMap(({ after }) => after))
  const unchanged = voidDays(diary, days, standing)
  return days.map((day) => {
    const { date, before, after } = day
    const now = detailsOn(diary, date)
    if (unchanged.has(day)) return { date, before: now, after: now }
    const fresh = after.filter((details) => !drafted.has(details))
    const isUntouched = before.every((details) => after.includes(details) || now.includes(details))
    const since = now.filter(
      (details) =>
        !before.includes(details) &&
        (isUntouched || fresh.every(({ activityType }) => activityType !== details.activityType)),
    )
    const planned = after.filter((details) => !drafted.has(details) || standing.has(details))
    return { date, before: now, after: [...planned, ...since.filter((details) => !wanted.has(details))] }
  })
}

export const changesAnything = ({ before, after }: DayChange): boolean =>
  before.length !== after.length || before.some((details) => !after.includes(details))

/** A day's sessions to which no activity is linked */
export const unfinishedTrainSets = ({ trainSets }: Diary, day: DateKey) =>
  trainSets.filter(({ date, correspondingTrainResultId }) => date === day && !correspondingTrainResultId)

/** Tells the races that the runner has entered from those that only a plan has put into the calendar. */
export function ownRaceTest(world: World, userId: number): (session: TrainSet) => boolean {
  const goals = new Set(profileOf(world, userId).raceGoals.map(({ goalId }) => goalId))
  return ({ details }) => Boolean(details?.raceGoalId) && goals.has(details!.raceGoalId)
}

/** The sessions that a plan may replace: those still to do, except the runner's own races */
export function replaceableSessions(world: World, userId: number, days: readonly { date: DateKey }[]) {
  const diary = diaryOf(world, userId)
  const isOwnRace = ownRaceTest(world, userId)
  return [...new Set(days.map(({ date }) => date))]
    .flatMap((day) => unfinishedTrainSets(diary, day))
    .filter((session) => !isOwnRace(session))
}

/** Does the calendar have sessions of the plan that are still to come? The runner's own race doesn't count. */
export function hasSessionsAhead(world: World, { userId, trainSetIds }: SavedPlan): boolean {
  const today = todayOf(world, userId)
  const isOwnRace = ownRaceTest(world, userId)
  return diaryOf(world, userId).trainSets.some(
    (session) =>
      session.date >= today &&
      trainSetIds.has(session.id) &&
      !session.correspondingTrainResultId &&
      !isOwnRace(session),
  )
}

/** Call it after the runner has changed a session in the calendar, so that its first version has the same words. */
export function keepWords(world: World, userId: number, before: TrainSet, after: TrainSet) {
  const place = placeInPlan(world, userId, after.id)
  if (place && !ownRaceTest(world, userId)(after))
    writeWords(place.saved, place.key, before.details!, after.details!)
}

/**
 * Updates the runner's plans from the calendar. Call it after their sessions there have changed. Sessions that were never
 * put into it stay as planned. A plan that another one has replaced stays as it was, so that it can be applied again.
 */
export function updatePlansFromCalendar(
  world: World,
  userId: number,
  { source, reason }: Pick<PlanChangeOrigin, 'source' | 'reason'> = { source: 'CALENDAR' },
) {
  const { trainSets } = diaryOf(world, userId)
  const isOwnRace = ownRaceTest(world, userId)
  const change = { source, reason, at: world.now().toISOString() }
  for (const saved of plansOf(world, userId)) {
    const { trainSetIds, status } = saved
    if (!trainSetIds.size || (status !== 'APPLIED' && !hasSessionsAhead(world, saved))) continue
    const own = trainSets.flatMap((one) => {
      const key = trainSetIds.get(one.id)
      return key ? { ...one, key, session: toPlanSession(one.details!) } : []
    })
    // The runner's own race is restored in another way.
    for (const one of own)
      saved.versions.set(one.session, { key: one.key, details: isOwnRace(one) ? undefined : one.details! })
    // If only a part of the plan was confirmed, a session that is removed from the calendar stays in the plan.
    const written = new Set(status === 'APPLIED' ? trainSetIds.values() : own.map(({ key }) => key))
    const sessionsOn = ({ date, sessions }: PlanDay) =>
      [
        ...sessions.filter((session) => !written.has(keyOf(saved, session))),
        ...own.flatMap((one) => (one.date === date ? one.session : [])),
      ].sort((one, other) => (keyOf(saved, one) < keyOf(saved, other) ? -1 : 1))
    changePlanDays(saved, new Map(daysOf(saved).map((day) => [day.date, sessionsOn(day)])), change)
  }
}

/** Replaces the unfinished sessions of these days by `after`. Sessions that are in both stay untouched. */
export function changeDays(
  world: World,
  userId: number,
  changes: readonly Pick<DayChange, 'date' | 'after'>[],
  change: Pick<PlanChangeOrigin, 'source' | 'reason'>,
): CalendarReplacement {
  const diary = diaryOf(world, userId)
  const createdAt = world.now().toISOString()
  const exchanges = changes.map(({ date, after }) => {
    const open = unfinishedTrainSets(diary, date)
    const stays = new Set(open.flatMap(({ details }) => (details && after.includes(details) ? details : [])))
    return {
      date,
      replaced: open.filter(({ details }) => !details || !stays.has(details)),
      open,
      wanted: after.filter((details) => !stays.has(details)),
    }
  })
  const replaced = exchanges.flatMap((exchange) => exchange.replaced)
  removeTrainSets(diary, replaced)
  const created = exchanges.flatMap(({ date, wanted }) =>
    wanted.map((details) => planSession(diary, { date, details, createdAt })!),
  )
  // The first session leads its day, so the order matters.
  const inOrder = changes.flatMap(({ after }) => after)
  const placeOf = ({ details }: TrainSet) => (details ? inOrder.indexOf(details) : -1)
  diary.trainSets.sort((one, other) => placeOf(one) - placeOf(other))
  const gone = replaced.filter(
    ({ id, details }) =>
      placeInPlan(world, userId, id) && created.every((session) => session.details !== details),
  )
  for (const { id, date, details } of created) {
    const moved = replaced.find((session) => session.details === details)
    // A new session takes the place of one that it replaces, so that only one of them can come back.
    const at = gone.findIndex(
      (one) => one.date === date && one.details!.activityType === details!.activityType,
    )
    const before = moved ?? gone.splice(at, at < 0 ? 0 : 1)[0]
    const place = before && placeInPlan(world, userId, before.id)
    const saved = planOn(world, userId, date)
    // A moved session stays in its plan, and the runner's own in none, or it would be deleted with the other plan.
    if (place) takeSession(world, id, place)
    else if (saved && !moved) takeSession(world, id, { saved, key: `${date} ${id}` })
  }
  updatePlansFromCalendar(world, userId, change)
  return { created, replaced, before: exchanges.flatMap(({ open }) => open) }
}

/**
 * Is everything as the change left it? Not if a session that it added was done, moved, changed or removed, or if one of
 * its days is over.
 */
export function isUnchangedSince(
  world: World,
  userId: number,
  { created, replaced }: CalendarReplacement,
): boolean {
  const today = todayOf(world, userId)
  const { trainSets } = diaryOf(world, userId)
  return (
    [...created, ...replaced].every(({ date }) => date >= today) &&
    created.every((session) => trainSets.includes(session))
  )
}

/** Was nothing added since to the days on which the change has only removed sessions? */
export function areEmptiedDaysUntouched(
  diary: Diary,
  { created, replaced, before = [] }: CalendarReplacement,
): boolean {
  const emptied = replaced.filter(({ date }) => !created.some((session) => session.date === date))
  return emptied.every(({ date }) =>
    unfinishedTrainSets(diary, date).every((session) => before.includes(session)),
  )
}

/** Leaves out sessions of plans that are in `there` already, perhaps as another version. */
export const missingIn = (
  world: World,
  userId: number,
  there: readonly TrainSet[],
  sessions: readonly TrainSet[],
): TrainSet[] =>
  sessions.filter((session) => {
    const { saved, key } = placeInPlan(world, userId, session.id) ?? {}
    return !saved || there.every(({ id }) => saved.trainSetIds.get(id) !== key)
  })

/** Undoes a change. Other sessions that were added since stay. */
export function undoReplacement(
  world: World,
  userId: number,
  { created, replaced, before = replaced }: CalendarReplacement,
) {
  const diary = diaryOf(world, userId)
  removeTrainSets(diary, created)
  diary.trainSets.push(...missingIn(world, userId, diary.trainSets, replaced))
  diary.trainSets.sort((one, other) => before.indexOf(one) - before.indexOf(other))
  updatePlansFromCalendar(world, userId, { source: 'RESTORE' })
}
