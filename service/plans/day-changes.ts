import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { diaryOf, type Diary } from '../training/diary.ts'
import { plannedAs } from '../runs/plan-sessions.ts'
import { removeTrainSets } from '../training/linking.ts'
import { planSession } from '../training/sessions.ts'
import type { World } from '../world.ts'
import { follow, type Change } from './changes.ts'
import { daysOf, planOn, plansOf, type KeptPlan } from './library.ts'

/** Days of the calendar that hold something else than before; the plans that they come from go with them. */

export interface DayChange {
  date: DateKey
  /** What was still to do, and what is to be done instead; nothing is a day of rest. */
  before: readonly TrainSetDetails[]
  after: readonly TrainSetDetails[]
}

/** What came into the calendar, and what went for it */
export interface Exchange {
  created: readonly TrainSet[]
  replaced: readonly TrainSet[]
}

const detailsOn = (diary: Diary, day: DateKey) =>
  openSessionsOn(diary, day).flatMap(({ details }) => details ?? [])

/** A session that was put back into its plan is the same as before. */
function withRestored(days: readonly DayChange[], standing: ReadonlySet<TrainSetDetails>): DayChange[] {
  const planned = new Map(
    days
      .flatMap(({ before, after }) => [...before, ...after])
      .map((details) => [details, plannedAs(details)]),
  )
  const now = new Map([...standing].map((details) => [plannedAs(details), details]))
  const asItIs = (details: TrainSetDetails) =>
    standing.has(details) ? details : (now.get(planned.get(details)!) ?? details)
  return days.map(({ date, before, after }) => ({
    date,
    before: before.map(asItIs),
    after: after.map(asItIs),
  }))
}

/**
 * Changes that were drafted, as the days are by now: what has come beside them since stays, what has gone stays away,
 * also from the day to which it was to move. If what was to be replaced was itself changed or moved, whatever stands
 * there now gives way.
 */
export function asTheyStand(diary: Diary, asDrafted: readonly DayChange[]): DayChange[] {
  const standing = new Set(asDrafted.flatMap(({ date }) => detailsOn(diary, date)))
  const days = withRestored(asDrafted, standing)
  const drafted = new Set(days.flatMap(({ before }) => before))
  return days.map(({ date, before, after }) => {
    const now = detailsOn(diary, date)
    const isReplaced = after.some((details) => !drafted.has(details))
    const isUntouched = before.every((details) => after.includes(details) || now.includes(details))
    const since = isUntouched || !isReplaced ? now.filter((details) => !before.includes(details)) : []
    const wanted = after.filter((details) => !drafted.has(details) || standing.has(details))
    return { date, before: now, after: [...wanted, ...since.filter((details) => !wanted.includes(details))] }
  })
}

export const changesAnything = ({ before, after }: DayChange): boolean =>
  before.length !== after.length || before.some((details) => !after.includes(details))

/** What was trained stays as it is. */
export const openSessionsOn = ({ trainSets }: Diary, day: DateKey) =>
  trainSets.filter(({ date, correspondingTrainResultId }) => date === day && !correspondingTrainResultId)

export const isRace = ({ details }: TrainSet) => Boolean(details?.raceGoalId)

/** What a plan may take the place of; none is about the runner's own races. */
export const replaceableOn = (diary: Diary, days: readonly { date: DateKey }[]) =>
  [...new Set(days.map(({ date }) => date))]
    .flatMap((day) => openSessionsOn(diary, day))
    .filter((session) => !isRace(session))

/**
 * Only what came into the calendar, and the days of rest to which that may move: what went by before stays as it was
 * planned. As long as some of a plan waits, what is taken out of the calendar waits with the others.
 */
function daysInCalendar({ status, trainSetIds, first }: KeptPlan, trainSets: readonly TrainSet[]): DateKey[] {
  const isWhole = status === 'APPLIED'
  const standing = new Set(trainSets.map(({ id }) => id))
  if (!isWhole) for (const id of trainSetIds.keys()) if (!standing.has(id)) trainSetIds.delete(id)
  const written = new Set(trainSetIds.values())
  return daysOf({ plan: first })
    .filter(({ date, isRestDay }) => written.has(date) || isRestDay)
    .map(({ date }) => date)
}

/** After anything that changed the calendar */
export function followCalendar(
  world: World,
  userId: number,
  { source, reason }: Pick<Change, 'source' | 'reason'> = { source: 'CALENDAR' },
) {
  const { trainSets } = diaryOf(world, userId)
  const change = { source, reason, at: world.now().toISOString() }
  for (const kept of plansOf(world, userId))
    if (kept.trainSetIds.size) follow(kept, trainSets, daysInCalendar(kept, trainSets), change)
}

/** What stands there before and after isn't touched. */
export function changeDays(
  world: World,
  userId: number,
  changes: readonly Pick<DayChange, 'date' | 'after'>[],
  change: Pick<Change, 'source' | 'reason'>,
): Exchange {
  const diary = diaryOf(world, userId)
  const createdAt = world.now().toISOString()
  const exchanges = changes.map(({ date, after }) => {
    const open = openSessionsOn(diary, date)
    const stays = new Set(open.flatMap(({ details }) => (details && after.includes(details) ? details : [])))
    return {
      date,
      replaced: open.filter(({ details }) => !details || !stays.has(details)),
      wanted: after.filter((details) => !stays.has(details)),
    }
  })
  const replaced = exchanges.flatMap((exchange) => exchange.replaced)
  removeTrainSets(diary, replaced)
  const created = exchanges.flatMap(({ date, wanted }) =>
    wanted.map((details) => planSession(diary, { date, details, createdAt })!),
  )
  // The first leads its day.
  const inOrder = changes.flatMap(({ after }) => after)
  const placeOf = ({ details }: TrainSet) => (details ? inOrder.indexOf(details) : -1)
  diary.trainSets.sort((one, other) => placeOf(one) - placeOf(other))
  for (const { id, date } of created) planOn(world, userId, date)?.trainSetIds.set(id, date)
  followCalendar(world, userId, change)
  return { created, replaced }
}

/** All that it touched stands as it left it: nothing trained, moved or written anew, no day gone by. */
export function isAsLeft(world: World, userId: number, { created, replaced }: Exchange): boolean {
  const today = todayOf(world, userId)
  const diary = diaryOf(world, userId)
  const emptied = replaced.filter(({ date }) => !created.some((session) => session.date === date))
  return (
    [...created, ...replaced].every(({ date }) => date >= today) &&
    created.every((session) => diary.trainSets.includes(session)) &&
    emptied.every(({ date }) => !openSessionsOn(diary, date).length)
  )
}

/** Nothing else that came into the calendar since is touched. */
export function takeOut(world: World, userId: number, { created, replaced }: Exchange) {
  const diary = diaryOf(world, userId)
  removeTrainSets(diary, created)
  diary.trainSets.push(...replaced)
  followCalendar(world, userId, { source: 'RESTORE' })
}
