import { positiveNumberOrNull } from '@/lib/checks'
import { PACE_UNIT_SHORT, paceText } from '@/training/quantities'
import { intensityColor, zoneIntensityClass, type IntensityClass } from '@/training/zones/anchors'

/** The zone of a pace, by the runner's own bands or by the critical pace. A larger pace is a slower one. */

export interface CapabilityPaceBand {
  /** Such as `Z2` or `Z3_ANA` */
  key?: string
  zone?: string
  name?: string
  /** `fast` and `slow` are in seconds per kilometre; one or both may be missing. */
  fast?: number
  slow?: number
  text?: string
}

export interface ZoneTag {
  key: IntensityClass
  label: string
  color: string
  /** Taken from the runner's own bands */
  fromGoldBands?: boolean
}

type Bands = readonly CapabilityPaceBand[]

const NAMES: Record<string, string> = {
  Z1: '恢复强度',
  Z2: '有氧基础',
  Z3: '阈值强度',
  Z3_AER: '有氧阈值',
  Z3_ANA: '无氧阈值',
  Z4: '临界配速附近',
  Z5: '最大摄氧量强度',
  Z6: '重复跑',
  Z7: '冲刺或激活',
}

const tagOf = (key: IntensityClass, label: string): ZoneTag => ({ key, label, color: intensityColor(key) })
const tagOfZone = (code: string): ZoneTag => tagOf(zoneIntensityClass(code.slice(0, 2)), NAMES[code]!)
const codeOf = ({ key, zone }: CapabilityPaceBand) => [key, zone].find((code) => code && code in NAMES)

// ---- By the critical pace ----

/** How much slower than the critical pace each zone's fast end is, in seconds per kilometre; negative is faster */
const OFFSETS: readonly (readonly [offset: number, code: string])[] = [
  [12, 'Z2'],
  [1, 'Z3'],
  [-8, 'Z4'],
  [-22, 'Z5'],
  [-42, 'Z6'],
  [-Infinity, 'Z7'],
]

export const zoneByCriticalOffset = (pace: number, csPace: number): ZoneTag =>
  tagOfZone(OFFSETS.find(([offset]) => pace - csPace >= offset)![1])

// ---- By the runner's own bands ----

const OPEN_TO_SLOW = 35
const OPEN_TO_FAST = 30
const FASTEST = 80
const ROUNDING = 0.5

/** Completes a band that lacks one end, and corrects a reversed one; null if both ends are missing. */
export function normalizeGoldBand(band: CapabilityPaceBand) {
  const [fast, slow] = [positiveNumberOrNull(band.fast), positiveNumberOrNull(band.slow)]
  if (!fast && !slow) return null
  const slowEnd = slow ?? fast! + OPEN_TO_SLOW
  const fastEnd = fast && fast <= slowEnd ? fast : Math.max(FASTEST, slowEnd - OPEN_TO_FAST)
  return { band, fast: fastEnd, slow: slowEnd }
}

/** Null if fewer than two bands are known */
export function zoneFromPaceBands(pace: number, bands: Bands): ZoneTag | null {
  const known = bands.flatMap((band) => normalizeGoldBand(band) ?? []).sort((a, b) => b.slow - a.slow)
  if (known.length < 2) return null
  const around = known.find(({ fast, slow }) => fast - ROUNDING <= pace && pace <= slow + ROUNDING)
  const { band } = around ?? (pace > known[0]!.slow ? known[0]! : known.at(-1)!)
  const tag = tagOfZone(codeOf(band) ?? 'Z3')
  return { ...tag, label: band.name || tag.label, fromGoldBands: true }
}

/** All bands that have a text, or a range that can be written as one */
export const allPaceZones = (bands: Bands) =>
  bands.flatMap((band) => {
    const code = codeOf(band)
    const range = band.fast && band.slow ? paceText([band.slow, band.fast], { unit: PACE_UNIT_SHORT }) : ''
    const zone = {
      key: band.key || band.zone || band.name,
      label: band.name || (code ? NAMES[code]! : '强度带'),
      color: tagOfZone(code ?? 'Z3').color,
      text: band.text || range,
    }
    return zone.text ? [zone] : []
  })

// ---- The ruler ----

interface Segment extends ZoneTag {
  /** The pace at which the next faster zone begins. The last zone's isn't used. */
  edge?: number
}

interface RulerPaces {
  raceMeters: number
  csPace: number
  predPace: number
  targetPace: number
  paceBands: Bands
}

const MARGIN = 8
const SHORTEST_SPAN = 6

/** The zones that matter over a distance, slowest first */
function segmentsFor({ raceMeters, csPace, paceBands }: RulerPaces): Segment[] {
  const own = new Map(paceBands.map((band) => [band.key, band]))
  const segment = (codes: string[], fallback: number): Segment => {
    const name = codes.map((code) => own.get(code)?.name).find(Boolean)
    // If the threshold zone is split in two, the faster half (`Z3_ANA`) sets the edge.
    const edges = [...codes].sort((a, b) => ORDER.indexOf(a) - ORDER.indexOf(b))
    const edge = edges.map((code) => positiveNumberOrNull(own.get(code)?.fast)).find((fast) => fast !== null)
    const tag = tagOfZone(codes[0]!)
    return { ...tag, label: name || tag.label, edge: edge ?? fallback }
  }
  const aerobic = segment(['Z2'], csPace + 12)
  const threshold = segment(['Z3', 'Z3_ANA', 'Z3_AER'], csPace + 1)
  const critical = segment(['Z4'], csPace - 8)
  const interval = segment(['Z5'], csPace - 22)
  const speed = segment(['Z6'], Math.max(95, interval.edge! - 20))
  if (raceMeters <= 1500) return [critical, interval, speed, segment(['Z7'], 0)]
  return [aerobic, threshold, critical, interval, ...(raceMeters <= 5500 ? [speed] : [])]
}
const ORDER = ['Z3_ANA', 'Z3', 'Z3_AER']

/** A scale of paces from `slow` to `fast`, with a band for each zone */
export function paceZoneRuler(paces: RulerPaces) {
  const segments = segmentsFor(paces)
  const last = segments.length - 1
  const marks = [...segments.slice(0, -1).map(({ edge }) => edge!), paces.predPace, paces.targetPace]
  const slow = Math.max(...marks) + MARGIN
  const fast = Math.min(slow - SHORTEST_SPAN, Math.max(90, Math.min(...marks) - MARGIN))
  let cursor = slow
  const bands = segments.map(({ key, label, color, edge }, index) => {
    const end = index === last ? fast : Math.max(fast + last - index, Math.min(cursor - 1, edge!))
    const width = Math.max(0, ((cursor - end) / Math.max(1, slow - fast)) * 100)
    cursor = end
    return { key, label, bg: color, width }
  })
  return { slow, fast, bands }
}
