/*
 * Keeps a search up to date while its text and filters change. `load` fetches the library, and its
 * arrival starts the first search through the same watcher that reacts to text and filters.
 * Results are kept as a list of pages, from which the exercises and the total are derived.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import type { FilterKind } from './filters'
import type { ExerciseLibrary } from '@/training/strength/library'
import { loadExerciseLibrary } from './load'
import { searchExerciseLibrary, type ExerciseSearchResult } from './search'

export type ChosenFilters = Partial<Record<FilterKind, string>>
export type ExerciseSearch = ReturnType<typeof useExerciseSearch>

/** The runner's search and its results; `showMore` adds another page of them. */
export function useExerciseSearch() {
  const library = shallowRef<ExerciseLibrary | null>(null)
  const hasFailed = ref(false)
  const text = ref('')
  // Shallow, so a filter only takes effect if the whole object is replaced.
  const filters = shallowRef<ChosenFilters>({})
  const pages = shallowRef<ExerciseSearchResult[]>([])
  const exercises = computed(() => pages.value.flatMap((page) => page.exercises))
  // The total covers all matches, not just one page, so the first page's is enough.
  const total = computed(() => pages.value[0]?.total ?? 0)

  async function load() {
    hasFailed.value = false
    try {
      library.value = await loadExerciseLibrary()
    } catch {
      hasFailed.value = true
    }
  }

  function showMore() {
    if (!library.value) return
    // The next page starts after what is already shown: at 24, then at 48.
    const options = { ...filters.value, query: text.value, offset: exercises.value.length }
    pages.value = [...pages.value, searchExerciseLibrary(library.value, options)]
  }
  watch([library, text, filters], () => {
    // The offset comes from the pages, so they must be emptied first, or a new search would skip
    // its first results.
    pages.value = []
    showMore()
  })

  return reactive({
    library,
    hasFailed,
    load,
    text,
    filters,
    isNarrowed: computed(() => Boolean(text.value.trim() || Object.values(filters.value).some(Boolean))),
    exercises,
    total,
    hasMore: computed(() => exercises.value.length < total.value),
    showMore,
  })
}
