import { nextTick, onBeforeUnmount, watch, type Ref } from 'vue'
import { runTopBackHandler } from '@/lib/layers'
import { withoutPanelMarker } from '@/lib/panel-history'
import { hashToView, isRoutedView, viewToHash, type ViewKey } from './routes'

/** On an entry pushed for a change of view: the hash that was there before. */
const CAME_FROM_STATE_KEY = 'klvrCameFrom'

const pathAndQuery = () => location.pathname + location.search

/**
 * Mirrors the signed-in view in the address, so that reloads, shared addresses, Back and Forward work. Lives as long
 * as somebody is signed in; afterwards the address carries no view.
 */
export function useRoutes(view: Ref<ViewKey>, isOffered: (view: ViewKey) => boolean) {
  let isApplying = false

  function syncHashRoute(mode: 'push' | 'replace') {
    if (!isRoutedView(view.value)) return
    const hash = viewToHash({ view: view.value })
    if (hash === location.hash) return
    if (mode === 'push') {
      const state = { ...withoutPanelMarker(history.state), [CAME_FROM_STATE_KEY]: location.hash }
      history.pushState(state, '', pathAndQuery() + hash)
    } else if (location.hash || view.value !== 'home') {
      history.replaceState(history.state, '', pathAndQuery() + hash)
    }
  }

  async function applyAddress() {
    isApplying = true
    const wanted = hashToView(location.hash)?.view ?? 'home'
    view.value = isOffered(wanted) ? wanted : 'home'
    await nextTick()
    isApplying = false
  }

  /** An open layer takes the step back for itself, so the address goes back to where it was. */
  function onPopState() {
    if (runTopBackHandler()) syncHashRoute('push')
    else void applyAddress()
  }

  void applyAddress().then(() => syncHashRoute('replace'))
  watch(view, () => !isApplying && syncHashRoute('push'), { flush: 'post' })
  window.addEventListener('popstate', onPopState)
  onBeforeUnmount(() => {
    window.removeEventListener('popstate', onPopState)
    if (location.hash) history.replaceState(history.state, '', pathAndQuery())
  })
}
