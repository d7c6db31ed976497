import { ref, shallowRef } from 'vue'
import { onAccountChange } from '@/lib/session'
import type { ImportAttempt } from './import-events'
import { useImportList } from './import-list'

/** The state that is shared by picking files, sending them and reporting the results */
export function useImportState() {
  const list = useImportList()
  const attempt = shallowRef<ImportAttempt | null>(null)
  const problem = ref('')
  const isSending = ref(false)
  onAccountChange(() => {
    list.forget()
    attempt.value = null
    problem.value = ''
    isSending.value = false
  })
  return { ...list, attempt, problem, isSending, isPanelOpen: ref(false) }
}
export type ImportState = ReturnType<typeof useImportState>
