import { nextTick, onBeforeUnmount, watch, type Ref } from 'vue'
import { hasOpenLayer, runTopBackHandler } from '@/lib/host/layers'
import type { ViewKey } from '@/lib/navigation'
import { hashToView, viewToHash } from './routes'
import { START_VIEW } from './views'

/** On an entry pushed for a change of view: the hash that was there before. */
const CAME_FROM_STATE_KEY = 'klvrCameFrom'
/** On an entry pushed for an open layer */
const PANEL_STATE_KEY = 'klvrPanel'

const pathAndQuery = () => location.pathname + location.search
const entryState = () => (history.state as Record<string, unknown> | null) ?? {}
const isMarked = (key: string) => key in entryState()

/** What the runner sees: a view, and the activity that may be open over it. */
export interface Place {
  view: Ref<ViewKey>
  activityId: Ref<number | null>
}

/**
 * Mirrors the signed-in view in the address, so that reloads, shared addresses, Back and Forward work. Lives as long
 * as somebody is signed in; afterwards the address carries no view.
 */
export function useRoutes({ view, activityId }: Place) {
  let isApplying = false

  function syncHashRoute(mode: 'push' | 'replace') {
    const hash = viewToHash({ view: view.value, activityId: activityId.value })
    if (hash === location.hash) return
    if (mode === 'push') {
      history.pushState({ [CAME_FROM_STATE_KEY]: location.hash }, '', pathAndQuery() + hash)
      layerEntry = null
    } else if (location.hash || activityId.value || view.value !== START_VIEW) {
      history.replaceState(history.state, '', pathAndQuery() + hash)
    }
  }

  async function applyAddress() {
    isApplying = true
    const wanted = hashToView(location.hash)
    view.value = wanted?.view ?? START_VIEW
    activityId.value = wanted?.activityId ?? null
    await nextTick()
    isApplying = false
  }

  /** On the page's first entry Back would leave the app under an open layer, so the layer gets one of its own. */
  const layerEntryHere = () => (isMarked(PANEL_STATE_KEY) ? location.href : null)
  let layerEntry = layerEntryHere()
  function holdEntryForLayer() {
    if (!hasOpenLayer.value || layerEntry || isMarked(CAME_FROM_STATE_KEY)) return
    history.pushState({ [PANEL_STATE_KEY]: true }, '', location.href)
    layerEntry = location.href
  }

  /** An open layer takes the step back for itself, and the address goes back to where it was. */
  function onPopState() {
    const left = layerEntry
    layerEntry = layerEntryHere()
    if (runTopBackHandler()) {
      if (left) holdEntryForLayer()
      else syncHashRoute('push')
    } else if (left === location.href && !layerEntry && !isMarked(CAME_FROM_STATE_KEY)) {
      // Its layer was closed long since, and the runner meant to leave.
      history.back()
    } else void applyAddress()
  }

  void applyAddress().then(() => syncHashRoute('replace'))
  watch([view, activityId], () => !isApplying && syncHashRoute('push'), { flush: 'post' })
  watch(hasOpenLayer, holdEntryForLayer, { flush: 'sync' })
  // The browser would scroll before the view is there; each view returns to its own place.
  history.scrollRestoration = 'manual'
  window.addEventListener('popstate', onPopState)
  onBeforeUnmount(() => {
    window.removeEventListener('popstate', onPopState)
    if (location.hash) history.replaceState(history.state, '', pathAndQuery())
  })

  /** Back to the view below; where the activity was opened from there, as one step back. */
  function closeActivity() {
    const cameFrom = entryState()[CAME_FROM_STATE_KEY]
    const below = viewToHash({ view: view.value })
    const wasOpenedHere = cameFrom === below || (cameFrom === '' && view.value === START_VIEW)
    if (wasOpenedHere) history.back()
    else activityId.value = null
  }
  return { closeActivity }
}
