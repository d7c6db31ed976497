/*
 * Reads a library book by its title or an upload by its id and turns its chapters into one list of
 * names. The upload wins if both are there, a chapter without a title gets its number counted from
 * 1, and the list is empty until a book has arrived.
 */
import { computed } from 'vue'
import { libraryUploadApi } from '@/lib/api/library-uploads'
import { useRead } from '@/lib/requests/read'
import { uploadKey } from '@/library/own/uploads'
import { useBookDetail } from '@/library/reads'

export interface ChapterSource {
  /** Of a library book; otherwise empty */
  title: string
  /** Of an uploaded book */
  uploadId?: number | null
}

export function useChapterNames(source: () => ChapterSource) {
  const uploadId = computed(() => source().uploadId ?? null)
  const { data: book, isLoading } = useBookDetail(() => source().title)
  // The `!` below relies on `when`; without an id the key merely falls back to 0.
  const { data: upload, isLoading: isUploadLoading } = useRead(
    () => uploadKey(uploadId.value ?? 0),
    () => libraryUploadApi.detail(uploadId.value!),
    { mayBeNone: true, when: () => uploadId.value !== null },
  )
  return {
    names: computed(
      () =>
        (upload.value ?? book.value)?.chapters.map(({ title }, index) => title || `第 ${index + 1} 章`) ?? [],
    ),
    isLoading: computed(() => isLoading.value || isUploadLoading.value),
  }
}
