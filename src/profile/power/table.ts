/*
 * Builds the rows of the pace and race tables from the service's raw list. Rows of the requested
 * archetype are kept and sorted by level, then the one nearest to the runner's score is marked,
 * and finally each is turned into display texts. Unreadable rows are dropped, while a missing pace
 * or time becomes a placeholder, so the cells still line up with the headers.
 */
import { isRecord } from '@/lib/checks'
import { BAND_ZONES, formatBandPace, formatRaceTime, numberOf, paceBandOf, type Archetype } from './summary'

/** The service's table of paces and race times for every level of the score, with the runner's own level marked */

const RACES = [
  { key: '5k', label: '5K' },
  { key: '10k', label: '10K' },
  { key: 'halfMarathon', label: '半马' },
  { key: 'marathon', label: '全马' },
]
/**
 * The headers come from the same lists as the cells in `buildOrvPowerTable`, so a zone or race
 * added there gets both.
 */
export const PACE_TABLE_HEADERS = ['跑力', ...BAND_ZONES.map(({ shortName }) => shortName)]
export const RACE_TABLE_HEADERS = ['跑力', ...RACES.map(({ label }) => label)]

/**
 * A row without a level counts as level 0 and is sorted to the top.
 */
const levelOf = (row: unknown) => numberOf(row, 'orvLevel') ?? 0
const scoreOf = (row: unknown) => numberOf(row, 'orvScore') ?? levelOf(row)

/** The first one, if two are equally near */
export function nearestRowTo<T>(
  rows: readonly T[],
  value: number,
  valueOf: (row: T) => number,
): T | undefined {
  const distance = (row: T) => Math.abs(valueOf(row) - value)
  // The strict comparison keeps the earlier row on a tie, and an empty list gives undefined.
  return rows.reduce<T | undefined>(
    (best, row) => (best === undefined || distance(row) < distance(best) ? row : best),
    undefined,
  )
}

export type OrvPowerTableRow = ReturnType<typeof buildOrvPowerTable>[number]

export function buildOrvPowerTable(rows: unknown, archetype: Archetype, score: number | null) {
  // `filter` makes a new array, so sorting leaves the caller's rows in their order.
  const levels = (Array.isArray(rows) ? rows.filter(isRecord) : [])
    .filter((row) => row.archetype === archetype)
    .sort((one, other) => levelOf(one) - levelOf(other))
  // Without a score no row is marked. With scores of 45 and 46 and a runner at 45.5, the tie goes
  // to 45, since lower levels come first.
  const own = score === null ? undefined : nearestRowTo(levels, score, scoreOf)
  return levels.map((row) => {
    // A vdot of 0 is treated like a missing one and becomes null in the row.
    const vdot = numberOf(row, 'vdot')
    return {
      orvLevel: levelOf(row),
      orvText: scoreOf(row).toFixed(1),
      vdot: vdot ? Math.round(vdot) : null,
      archetype,
      isMe: row === own,
      zones: BAND_ZONES.map(({ key, name, color }) => {
        const { slow, fast } = paceBandOf(row.pace_bands, key)
        // A band that is open at one end is shown as '--', not as half a range.
        const isClosed = slow !== null && fast !== null
        return {
          name,
          color,
          rangeText: isClosed ? `${formatBandPace(slow)}–${formatBandPace(fast)}` : '--',
        }
      }),
      races: RACES.map(({ key, label }) => {
        const race = isRecord(row.race_predictions) ? row.race_predictions[key] : null
        const text = isRecord(race) && typeof race.time_text === 'string' ? race.time_text : ''
        // The service's own text comes first; if it is empty or missing, the seconds are
        // formatted, and without those the cell shows '--'.
        return { label, timeText: text || formatRaceTime(numberOf(race, 'timeS')) }
      }),
    }
  })
}
