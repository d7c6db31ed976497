/*
 * Turns a score summary from an unknown source into texts, colours and coordinates that can be
 * drawn without further calculation. `buildOrvPowerCard` normalizes the source first and gives
 * null if nothing comes of it. It then chooses four races, turns their speeds into heights, and
 * lays the band around the resulting points. The zones are independent of the curve: their texts
 * come from the pace bands alone.
 */
import { PACE_UNIT_SHORT, paceText } from '@/training/quantities'
import {
  BAND_ZONES,
  formatBandPace,
  formatLap400,
  formatRaceTime,
  lapText,
  normalizeOrvPowerSummary,
  numberOf,
  paceBandOf,
  type OrvPowerSummary,
} from './summary'

/** What the card of the score shows: its texts, seven zones, and the small curve of pace over distance. */

/** The distance that belongs to each zone: 0 is the shortest of the four on the curve, 3 the longest */
export const ZONE_NODE_MAP = [3, 3, 2, 1, 1, 0, 0]

/**
 * A key without an entry, such as `100m`, is shown as it is.
 */
const RACE_NODE_LABELS: Record<string, string> = {
  '5k': '5K',
  '10k': '10K',
  halfMarathon: '半马',
  marathon: '全马',
}

// ---- Zones ----

export interface OrvZoneRow {
  index: number
  name: string
  color: string
  status: 'empty' | 'open' | 'closed'
  rangeText: string
  lapText: string
}

/**
 * An open zone needs only its slow limit, a closed one both limits. With less than that, the zone
 * counts as empty and asks for a 400 m time, whatever its stored status says.
 */
function zoneTexts(bands: unknown, key: string): Pick<OrvZoneRow, 'status' | 'rangeText' | 'lapText'> {
  const { status, slow, fast, lap } = paceBandOf(bands, key)
  if (status === 'open' && slow !== null)
    return {
      status,
      rangeText: `快于 ${formatBandPace(slow)}`,
      lapText: lapText(lap) || formatLap400(slow),
    }
  if (status === 'empty' || status === 'open' || slow === null || fast === null)
    return { status: 'empty', rangeText: '补填 400m', lapText: '' }
  // Without a lap time of its own, the zone shows the lap at its middle pace: limits of 300 and
  // 280 seconds per km give 290, and so 116 seconds for 400 m.
  return {
    status: 'closed',
    rangeText: `${formatBandPace(slow)} – ${formatBandPace(fast)}`,
    lapText: lapText(lap) || formatLap400((slow + fast) / 2),
  }
}

// ---- The curve, in a `viewBox` of 240 × 84 ----

const NODE_COLORS = ['speed', 'critical', 'threshold', 'aerobic'].map((name) => `var(--intensity-${name})`)
/**
 * Places, colours and usual heights belong to the keys from `nodeKeys` by index, so all of them
 * need four entries.
 */
const NODE_PLACES = [0.05, 0.35, 0.65, 0.95]
const USUAL_HEIGHTS = [0.82, 0.56, 0.35, 0.16]
const SMALLEST_SPREAD = 0.2

/** The faster, the higher; without all four speeds the curve has its usual form. */
function heightsOf(speeds: readonly number[]): readonly number[] {
  // An unknown speed arrives as 0, so a single one is enough for the usual form.
  if (speeds.some((speed) => speed <= 0)) return USUAL_HEIGHTS
  const lowest = Math.min(...speeds)
  // The smallest spread prevents a division by zero and keeps tiny differences small: speeds from
  // 4.5 to 4.55 reach a height of 0.325, not 0.82.
  const spread = Math.max(SMALLEST_SPREAD, Math.max(...speeds) - lowest)
  return speeds.map((speed) => 0.16 + (0.66 * (speed - lowest)) / spread)
}

/**
 * Gives four keys, from the shortest distance to the longest. `onlyShortExtrap` is checked first
 * and leaves out the marathon, whatever `hasSprintData` says.
 */
function nodeKeys({ onlyShortExtrap, hasSprintData }: OrvPowerSummary): readonly string[] {
  if (onlyShortExtrap) return ['100m', '5k', '10k', 'halfMarathon']
  return [hasSprintData ? '100m' : '5k', '10k', 'halfMarathon', 'marathon']
}

const USUAL_BAND_HALF = 1.8
const WIDE_BAND_HALF = 3

/** The band around the curve: the less certain the score, the wider */
function ribbonPath(points: readonly { x: number; y: number }[], bandHalf: number | null): string {
  // The usual 1.8 gives 5.04 units above and below the curve. The limits of 4 and 18 keep the band
  // visible and inside a reasonable height.
  const half = Math.min(18, Math.max(4, (bandHalf ?? USUAL_BAND_HALF) * 2.8))
  // Runs along the upper edge and back along the lower one; without the reversal, the outline
  // would cross itself.
  const edge = [
    ...points.map(({ x, y }) => [x, y - half]),
    ...[...points].reverse().map(({ x, y }) => [x, y + half]),
  ]
  return `${edge.map(([x, y], at) => `${at ? 'L' : 'M'}${x!.toFixed(1)} ${y!.toFixed(1)}`).join(' ')} Z`
}

// ---- The card ----

const unlessNull = (value: number | null, write: (value: number) => string) =>
  value === null ? '' : write(value)
const perKm = (name: string, pace: number | null) =>
  unlessNull(pace, (seconds) => `${name} ${paceText(seconds, { marks: 'closed', unit: PACE_UNIT_SHORT })}`)

export type OrvPowerCardModel = NonNullable<ReturnType<typeof buildOrvPowerCard>>

export function buildOrvPowerCard(source: unknown) {
  const summary = normalizeOrvPowerSummary(source)
  if (!summary) return null
  const { hasAnchor, orvScore, orvBandHalf, vdot, archetype, watchThresholdPaceSec: watchPace } = summary

  const races = nodeKeys(summary).map((key) => {
    const prediction = summary.racePredictions[key]
    return {
      label: RACE_NODE_LABELS[key] ?? key,
      timeText: formatRaceTime(numberOf(prediction, 'timeS')),
      paceText: formatBandPace(numberOf(prediction, 'paceSecPerKm')),
      speed: numberOf(prediction, 'speedMps') ?? 0,
    }
  })
  // Without an anchor, the speeds are ignored even if they are there.
  const heights = hasAnchor ? heightsOf(races.map(({ speed }) => speed)) : USUAL_HEIGHTS
  // In SVG, y grows downwards, so the height is subtracted from 1: 0.82 is drawn at 19.52 and 0.16
  // at 61.76. The places run from x = 24.6 to 215.4.
  const nodes = races.map(({ label, timeText, paceText }, index) => ({
    index,
    label,
    timeText,
    paceText,
    x: 14 + NODE_PLACES[index]! * 212,
    y: 8 + (1 - heights[index]!) * 64,
    color: NODE_COLORS[index]!,
  }))

  return {
    hasAnchor,
    orvText: unlessNull(orvScore, (score) => score.toFixed(1)) || '--',
    orvBandText: unlessNull(orvBandHalf, (half) => `±${half.toFixed(1)}`),
    vdotText: unlessNull(vdot, (value) => `VDOT ${Math.round(value)}`),
    tagText: archetype || '均衡型',
    watchPaceText: perKm('手表', watchPace),
    lt1Text: perKm('LT1', summary.lt1PaceSec),
    lt2Text: perKm('LT2', summary.lt2PaceSec),
    wideRibbon: (orvBandHalf ?? 0) > WIDE_BAND_HALF,
    bandPath: hasAnchor ? ribbonPath(nodes, orvBandHalf) : '',
    nodes,
    zones: BAND_ZONES.map(({ key, name, color }, index): OrvZoneRow => ({
      index,
      name,
      color,
      ...zoneTexts(summary.paceBands, key),
    })),
    pillars: summary.pillars,
  }
}
