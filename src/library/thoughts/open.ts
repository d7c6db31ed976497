import type { LibraryTopicRef } from '@/lib/api/library'
import type { LibraryThought } from '@/lib/api/thoughts'
import { defineDialogPanel, definePanel } from '@/lib/panels'
import { trackEvent } from '@/lib/telemetry'
import { openBook } from '../open'
import { partOfChapter } from '../reading/progress'
import type { LibraryShareTarget } from './share'

/** Opens thoughts, topics and the sheet for sharing, from any room */

/** The thoughts on one passage, chapter or book */
export interface LibraryPassage {
  /** 这一段的想法 */
  label: string
  thoughtIds: readonly number[]
  /** The passage, chapter or book to which a new thought belongs */
  share: LibraryShareTarget
}

type OpenedFrom = 'feed' | 'passage' | 'notification' | 'chat'
export type ThoughtRequest = { thoughtId: number; openedFrom: OpenedFrom } | { passage: LibraryPassage }
export const thoughtPanel = definePanel<ThoughtRequest>('thought', () => import('./ThoughtDesk.vue'))

export const openLibraryThought = (thoughtId: number, openedFrom: OpenedFrom = 'feed') =>
  thoughtPanel.open({ thoughtId, openedFrom })
export const openLibraryPassage = (passage: LibraryPassage) => thoughtPanel.open({ passage })

export const thoughtSharePanel = defineDialogPanel<LibraryShareTarget>(
  'thought-share',
  () => import('./sharing/ShareSheet.vue'),
  { propsOf: (target) => ({ target }) },
)
export const openLibraryShare = (target: LibraryShareTarget) => thoughtSharePanel.open(target)

export const topicPanel = defineDialogPanel<LibraryTopicRef>(
  'library-topic',
  () => import('../topics/TopicSheet.vue'),
  { propsOf: (topic) => ({ topic }) },
)

type Placed = Pick<LibraryThought, 'source' | 'anchor' | 'bookTitle'> &
  Partial<Pick<LibraryThought, 'chapter' | 'quote' | 'topicKey' | 'uploadId'>>

/** Opens the book or topic that the thought is about */
export function goToThoughtSource(thought: Placed, surface: string) {
  const { source, anchor, bookTitle: title, chapter = null, quote, topicKey, uploadId } = thought
  trackEvent('library_social_action', { action: 'go_book', surface })
  if (anchor === 'TOPIC') {
    if (topicKey) topicPanel.open({ key: topicKey, question: title })
    return
  }
  const words = anchor === 'PASSAGE' || anchor === 'EXPLAIN' ? quote : null
  const isUpload = source === 'UPLOAD' && Boolean(uploadId)
  openBook(isUpload ? { kind: 'upload', id: uploadId!, title } : { kind: 'library', title }, {
    from: isUpload ? 'upload' : 'library',
    // For a thought on a whole library book, the book opens where the runner stopped reading.
    landing: anchor === 'BOOK' && !isUpload ? null : { part: partOfChapter(chapter, isUpload), quote: words },
  })
}
