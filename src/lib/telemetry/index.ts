/*
 * Gathers the telemetry functions under one entry point and ties sending to the life of the page.
 * Leaving the page or coming back online flushes the queue, which gets its sender here.
 */
import { flushAnalytics, loadAnalyticsQueue, type TelemetrySender } from './events'
import { flushViewComputeSummaries, watchLongTasks } from './performance'

export { ANALYTICS_EVENT_SCHEMA } from './schema'
export {
  analyticsSwitchOn,
  clearAnalyticsQueue as dropEvents,
  flushAnalytics,
  setAnalyticsAppVersion,
  setAnalyticsEnabled,
  setAnalyticsUserId,
  trackEvent,
} from './events'
export {
  beginApiAttempt,
  emitSampledTelemetry,
  flushViewComputeSummaries,
  measureCompute,
  recordApiAttempt,
  startViewBlock,
  type ApiAttemptRecord,
} from './performance'
export { normalizeEndpoint } from './endpoint'
export { useRequestSpans } from './request-spans'

/** Called once at the start; whatever was tracked before waits for it. */
export function connectTelemetry(send: TelemetrySender) {
  const leave = () => {
    // Must come before the flush, because the summaries become events that the flush then saves
    // and sends. A second call finds none left.
    flushViewComputeSummaries()
    void flushAnalytics('hidden')
  }
  document.addEventListener('visibilitychange', () => document.hidden && leave())
  window.addEventListener('pagehide', leave)
  window.addEventListener('online', () => void flushAnalytics('online'))
  watchLongTasks()
  void loadAnalyticsQueue(send)
}
