import { shallowRef } from 'vue'
import { openPage, openView, type BookLanding, type BookOpener, type BookSource } from '@/lib/navigation'
import { definePanel } from '@/lib/panels'
import { trackEvent } from '@/lib/telemetry'

/** How any room opens a book to read. */
export const openBook = (
  source: BookSource,
  { from = 'shelf', landing = null }: { from?: BookOpener; landing?: BookLanding | null } = {},
) => openPage('book', { source, from, landing })

/** True if the library is to open at what readers say (书友圈), not at the shop */
export const isFeedRequested = shallowRef(false)
export function openReadersFeed() {
  isFeedRequested.value = true
  openView('home', { focus: 'library' })
}

export const trainingShelfPanel = definePanel('training-shelf', () => import('./shelf/ShelfDesk.vue'))

/** Opens the training bookshelf: books that the coach quoted, and those that the runner added, began or uploaded */
export function openShelf(surface: string) {
  trainingShelfPanel.open()
  trackEvent('ai_citation_shelf_opened', { surface })
}
