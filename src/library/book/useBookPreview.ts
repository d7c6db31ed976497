/*
 * Builds the reactive state behind a quick look at one book. The summary passed in is at hand at
 * once and supplies the percentage and the added flag until the detail arrives; chapters, topics
 * and the random chapter come from the detail alone. Both actions report an event for the same
 * surface.
 */
import { computed, ref, watch } from 'vue'
import type { LibraryBookSummary, LibraryChapter, LibraryTopicRef } from '@/lib/api/library'
import { trackEvent } from '@/lib/telemetry'
import { pickRandomChapter } from '../books/shelves'
import { openBook } from '../open'
import { useBookDetail } from '../reads'

const TOPICS_SHOWN = 3

/** What a quick look at a book shows: how far it is read, its topics, and a random chapter */
export function useBookPreview(book: () => LibraryBookSummary) {
  const { data: detail, error, refetch } = useBookDetail(() => book().title)

  const taste = ref<LibraryChapter | null>(null)
  const chapters = computed(() => detail.value?.chapters ?? [])
  watch(
    () => detail.value?.title,
    () => {
      // Null rules out no chapter. While there is no detail, the list is empty and this clears the
      // last book's chapter.
      taste.value = pickRandomChapter(chapters.value, null)
    },
    { immediate: true },
  )
  function turnPage() {
    taste.value = pickRandomChapter(chapters.value, taste.value?.index ?? null)
    trackEvent('library_store_action', { action: 'flip_page', surface: 'pull_out' })
  }

  const topics = computed<LibraryTopicRef[]>(() => {
    const all = [detail.value?.topics, ...chapters.value.map((chapter) => chapter.topics)]
    // A topic found in several chapters counts once; the book's own topics come first, so they
    // survive the cut.
    const byKey = new Map(all.flatMap((some) => some ?? []).map((topic) => [topic.key, topic]))
    return [...byKey.values()].slice(0, TOPICS_SHOWN)
  })

  const percent = computed(() => detail.value?.progress?.percent ?? book().percent ?? 0)
  /** Without a chapter, the book opens where the runner stopped reading. */
  function read(chapter?: LibraryChapter) {
    const action = chapter ? 'read_page' : 'read'
    trackEvent('library_store_action', { action, surface: 'pull_out' })
    // Part 0 is the guide, so the chapter with index 0 opens as part 1.
    openBook(
      { kind: 'library', title: book().title },
      { from: 'library', landing: chapter ? { part: chapter.index + 1, isReading: true } : null },
    )
  }

  return {
    detail,
    error,
    refetch,
    chapters,
    taste,
    turnPage,
    topics,
    percent,
    isAdded: computed(() => Boolean(detail.value ? detail.value.added : book().added)),
    read,
  }
}
export type BookPreview = ReturnType<typeof useBookPreview>
