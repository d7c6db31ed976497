import { openImport } from '@/devices/open'
import { isUnderReview } from '@/lib/host/review'
import { onAccountChange } from '@/lib/session'
import { trackEvent } from '@/lib/telemetry'
import type { CoverageState } from '@/training/stamina/no-score'

/** Telemetry about the status on home, and the import guide that it leads to */

export type StatusState = CoverageState | 'calibrating' | 'status'

const reported = new Set<StatusState>()
onAccountChange(() => reported.clear())

/** Reports each state only once, until the page is reloaded or the account changes. */
export function trackStatusShown(state: StatusState) {
  if (reported.has(state) || isUnderReview()) return
  reported.add(state)
  trackEvent('home_status_shown', { state })
}

export function openImportGuide(state: StatusState) {
  trackEvent('home_status_action', { state, action: 'import_guide' })
  openImport({ brand: 'garmin', showsGuide: true })
}
