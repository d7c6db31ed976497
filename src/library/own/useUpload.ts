import { computed } from 'vue'
import { libraryUploadApi } from '@/lib/api/library-uploads'
import { businessCodeOf } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { uploadKey } from './uploads'

const WRITING_MS = 8000

/** One book that somebody brought along. While the coach writes on it, it is read again and again. */
export function useUpload(id: () => number) {
  const { data, error, refetch } = useRead(
    () => uploadKey(id()),
    () => libraryUploadApi.detail(id()),
    {
      mayBeNone: true,
      every: (detail) => detail?.book.analysisStatus === 'WRITING' && WRITING_MS,
    },
  )
  /** Deleted, or taken back: nothing of it stays on the screen. */
  const isGone = computed(() => businessCodeOf(error.value) === 'upload-not-found')
  return { detail: computed(() => (isGone.value ? null : data.value)), error, refetch }
}
