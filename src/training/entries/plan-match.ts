import type { ActivityPlanMatch } from '@/lib/api/plan-match'
import type { TrainResult } from '@/lib/api/records'

/** Which plan an activity was done for, and the news that it changed. */

export const positiveId = (value: unknown): number | null =>
  Number.isSafeInteger(value) && (value as number) > 0 ? (value as number) : null

export function teamTrainSetIdOf(record: TrainResult): number | null {
  const groupId = record.setType === 'GROUP' ? record.correspondingTrainSetId : null
  return positiveId(record.correspondingTeamTrainSetId) ?? positiveId(groupId)
}

export const personalTrainSetIdOf = (record: TrainResult): number | null =>
  teamTrainSetIdOf(record) ? null : positiveId(record.correspondingTrainSetId)

export const PLAN_MATCH_RECOMPUTED = 'activity-plan-match-recomputed'
export const PLAN_MATCH_UPDATED = 'activity-plan-match-updated'

export const emitPlanMatchRecomputed = (match: ActivityPlanMatch): void => {
  window.dispatchEvent(new CustomEvent(PLAN_MATCH_RECOMPUTED, { detail: match }))
}

export const emitPlanMatchUpdated = (match: ActivityPlanMatch): void => {
  window.dispatchEvent(new CustomEvent(PLAN_MATCH_UPDATED, { detail: match }))
}
