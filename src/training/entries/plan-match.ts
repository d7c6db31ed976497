/*
 * Reads from an activity's record which plan it was done for. A team plan is looked for first, and
 * a personal one is given only if no team plan is found.
 */
import type { TrainResult } from '@/lib/api/records'
import { isWholeNumber } from '@/lib/checks'

/** Which plan an activity was done for. */

export const positiveId = (value: unknown): number | null => (isWholeNumber(value) ? value : null)

export function teamTrainSetIdOf(record: TrainResult): number | null {
  // For a group record the general field holds a team plan's id; it is used only if the team field
  // has no valid one.
  const groupId = record.setType === 'GROUP' ? record.correspondingTrainSetId : null
  return positiveId(record.correspondingTeamTrainSetId) ?? positiveId(groupId)
}

export const personalTrainSetIdOf = (record: TrainResult): number | null =>
  teamTrainSetIdOf(record) ? null : positiveId(record.correspondingTrainSetId)
