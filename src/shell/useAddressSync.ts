import { nextTick, onBeforeUnmount, watch } from 'vue'
import { hasOpenLayer, runTopBackHandler } from '@/lib/host/layers'
import { mayLeavePage, pageChange } from '@/lib/leaving'
import { toast } from '@/lib/toast'
import { hashToScreen, innerPageOf, screenToHash, type OpenScreen } from './routes'
import type { useOpenScreen } from './useOpenScreen'
import { START_VIEW } from './views'

/**
 * Stored on a history entry that was pushed for a change of view or page: a list that ends with the previous hash. If a
 * page was opened from another one over the same view, the list begins with that of the earlier page.
 */
const CAME_FROM_STATE_KEY = 'klvrCameFrom'
/** Marks an entry that was pushed for an open layer. */
const PANEL_STATE_KEY = 'klvrPanel'
/** How many steps of the app lie before an entry: browsers don't say whether Back or Forward was pressed. */
const STEP_STATE_KEY = 'klvrStep'

const START: OpenScreen = { view: START_VIEW, over: null }

const pathAndQuery = () => location.pathname + location.search
const entryState = () => (history.state as Record<string, unknown> | null) ?? {}
const isMarked = (key: string) => key in entryState()
/** A typed address or a pressed link makes an entry without a state. */
const isNewEntry = () => history.state === null
const stepHere = () => Number(entryState()[STEP_STATE_KEY] ?? 0)

function trailHere(): string[] {
  const trail = entryState()[CAME_FROM_STATE_KEY]
  return Array.isArray(trail) ? trail : []
}

/**
 * Keeps `place` and the address in step, so that reloads, shared addresses, Back and Forward work. Once nobody is
 * signed in, the address names no view.
 */
export function useAddressSync({
  place,
  go,
  arrive,
}: Pick<ReturnType<typeof useOpenScreen>, 'place' | 'go' | 'arrive'>) {
  let isApplying = false
  let step = stepHere()
  function pushEntry(state: object, address: string) {
    step += 1
    history.pushState({ ...state, [STEP_STATE_KEY]: step }, '', address)
  }

  function syncHashRoute(mode: 'push' | 'replace') {
    const hash = screenToHash(place)
    if (hash === location.hash) return
    if (mode === 'push') {
      const left = hashToScreen(location.hash)
      const isNextPage = left?.over && place.over && left.view === place.view
      const trail = [...(isNextPage ? trailHere() : []), location.hash]
      pushEntry({ [CAME_FROM_STATE_KEY]: trail }, pathAndQuery() + hash)
      layerEntry = null
    } else if (location.hash || place.over || place.view !== START_VIEW || innerPageOf(place.view)) {
      history.replaceState(history.state, '', pathAndQuery() + hash)
    }
  }

  async function applyAddress() {
    isApplying = true
    const wanted = hashToScreen(location.hash)
    if (!wanted && location.hash.startsWith('#/')) toast.info('没有这个页面', { id: 'no-such-page' })
    arrive(wanted ?? START)
    await nextTick()
    isApplying = false
  }

  let hasAgreed = false
  /**
   * If the runner has to be asked about unsaved work, the address returns to the current page meanwhile. After a yes,
   * `history.back()` leads to the new one.
   */
  async function followAddress() {
    const may = hasAgreed || mayLeavePage()
    hasAgreed = false
    if (may === true) {
      if (hasOpenLayer.value) pageChange.value = {}
      return applyAddress()
    }
    syncHashRoute('push')
    if (!(await may)) return
    hasAgreed = true
    history.back()
  }

  const layerEntryHere = () => (isMarked(PANEL_STATE_KEY) ? location.href : null)
  let layerEntry = layerEntryHere()
  /** If Back might leave the app, an open layer gets a history entry of its own, so that Back only closes the layer. */
  function holdEntryForLayer() {
    if (!hasOpenLayer.value || layerEntry || isMarked(CAME_FROM_STATE_KEY)) return
    pushEntry({ [PANEL_STATE_KEY]: true }, location.href)
    layerEntry = location.href
  }

  /** An open layer handles Back by itself, and the address is restored. Forward and a new address are followed. */
  function onPopState() {
    const left = layerEntry
    layerEntry = layerEntryHere()
    if (isNewEntry()) history.replaceState({ [STEP_STATE_KEY]: step + 1 }, '', location.href)
    const isForward = stepHere() > step
    step = stepHere()
    if (isForward) {
      void followAddress()
    } else if (!hasAgreed && runTopBackHandler()) {
      if (left) holdEntryForLayer()
      else syncHashRoute('push')
    } else if (left === location.href && !layerEntry && !isMarked(CAME_FROM_STATE_KEY)) {
      // The entry was for a layer that has already closed, so Back goes one step further.
      history.back()
    } else void followAddress()
  }

  if (isNewEntry()) history.replaceState({}, '', location.href)
  void applyAddress().then(() => syncHashRoute('replace'))
  /** Changing a view's inner page adds no step for Back. */
  watch(
    [() => place.view, () => place.over, () => screenToHash(place)],
    ([view, over], [viewBefore, overBefore]) => {
      if (!isApplying) syncHashRoute(view === viewBefore && over === overBefore ? 'replace' : 'push')
    },
    { flush: 'post' },
  )
  watch(hasOpenLayer, holdEntryForLayer, { flush: 'sync' })
  // The browser would scroll before the view is there, so `trackVisitsAndRestoreScroll` scrolls instead.
  history.scrollRestoration = 'manual'
  window.addEventListener('popstate', onPopState)
  onBeforeUnmount(() => {
    window.removeEventListener('popstate', onPopState)
    if (location.hash) history.replaceState(history.state, '', pathAndQuery())
  })

  /** If the runner came from `next`, goes back in the history, so that Back doesn't return to what was left. */
  function returnTo(next: OpenScreen) {
    const trail = trailHere()
    const isStart = next.view === START_VIEW && !next.over
    const at = Math.max(trail.lastIndexOf(screenToHash(next)), isStart ? trail.lastIndexOf('') : -1)
    if (at < 0) void go(next)
    else history.go(at - trail.length)
  }
  return { returnTo }
}
