import { positiveNumberOrNull, recordsIn, trimmedText } from '@/lib/checks'
import { isDateKey, type DateKey } from '@/lib/time'
import { slashDate } from '@/training/format'
import type { ToolResult } from '../../process/tool-result'
import { isReadOnlyTool } from '../../process/tools'

/** Planned sessions that could be deleted: the coach suggests it, or they are on the same days as an applied plan. */

export interface SameDaySession {
  /** Only one of the two is set: `proposalId` if the session itself is only proposed */
  trainSetId: number | null
  proposalId: number | null
  date: DateKey
  /** 3/5 周二 */
  day: string
  name: string
  /** 8 公里 */
  amount: string
  /** Where the session comes from, and its state: 课表 · 待确认 · 已过去 */
  about: string
}

export interface Removal {
  items: readonly SameDaySession[]
  source: 'after-apply' | 'proposal'
}

export function readSameDaySessions(list: unknown): SameDaySession[] {
  return recordsIn(list).flatMap((session) => {
    const trainSetId = positiveNumberOrNull(session.trainSetId)
    const proposalId = trainSetId ? null : positiveNumberOrNull(session.proposalId)
    const { date } = session
    if (!(trainSetId ?? proposalId) || !isDateKey(date)) return []
    const about = [trimmedText(session.from), proposalId && '待确认', session.past === true && '已过去']
    return {
      trainSetId,
      proposalId,
      date,
      day: [slashDate(date), trimmedText(session.weekday)].filter(Boolean).join(' '),
      name: trimmedText(session.name) || '训练',
      amount: trimmedText(session.amount),
      about: about.filter(Boolean).join(' · '),
    }
  })
}

const hasItems = (removal: Removal): Removal | null => (removal.items.length ? removal : null)

export function readRemoval({ record }: ToolResult, tool: string): Removal | null {
  if (tool === 'applyGeneratedPlan')
    return hasItems({ items: readSameDaySessions(record.sameDayOthers), source: 'after-apply' })
  // If the result has a plan's id, it is the draft of a plan.
  if (isReadOnlyTool(tool) || record.status !== 'draft' || record.generatedPlanId || record.planId)
    return null
  return hasItems({ items: readSameDaySessions(record.items), source: 'proposal' })
}
