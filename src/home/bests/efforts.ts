import type { BestEffort, DistanceEfforts } from '@/lib/api/schedule'
import { finiteNumberOrNull, meanOf, positiveNumberOrNull } from '@/lib/checks'
import { formatClockDuration } from '@/training/format'
import { vdotFromEffort } from '@/training/ability/vdot'

/** The fastest times over each distance, and what they say about a runner */

// ---- Words ----

/** 1 公里, 1500 米, 半马 */
export function bestEffortDistanceLabel(metres: number): string {
  if (metres === 21_097) return '半马'
  if (metres === 42_195) return '全马'
  const isWholeKm = metres === 1000 || (metres >= 5000 && metres % 1000 === 0)
  return isWholeKm ? `${metres / 1000} 公里` : `${metres} 米`
}

/** 1K, 1500, 半马 */
export const bestEffortShortLabel = (metres: number): string =>
  bestEffortDistanceLabel(metres).replace(' 公里', 'K').replace(' 米', '')

/** 19:27 or 1:28:47; a dash if there is none */
export const formatEffortTime = (seconds: number | null | undefined): string =>
  formatClockDuration(positiveNumberOrNull(seconds))

/** 25 秒, 1:05 */
export const gainText = (seconds: number): string =>
  Math.round(seconds) < 60 ? `${Math.round(seconds)} 秒` : formatEffortTime(seconds)

/** Seconds by which the recent time is behind the best; null without a recent time */
export const secondsBehindBest = ({
  best,
  recent,
}: Pick<DistanceEfforts, 'best' | 'recent'>): number | null =>
  best && recent ? Math.max(0, Math.round(recent.elapsedSeconds - best.elapsedSeconds)) : null

/** Estimated from a shorter run */
export const isEstimatedEffort = (effort: BestEffort | null | undefined): boolean =>
  (finiteNumberOrNull(effort?.sourceDistanceM) ?? Infinity) < (effort?.distanceM ?? 0)

/** A time that the runner entered in the profile; no activity belongs to it. */
export const isProfileEffort = (effort: BestEffort | null | undefined): boolean =>
  effort?.source === 'PROFILE'

/** 训练档案，2019 年 10 月 */
export function profileEffortLabel({ profileDate }: BestEffort): string {
  const [year, month] = (profileDate ?? '').split('-')
  if (!year) return '训练档案'
  return `训练档案，${year} 年${month ? ` ${Number(month)} 月` : ''}`
}

// ---- Ability over the distances ----

/** The distances that have a trend chart */
export const BEST_EFFORT_CURVE_DISTANCES: readonly number[] = [800, 1000, 1500, 3000, 5000, 10_000]
export const isCurveDistance = (metres: number): boolean => BEST_EFFORT_CURVE_DISTANCES.includes(metres)

/** The best and the recent time over a distance, and the ability that each of them shows */
export interface BestEffortAxis {
  distanceM: number
  best: BestEffort
  recent: BestEffort | null
  bestVdot: number
  recentVdot: number | null
}

const vdotOf = (effort: BestEffort | null) => vdotFromEffort(effort?.distanceM, effort?.elapsedSeconds)

export const bestEffortAxes = (distances: readonly DistanceEfforts[]): BestEffortAxis[] =>
  distances.flatMap(({ distanceM, best, recent }) => {
    const bestVdot = vdotOf(best)
    if (distanceM < 800 || distanceM > 10_000 || !best || bestVdot === null) return []
    return [{ distanceM, best, recent, bestVdot, recentVdot: vdotOf(recent) }]
  })

/** Above 0 if the runner is better at long distances, below 0 if at short ones; null if either kind is missing */
export function vdotLean(axes: readonly BestEffortAxis[], which: 'best' | 'recent' = 'best'): number | null {
  const meanVdot = (isWanted: (metres: number) => boolean) =>
    meanOf(axes.filter(({ distanceM }) => isWanted(distanceM)).map((axis) => axis[`${which}Vdot`]))
  const [short, long] = [meanVdot((metres) => metres <= 1500), meanVdot((metres) => metres >= 5000)]
  return short === null || long === null ? null : long - short
}

const CLEAR_LEAN = 2

function leanTexts(lean: number): [head: string, body: string] {
  if (lean >= CLEAR_LEAN) return ['偏耐力', '长距离跑力高']
  if (lean <= -CLEAR_LEAN) return ['偏速度', '短距离跑力高']
  return ['速度耐力均衡', '长短跑力差']
}
/** 偏速度：短距离跑力高 3.9 */
export function vdotLeanTexts(lean: number): { head: string; body: string } {
  const [head, body] = leanTexts(lean)
  return { head, body: `${body} ${Math.abs(lean).toFixed(1)}` }
}

/** 偏速度型, 速度耐力均衡; empty if short or long distances are missing */
export function runnerTypeText(axes: readonly BestEffortAxis[]): string {
  const lean = vdotLean(axes)
  if (lean === null) return ''
  const { head } = vdotLeanTexts(lean)
  return Math.abs(lean) >= CLEAR_LEAN ? `${head}型` : head
}

// ---- The time from which the current ability is taken ----

export interface VdotCandidate {
  effort: BestEffort
  vdot: number
  recent: boolean
}

/**
 * The strongest first: recent times, or the best ever if there are no recent ones. Only distances from 800 m to a half
 * marathon count: longer races depend too much on the day.
 */
export function vdotCandidates(distances: readonly DistanceEfforts[]): VdotCandidate[] {
  const within = distances.filter(({ distanceM }) => distanceM >= 800 && distanceM <= 21_097.5)
  const among = (which: 'recent' | 'best') =>
    within
      .flatMap(({ [which]: effort }) => {
        const vdot = vdotOf(effort)
        return effort && vdot ? [{ effort, vdot, recent: which === 'recent' }] : []
      })
      .sort((a, b) => b.vdot - a.vdot)
  const recent = among('recent')
  return recent.length ? recent : among('best')
}

export const pickVdotCandidate = (
  candidates: readonly VdotCandidate[],
  preferredDistance: number | null,
): VdotCandidate | null =>
  candidates.find(({ effort }) => effort.distanceM === preferredDistance) ?? candidates[0] ?? null

// ---- The progression of bests ----

/** Each run that was faster than all before it, oldest first */
export function pbProgression(efforts: readonly BestEffort[]): BestEffort[] {
  const steps: BestEffort[] = []
  const inOrder = efforts
    .filter(({ trainResultId }) => trainResultId)
    .sort((a, b) => (a.date ?? '').localeCompare(b.date ?? ''))
  for (const effort of inOrder)
    if (!steps.length || effort.elapsedSeconds < steps.at(-1)!.elapsedSeconds) steps.push(effort)
  return steps
}
