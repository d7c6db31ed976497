/*
 * Builds the Chinese questions for the coach by joining one phrase per route or session into a
 * fixed sentence.
 */
import type { SegmentFitnessRow } from '@/lib/api/segments'
import { paceText } from '@/training/quantities'

/** Questions to the coach about the runner's usual routes, and about places for next week's sessions */

function inWords(row: SegmentFitnessRow): string {
  const { segmentName, passes } = row
  // An empty reason gives way to the number of passes, so the brackets are never empty.
  if (!row.enough) return `${segmentName}：数据不够（${row.reason || `${passes} 次`}）`
  const basis = row.kind === 'STEADY' ? `心率 ${Math.round(row.referenceHeartRate!)} 左右时` : '快跑那几组'
  // A pace that yields no text becomes a dash, which keeps both halves of the comparison in place.
  return `${segmentName}：${basis}，前一半 ${paceText(row.beforePaceSeconds) || '—'}，最近一半 ${paceText(row.recentPaceSeconds) || '—'}（${passes} 次）`
}

export const fitnessQuestion = (rows: readonly SegmentFitnessRow[]): string =>
  `这是我在几条常跑的路上近 12 周的变化：${rows.map(inWords).join('；')}。这说明我的体能在怎么变？哪些可能是天气或者那几次课不一样造成的？`

interface Placed {
  /** 今天, 周三 */
  day: string
  name: string
  location: string | null
}

export const placesQuestion = (sessions: readonly Placed[]): string =>
  `这周我的课：${sessions.map(({ day, name, location }) => `${day}${name}在${location}`).join('、')}。帮我想想下周每节课在哪做比较合适——只从我跑过、去过的地方里挑，课的内容和量不用动。`
