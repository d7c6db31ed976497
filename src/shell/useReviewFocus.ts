import { onBeforeUnmount } from 'vue'
import { parseReviewFocus, readReviewContext, type ReviewFocus } from '@/lib/host/review'
import { isRecord } from '@/lib/checks'
import { openPage, openView } from '@/lib/navigation'
import { clampReviewRange } from './review'

/**
 * Opens what a reviewer should look at: first what the review begins with, then whatever the window around the page
 * sends.
 */
export function useReviewFocus() {
  const review = readReviewContext()
  if (!review) return

  function show(focus: ReviewFocus | null) {
    if (focus?.kind === 'activity') openPage('activity', { id: Number(focus.trainResultId) })
    else if (focus) openView('training', { day: clampReviewRange(focus) })
  }
  function follow({ origin, data }: MessageEvent) {
    if (origin === location.origin && isRecord(data) && data.type === 'klvr-review-focus') {
      show(parseReviewFocus(data.focus))
    }
  }
  show(review.focus)
  window.addEventListener('message', follow)
  onBeforeUnmount(() => window.removeEventListener('message', follow))
}
