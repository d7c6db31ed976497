import { nextTick, watch, type Ref } from 'vue'
import { pageScrollY } from '@/lib/host/layers'
import { scrollPageBy } from '@/lib/host/viewport'
import { flushViewComputeSummaries, trackEvent } from '@/lib/telemetry'
import { beginViewLoad } from '@/lib/telemetry/view-load'
import { focusTargets } from '@/ui/focus-targets'

/**
 * Reports visits to the telemetry by the name of the view or kind of page, and restores how far each single view or page
 * was scrolled.
 */
export function trackVisitsAndRestoreScroll(shown: Readonly<Ref<string>>, screenKey: Readonly<Ref<string>>) {
  let enteredAt = 0
  const sinceEntered = () => Math.round(performance.now() - enteredAt)
  watch(
    shown,
    async (entered, left) => {
      if (left) trackEvent('view_left', { view: left, durationMs: sinceEntered() })
      enteredAt = performance.now()
      flushViewComputeSummaries()
      beginViewLoad(entered)
      trackEvent('view_entered', { view: entered })
      await nextTick()
      trackEvent('view_transition_completed', { view: entered, durationMs: sinceEntered() })
    },
    { immediate: true },
  )

  const scrolls = new Map<string, number>()
  watch(screenKey, (_, left) => scrolls.set(left, pageScrollY()))
  // Runs once the view has been rendered. A view that was asked for a certain day scrolls there afterwards.
  watch(screenKey, (entered) => scrollPageBy((scrolls.get(entered) ?? 0) - window.scrollY), { flush: 'post' })
}

/**
 * After a page was closed, what had opened it gets the focus back, so that keyboards and screen readers go on from there.
 * If that was in a dialog, which is closed by then, it is what had opened the dialog. A text field doesn't get the focus:
 * that would open the phone's keyboard.
 */
export function restoreFocus(screenKey: Readonly<Ref<string>>) {
  /** The screens that led to this one */
  const path: { screen: string; targets: readonly Element[] }[] = []
  watch(screenKey, (entered, left) => {
    const index = path.findIndex(({ screen }) => screen === entered)
    if (index < 0) return void path.push({ screen: left, targets: focusTargets() })
    const [{ targets }] = path.splice(index) as [(typeof path)[0]]
    // By then, the layers of the screen have returned, too, and the topmost has the focus.
    setTimeout(() => {
      const opener = targets.find((element) => element.isConnected)
      if (!(opener instanceof HTMLElement) || !document.activeElement?.contains(opener)) return
      if (!opener.matches('input, textarea, select, [contenteditable]')) opener.focus({ preventScroll: true })
    })
  })
}
