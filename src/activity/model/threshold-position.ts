/*
 * Places an average pace and the threshold on a scale and words the difference between them. The
 * profile is first read into a threshold; if its state also has a usable band, the scale is
 * centred on the threshold, otherwise it is fitted around the two paces. Paces are in seconds per
 * kilometre, so a smaller number is faster and lies further left.
 */
import { clamp } from '@/lib/checks'
import { PACE_UNIT, paceGapText } from '@/training/quantities'
import {
  normalizeThresholdState,
  readPaceAnchors,
  type LoadProfile,
  type ThresholdState,
} from '@/training/zones/anchors'

/**
 * Where an average pace lies in relation to the runner's threshold. Positions are in per cent of a scale from fast to
 * slow.
 */

interface Position {
  averageValue: number
  thresholdValue: number
  averageLeft: number
  thresholdLeft: number
  /** Negative if slower than the threshold */
  fasterSeconds: number
  note: string
}

interface PlainPosition extends Position {
  hasBand: false
}

/** With the band in which the threshold probably lies */
interface BandPosition
  extends Position, Pick<ThresholdState, 'uncertaintyStatus' | 'uncertaintyStatusLabel' | 'evidenceGapFact'> {
  hasBand: true
  bandLeft: number
  bandWidth: number
  uncertaintyHalfWidthSec: number
}

export type ThresholdPosition = PlainPosition | BandPosition

/** 快 4 秒/公里, 慢中心 2 秒 */
const differenceText = (faster: number, middle = '', unit = '') =>
  `${faster > 0 ? '快' : '慢'}${middle} ${paceGapText(Math.abs(faster), unit)}`

function plainPosition(average: number, threshold: number): PlainPosition {
  // The margin grows with the gap but counts it as at least 20 s, so equal paces still get a scale
  // of 14 s and the division below never meets a length of 0.
  const margin = Math.max(Math.abs(threshold - average), 20) * 0.35
  const start = Math.min(average, threshold) - margin
  const length = Math.max(average, threshold) + margin - start
  const positionOf = (pace: number) => clamp(((pace - start) / length) * 100, 0, 100)
  const fasterSeconds = Math.round(threshold - average)
  return {
    hasBand: false,
    averageValue: average,
    thresholdValue: threshold,
    averageLeft: positionOf(average),
    thresholdLeft: positionOf(threshold),
    fasterSeconds,
    note: fasterSeconds ? `比阈值${differenceText(fasterSeconds, '', PACE_UNIT)}` : '与阈值相同',
  }
}

/**
 * In per cent of the scale; a narrower band would hardly be visible.
 */
const NARROWEST_BAND = 4
const SHORTEST_REACH_S = 90

/**
 * Within the band the difference is worded against its centre, and a difference that rounds to 0
 * counts as being at the centre.
 */
function bandNote(faster: number, isWithin: boolean): string {
  if (!isWithin) return `比阈值中心${differenceText(faster, '', PACE_UNIT)}`
  return faster ? `落在阈值把握带内 · ${differenceText(faster, '中心')}` : '位于阈值中心'
}

function bandPosition(average: number, threshold: number, state: ThresholdState): BandPosition | null {
  const { lt2LowerSecPerKm: lower, lt2UpperSecPerKm: upper, uncertaintyHalfWidthSec: halfWidth } = state
  // Without an anchor, with a missing or zero limit, or with limits that don't enclose a range,
  // there is no band to draw. Null lets the caller fall back to the plain scale.
  if (!state.hasAnchor || !lower || !upper || upper <= lower || !halfWidth) return null
  const centre = state.lt2PaceSecPerKm ?? threshold
  const farthest = Math.max(Math.abs(average - centre), Math.abs(centre - lower), Math.abs(upper - centre))
  // The factor leaves room beyond the farthest pace. For one 100 s slower than the centre the
  // reach is 118 s, which puts it at about 92%.
  const reach = Math.max(SHORTEST_REACH_S, farthest * 1.18)
  const positionOf = (pace: number) => clamp(((pace - centre + reach) / (2 * reach)) * 100, 4, 96)

  const width = positionOf(upper) - positionOf(lower)
  const bandWidth = Math.max(NARROWEST_BAND, width)
  // Used only if the band is too narrow: it is then laid around the centre, as keeping its real
  // left edge would push the added width to one side.
  const widenedLeft = clamp(positionOf(centre) - bandWidth / 2, 4, 96 - bandWidth)
  const fasterSeconds = Math.round(centre - average)
  const { uncertaintyStatus, uncertaintyStatusLabel, evidenceGapFact } = state
  return {
    hasBand: true,
    averageValue: average,
    thresholdValue: centre,
    averageLeft: positionOf(average),
    thresholdLeft: positionOf(centre),
    bandLeft: width < NARROWEST_BAND ? widenedLeft : positionOf(lower),
    bandWidth,
    fasterSeconds,
    note: bandNote(fasterSeconds, lower <= average && average <= upper),
    uncertaintyHalfWidthSec: Math.max(1, Math.round(halfWidth)),
    uncertaintyStatus,
    uncertaintyStatusLabel,
    evidenceGapFact: uncertaintyStatus === 'calibrated' ? null : evidenceGapFact,
  }
}

/** Null for a runner without a threshold pace. */
export function thresholdPacePosition(
  average: number,
  profile: LoadProfile | null | undefined,
): ThresholdPosition | null {
  const state = normalizeThresholdState(profile)
  // The anchor from the profile comes first and the state's own pace second, whereas the band is
  // centred on the state's pace if it has one.
  const threshold = readPaceAnchors(profile).lt2 ?? state?.lt2PaceSecPerKm
  if (!threshold) return null
  // Falls back to the plain scale both without a state and with a state whose band can't be used.
  return (state && bandPosition(average, threshold, state)) ?? plainPosition(average, threshold)
}
