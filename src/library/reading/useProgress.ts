import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { onScopeDispose, shallowRef, type Ref } from 'vue'
import { clamp } from '@/lib/checks'
import { libraryApi } from '@/lib/api/library'
import type { BookLanding } from '@/lib/navigation'
import { businessCodeOf, unwrapEnvelope } from '@/lib/requests/envelope'
import { invalidate } from '@/lib/requests/read'
import { runnerId } from '@/lib/session'
import { landingAt, partAtLanding, type ReaderBook } from './book'
import { isFinished, readingPercentAcrossParts } from './progress'
import { removeUnsentProgress, saveUnsentProgress } from './unsent-progress'
import { readingAreaTop, paragraphAtTop, TEXT_BLOCK } from './useScrollAnchoring'

/** Where in the book the runner is */
export interface ReadingPosition {
  part: number
  anchor: string | null
  /** Of the part, 0 to 1 */
  fraction: number
  /** Of the whole book, 0 to 100 */
  percent: number
}

const SAVE_AFTER_MS = 1500

/** Follows the reading position and saves it, so that the book opens there again on every device. */
export function useProgress(book: ReaderBook, page: Ref<HTMLElement | null>, landing: BookLanding | null) {
  const position = shallowRef<ReadingPosition>({ part: 0, anchor: null, fraction: 0, percent: 0 })
  const sizes = book.parts.map(({ chars }) => chars)

  const last = book.parts.length - 1
  /** Once the runner has reached the end, the book stays finished while they look back within its last part. */
  let isRead = isFinished(book.progress?.percent)

  function positionNow(element: HTMLElement): ReadingPosition | null {
    const sections = element.querySelectorAll<HTMLElement>('[data-part]')
    const block = paragraphAtTop(element)
    const section = block?.closest<HTMLElement>('[data-part]') ?? sections[sections.length - 1]
    if (!section) return null
    const isEnd = element.scrollTop + element.clientHeight >= element.scrollHeight - 2
    const lastSection = sections[sections.length - 1]!
    if (isEnd && Number(lastSection.dataset.part) === last) {
      isRead = true
      const anchors = lastSection.querySelectorAll<HTMLElement>(TEXT_BLOCK)
      return {
        part: last,
        anchor: anchors[anchors.length - 1]?.dataset.anchor ?? null,
        fraction: 1,
        percent: 100,
      }
    }
    const { top, height } = section.getBoundingClientRect()
    const above = readingAreaTop(element) - top
    const fraction = height ? clamp(above / height, 0, 1) : 0
    const part = Number(section.dataset.part)
    const anchor = block?.dataset.anchor ?? null
    isRead &&= part === last
    const percent = isRead ? 100 : readingPercentAcrossParts(sizes, part, fraction)
    return { part, anchor, fraction, percent }
  }

  /**
   * Whoever only looks something up keeps their saved position until they read another chapter, or go on from there. A
   * quote may lie further on, so it doesn't count as going on.
   */
  function isReadingAt({ part: index, percent }: ReadingPosition): boolean {
    const { progress } = book
    if (!progress || !landing || landing.isReading) return true
    const part = book.parts[index]!
    if (part.chapter !== book.parts[partAtLanding(book, landing).index]!.chapter) return true
    return (
      !landing.quote && landingAt(book, part, null).part === progress.chapter && percent > progress.percent
    )
  }

  const runner = runnerId.value
  let isReading = false
  let sent = ''
  async function save() {
    waiting.stop()
    const { part: index, anchor: paragraph, percent } = position.value
    const { part: chapter, anchor } = landingAt(book, book.parts[index]!, paragraph)
    const record = JSON.stringify({ chapter, anchor, percent })
    if (!isReading || record === sent) return
    sent = record
    saveUnsentProgress(book, { chapter, anchor, percent }, runner)
    try {
      const which = book.upload ? { uploadId: book.upload.id } : { title: book.title }
      unwrapEnvelope(await libraryApi.saveProgress({ ...which, chapter, anchor, percent }))
      if (sent === record) removeUnsentProgress(book, runner)
    } catch (failure) {
      // If the upload was deleted or is no longer shared, `BookPage` reads it again, and stops showing it.
      if (businessCodeOf(failure) === 'upload-not-found') void invalidate('reading', 'book')
      // Otherwise the next attempt would skip this position as already sent.
      if (sent === record) sent = ''
    }
  }
  const waiting = useTimeoutFn(save, SAVE_AFTER_MS, { immediate: false })
  useEventListener(document, 'visibilitychange', () => document.hidden && void save())
  onScopeDispose(() => void save().then(() => invalidate('library')))

  return {
    position,
    /** Call this whenever the page has moved or changed. */
    follow() {
      const now = page.value && positionNow(page.value)
      if (!now) return
      position.value = now
      isReading ||= isReadingAt(now)
      waiting.start()
    },
  }
}
