import type { TrainSetDetails } from '../../../src/lib/api/records.ts'
import { sumOf } from '../../../src/lib/checks.ts'
import { mondayOf, shiftDateKey } from '../../../src/lib/time.ts'
import { singleRepeatBlock } from '../../../src/training/workout/tree.ts'
import type { Amount } from '../../figures/parsed-question.ts'
import { adjustedSession } from '../../figures/adjusting.ts'
import { mayRun } from '../../figures/limits.ts'
import { memoize, type Glance } from '../../figures/glance.ts'
import { isHard, type DatedSession } from '../../figures/plan.ts'
import { draftEasierDays } from '../../plans/adaptive.ts'
import type { DayChange } from '../../plans/calendar-days.ts'
import { draftDays, type DraftedDays } from './drafted-days.ts'
import { plannedMoves, swappedDays } from './other-day.ts'
import {
  kmOf,
  lengthenedSession,
  repeatsIn,
  resizedSession,
  resizedValue,
  roundedKm,
  updateSessionNotes,
  type SizeChange,
} from './resized.ts'
import { adjustedDetails, sessionFrom } from './wanted-session.ts'
import { requestedDays, requestedSessions } from './which-sessions.ts'

/** Drafts the changes that a question asks for, and no others. */

const detailsOf = ({ session }: DatedSession): TrainSetDetails => session.plan.details!
const runsIn = (dues: readonly DatedSession[]) => dues.filter(({ session }) => session.isRun)

// ---- Shorter, longer ----

export const sizeOf = ({ parsed: { wish, pace } }: Glance): SizeChange => ({
  amount: wish?.amount ?? null,
  isMore: wish?.does === 'more',
  pace: wish?.session?.pace ?? pace,
})

const MIN_KM = 2
const A_TENTH: Amount = { value: 10, unit: 'percent', isBy: true }

/**
 * 本周跑量降 10%: the runs without repeats change in proportion to their length; the longest takes what rounding leaves.
 * Hard runs never become longer.
 */
function resizeWhole(days: DraftedDays, runs: readonly DatedSession[], size: SizeChange) {
  const lengthOf = (dues: readonly DatedSession[]) => sumOf(dues.map((due) => kmOf(detailsOf(due))))
  const even = runs
    .filter((due) => !repeatsIn(detailsOf(due)) && !(size.isMore && isHard(due.session)))
    .sort((one, other) => one.session.km - other.session.km)
  let left = resizedValue(lengthOf(runs), { ...size, amount: size.amount ?? A_TENTH }) - lengthOf(runs)
  for (const [place, due] of even.entries()) {
    const details = detailsOf(due)
    const km = kmOf(details)
    const wanted = km * (1 + left / lengthOf(even.slice(place)))
    const more = roundedKm(Math.max(MIN_KM, wanted)) - km
    left -= more
    days.replace(due.day, details, updateSessionNotes(lengthenedSession(details, more), details))
  }
}

/**
 * Changes a single run by the given amount. For several runs, their total changes, unless the amount is meant for each.
 */
function resize(glance: Glance, days: DraftedDays) {
  const size = sizeOf(glance)
  const { unit, isBy, value = 0 } = size.amount ?? {}
  const runs = runsIn(requestedSessions(glance))
  const isOfAll = unit === 'km' ? isBy || runs.every(({ session }) => session.km < value) : unit === 'percent'
  if (runs.length > 1 && (isOfAll || (!unit && !size.pace))) return resizeWhole(days, runs, size)
  const hard = unit === 'secondsPerKm' ? runs.filter(({ session }) => isHard(session)) : []
  for (const due of hard.length ? hard : runs) {
    const left =
      unit === 'secondsPerKm' || size.pace ? due.session : adjustedSession(glance, due.session).session
    const wanted = resizedSession(detailsOf(due), size)
    const eased = left && left !== due.session ? left.plan.details! : null
    // If this run is made easier anyway, for example because of an injury, it becomes that easier run, or a shorter one.
    const lessKm = eased && wanted && unit === 'km' ? Math.min(0, kmOf(wanted) - kmOf(eased)) : 0
    const made = eased ? lengthenedSession(eased, lessKm) : wanted
    if (made) days.replace(due.day, detailsOf(due), made)
  }
}

// ---- Other changes ----

/** 挪到周六，减到 20 公里 moves a session and shortens it. */
function move(glance: Glance, days: DraftedDays) {
  const size = sizeOf(glance)
  for (const due of plannedMoves(glance)) {
    days.move(detailsOf(due), due.day, due.to)
    const made = (size.amount ?? size.pace) ? resizedSession(detailsOf(due), size) : null
    if (made) days.replace(due.to, detailsOf(due), made)
  }
}

/**
 * Replaces only the runs, if there are any, and all of a day by one new session. If that had to be made easier, it only
 * replaces a hard one.
 */
function replace(glance: Glance, days: DraftedDays) {
  const wanted = glance.parsed.wish?.session
  if (!wanted) return
  const all = requestedSessions(glance)
  const runs = runsIn(all)
  const meant = runs.length ? runs : all
  for (const day of new Set(meant.map((due) => due.day))) {
    const ofDay = meant.filter((due) => due.day === day)
    const main = ofDay.find(({ session }) => isHard(session)) ?? ofDay[0]!
    const reps = singleRepeatBlock(detailsOf(main).trainTask)?.repeats
    const made = { date: day, details: sessionFrom(glance, wanted, reps) }
    const left = adjustedDetails(glance, made)
    if (left !== made.details && !isHard(main.session)) continue
    for (const due of ofDay) days.replace(day, detailsOf(due), due === main ? left : undefined)
  }
}

/** 这周改为恢复周, 课太满了: neither a day nor a session is named, so the service decides what becomes easier. */
export const easesPlan = ({ parsed }: Glance): boolean =>
  (parsed.wish?.does ?? 'ease') === 'ease' &&
  !(parsed.wish?.amount ?? parsed.kind ?? parsed.name) &&
  parsed.ahead.every(({ of }) => of !== 'day')

function easierPlan(glance: Glance): DayChange[] {
  const { world, userId, today } = glance
  const meant = requestedDays(glance)
  const isNext = meant.length > 0 && meant[0]! > shiftDateKey(mondayOf(today), 6)
  return draftEasierDays(world, userId, isNext).filter(({ date }) => !meant.length || meant.includes(date))
}

function changesOf(glance: Glance): DayChange[] {
  if (easesPlan(glance)) return easierPlan(glance)
  const days = draftDays(glance)
  const does = glance.parsed.wish?.does ?? 'ease'
  if (does === 'ease' || does === 'less' || does === 'more') resize(glance, days)
  if (does === 'replace') replace(glance, days)
  if (does === 'move') move(glance, days)
  if (does === 'swap' && swappedDays(glance)) days.swap(...swappedDays(glance)!)
  return days.changes()
}

/** Whether a run is new, or on an earlier day than before */
function asksToRun(days: readonly DayChange[]): boolean {
  const stood = new Map(days.flatMap(({ date, before }) => before.map((details) => [details, date] as const)))
  return days.some(({ date, after }) =>
    after.some((details) => details.activityType === 'RUN' && date < (stood.get(details) ?? '9')),
  )
}

/** Null if nothing would change, or if somebody who mustn't run would get a new or an earlier run */
export const planChanges = memoize((glance): DayChange[] | null => {
  const days = changesOf(glance)
  if (!days.length || (!mayRun(glance) && !easesPlan(glance) && asksToRun(days))) return null
  return days.sort((a, b) => a.date.localeCompare(b.date))
})
