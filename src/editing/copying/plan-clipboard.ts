import type { TrainSet, TrainSetDetails } from '@/lib/api/records'
import { definePanel } from '@/lib/panels'
import type { DateKey } from '@/lib/time'
import { isPlaceholderSessionName } from '@/training/workout/coach-words'

/** The copied session, which can be pasted any number of times. It is only kept in memory. */

export interface CopiedPlan {
  sourceDate: DateKey
  sourceKind: 'personal' | 'team'
  details: TrainSetDetails
}

export const pastePanel = definePanel<CopiedPlan>('paste', () => import('./PlanPasteBar.vue'))
export const copiedPlan = pastePanel.request
export function clearPlanClipboard() {
  copiedPlan.value = null
}

const detached = <T>(value: T): T => JSON.parse(JSON.stringify(value))

/** Copies a session as a plain personal one, for example without its exact time, place and groups. */
export function copyPlanToClipboard({ date, details }: TrainSet, sourceKind: CopiedPlan['sourceKind']) {
  const { activityType, name, description, paceRange, slot, category, conditioningKind, purpose, trainTask } =
    details ?? {}
  copiedPlan.value = {
    sourceDate: date.slice(0, 10),
    sourceKind,
    details: detached({
      setType: 'SINGLE',
      activityType: activityType ?? 'RUN',
      name,
      description,
      paceRange,
      slot,
      category,
      conditioningKind,
      purpose,
      trainTask,
    }),
  }
}

export function clipboardPlanName({ name, trainTask, purpose }: TrainSetDetails): string {
  const given = [name, trainTask?.name].find((text) => !isPlaceholderSessionName(text))
  return given?.trim() || purpose?.trim() || '未命名的课'
}

export const buildPastePayload = (
  { details }: CopiedPlan,
  date: DateKey,
  ownerId: number,
): Partial<TrainSet> => ({
  ownerId,
  ordinal: null,
  order: null,
  date,
  details: detached(details),
  correspondingTrainResultId: null,
})
