import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import { chatApi } from '@/lib/api/coach'
import { libraryApi } from '@/lib/api/library'
import { useRead } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { hasSourceTitles } from '@/lib/source-titles'
import { toast } from '@/lib/toast'
import { trackEvent } from '@/lib/telemetry'

/**
 * What the library's pages read. Each key begins with `library`, so that one `invalidate` after a change reads all of
 * it again.
 */

export function useLibraryBooks(
  text: MaybeRefOrGetter<string> = '',
  isMine = false,
  when: MaybeRefOrGetter<boolean> = true,
) {
  const { data, error, refetch, isFetching } = useRead(
    () => ['library', 'books', toValue(text), isMine],
    () => libraryApi.books(toValue(text), isMine),
    { when },
  )
  return {
    /** Undefined until the list has loaded */
    books: computed(() => data.value?.books),
    total: computed(() => data.value?.total ?? 0),
    error,
    refetch,
    isFetching,
  }
}

/** Loads the display titles of the library's books, for views that know only their `title` */
export const loadBookNames = () =>
  useRead(['library', 'names'], () => libraryApi.list('', false, true), { when: () => !hasSourceTitles() })

export const useTrainingReadings = () =>
  useRead(['library', 'for-my-training'], libraryApi.forMyTraining, { mayBeNone: true })

export const useHotTopics = () => useRead(['library', 'topics'], libraryApi.topics)

export const useBookDetail = (title: MaybeRefOrGetter<string>) =>
  useRead(
    () => ['library', 'book', toValue(title)],
    () => libraryApi.book(toValue(title)),
    { mayBeNone: true, when: () => toValue(title) !== '' },
  )

const POLL_MS = 5000

/**
 * Books that the coach quoted, and those that the runner added, began or uploaded. While an uploaded file is being
 * processed, the shelf is read again every few seconds.
 */
export function useTrainingShelf() {
  const { data, error, refetch } = useRead(['library', 'training-shelf'], () => chatApi.getCitationShelf(), {
    every: (shelf) =>
      (shelf?.books ?? []).some(({ uploadId, library }) => uploadId && library === 'WRITING') && POLL_MS,
  })
  return { books: computed(() => data.value?.books), error, refetch }
}

/** Puts a book on the runner's shelf, or takes it off. */
export function useShelving() {
  const touches = () => [['library']]
  const add = useWrite((title: string) => libraryApi.setShelf(title, true), {
    failed: '加入失败，请重试',
    touches,
  })
  const remove = useWrite((title: string) => libraryApi.setShelf(title, false), {
    failed: '移出失败，请重试',
    touches,
  })
  async function put(title: string, isOn: boolean) {
    if (!(await (isOn ? add : remove).write(title))) return
    toast.success(isOn ? '已加入书架' : '已移出书架')
    trackEvent('library_shelf_changed', { added: isOn })
  }
  return { put, isSending: computed(() => add.isSending.value || remove.isSending.value) }
}
