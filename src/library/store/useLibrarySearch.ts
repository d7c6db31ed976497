/*
 * Follows the typed text with a pause of 300 ms, reads the matching books and reports each search
 * to telemetry. `typed` is what the input writes to; the request and the results depend on the
 * trimmed, delayed `text`.
 */
import { refDebounced } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import type { LibraryBookSummary } from '@/lib/api/library'
import { trackEvent } from '@/lib/telemetry'
import { useLibraryBooks } from '../reads'

/** Searches the library while the runner types */
export function useLibrarySearch() {
  const typed = ref('')
  const text = refDebounced(
    computed(() => typed.value.trim()),
    300,
  )
  // Blank input sends no request.
  const { books, error, refetch } = useLibraryBooks(text, false, () => text.value !== '')
  watch(books, (found) => {
    // Spreading counts code points, so an emoji outside the basic plane counts as 1 where `length`
    // gives 2.
    if (text.value && found)
      trackEvent('library_searched', { chars: [...text.value].length, results: found.length })
  })
  return {
    typed,
    text,
    /** The previous results stay until the next ones arrive. */
    results: computed<readonly LibraryBookSummary[] | undefined>((last) => books.value ?? last),
    problem: computed(() => (books.value ? null : error.value)),
    refetch,
  }
}
export type LibrarySearch = ReturnType<typeof useLibrarySearch>
