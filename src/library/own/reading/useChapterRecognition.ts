/*
 * Works through a chapter's unrecognised pages with one request at a time and adds each text to
 * the loaded chapter. `batch` is the shared state: it shows the progress, keeps a second batch
 * from starting and carries the request to stop. The chapter must be loaded before `start`, or no
 * pages are found.
 */
import { onScopeDispose, shallowRef, type InjectionKey } from 'vue'
import { resolveErrorText } from '@/lib/requests/errors'
import { toast } from '@/lib/toast'
import { scannedPagesIn } from '../../reading/paragraphs'
import { ensureRecognitionConsent, RECOGNITION_ERROR_TEXTS, recognizePage } from './recognition'
import type { LoadedChapters } from './useLoadedChapters'

interface Batch {
  chapter: number
  /** Counts the pages of this batch, from 1 */
  current: number
  total: number
  /** The batch ends after the current page. */
  stopping: boolean
}

/** Recognises the scanned pages of a chapter, one after the other */
export function useChapterRecognition(uploadId: number, texts: LoadedChapters) {
  const batch = shallowRef<Batch | null>(null)
  let isClosed = false
  onScopeDispose(() => {
    isClosed = true
  })

  /** The scanned pages that aren't recognised yet */
  const unrecognizedPages = (chapter: ReturnType<LoadedChapters['chapter']>) =>
    (chapter?.leaves ?? []).flatMap(scannedPagesIn).filter((page) => !chapter!.pages.has(page))

  async function start(chapter: number) {
    const pages = unrecognizedPages(texts.chapter(chapter))
    // `batch` is checked again after the wait for consent, as another call may have started a
    // batch meanwhile.
    if (batch.value || !pages.length || !(await ensureRecognitionConsent()) || batch.value) return
    let [done, failed] = [0, 0]
    for (const [at, page] of pages.entries()) {
      if (batch.value?.stopping) break
      batch.value = { chapter, current: at + 1, total: pages.length, stopping: false }
      try {
        // The runner may have recognised this page with its own button meanwhile.
        const known = texts.chapter(chapter)?.pages.get(page)
        const text = known ?? (await recognizePage(uploadId, page)).data
        // Once the scope is disposed, the answer is dropped and no further page is requested.
        if (isClosed) return
        texts.addPageText(chapter, page, text)
        done += 1
      } catch (failure) {
        // A failed page is counted and reported, and the batch goes on with the next one.
        if (isClosed) return
        failed += 1
        toast.error(resolveErrorText(failure, `第 ${page} 页识别失败`, RECOGNITION_ERROR_TEXTS))
      }
    }
    // A stop during page 2 of 5 leaves 2 < 5, so it is reported as stopped; during the last page
    // nothing is left to skip, and the usual result is shown.
    const isStopped = batch.value?.stopping && done + failed < pages.length
    batch.value = null
    if (isStopped) toast.message(`已停止，已完成 ${done} / ${pages.length} 页`)
    else if (failed) toast.message(`已识别 ${done} 页，${failed} 页失败`)
    else toast.success(`已识别本章 ${done} 页`)
  }

  return {
    batch,
    unrecognizedPages,
    start,
    stop() {
      // Replaced rather than changed in place, because a `shallowRef` only notices a new value.
      if (batch.value) batch.value = { ...batch.value, stopping: true }
    },
  }
}
export const CHAPTER_RECOGNITION: InjectionKey<ReturnType<typeof useChapterRecognition>> = Symbol('batch')
