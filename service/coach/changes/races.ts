import { shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import { raceGoalDistanceKm, raceGoalFormRow } from '../../../src/training/races/race-goals.ts'
import { formatClockDuration } from '../../../src/training/format.ts'
import { memoize, type Glance } from '../../figures/glance.ts'
import { requestedRaceTime } from '../../figures/races.ts'
import { dayText } from '../../figures/words.ts'
import { profileOf, roadRaceFields, type StoredGoal } from '../../profile/athlete-profile.ts'
import { normalizeQuestion } from '../parsing/plain.ts'
import { placeOfRace, saysCancelled } from './reported.ts'

/** What a question changes about the runner's races: a target time, another day, a new race, a cancelled one */

const kmOf = (goal: StoredGoal) => raceGoalDistanceKm(raceGoalFormRow(goal)) ?? 0
const nameOf = (goal: StoredGoal) => String(goal.targetRaceName ?? goal.raceType)

/**
 * The coming race that the question calls by its name, else the one on a day that it names, else the next. With `km`, only
 * races of that distance count.
 */
function raceMeant({ world, userId, today, parsed }: Glance, km: number | null): StoredGoal | undefined {
  const isCalled = ({ targetRaceName: name }: StoredGoal) =>
    Boolean(name) && parsed.text.includes(normalizeQuestion(String(name)))
  const isNamed = (day: DateKey) => parsed.ahead.some(({ from, to }) => day >= from && day <= to)
  const ahead = profileOf(world, userId)
    .raceGoals.filter(({ targetRaceDate }) => String(targetRaceDate) >= today)
    .sort((one, other) => String(one.targetRaceDate).localeCompare(String(other.targetRaceDate)))
  const fitting = ahead.filter((goal) => !km || Math.abs(kmOf(goal) - km) < 0.1)
  return fitting.find(isCalled) ?? fitting.find((goal) => isNamed(String(goal.targetRaceDate))) ?? fitting[0]
}

export interface RaceGoalChange {
  /** The race as it was; null if it is new */
  before: StoredGoal | null
  /** Null if the race is cancelled */
  after: StoredGoal | null
}

const DISTANCES: Record<number, string> = { 21.0975: '半马', 42.195: '马拉松' }

function entered(glance: Glance): RaceGoalChange | null {
  const { parsed, today } = glance
  const { km, seconds, wish } = parsed
  const day = [...parsed.ahead, wish?.to].find((period) => period?.of === 'day' && period.from > today)
  if (!day || !km) return null
  const after = {
    planRace: true,
    targetRaceName: placeOfRace(glance) + (DISTANCES[km] ?? `${km} 公里`),
    targetRaceDate: day.from,
    ...roadRaceFields(km),
    ...(seconds && { targetResult: formatClockDuration(seconds), targetMode: 'time' }),
  }
  return { before: null, after }
}

/** Null if the question changes no race, or doesn't say enough for it */
export const requestedGoalChange = memoize((glance): RaceGoalChange | null => {
  const { parsed, today } = glance
  const { does, to, byDays } = parsed.wish ?? {}
  if (does === 'enter') return entered(glance)
  if (does === 'goal') {
    const hope = requestedRaceTime(glance)
    const before = hope && raceMeant(glance, hope.km)
    const targetResult = hope && formatClockDuration(hope.wanted)
    return before ? { before, after: { ...before, targetResult, targetMode: 'time' } } : null
  }
  const before = does === 'race' ? raceMeant(glance, parsed.km) : undefined
  if (!before) return null
  const date = byDays ? shiftDateKey(String(before.targetRaceDate), byDays) : to?.from
  // 改到四月 names no day.
  if (date)
    return date > today && (byDays ?? to?.of === 'day')
      ? { before, after: { ...before, targetRaceDate: date } }
      : null
  return saysCancelled(glance) ? { before, after: null } : null
})

export function changedRaceFigures(glance: Glance) {
  const { before, after } = requestedGoalChange(glance) ?? {}
  const race = after ?? before
  return race ? { name: nameOf(race), day: dayText(String(race.targetRaceDate), glance.today) } : {}
}
