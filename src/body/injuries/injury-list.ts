import type { InjuryRecord } from '@/lib/api/injuries'
import { INJURY_TRAINING_STATUSES, worstFirst, worstInjury } from '@/training/body/injury'
import { formatShortDateWithYear } from '@/training/format'
import { isSameSpot, type BodySpot, type InkedSpot } from '@/training/body/spots'
import { injurySpots } from '@/training/body/sites'

/** What the list of injuries shows, in words and on the body map. */

export const isHealed = ({ status }: InjuryRecord): boolean => status === 'RECOVERED'

/** 12/16 · 第 9 天 · 痛感 5/10 */
export const injurySummaryText = ({ startedOn, dayCount, painScore }: InjuryRecord): string =>
  [
    formatShortDateWithYear(startedOn),
    `第 ${dayCount} 天`,
    typeof painScore === 'number' && `痛感 ${painScore}/10`,
  ]
    .filter(Boolean)
    .join(' · ')

export const healedDatesText = ({ startedOn, recoveredOn }: InjuryRecord): string =>
  `${formatShortDateWithYear(startedOn)}–${formatShortDateWithYear(recoveredOn, startedOn)}`

/**
 * Each spot has the colour of its injury's status. The worst injury comes first, because the map draws the first of
 * several at one spot.
 */
export const inkedSpots = (injuries: readonly InjuryRecord[]): InkedSpot[] =>
  worstFirst(injuries).flatMap((injury) => {
    const ink = INJURY_TRAINING_STATUSES.find(({ value }) => value === injury.status)?.zone
    return injurySpots(injury).map((spot) => ({ ...spot, ink }))
  })

/** Of several injuries at one spot, the worst */
export function injuryAt(injuries: readonly InjuryRecord[], spot: BodySpot): InjuryRecord | undefined {
  // An injury without a side is marked on both sides.
  const isHere = (other: BodySpot) => isSameSpot({ ...other, side: other.side ?? spot.side }, spot)
  return worstInjury(injuries.filter((injury) => injurySpots(injury).some(isHere)))
}
