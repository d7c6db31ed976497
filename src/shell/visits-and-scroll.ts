import { nextTick, watch, type Ref } from 'vue'
import { pageScrollY } from '@/lib/host/layers'
import { flushViewComputeSummaries, trackEvent } from '@/lib/telemetry'
import { beginViewLoad } from '@/lib/telemetry/view-load'

/** Restores how far each view, or kind of page, was scrolled, and reports the visits to the telemetry. */
export function trackVisitsAndRestoreScroll(shown: Readonly<Ref<string>>) {
  const scrolls = new Map<string, number>()
  let enteredAt = 0
  const sinceEntered = () => Math.round(performance.now() - enteredAt)
  watch(
    shown,
    async (entered, left) => {
      if (left) {
        scrolls.set(left, pageScrollY())
        trackEvent('view_left', { view: left, durationMs: sinceEntered() })
      }
      enteredAt = performance.now()
      flushViewComputeSummaries()
      beginViewLoad(entered)
      trackEvent('view_entered', { view: entered })
      await nextTick()
      trackEvent('view_transition_completed', { view: entered, durationMs: sinceEntered() })
    },
    { immediate: true },
  )
  // Once the view has been rendered. If it was asked for a certain day, it scrolls there afterwards.
  watch(shown, (entered) => window.scrollTo({ top: scrolls.get(entered) ?? 0, behavior: 'instant' }), {
    flush: 'post',
  })
}
