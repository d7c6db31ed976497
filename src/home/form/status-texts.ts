import { staminaConfidenceLabel, staminaCostText } from '@/training/stamina/labels'
import type { CalendarDay } from '@/training/days/runner-calendar'
import { isDone, isPlanned, unfinishedSessions } from '@/training/days/sessions'
import type { TrainResultItem } from '@/lib/api/records'
import { shiftDateKey, type DateKey } from '@/lib/time'
import { formatRoundedInteger, withMinusSigns } from '@/training/format'
import type { StaminaResult, StaminaSeries } from '@/training/stamina/stamina-days'
import { dayLoadCost, type StaminaTier } from '@/training/stamina/stamina-model'

/** The stamina score in words: how the runner is, what changed the score, and how certain it is */

export const STAMINA_TIER_TEXTS: Readonly<
  Record<StaminaTier, { title: string; detail: string; left: string }>
> = {
  ramp: {
    title: '体力充沛',
    detail: '储备处于高位，近期消耗已基本回满',
    left: '体力储备处于高位',
  },
  hold: {
    title: '状态平稳',
    detail: '体力储备在线，近期负荷与恢复大致持平',
    left: '体力与近期负荷大致持平',
  },
  cut: {
    title: '有些消耗',
    detail: '近期累积了一定负荷，体力储备回落到中段',
    left: '近期已有一定负荷累积',
  },
  recover: {
    title: '体力偏低',
    detail: '近期负荷累积较深，当前储备处于低位',
    left: '近期负荷累积较深',
  },
  stop: {
    title: '体力很低',
    detail: '连续消耗后余量很低，当前疲劳累积较重',
    left: '连续消耗后余量很低',
  },
}

/** `planned` also until the day has been read; `rest` if a plan covers the day but leaves it free, otherwise `free` */
export type DayKind = 'planned' | 'free' | 'rest' | 'done'

export function dayKindOf({ isKnown, isRest, sessions }: CalendarDay): DayKind {
  if (!isKnown || unfinishedSessions(sessions).length) return 'planned'
  if (sessions.some(isDone)) return 'done'
  // A session that an injury or the coach rules out was planned all the same.
  return isRest || sessions.some(isPlanned) ? 'rest' : 'free'
}

export function staminaVerdict({ tier }: StaminaResult, day: DayKind = 'planned') {
  const { title, detail, left } = STAMINA_TIER_TEXTS[tier]
  const texts = { planned: detail, free: `今日未排课，${left}`, rest: left, done: '今日已完成训练' }
  return { title, detail: texts[day] }
}

export function staminaTone(score: number): string {
  if (score > 50) return 'var(--brand)'
  return score > 20 ? 'var(--warning-foreground)' : 'var(--destructive)'
}

// ---- What changed the score ----

export interface LedgerItem {
  label: string
  /** In points; null for a note without a number */
  delta: number | null
  /** −7, +5; empty without a number */
  deltaText: string
}

const LEDGER_PREFIX = /^\s*\d+(?:\.\d+)?\s*(?:±|\+\/-)\s*\d+(?:\.\d+)?\s*[:：]\s*/
const LEDGER_DELTA = /(?!^)[+-]\d+(?:\.\d+)?$/

/** 64±4：昨日有氧跑 12.2 公里 -7，夜间恢复 +5 */
export const parseLedgerSummary = (ledger: string | null | undefined): LedgerItem[] =>
  (ledger ?? '')
    .replace(LEDGER_PREFIX, '')
    .split(/[，,]/)
    .map((part) => part.trim())
    .filter(Boolean)
    .map((part) => {
      const [delta] = LEDGER_DELTA.exec(part) ?? []
      const label = delta ? part.slice(0, -delta.length).trim() : part
      return { label, delta: delta ? Number(delta) : null, deltaText: withMinusSigns(delta ?? '') }
    })

const DAYS_AGO: Record<string, number> = { 今日: 0, 昨日: 1 }

/** The activity with the highest load on the day that an item names */
export function runOfLedgerItem(
  { label, delta }: LedgerItem,
  activities: readonly TrainResultItem[],
  today: DateKey,
): TrainResultItem | undefined {
  const daysAgo = DAYS_AGO[label.slice(0, 2)]
  if (daysAgo === undefined || !delta) return undefined
  const loadOf = ({ summary }: TrainResultItem) => summary?.avgTrainLoad ?? 0
  return activities
    .filter(({ trainResult }) => trainResult.date.slice(0, 10) === shiftDateKey(today, -daysAgo))
    .sort((a, b) => loadOf(b) - loadOf(a))[0]
}

// ---- How certain the score is ----

const ROUGH_HALF_WIDTH = 9

/** The range in which the score lies, with its texts */
export function staminaSpan({ score, bandHalfWidth, confidenceLevel, isWearableMissing }: StaminaResult) {
  const width = bandHalfWidth ?? 0
  return {
    low: Math.max(0, score - width),
    high: Math.min(100, score + width),
    text: width ? `±${width < 1 ? Number(width.toFixed(1)) : Math.round(width)}` : '',
    confidence: staminaConfidenceLabel(confidenceLevel),
    isRough: isWearableMissing || confidenceLevel === 'LOW' || width >= ROUGH_HALF_WIDTH,
  }
}

// ---- Today's load ----

/** Today's load beside the usual one, and the stamina it costs; null if either load is 0, or the usual one unknown */
export function todaysLoad({ days }: StaminaSeries) {
  const today = days.at(-1)
  if (!today?.baseline || today.load === 0) return null
  const { load, baseline, loadUnknown } = today
  const cost = dayLoadCost(today)
  const unknownCost = loadUnknown && cost !== null ? '缺少负荷证据，按 0 计' : '缺证据，保留状态'
  return {
    share: load === null ? null : Math.min(1, load / baseline),
    figures: [
      { label: '今日负荷', value: load === null ? '待估算' : formatRoundedInteger(load) },
      { label: '日均负荷基线', value: baseline.toFixed(1) },
      { label: '今日训练消耗', value: load === null || cost === null ? unknownCost : staminaCostText(cost)! },
    ],
  }
}
