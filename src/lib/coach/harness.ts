import { readStored } from '@/lib/storage'

export const isHarnessOn = () =>
  readStored('klvr.ai.harness.enabled') === 'true' || Boolean(readStored('klvr.ai.harness.traceId'))

/** Sends the coach's raw events to the recorder on his page, while that is switched on. */
export function emitAiHarnessEvent(eventType: string, payload: unknown) {
  if (!isHarnessOn()) return
  const detail = { eventType, recordedAt: new Date().toISOString(), payload }
  window.dispatchEvent(new CustomEvent('klvr-ai-harness', { detail }))
}
