import { computed, nextTick, shallowRef, watch, type Ref } from 'vue'
import { coachMoveFrameUrls, type CoachMove } from '@/training/strength/coach-moves'
import { exerciseName, type ExerciseLibraryEntry } from '@/training/strength/library'
import type { ExerciseSearch } from './useExerciseSearch'

/** The page that is open in the library: an exercise, or a move that has none. Null shows the index. */
export function useLibraryPage(search: ExerciseSearch) {
  /** A move is shown until its exercise is there. */
  const wanted = shallowRef<{ id?: string | null; move?: CoachMove } | null>(null)

  const exercise = computed(() => search.library?.exercises.find(({ id }) => id === wanted.value?.id))
  const frames = computed(() => coachMoveFrameUrls(wanted.value?.move ?? null))
  const nameInLibrary = computed(() => exercise.value && exerciseName(exercise.value))
  /** Who presses 深蹲 means that, whichever kind of it the library explains. */
  const move = computed(() => {
    const pressed = wanted.value?.move
    return frames.value && pressed?.name !== nameInLibrary.value ? pressed : undefined
  })
  const title = computed(() => move.value?.name ?? nameInLibrary.value)

  /** Beside it in the index */
  const neighbours = computed((): { previous?: ExerciseLibraryEntry; next?: ExerciseLibraryEntry } => {
    const place = exercise.value ? search.exercises.indexOf(exercise.value) : -1
    return place < 0 ? {} : { previous: search.exercises[place - 1], next: search.exercises[place + 1] }
  })
  watch(neighbours, ({ previous, next }) => {
    if (previous && !next && search.hasMore) search.showMore()
  })

  return { wanted, exercise, frames, move, title, neighbours }
}

/** A page begins at its top; the index goes on where it was left, with the row in focus that was open. */
export function useIndexPlace(
  { wanted }: Pick<ReturnType<typeof useLibraryPage>, 'wanted'>,
  body: Readonly<Ref<HTMLElement | null>>,
  focusPage: () => void,
) {
  let place = 0
  watch(wanted, async (item, before) => {
    const scroller = body.value?.parentElement
    if (!scroller) return
    if (!before) place = scroller.scrollTop
    await nextTick()
    // Only now has the dialog gone to its top by itself.
    await nextTick()
    scroller.scrollTop = item ? 0 : place
    if (item) return focusPage()
    const row = `[data-move="${before?.move?.key}"], [data-exercise="${before?.id}"]`
    scroller.querySelector<HTMLElement>(row)?.focus()
  })
}
