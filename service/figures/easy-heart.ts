import { sumOf } from '../../src/lib/checks.ts'
import { daysBetween } from '../../src/lib/time.ts'
import { memoize, type Glance, type Run } from './glance.ts'
import { easyFlatRuns } from './weeks.ts'
import { paceText } from './words.ts'

/** The heart rate at the usual easy pace, and its change over ten weeks */

const FIVE_WEEKS = 35
const MIN = 4

const average = (values: readonly number[]) => sumOf(values) / values.length
const paceOf = ({ entry }: Run) => entry.paceSecondsPerKm!
const beatsOf = ({ entry }: Run) => entry.heartRate!

/** Null if one of the two halves has too few runs */
export const easyHeartTrend = memoize((glance) => {
  const runs = easyFlatRuns(glance).filter(({ entry }) => entry.paceSecondsPerKm)
  const isRecent = ({ day }: Run) => daysBetween(day, glance.today) < FIVE_WEEKS
  const halves = [runs.filter((run) => !isRecent(run)), runs.filter(isRecent)] as const
  if (halves.some(({ length }) => length < MIN)) return null

  // Fits a line of heart rate against pace to each half, both with the same slope. The change is the distance between
  // these lines.
  const centres = halves.map((half) => ({
    pace: average(half.map(paceOf)),
    beats: average(half.map(beatsOf)),
  }))
  const deviations = halves.flatMap((half, index) =>
    half.map((run) => ({
      pace: paceOf(run) - centres[index]!.pace,
      beats: beatsOf(run) - centres[index]!.beats,
    })),
  )
  const spread = sumOf(deviations.map(({ pace }) => pace ** 2))
  const slope = spread ? Math.min(0, sumOf(deviations.map(({ pace, beats }) => pace * beats)) / spread) : 0
  const pace = average(runs.map(paceOf))
  const [before, now] = centres.map((centre) => centre.beats + slope * (pace - centre.pace))
  return { runs, pace, slope, before: before!, now: now!, change: Math.round(now! - before!) }
})

/** A difference of one beat doesn't count. */
export const hasChanged = ({ change }: { change: number }) => Math.abs(change) > 1

export function easyHeartFigures(glance: Glance) {
  const heart = easyHeartTrend(glance)
  if (!heart) return {}
  const usual = { pace: paceText(heart.pace), now: Math.round(heart.now) }
  if (!hasChanged(heart)) return usual
  return heart.change < 0 ? { ...usual, saved: -heart.change } : { ...usual, added: heart.change }
}
