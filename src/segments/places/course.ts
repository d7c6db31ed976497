/*
 * Turns the height samples of a race course into data for a chart. Samples and sections go through
 * one function that keeps no state, and each section takes its colour from the table of kinds.
 * Fewer than two samples give no chart at all.
 */
import type { Point, Scale, Span, Tick } from '@/charts/plot'
import type { CourseSection, RaceCourse } from '@/lib/api/routes'

/** The heights of a race course, and where it goes up and down */

export const COURSE_SECTIONS: Readonly<
  Record<CourseSection['kind'], { label: string; color: string; legend: string }>
> = {
  UP: { label: '上坡', color: '#e8590c', legend: '上坡（≥2%）' },
  DOWN: { label: '下坡', color: '#1c7ed6', legend: '下坡（≤-2%）' },
  FLAT: { label: '平路', color: '#868e96', legend: '平路（±2%）' },
}

const FREE_METRES = 5
const A_HAIR = 1e-6

const stepOf = (km: number) => (km > 30 ? 10 : km > 12 ? 5 : km > 4 ? 2 : 1)

export interface ElevationProfile {
  span: Span
  scale: Scale
  line: readonly Point[]
  areas: readonly { index: number; color: string; points: readonly Point[] }[]
  ticks: readonly Tick[]
}

/** Null without heights */
export function elevationProfileChart({
  profile,
  distanceKm,
  sections,
}: RaceCourse): ElevationProfile | null {
  if (profile.length < 2) return null
  // A last sample at kilometre 0 falls back to the stated distance.
  const extent = profile.at(-1)![0] || distanceKm
  const heights = profile.map(([, metres]) => metres)
  // Both limits are rounded outwards to tens after the margin: heights of 12 to 16 give 0 and 30.
  const low = Math.floor((Math.min(...heights) - FREE_METRES) / 10) * 10
  const high = Math.ceil((Math.max(...heights) + FREE_METRES) / 10) * 10
  const step = stepOf(extent)
  return {
    span: { from: 0, to: extent },
    scale: { low, high, ticks: [low, high] },
    line: profile,
    areas: sections.flatMap(({ index, kind, fromKm, toKm }) => {
      // The tolerance keeps a sample that rounding has pushed just past a boundary.
      const points = profile.filter(([km]) => km >= fromKm - A_HAIR && km <= toKm + A_HAIR)
      return points.length > 1 ? [{ index, color: COURSE_SECTIONS[kind].color, points }] : []
    }),
    ticks: Array.from({ length: Math.floor(extent / step + A_HAIR) + 1 }, (_, tick) => ({
      at: tick * step,
      text: String(tick * step),
    })),
  }
}
