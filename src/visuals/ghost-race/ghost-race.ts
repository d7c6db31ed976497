import type { Point, Scale } from '@/charts/plot'
import { paceText } from '@/training/quantities'
import { formatSignedDelta } from '../frame/format'
import { listOrEmpty, numberIn, recordsIn, textIn, type Fields } from '../frame/record'

/** A run compared with others on the same route */

export interface Ghost {
  key: string
  /** 11月15日, 最快一次 */
  label: string
  /** What the other run is called within a sentence, such as 最快那次 */
  role: string
  /** How many seconds the runner is ahead of the other run at the end of each kilometre; null if unknown */
  lead: (number | null)[]
}

interface Kilometre {
  km: number
  pace: number | null
  /** Higher is harder. */
  effort: number | null
  avgHr?: number
  ascent?: number
  /** Rank by effort among the same kilometre of all compared runs; 1 is the hardest. */
  rank?: number
}

export interface GhostRace {
  ghosts: Ghost[]
  kilometres: Kilometre[]
  runs: number
}

export const readGhostRace = (data: Fields): GhostRace => ({
  ghosts: recordsIn(data.ghosts).map(({ key, label, role, diff }, index) => ({
    key: textIn(key) || String(index),
    label: textIn(label),
    role: textIn(role) || textIn(label),
    lead: listOrEmpty(diff).map((seconds) => numberIn(seconds) ?? null),
  })),
  kilometres: recordsIn(data.km).map(({ km, pace, effort, avgHr, ascent, rank }, index) => ({
    km: numberIn(km) ?? index + 1,
    pace: numberIn(pace) || null,
    effort: numberIn(effort) ?? null,
    avgHr: numberIn(avgHr) || undefined,
    ascent: numberIn(ascent),
    rank: numberIn(rank),
  })),
  runs: numberIn(data.runs) ?? 2,
})

const lastLead = ({ lead }: Ghost) => lead.filter((seconds) => seconds !== null).at(-1) ?? 0

/** +48 */
export const finalLeadText = (ghost: Ghost | undefined) => ghost && formatSignedDelta(lastLead(ghost))

// ---- Words ----

/** Seconds gained in one kilometre; null if the lead before or after it is unknown */
function wonIn(ghost: Ghost | undefined, km: number): number | null {
  const [before, after] = [km === 1 ? 0 : ghost?.lead[km - 2], ghost?.lead[km - 1]]
  return typeof before === 'number' && typeof after === 'number' ? Math.round(after - before) : null
}

export function kilometreReading({ runs }: GhostRace, ghost: Ghost | undefined, kilometre: Kilometre) {
  const { km, pace, avgHr, ascent, rank } = kilometre
  const won = wonIn(ghost, km)
  const facts = [
    won !== null && `这一公里比${ghost!.role}${won < 0 ? '慢' : '快'} ${Math.abs(won)} 秒`,
    avgHr && `心率 ${avgHr}`,
    ascent !== undefined && `爬升 ${ascent} 米`,
  ].filter(Boolean)
  const effort = rank ? `吃力程度排第 ${rank}/${runs}（1 最吃力）` : ''
  return {
    title: `第 ${km} 公里${pace ? ` · ${paceText(pace)}` : ''}`,
    text: `${[facts.join('，'), effort].filter(Boolean).join('；')}。`,
  }
}

// ---- The drawing ----

/** The scale shows at least this many seconds each way, so that a small lead looks small. */
const NEAREST = 20

/** Has ticks at 0 and at both ends; an end close to 0 has no room for one. */
function leadScale(known: readonly number[]): Scale {
  const [low, high] = [Math.min(-NEAREST, ...known), Math.max(NEAREST, ...known)]
  const ticks = [low, 0, high].filter((at) => !at || Math.abs(at) > (high - low) / 6)
  return { low, high, ticks: ticks.map((at) => ({ at, text: formatSignedDelta(at) })) }
}

/** The lead at the start and after each kilometre, with a point at 0 wherever one run overtook the other */
function leadLine({ lead }: Ghost): Point[] {
  return [0, ...lead].flatMap((seconds, km, all): Point[] => {
    const before = all[km - 1]
    const isOvertaking = seconds !== null && typeof before === 'number' && before * seconds < 0
    const overtaking: Point[] = isOvertaking ? [[km - 1 + before / (before - seconds), 0]] : []
    return [...overtaking, [km, seconds]]
  })
}

export function ghostPlot({ kilometres }: GhostRace, ghost: Ghost | undefined) {
  const line = ghost ? leadLine(ghost) : []
  const known = line.flatMap(([, seconds]) => seconds ?? [])
  const clamped = (clamp: (seconds: number) => number) =>
    line.map(([km, seconds]): Point => [km, seconds === null ? null : clamp(seconds)])
  return {
    span: { from: 0, to: Math.max(1, kilometres.length, ghost?.lead.length ?? 0) },
    stops: kilometres.map(({ km }) => km - 0.5),
    scale: leadScale(known),
    line,
    ahead: clamped((seconds) => Math.max(0, seconds)),
    behind: clamped((seconds) => Math.min(0, seconds)),
    end: line.filter((point): point is [number, number] => point[1] !== null).at(-1),
    colors: effortColors(kilometres),
  }
}

const EFFORTS = [
  'fill-intensity-recovery',
  'fill-intensity-aerobic',
  'fill-intensity-threshold',
  'fill-intensity-interval',
]

function effortColors(kilometres: readonly Kilometre[]): string[] {
  const efforts = kilometres.flatMap(({ effort }) => effort ?? [])
  const [low, high] = [Math.min(...efforts), Math.max(...efforts)]
  return kilometres.map(({ effort }) => {
    if (effort === null) return 'fill-muted'
    const share = (effort - low) / Math.max(0.01, high - low)
    return EFFORTS[Math.min(3, Math.floor(share * 4))]!
  })
}
