import { computed } from 'vue'
import { libraryUploadApi } from '@/lib/api/library-uploads'
import { businessCodeOf } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { uploadKey } from './uploads'

const POLL_MS = 8000

/** One uploaded book, read again every few seconds while the coach analyses it */
export function useUpload(id: () => number) {
  const { data, error, refetch } = useRead(
    () => uploadKey(id()),
    () => libraryUploadApi.detail(id()),
    {
      mayBeNone: true,
      every: (detail) => detail?.book.analysisStatus === 'WRITING' && POLL_MS,
    },
  )
  /** If the book was deleted or is no longer shared, its cached copy must not stay on the screen. */
  const isGone = computed(() => businessCodeOf(error.value) === 'upload-not-found')
  return { detail: computed(() => (isGone.value ? null : data.value)), error, refetch }
}
