import { onScopeDispose, ref } from 'vue'
import { resolveErrorText } from '@/lib/requests/errors'
import { readStored, writeStored } from '@/lib/storage'
import { toast } from '@/lib/toast'
import { manualTraceId, normalizeTraceId, startRecord } from './record'

const SWITCH = 'klvr.ai.harness.enabled'
const TRACE = 'klvr.ai.harness.traceId'
const EXPORT = 'klvr.ai.harness.exportVisible'

function saveTrace(traceId: string) {
  writeStored(SWITCH, 'true')
  writeStored(TRACE, traceId)
}

/**
 * Records how answers come about while the coach's page is open, if this browser may export the recording. In other
 * browsers, the page only saves a trace id from its URL, by which the service can find the answers.
 */
export function useRecorder() {
  const given = normalizeTraceId(new URLSearchParams(location.search).get('klvrAiTraceId'))
  if (given) saveTrace(given)
  if (readStored(EXPORT) !== 'true') return null

  const traceId = given || normalizeTraceId(readStored(TRACE)) || manualTraceId()
  saveTrace(traceId)
  const record = startRecord(traceId)
  onScopeDispose(record.stop)

  const isExporting = ref(false)
  return {
    recordPrompt: record.recordPrompt,
    isExporting,
    async save(chat: { id: number; title: string } | null) {
      if (isExporting.value) return
      isExporting.value = true
      try {
        const { exportAiEvidence } = await import('./evidence')
        const done = await exportAiEvidence(record, chat)
        if (done && done !== 'refused') toast.success('AI 录制证据包已导出')
      } catch (failure) {
        toast.error(resolveErrorText(failure, '导出失败'))
      } finally {
        isExporting.value = false
      }
    },
  }
}
export type Recorder = NonNullable<ReturnType<typeof useRecorder>>
