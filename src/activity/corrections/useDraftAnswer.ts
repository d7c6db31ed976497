import { refDebounced } from '@vueuse/core'
import { computed } from 'vue'
import { useRead } from '@/lib/requests/read'
import type { ApiEnvelope } from '@/lib/requests/envelope'

/** A changed draft is only sent after a pause of this length. */
const REST_MS = 250

/**
 * The service's answer about a draft, until the draft changes. The changed draft is sent once the runner pauses. A null
 * draft requests nothing.
 */
export function useDraftAnswer<Draft, Answer extends object>(
  key: () => readonly unknown[],
  draft: () => Draft | null,
  ask: (draft: Draft) => Promise<ApiEnvelope<Answer>>,
) {
  const text = computed(() => JSON.stringify(draft()))
  const rested = refDebounced(text, REST_MS)
  const { data, error } = useRead(
    () => [...key(), rested.value],
    () => ask(JSON.parse(rested.value)),
    { when: () => rested.value !== 'null' },
  )
  const isCurrent = computed(() => text.value === rested.value && text.value !== 'null')
  const answer = computed(() => (isCurrent.value ? data.value : undefined))
  const failure = computed(() => (isCurrent.value && !data.value ? error.value : null))
  const isAsking = computed(() => text.value !== 'null' && !answer.value && !failure.value)
  return { answer, failure, isAsking }
}
