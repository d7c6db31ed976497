/*
 * Colours the route by slope: the slopes found in the elevations get a colour for direction and
 * steepness, and the stretches around them a neutral one. `gradeColouring` computes coverage and
 * slopes once, and the availability text, the legend and the sections share them. The sections are
 * built only when `sections` is called.
 */
import type { ChartedActivity } from '../chart/figures'
import { elevationCoverage, findSlopeSegments, MIN_ELEVATION_COVERAGE } from '../chart/slopes'
import { percentageText, withRoutes, type Colouring } from './sections'
import { gradeSections } from './splits'

/** From this grade on, in per cent, a slope is steep. */
const STEEP = 4
const LEVEL = '--map-quiet'
const SLOPES = {
  climb: { name: '上坡', steep: '--map-climb-steep', gentle: '--map-climb' },
  descent: { name: '下坡', steep: '--map-descent-steep', gentle: '--map-descent' },
}

/**
 * A negative number brings its own sign, so only the others need one: 4.9 gives +4.9%, and -3
 * gives -3.0%.
 */
const gradeText = (grade: number) => `${grade < 0 ? '' : '+'}${grade.toFixed(1)}%`

export function gradeColouring({ track }: ChartedActivity): Colouring {
  const coverage = elevationCoverage(track)
  const slopes = findSlopeSegments(track)
  const missing = () => {
    if (coverage < MIN_ELEVATION_COVERAGE) return `海拔覆盖 ${percentageText(coverage, 1)}（<70%）`
    if (slopes.available) return null
    return slopes.unavailableReason === 'too_noisy' ? '海拔波动过大，无法计算坡段' : '无法计算坡段'
  }
  return {
    key: 'grade',
    name: '坡度',
    missing: missing(),
    labels: '线旁数字是各坡段的坡度',
    legend() {
      const { climb, descent } = SLOPES
      // The order has to match the texts at the two ends, from steep descent through level to
      // steep climb.
      const colors = [descent.steep, descent.gentle, LEVEL, climb.gentle, climb.steep]
      return {
        scale: { from: '陡下坡', colors, to: '陡上坡' },
        note: `海拔有效覆盖 ${percentageText(coverage, 1)}`,
      }
    },
    sections: () =>
      withRoutes(track, gradeSections(track.count, slopes.spans)).map(({ span, route, slope, index }) => {
        if (!slope) {
          const title = `坡度第 ${index + 1} 段`
          return { span, route, title, color: LEVEL, reading: '无坡段', value: '无坡段' }
        }
        const { name, steep, gentle } = SLOPES[slope.kind]
        // The unrounded grade decides, whatever its sign: 3.96 is written as +4.0% but still
        // counts as gentle.
        const isSteep = Math.abs(slope.avgGradePct) >= STEEP
        const grade = gradeText(slope.avgGradePct)
        return {
          span,
          route,
          slope,
          color: isSteep ? steep : gentle,
          label: grade,
          reading: `${isSteep ? '陡' : '缓'}${name} ${grade}`,
          title: `${name}段详情`,
          value: `${name} ${grade}`,
        }
      }),
  }
}
