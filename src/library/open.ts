import { shallowRef } from 'vue'
import { openPage, openView, type BookLanding, type BookOpenedFrom, type BookSource } from '@/lib/navigation'
import { definePanel } from '@/lib/panels'
import { trackEvent } from '@/lib/telemetry'

/** Opens a book to read, from any room */
export const openBook = (
  source: BookSource,
  { from = 'shelf', landing = null }: { from?: BookOpenedFrom; landing?: BookLanding | null } = {},
) => openPage('book', { source, from, landing })

/** True from the request for 书友圈 until the library shows it */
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
