import type { MaybeRefOrGetter } from 'vue'
import { aiTraceReviewApi } from '@/lib/api/ai-traces'
import { useRead } from '@/lib/requests/read'

/** Whether the runner may see how the coach arrived at his answers; only the few who maintain him may. */
export const useTraceAccess = (when: MaybeRefOrGetter<boolean> = true) =>
  useRead(() => ['ai-traces', 'capability'], aiTraceReviewApi.capability, { when })
