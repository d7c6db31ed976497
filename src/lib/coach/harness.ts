import { readStored } from '@/lib/storage'

export const isHarnessOn = () =>
  readStored('klvr.ai.harness.enabled') === 'true' || Boolean(readStored('klvr.ai.harness.traceId'))

/** Passes an event to the recorder on the coach's page, if recording is switched on. */
export function emitAiHarnessEvent(eventType: string, payload: unknown) {
  if (!isHarnessOn()) return
  const detail = { eventType, recordedAt: new Date().toISOString(), payload }
  window.dispatchEvent(new CustomEvent('klvr-ai-harness', { detail }))
}
