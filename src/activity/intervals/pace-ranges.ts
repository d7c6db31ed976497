/*
 * Builds the texts and bars for a runner's intensity ranges from the pace anchors in a load
 * profile. `thresholdSummary` comes first: it says how well the threshold is known, and its half
 * width becomes the wings of the bars in `buildPaceZoneRows`. The rows all share one scale, set by
 * the slowest and fastest known limits. A missing anchor leads to an explaining text instead of a
 * range, and without a usable scale there are texts but no bars.
 */
import { PACE_UNIT, paceClockText, paceText } from '@/training/quantities'
import {
  anchorsOrdered,
  normalizeThresholdState,
  readPaceAnchors,
  speedEnduranceLimit,
  splitThresholdBand,
  ZONE1_LT2_FACTOR,
  ZONE2_LT2_FACTOR,
  zone1PaceLimit,
  zone2PaceLimit,
  type IntensityClass,
  type LoadProfile,
} from '@/training/zones/anchors'

/** A runner's own paces for each intensity, and how well they are known. Paces are seconds per kilometre. */

type Pace = number | null

// ---- The threshold ----

export interface ThresholdSummary {
  /** By how many seconds the threshold may be off; null if that isn't known */
  halfWidthSec: Pace
  /**
   * The band if its bounds are known, else the single pace, else null
   */
  lt2RangeText: string | null
  lt1RefText: string | null
  statusLabel: string
  isSettled: boolean
  /**
   * Left out once the threshold is settled
   */
  evidenceGapFact: string | null
}

export function thresholdSummary(profile: LoadProfile | null | undefined): ThresholdSummary | null {
  const state = normalizeThresholdState(profile)
  if (!state) return null
  const { lt2PaceSecPerKm: lt2, lt2LowerSecPerKm: lower, lt2UpperSecPerKm: upper } = state
  const { uncertaintyHalfWidthSec: halfWidth, lt1PaceSecPerKm: lt1, lt1RatioInferred: ratio } = state
  // Needs both bounds in the right order and a half width. It is rounded to at least 1, so 0.3
  // gives ±1 and not ±0.
  const band = lower && upper && upper > lower && halfWidth ? Math.max(1, Math.round(halfWidth)) : null
  const isSettled = state.uncertaintyStatus === 'calibrated'
  // The ratio carries the LT1 prefix only if there is no LT1 pace before it that already has one.
  const lt1Facts = [
    lt1 && `LT1 ${paceText(lt1)}`,
    ratio && `${lt1 ? '' : 'LT1 '}阈值速 ${Math.round(ratio * 100)}%`,
  ]
  return {
    halfWidthSec: band,
    lt2RangeText: band
      ? `阈值 ${paceText([lower, upper])} · ±${band} 秒`
      : lt2
        ? `阈值 ${paceText(lt2)}`
        : null,
    lt1RefText: lt1Facts.filter(Boolean).join(' · ') || null,
    statusLabel: state.uncertaintyStatusLabel,
    isSettled,
    evidenceGapFact: isSettled ? null : state.evidenceGapFact,
  }
}

// ---- The ranges ----

/** Where a range lies on the scale, in per cent; the wings say by how much it may be off. */
export interface CaliperBar {
  coreLeft: number
  coreWidth: number
  /**
   * Null, like the width, if the range has no wing
   */
  wingLeft: Pace
  /**
   * Covers the core as well as the wings on both sides
   */
  wingWidth: Pace
}

export interface PaceZoneRow {
  intensity: IntensityClass
  name: string
  range: string
  basis: string
  bar: CaliperBar | null
}

/**
 * In seconds per kilometre; keeps a few close paces from being stretched over the whole width. The
 * next two limits are in per cent of the scale.
 */
const MIN_SPAN = 90
const NARROWEST_BAR = 5
const WIDEST_WING = 18

/** Puts ranges on a scale from slow to fast. */
function caliper(fastEnd: number, slowEnd: number, halfWidth: number) {
  const slowest = slowEnd + 10
  // Leaves 10 s of room at the slow end and 15 s at the fast end, which never goes below 60 s/km.
  // Limits of 400 and 200 give a scale from 410 to 185, so a span of 225.
  const span = Math.max(MIN_SPAN, slowest - Math.max(60, fastEnd - 15))
  // Slow paces are on the left: on that scale 300 s/km is at (410 − 300) / 225, about 49%.
  const positionOf = (pace: number) => Math.min(100, Math.max(0, ((slowest - pace) / span) * 100))
  return (slow: number, fast: number | 'open', hasWing: boolean): CaliperBar => {
    const start = positionOf(slow)
    const coreWidth = Math.max(NARROWEST_BAR, (fast === 'open' ? 100 : positionOf(fast)) - start)
    // A bar widened to the minimum could pass the right edge, so it is moved left: a start of 98
    // with a width of 5 becomes 95.
    const coreLeft = Math.min(100 - coreWidth, start)
    // A half width of 4 s on a span of 225 makes a wing of about 1.8%.
    const wing = hasWing ? Math.min(WIDEST_WING, (halfWidth / span) * 100) : 0
    const wingLeft = Math.max(0, coreLeft - wing)
    return {
      coreLeft,
      coreWidth,
      wingLeft: wing ? wingLeft : null,
      wingWidth: wing ? Math.min(100 - wingLeft, coreWidth + 2 * wing) : null,
    }
  }
}

export function buildPaceZoneRows(
  profile: LoadProfile | null | undefined,
  summary: ThresholdSummary | null,
): PaceZoneRow[] {
  const anchors = readPaceAnchors(profile)
  const { lt1, lt2, critical, mas, shortSpeed } = anchors
  const isOrdered = anchorsOrdered(profile)
  const easiest = zone1PaceLimit(lt2)
  const easy = zone2PaceLimit(lt2)
  const endurance = speedEnduranceLimit(anchors)
  // A short-distance pace that isn't faster than MAS is not used as a sprint limit here.
  const sprint = shortSpeed && (!mas || shortSpeed < mas) ? shortSpeed : null
  const halves = splitThresholdBand(anchors)

  // The fastest anchor available sets the end of the scale. With only LT2 known, 60 s faster is
  // assumed: 240 gives 180.
  const fastEnd = sprint ?? endurance ?? mas ?? critical ?? (lt2 && lt2 - 60)
  const slowEnd = easiest ?? (lt1 && lt1 + 60)
  const hasScale = isOrdered && fastEnd && slowEnd && slowEnd > fastEnd
  // An unknown uncertainty counts as 0, which draws no wings.
  const barOf = hasScale ? caliper(fastEnd, slowEnd, summary?.halfWidthSec ?? 0) : () => null

  /** The range between two paces, or a text that says why it isn't known */
  function between(slow: Pace, fast: Pace, missing: string, hasWing = true) {
    // Checked before the order, so a missing anchor is named even if the others contradict each
    // other.
    if (!slow || !fast) return { range: missing, bar: null }
    if (!isOrdered) return { range: '锚点异常', bar: null }
    return { range: paceText([slow, fast], { marks: 'open' }), bar: barOf(slow, fast, hasWing) }
  }
  // Has just one limit, so the order of the anchors doesn't affect its text; the bar is still null
  // without a scale.
  const fasterThan = (pace: Pace, missing: string) =>
    pace
      ? { range: `快于 ${paceText(pace, { marks: 'open' })}`, bar: barOf(pace, 'open', false) }
      : { range: missing, bar: null }

  const middle = (pace: number) => `中点 ${paceClockText(pace)}`
  const DIVIDED = '（中点为产品划分，不是生理阈值）'
  // Two rows if the band between LT1 and LT2 can be split, otherwise one for the whole band
  const threshold = halves
    ? [
        {
          name: '有氧阈值',
          ...between(halves.aerobic.slow, halves.aerobic.fast, 'LT1 未建立'),
          basis: `LT1 ${paceClockText(halves.aerobic.slow)} 至${middle(halves.aerobic.fast)}${PACE_UNIT}${DIVIDED}`,
        },
        {
          name: '无氧阈值',
          ...between(halves.anaerobic.slow, halves.anaerobic.fast, 'LT2 未建立'),
          basis: `${middle(halves.anaerobic.slow)} 至 LT2 ${paceText(halves.anaerobic.fast, { marks: 'open' })}${DIVIDED}`,
        },
      ]
    : [
        {
          name: '阈值强度',
          ...between(lt1, lt2, 'LT1–LT2 未完整建立'),
          basis: 'LT1 至 LT2 之间（中点分档未建立）',
        },
      ]

  // From slow to fast, with neighbours meeting at a shared anchor: the aerobic range ends at LT1,
  // and the critical one starts at LT2. Ranges beyond the critical speed pass false for the wing,
  // because the half width describes only the threshold.
  return [
    {
      intensity: 'recovery',
      name: '恢复强度',
      ...between(easiest, easy, '个人锚点未建立'),
      basis: `阈值配速 ${ZONE2_LT2_FACTOR}–${ZONE1_LT2_FACTOR.toFixed(2)} 倍（非生理阈值）`,
    },
    {
      intensity: 'aerobic',
      name: '有氧基础',
      ...between(easy, lt1, '锚点未完整建立'),
      basis: ['恢复上界至 LT1', summary?.lt1RefText].filter(Boolean).join(' · '),
    },
    ...threshold.map((half) => ({ intensity: 'threshold' as const, ...half })),
    {
      intensity: 'critical',
      name: '临界配速附近',
      ...between(lt2, critical, '需要临界速度锚点'),
      basis: 'LT2 至临界速度之间',
    },
    {
      intensity: 'interval',
      name: '最大摄氧量强度',
      ...between(critical, mas, '需要临界速度与 MAS 锚点', false),
      basis: '临界速度至 MAS 之间',
    },
    {
      intensity: 'speed',
      name: '重复跑',
      ...(endurance ? between(mas, endurance, '', false) : fasterThan(mas, '需要 MAS 或短距离成绩')),
      basis: '20 秒–2 分钟重复段',
    },
    {
      intensity: 'sprint',
      name: '冲刺或激活',
      ...(endurance ? between(endurance, shortSpeed, '', false) : fasterThan(sprint, '接近对应距离 PB')),
      basis: '通常不超过 30 秒',
    },
  ]
}
