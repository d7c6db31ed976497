import type { SharedActivitySummary, SharedStretch } from '@/lib/api/talk'
import type { OutgoingMessage } from './outgoing'

/** A part of a run, with a comment if the runner wrote one */
export function stretchMessage(part: SharedStretch, run: SharedActivitySummary): OutgoingMessage {
  const { fromKm, toKm, comment } = part
  const { activityId: trainResultId, teamId } = run
  return {
    kind: 'SEGMENT',
    fields: { trainResultId, ...(teamId && { teamId }), fromKm, toKm, ...(comment && { body: comment }) },
    shown: { segment: { ...part, activity: run } },
  }
}
