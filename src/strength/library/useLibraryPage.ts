import { computed, nextTick, shallowRef, watch, type Ref } from 'vue'
import { coachMoveFrameUrls, type CoachMove } from '@/training/strength/coach-moves'
import { exerciseName, type ExerciseLibraryEntry } from '@/training/strength/library'
import type { ExerciseSearch } from './useExerciseSearch'

/**
 * The page that is open in the library: an exercise, or a move that the coach demonstrates. With `wanted` null, it is
 * the index.
 */
export function useLibraryPage(search: ExerciseSearch) {
  /** For a move, `id` is its first exercise in the library, if there is one. */
  const wanted = shallowRef<{ id?: string | null; move?: CoachMove } | null>(null)

  const exercise = computed(() => search.library?.exercises.find(({ id }) => id === wanted.value?.id))
  const frames = computed(() => coachMoveFrameUrls(wanted.value?.move ?? null))
  const nameInLibrary = computed(() => exercise.value && exerciseName(exercise.value))
  /** The pressed move, unless its exercise has the same name. The title is the move's name: 自重深蹲, not 亚洲蹲. */
  const move = computed(() => {
    const pressed = wanted.value?.move
    return frames.value && pressed?.name !== nameInLibrary.value ? pressed : undefined
  })
  const title = computed(() => move.value?.name ?? nameInLibrary.value)

  /** The exercises before and after the open one in the index */
  const neighbours = computed((): { previous?: ExerciseLibraryEntry; next?: ExerciseLibraryEntry } => {
    const index = exercise.value ? search.exercises.indexOf(exercise.value) : -1
    return index < 0 ? {} : { previous: search.exercises[index - 1], next: search.exercises[index + 1] }
  })
  watch(neighbours, ({ previous, next }) => {
    if (previous && !next && search.hasMore) search.showMore()
  })

  return { wanted, exercise, frames, move, title, neighbours }
}

/** Opens each page at its top. Back in the index, restores its scroll position and focuses the row of that page. */
export function useLibraryScroll(
  { wanted }: Pick<ReturnType<typeof useLibraryPage>, 'wanted'>,
  body: Readonly<Ref<HTMLElement | null>>,
  focusPage: () => void,
) {
  let position = 0
  watch(wanted, async (item, before) => {
    const scroller = body.value?.parentElement
    if (!scroller) return
    if (!before) position = scroller.scrollTop
    await nextTick()
    // The dialog itself scrolls to the top, but only after this tick.
    await nextTick()
    scroller.scrollTop = item ? 0 : position
    if (item) return focusPage()
    const row = `[data-move="${before?.move?.key}"], [data-exercise="${before?.id}"]`
    scroller.querySelector<HTMLElement>(row)?.focus()
  })
}
