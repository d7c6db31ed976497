import { positiveNumberOrNull, recordsIn, trimmedText } from '@/lib/checks'
import { isDateKey, type DateKey } from '@/lib/time'
import { slashDate } from '@/training/format'
import type { ToolResult } from '../../process/tool-result'
import { onlyLooks } from '../../process/tools'

/** Planned sessions that should go: the coach proposes it, or they stand beside those of a plan that was applied. */

export interface SameDaySession {
  /** One of the two: planned already, or itself only proposed */
  trainSetId: number | null
  proposalId: number | null
  date: DateKey
  /** 3/5 周二 */
  day: string
  name: string
  /** 8 公里 */
  amount: string
  /** Where it comes from and how it stands */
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
  // What has a plan of its own is a draft of that.
  if (onlyLooks(tool) || record.status !== 'draft' || record.generatedPlanId || record.planId) return null
  return hasItems({ items: readSameDaySessions(record.items), source: 'proposal' })
}
