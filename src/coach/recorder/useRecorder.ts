import { onScopeDispose, ref } from 'vue'
import { resolveErrorText } from '@/lib/requests/errors'
import { readStored, writeStored } from '@/lib/storage'
import { toast } from '@/lib/toast'
import { manualTraceId, normalizeTraceId, startRecord } from './record'

const SWITCH = 'klvr.ai.harness.enabled'
const TRACE = 'klvr.ai.harness.traceId'
const EXPORT = 'klvr.ai.harness.exportVisible'

function keepTrace(traceId: string) {
  writeStored(SWITCH, 'true')
  writeStored(TRACE, traceId)
}

/**
 * Records how answers come about, for as long as the coach's page lives, where somebody can read it. Everybody else's page
 * only takes over an id that its address names, so that the service finds their turns by it.
 */
export function useRecorder() {
  const given = normalizeTraceId(new URLSearchParams(location.search).get('klvrAiTraceId'))
  if (given) keepTrace(given)
  if (readStored(EXPORT) !== 'true') return null

  const traceId = given || normalizeTraceId(readStored(TRACE)) || manualTraceId()
  keepTrace(traceId)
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
        await exportAiEvidence(record, chat)
        toast.success('AI 录制证据包已导出')
      } catch (failure) {
        toast.error(resolveErrorText(failure, '导出失败'))
      } finally {
        isExporting.value = false
      }
    },
  }
}
export type Recorder = NonNullable<ReturnType<typeof useRecorder>>
