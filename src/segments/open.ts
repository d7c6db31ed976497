import { shallowRef } from 'vue'
import { openView } from '@/lib/navigation'
import { defineDialogPanel, definePanel } from '@/lib/panels'
import { onAccountChange } from '@/lib/session'

/** Any room can open these panels; the shell shows them. */

export interface SegmentRequest {
  segmentId: number
  /** The team whose board is shown first */
  teamId?: number | null
}
export const segmentPanel = defineDialogPanel<SegmentRequest>(
  'segment',
  () => import('./segment/SegmentDetailDialog.vue'),
  { propsOf: ({ segmentId, teamId = null }) => ({ segmentId, teamId }) },
)
export const openSegment = segmentPanel.open

export interface SegmentMakingRequest {
  /** The team that the runner represents on the new segment, unless they choose another */
  teamId?: number | null
}
export const segmentMakingPanel = definePanel<SegmentMakingRequest>(
  'segment-making',
  () => import('./making/MakingDesk.vue'),
)
/** Lets the runner make a segment out of one of their runs. */
export const openSegmentMaking = segmentMakingPanel.open

export const segmentPrivacyPanel = definePanel('segment-privacy', () => import('./privacy/PrivacyDesk.vue'))
export const openSegmentPrivacy = () => segmentPrivacyPanel.open()

export interface SegmentReportRequest {
  /** The team whose board is shown first when a segment of the report is opened */
  teamId?: number | null
}
export const segmentReportPanel = definePanel<SegmentReportRequest>(
  'segment-report',
  () => import('./hub/WeeklyReportDesk.vue'),
)
/** Shows what changed this week on the segments on which the runner has a rank. */
export const openSegmentReport = segmentReportPanel.open

/** The team with which the segments page opens next; null once it has opened */
export const requestedTeam = shallowRef<number | null>(null)
onAccountChange(() => {
  requestedTeam.value = null
})
export function openSegments(teamId: number) {
  requestedTeam.value = teamId
  openView('training', { focus: 'segments' })
}
