import { readStored, writeStored } from '@/lib/storage'
import { trackEvent } from '@/lib/telemetry'
import { newClientId } from '@/lib/telemetry/view-load'

/** Stores the id that the telemetry events of one Garmin binding share, before and after the vendor's page */
const KEY = 'klvr_garmin_analytics_attempt_v1'

type Step = 'started' | 'redirected' | 'returned' | 'completed'

export function trackGarminConnect(step: Step) {
  if (step === 'started') writeStored(KEY, newClientId())
  trackEvent(`garmin_connect_${step}`, { attemptId: readStored(KEY) ?? newClientId() })
  if (step === 'completed') writeStored(KEY, null)
}

export function trackGarminConnectFailed(reason: string) {
  trackEvent('garmin_connect_failed', { reason, attemptId: readStored(KEY) ?? newClientId() })
  writeStored(KEY, null)
}
