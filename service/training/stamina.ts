import type { Activity } from './activity.ts'
import { daysUntil, heaviest, type DateRange } from './loads.ts'

/**
 * How much strength is left of 100. Training spends it at once and wears over weeks; a night gives back half of the one
 * and little of the other.
 */
const SPENT = { cost: 9, keeps: 0.45 }
const WORN = { cost: 1.3, keeps: 0.9 }

/** What a day usually weighs follows slowly: half of a change within three weeks. */
const USUAL_KEEPS = 2 ** (-1 / 21)
const LEAST_DAYS = 14
const SETTLED_DAYS = 60
const CALIBRATION_DAYS = 28

const PURPOSE_NAMES: Record<string, string> = {
  RECOVERY: '恢复跑',
  AEROBIC_BASE: '有氧跑',
  THRESHOLD_OR_STEADY: '节奏跑',
  SEVERE_DOMAIN_INTERVAL: '间歇',
  SPEED_EXPOSURE: '重复跑',
}

function trainingLabel(activities: readonly Activity[]): string {
  const { dominantPurpose, distance } = heaviest(activities)?.item.summary ?? {}
  return `${PURPOSE_NAMES[dominantPurpose ?? ''] ?? '训练'}${distance ? ` ${distance.toFixed(1)} 公里` : ''}`
}

/** What moved the score, in points; what rounds to nothing is left out. */
const ledgerText = (items: [label: string, change: number][]) =>
  items
    .map(([label, change]) => [label, Math.round(change)] as const)
    .filter(([, change]) => change)
    .map(([label, change]) => `${label} ${change > 0 ? '+' : ''}${change}`)
    .join('，')

const confidenceAfter = (days: number) =>
  days >= SETTLED_DAYS ? 'HIGH' : days >= CALIBRATION_DAYS ? 'MEDIUM' : 'LOW'

export function staminaScores(activities: readonly Activity[], { from, to, today }: DateRange) {
  let [spent, worn, usual] = [1.5, 9, 0]
  let yesterday: [label: string, change: number] = ['', 0]
  const scores = []
  for (const [index, day] of daysUntil(activities, to < today ? to : today).entries()) {
    usual = index ? usual * USUAL_KEEPS + day.load * (1 - USUAL_KEEPS) : day.load
    const relativeLoad = day.load / Math.max(usual, 10)
    const cost = relativeLoad * (SPENT.cost + WORN.cost)
    const recovered = spent * (1 - SPENT.keeps) * SPENT.cost + worn * (1 - WORN.keeps) * WORN.cost
    spent = spent * SPENT.keeps + relativeLoad
    worn = worn * WORN.keeps + relativeLoad
    const label = trainingLabel(day.activities)
    const ledger = ledgerText([yesterday, ['夜间恢复', recovered], [`今日${label}`, -cost]])
    yesterday = [`昨日${label}`, -cost]
    if (day.date < from || index < LEAST_DAYS) continue

    const score = Math.round(Math.min(100, Math.max(0, 100 - spent * SPENT.cost - worn * WORN.cost)))
    const bandHalfWidth = index < SETTLED_DAYS ? 8 : 4
    scores.push({
      date: day.date,
      score,
      bandHalfWidth,
      confidenceLevel: confidenceAfter(index),
      ledgerSummary: `${score}±${bandHalfWidth}：${ledger}`,
      calibrating: index < CALIBRATION_DAYS,
    })
  }
  return scores
}
