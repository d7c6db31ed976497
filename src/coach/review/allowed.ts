import type { MaybeRefOrGetter } from 'vue'
import { aiTraceReviewApi } from '@/lib/api/ai-traces'
import { useRead } from '@/lib/requests/read'

/** Few run the coach; everybody else never hears of it. */
export const useReviewing = (when: MaybeRefOrGetter<boolean> = true) =>
  useRead(() => ['ai-traces', 'capability'], aiTraceReviewApi.capability, { when })
