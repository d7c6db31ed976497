import { reactive } from 'vue'
import { onAccountChange } from '@/lib/session'

export type LibraryTab = 'all' | 'mine' | 'uploads' | 'feed'

/** The running library's panel, which any view can open on a tab, a book or an upload. */
export const libraryPanelState = reactive({
  open: false,
  tab: 'all' as LibraryTab,
  /** A book's own page is shown, whether the panel is open or not. */
  bookTitle: null as string | null,
  uploadId: null as number | null,
  /** Grows after an upload or a change to the reader's books; open library pages then load again. */
  revision: 0,
})

export function openLibraryPanel(tab: LibraryTab = 'all') {
  libraryPanelState.tab = tab
  libraryPanelState.open = true
}

export function closeLibraryPanel() {
  Object.assign(libraryPanelState, { open: false, bookTitle: null, uploadId: null })
}
onAccountChange(closeLibraryPanel)

export const setLibraryBookTitle = (title: string) => void (libraryPanelState.bookTitle = title)
export const clearLibraryBookTitle = () => void (libraryPanelState.bookTitle = null)
export const setLibraryUploadId = (id: number) => void (libraryPanelState.uploadId = id)
export const clearLibraryUploadId = () => void (libraryPanelState.uploadId = null)
export const bumpLibraryRevision = () => void libraryPanelState.revision++
