import { shallowRef } from 'vue'
import { openView } from '@/lib/navigation'
import { definePanel } from '@/lib/panels'
import { onAccountChange } from '@/lib/session'

/** Any room opens what concerns a segment; the frame shows it. */

export interface SegmentRequest {
  segmentId: number
  /** Whose board it begins with */
  teamId?: number | null
}
export const segmentPanel = definePanel<SegmentRequest>('segment', () => import('./SegmentDesk.vue'))
export const openSegment = segmentPanel.open

export interface MakingRequest {
  /** The team that the runner stands for there */
  teamId?: number | null
}
export const makingPanel = definePanel<MakingRequest>(
  'segment-making',
  () => import('./making/MakingDesk.vue'),
)
/** Cuts a new segment out of one of the runner's own runs. */
export const openSegmentMaking = makingPanel.open

export const segmentPrivacyPanel = definePanel('segment-privacy', () => import('./privacy/PrivacyDesk.vue'))
export const openSegmentPrivacy = () => segmentPrivacyPanel.open()

export interface ReportRequest {
  /** Whose boards its segments open with */
  teamId?: number | null
}
export const segmentReportPanel = definePanel<ReportRequest>(
  'segment-report',
  () => import('./hub/WeeklyReportDesk.vue'),
)
/** What changed this week on the segments that the runner stands on */
export const openSegmentReport = segmentReportPanel.open

/** The team whose segments the page of all begins with */
export const teamBrought = shallowRef<number | null>(null)
onAccountChange(() => {
  teamBrought.value = null
})
export function openSegments(teamId: number) {
  teamBrought.value = teamId
  openView('training', { focus: 'segments' })
}
