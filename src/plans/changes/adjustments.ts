/*
 * Puts a plan's changed days into short Chinese texts: who changed a day, when, and which sessions
 * it holds. Missing data never throws here but ends in a general word or an empty text.
 */
import type { PlanDay } from '@/lib/api/plan-skeleton'
import { momentMillis, monthDayLabel, toDateKey, zonedTimeOfDay } from '@/lib/time'
import { sessionTypeLabel, sessionVolumeText } from '@/training/session/texts'

/** Texts about days of a plan that were changed */

const SOURCES: Record<string, string | undefined> = {
  CHAT: '对话里改的',
  CALENDAR: '日历里改的',
  SELF: '我改过',
  RESTORE: '换回原来的',
  ADAPTIVE: '状态微调',
}
export const adjustmentSourceLabel = (source: string | null | undefined): string =>
  SOURCES[source ?? ''] ?? '改过'

/** Null for a day that is as it was planned */
export function dayAdjustmentLabel({ adjustment, sessions }: PlanDay): string | null {
  // A recorded adjustment wins over the `userEdited` marks of single sessions, which are only
  // consulted without one.
  if (adjustment) return adjustmentSourceLabel(adjustment.source)
  return sessions?.some(({ userEdited }) => userEdited) ? adjustmentSourceLabel('SELF') : null
}

/** 12月22日 06:40 */
export function formatAdjustmentTime(at: string | null | undefined): string {
  // `NaN` stands for a time that is missing or can't be read.
  const moment = momentMillis(at)
  if (Number.isNaN(moment)) return ''
  return `${monthDayLabel(toDateKey(moment))} ${zonedTimeOfDay(moment).slice(0, 5)}`
}

/** 阈值间歇 11.9 公里 · 力量 35 分钟 */
export const describeDaySessions = ({ sessions }: Pick<PlanDay, 'sessions'>): string =>
  (sessions ?? [])
    .map((session) =>
      [sessionTypeLabel(session), sessionVolumeText(session, { technique: false })].join(' ').trim(),
    )
    .join(' · ') || '休息'
