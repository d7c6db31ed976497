/*
 * Turns a book into share targets and derives the rest from them: the reference by which its
 * thoughts are read, and what the sheet or panel opens with. `book` is called again for each
 * target, so a change of book reaches the reads and the buttons alike.
 */
import { computed } from 'vue'
import type { LibraryBookSummary } from '@/lib/api/library'
import type { UploadedBook } from '@/lib/api/library-uploads'
import { openLibraryPassage, openLibraryShare } from '../open'
import { bookRefOf, useBookThoughts } from '../reads'
import type { LibraryShareTarget } from '../share'

/** A book of the library, or an uploaded one */
export type DiscussedBook = Pick<LibraryBookSummary, 'title' | 'summary'> & {
  upload?: Pick<UploadedBook, 'id' | 'teams'>
}

/** Counts and opens the thoughts on a book, and shares the book */
export function useBookThoughtsAndSharing(book: () => DiscussedBook) {
  const targetOf = (surface: LibraryShareTarget['surface']): LibraryShareTarget => {
    const { title, summary = null, upload } = book()
    // An upload is named by its id and brings the teams that have it; a library book goes by its
    // title.
    const from = upload
      ? ({ source: 'UPLOAD', uploadId: upload.id, uploadTeams: upload.teams } as const)
      : ({ source: 'LIBRARY' } as const)
    return { ...from, anchor: 'BOOK', title, summary, surface }
  }
  // The surface makes no difference here, since `bookRefOf` takes just source, id and title.
  const { thoughts, teammatesReading } = useBookThoughts(() => bookRefOf(targetOf('pull_out')))
  return {
    /** 队友 3 人在读 · 想法 12 条; empty if there is neither */
    line: computed(() =>
      [
        teammatesReading.value && `队友 ${teammatesReading.value} 人在读`,
        thoughts.value.length && `想法 ${thoughts.value.length} 条`,
      ]
        .filter(Boolean)
        .join(' · '),
    ),
    share: () => openLibraryShare(targetOf(book().upload ? 'upload' : 'pull_out')),
    open: () =>
      openLibraryPassage({
        label: book().upload ? `${book().title}的想法` : '本书想法',
        thoughtIds: thoughts.value.map(({ id }) => id),
        share: targetOf('passage'),
      }),
  }
}
