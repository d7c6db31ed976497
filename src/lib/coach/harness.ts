import { readStored } from '@/lib/storage'

/** Shows the coach's raw traffic to the recorder of the coach page, while that is switched on. */
export function emitAiHarnessEvent(eventType: string, payload: unknown) {
  if (readStored('klvr.ai.harness.enabled') !== 'true' && !readStored('klvr.ai.harness.traceId')) return
  const detail = { eventType, recordedAt: new Date().toISOString(), payload }
  window.dispatchEvent(new CustomEvent('klvr-ai-harness', { detail }))
}
