import type { PlanDayProfile } from '../../src/lib/api/generated-plans.ts'
import { clamp } from '../../src/lib/checks.ts'
import { daysBetween, weekdayIndex, type DateKey } from '../../src/lib/time.ts'
import { USUAL_WEEKDAYS } from '../../src/plans/request/day-matrix.ts'
import { lineThrough } from '../fitness.ts'
import type { PlanFrame, Week } from './frame.ts'
import { isNarrow } from './venues.ts'
import type { PlanRequest, PlanSession } from './records.ts'

/** Decides what each day of a week is for. */

export const weekdayOf = (date: DateKey) => weekdayIndex(date) + 1
export const weekdayAfter = (weekday: number, later: number) => ((weekday + later - 1) % 7) + 1

type DayRole = 'rest' | 'free' | 'easy' | 'recovery' | 'quality' | 'long' | 'activation' | 'race'

export interface DayAssignment {
  date: DateKey
  weekday: number
  toRace: number
  role: DayRole
  profile?: PlanDayProfile
  sessions: PlanSession[]
}

export function trainingDaysOf(request: PlanRequest): Map<number, PlanDayProfile> {
  const { dayProfiles, availableWeekdays, qualityWeekdays, weeklyTrainableDays } = request
  const usual = USUAL_WEEKDAYS[clamp(weeklyTrainableDays, 1, 7) - 1]!
  const simple = (availableWeekdays?.length ? availableWeekdays : usual).map(
    (day): [string, PlanDayProfile] => [
      String(day),
      { trainable: true, maxSessions: 1, preferredTags: qualityWeekdays?.includes(day) ? ['QUALITY'] : [] },
    ],
  )
  const profiles = dayProfiles ? Object.entries(dayProfiles) : simple
  return new Map(
    profiles.filter(([, { trainable }]) => trainable).map(([day, profile]) => [Number(day), profile]),
  )
}

export const hasTag = (profile: PlanDayProfile | undefined, ...tags: string[]) =>
  tags.some((tag) => profile?.preferredTags?.includes(tag))
const isApart = (one: number, other: number) => Math.abs(one - other) > 1 && Math.abs(one - other) < 6

/** Counted in days after the long run, the best first. Hard sessions are never on the day before or after it. */
const QUALITY_AFTER_LONG = [2, 4, 5, 3]
const EASY_AFTER_LONG = [4, 6, 3, 5, 2, 1]
/**
 * What makes a day suitable for the long run: the runner's wishes, space for other hard days, the time available, the
 * weekend, and the venue
 */
const WORTH = { wished: 100, quality: 10, hour: 3, laterWeekday: 0.25, takenFromQuality: -8, narrow: -15 }

/** The day of the long run, and up to two for hard sessions, none of them on neighbouring days */
export function hardDaysOf(open: Map<number, PlanDayProfile>): {
  long: number
  quality: number[]
  worth: number
} {
  const days = [...open.keys()]
  const wished = days.filter((day) => hasTag(open.get(day), 'QUALITY', 'DOUBLE_THRESHOLD'))
  const choices = days.map((long) => {
    const quality: number[] = []
    for (const day of QUALITY_AFTER_LONG.map((later) => weekdayAfter(long, later))) {
      const isWanted = (wished.length ? wished : days).includes(day)
      if (isWanted && quality.length < 2 && quality.every((other) => isApart(other, day))) quality.push(day)
    }
    const profile = open.get(long)!
    const wish = hasTag(profile, 'LSD') ? WORTH.wished : wished.includes(long) ? WORTH.takenFromQuality : 0
    const hours = Math.min(profile.maxDurationMin ?? 180, 180) / 60
    const place = (isNarrow(profile.venue) ? WORTH.narrow : 0) + long * WORTH.laterWeekday
    const worth = wish + quality.length * WORTH.quality + hours * WORTH.hour + place
    return { long, quality, worth }
  })
  return choices.reduce((best, choice) => (choice.worth > best.worth ? choice : best))
}

const LONG_BEFORE_RACE = 7
const QUALITY_BEFORE_RACE = 4
export const runDaysAt = lineThrough([6, 2], [10, 3], [25, 4], [40, 5], [55, 6], [75, 7])
const RECOVERY_FROM_KM = 45
/** After a break or injury, weeks with a smaller share of the usual kilometres have no long run. */
const MIN_SHARE_FOR_LONG_RUN = 0.6

export function assignDays(
  { dates, km, qualities, backShare = 1 }: Week,
  { trainingDays, hardDays, request }: PlanFrame,
): DayAssignment[] {
  const hasLong = backShare >= MIN_SHARE_FOR_LONG_RUN
  const quality = hardDays.quality.slice(0, qualities)
  const roleOf = (weekday: number, toRace: number): DayRole => {
    if (toRace === 0) return 'race'
    if (toRace < 0 || !trainingDays.has(weekday)) return 'rest'
    if (!km) return 'free'
    if (toRace === 1) return 'activation'
    if (hasLong && weekday === hardDays.long && toRace >= LONG_BEFORE_RACE) return 'long'
    return quality.includes(weekday) && toRace >= QUALITY_BEFORE_RACE ? 'quality' : 'easy'
  }
  const slots = dates.map((date): DayAssignment => {
    const weekday = weekdayOf(date)
    const toRace = request.raceDate ? daysBetween(date, request.raceDate) : Infinity
    return {
      date,
      weekday,
      toRace,
      role: roleOf(weekday, toRace),
      profile: trainingDays.get(weekday),
      sessions: [],
    }
  })
  // The day two days before a race is the first to stay free.
  const rank = ({ weekday, toRace }: DayAssignment) =>
    toRace === 2
      ? Infinity
      : EASY_AFTER_LONG.findIndex((later) => weekdayAfter(hardDays.long, later) === weekday)
  const easy = slots.filter(({ role }) => role === 'easy').sort((one, other) => rank(one) - rank(other))
  const others = slots.filter(({ role }) => ['long', 'quality', 'activation'].includes(role)).length
  easy.slice(Math.max(0, Math.round(runDaysAt(km)) - others)).forEach((slot) => (slot.role = 'free'))
  // A week's only easy day stays easy: a recovery run is too short.
  const hasOthers = slots.filter(({ role }) => role === 'easy').length > 1
  for (const slot of slots) {
    const isAfterHard = [hardDays.long, ...quality].includes(weekdayAfter(slot.weekday, 6))
    if (slot.role === 'easy' && hasOthers && isAfterHard && km >= RECOVERY_FROM_KM) slot.role = 'recovery'
  }
  return slots
}
