import { isRecord, trimmedText } from '@/lib/checks'
import type { PlanOnShow } from '../page/plan-on-show'
import { daysBetween, formatRelativeTime, momentMillis, toDateKey, type DateKey } from '@/lib/time'

/** The coach's strategy for the race, stored on this device together with what it is based on */
export interface SavedStrategy {
  cacheKey: string
  generatedAt: string
  completedRunsCount: number
  actualTotalKm: number
  summaryText: string
  promptUsed: string
  raceProject?: string
  raceDate?: string
  targetPace?: string
}

export const storageKeyOf = (cacheKey: string) => `strivon.plan.raceAiStrategy.v1:${cacheKey}` as const

export const planStrategyKey = ({ id }: Pick<PlanOnShow, 'id'>) => `plan:${id}`
/** The blocks of a long plan share one strategy: it stays valid when the next block begins. */
export const strategyKey = (plan: Pick<PlanOnShow, 'id' | 'version'>, runner: number | null) =>
  plan.version?.arcKey ? `arc:${plan.version.arcKey}:${runner}` : planStrategyKey(plan)

export function readStrategy(stored: unknown): SavedStrategy | null {
  if (!isRecord(stored) || !trimmedText(stored.generatedAt) || !trimmedText(stored.summaryText)) return null
  const { completedRunsCount: runs } = stored
  const completedRunsCount = Number.isFinite(runs) ? Math.max(0, Math.floor(runs as number)) : 0
  return { ...(stored as unknown as SavedStrategy), completedRunsCount }
}

// ---- Its age ----

const HOUR = 3_600_000
const DAY = 24 * HOUR
/** From here on, `formatRelativeTime` no longer counts in hours. */
const HOURS_END = 23.5 * HOUR

/** 3 小时前, 昨天, 4 天前 */
export function strategyAgeText(at: string, now: number): string {
  const age = now - momentMillis(at)
  if (!(age >= HOURS_END)) return formatRelativeTime(at, now) || '刚刚'
  const days = daysBetween(toDateKey(at), toDateKey(now))
  return days > 1 ? `${days} 天前` : '昨天'
}

const TAPER_DAYS = 14
const STALE_DAYS = 7

/** Why a new strategy is offered; empty as long as the old one is up to date, and after the race */
export function staleReason(
  { generatedAt, completedRunsCount }: SavedStrategy,
  { runs, raceDate, now }: { runs: number; raceDate: DateKey; now: number },
): string {
  const newRuns = Math.max(0, runs - completedRunsCount)
  const toRace = daysBetween(toDateKey(now), raceDate)
  const ran = `新增 ${newRuns} 次训练`
  if (toRace < 0) return ''
  if (newRuns && toRace <= TAPER_DAYS) return `距比赛 ${toRace} 天，${ran}`
  const age = Math.floor((now - momentMillis(generatedAt)) / DAY)
  if (!(age >= STALE_DAYS)) return ''
  return `已过 ${age} 天，${newRuns ? ran : '可按最新状态重算'}`
}
