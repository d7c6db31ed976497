/*
 * Works out when and where a session takes place, and puts the team plans in order. Display and
 * sorting share `scheduledTimeOf`, so a planned time that is refused for one is refused for the
 * other. Sorting first gives each plan its keys and then compares those.
 */
import { type TrainSet, type TrainSetDetails } from '@/lib/api/records'
import { trimmedText } from '@/lib/checks'
import { momentMillis, zonedTimeOfDay } from '@/lib/time'

/** When and where a session takes place */

type TimePlaceDetails = Pick<TrainSetDetails, 'scheduledTime' | 'slot' | 'location'> | null | undefined

export const SLOT_TEXTS: Readonly<Record<string, string | undefined>> = { AM: '上午', PM: '下午' }

function scheduledTimeOf(details: TimePlaceDetails): string | null {
  const time = trimmedText(details?.scheduledTime)
  // Accepts two-digit hours and quarter hours: 08:30 passes, 8:30 and 08:20 don't.
  return /^(?:[01]\d|2[0-3]):(?:00|15|30|45)$/.test(time) ? time : null
}

export interface SessionTimePlace {
  time: string | null
  location: string | null
}

export const sessionTimeAndPlace = (details: TimePlaceDetails): SessionTimePlace => ({
  time: scheduledTimeOf(details) ?? SLOT_TEXTS[trimmedText(details?.slot).toUpperCase()] ?? null,
  location: trimmedText(details?.location) || null,
})

export function sessionTimePlaceText(details: TimePlaceDetails): string {
  const { time, location } = sessionTimeAndPlace(details)
  return [time, location].filter(Boolean).join(' · ')
}

export interface TeamPlanOfDay {
  date: string
  id: number | string
  rawTeam?: Pick<TrainSet, 'details' | 'earliestMatchedStart' | 'createdAt'> | null
}

/**
 * Clocks are compared as text, and "99" comes after "23:59", so plans without a clock end their
 * day.
 */
const AFTER_EVERY_CLOCK = '99'

function startClock(plan: TeamPlanOfDay, timeZone?: string | null): string {
  const scheduled = scheduledTimeOf(plan.rawTeam?.details)
  if (scheduled) return `${scheduled}:00.000`
  const start = plan.rawTeam?.earliestMatchedStart
  // A start without a T is a mere date and has no time of day to sort by.
  return (start?.includes('T') && zonedTimeOfDay(start, timeZone)) || AFTER_EVERY_CLOCK
}

const compare = <T extends string | number>(a: T, b: T) => (a < b ? -1 : Number(a > b))

/** By day, then by the planned time (or else when the first member started), then by creation */
export function sortTeamPlansByClock<T extends TeamPlanOfDay>(
  plans: readonly T[],
  timeZone?: string | null,
): T[] {
  const keyed = plans.map((plan) => {
    const created = momentMillis(plan.rawTeam?.createdAt)
    // NaN is neither less nor greater than a number, so it would pass for equal to every moment
    // and upset the order. Infinity puts such plans last, and two of them compare as equal, which
    // leaves the decision to the id.
    return { plan, clock: startClock(plan, timeZone), created: Number.isNaN(created) ? Infinity : created }
  })
  // Sorts the new array in place; `plans` keeps its order.
  keyed.sort(
    (a, b) =>
      compare(a.plan.date, b.plan.date) ||
      compare(a.clock, b.clock) ||
      compare(a.created, b.created) ||
      Number(a.plan.id) - Number(b.plan.id),
  )
  return keyed.map(({ plan }) => plan)
}
