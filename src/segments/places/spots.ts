import type { RoutePurpose, SpotsOverview, TrainingSpot } from '@/lib/api/routes'
import { clamp } from '@/lib/checks'
import type { LngLatPoint } from '@/maps/coordinates'
import { formatPaceMarks } from '@/training/quantities'
import { drawnTrackOf } from '../tracks'
import { ROUTE_PIECE_KINDS, routeSuitability } from './route-texts'

/** How places to train at are searched, listed and drawn on the map */

export function findSpots(
  overview: SpotsOverview,
  purpose: RoutePurpose | null,
  search: string,
): TrainingSpot[] {
  const wanted = search.trim().toLowerCase()
  return overview.spots.filter((spot) => {
    const { purposes, reason } = routeSuitability(overview, spot.id)
    if (purpose && !purposes.some(({ key }) => key === purpose)) return false
    const words = [spot.name, ROUTE_PIECE_KINDS[spot.kind], reason, ...purposes.map(({ label }) => label)]
    return words.join(' ').toLowerCase().includes(wanted)
  })
}

const isKnown = (value: number | null | undefined): value is number => Number.isFinite(value)

/** 6%, 400m, 12.2 km, or else 8 次 */
export function spotFigure({ kind, avgGradePct, lengthM, timesRun }: TrainingSpot): {
  value: string
  unit: string
} {
  if (kind === 'CLIMB' && isKnown(avgGradePct)) return { value: String(avgGradePct), unit: '%' }
  if (kind === 'TRACK') return { value: '400', unit: 'm' }
  if (!isKnown(lengthM)) return { value: String(timesRun), unit: ' 次' }
  return lengthM < 1000
    ? { value: String(Math.round(lengthM)), unit: 'm' }
    : { value: (lengthM / 1000).toFixed(1), unit: ' km' }
}

export function spotSubline({ kind, gainM, paceSecPerKm, timesRun }: TrainingSpot): string {
  const isHilly = kind === 'CLIMB' || kind === 'ROUTE'
  const parts = [
    isHilly && gainM && `爬升 ${Math.round(gainM)}m`,
    isKnown(paceSecPerKm) && formatPaceMarks(paceSecPerKm),
  ].filter(Boolean)
  return parts.length ? parts.join(' · ') : `跑过 ${timesRun} 次`
}

/** The first purpose for which the place is good, or else its kind */
export function spotBadge(overview: SpotsOverview, { id, kind }: TrainingSpot) {
  return routeSuitability(overview, id).purposes[0] ?? { label: ROUTE_PIECE_KINDS[kind], color: null }
}

/** In percent. Climbs are drawn no flatter than `least`, no steeper than `most`, and like `usual` if unknown. */
const GRADES = { least: 3, most: 15, usual: 6 }
export const gradeShare = (gradePct: number | null | undefined) =>
  (clamp(isKnown(gradePct) ? gradePct : GRADES.usual, GRADES.least, GRADES.most) - GRADES.least) /
  (GRADES.most - GRADES.least)

export interface MappedSpot {
  spot: TrainingSpot
  track: LngLatPoint[]
}

const MAX_ON_MAP = 20

/** Routes and running tracks are drawn under the places on them. The limit never leaves out the selected place. */
export function spotsOnMap(spots: readonly TrainingSpot[], chosenId: string | null) {
  const drawn = spots.filter(({ polyline }) => polyline)
  const first = drawn.slice(0, MAX_ON_MAP)
  const chosen = drawn.find(({ id }) => id === chosenId)
  const shown = chosen && !first.includes(chosen) ? [chosen, ...first.slice(0, -1)] : first
  const isWhole = ({ kind }: TrainingSpot) => kind === 'ROUTE' || kind === 'TRACK'
  const ordered = [...shown.filter(isWhole), ...shown.filter((spot) => !isWhole(spot))]
  return {
    total: drawn.length,
    mapped: ordered.map((spot): MappedSpot => ({ spot, track: drawnTrackOf(spot.polyline).onMap })),
  }
}
