import { onBeforeUnmount, onMounted, reactive, shallowReactive, watch } from 'vue'
import { readSaved, removeSaved, saveForRunner } from '@/lib/runner-storage'
import { mayLeavePage, pageChange } from '@/lib/leaving'
import {
  currentScreen,
  innerPages,
  requestedPage,
  requestedView,
  type PageRequest,
  type ViewKey,
  type ViewRequests,
} from '@/lib/navigation'
import { runnerId } from '@/lib/session'
import { isSamePage, pageAddressOf } from './pages'
import {
  hashToScreen,
  innerPageOf,
  loadScreen,
  screenToHash,
  type OpenScreen,
  type ScreenFromHash,
} from './routes'
import { isViewAvailable, START_VIEW } from './views'

const KEPT = 'place'

/**
 * Where the runner is: a view, and the page that may lie over it. `go` asks about unsaved work before it changes the
 * place, and closes open layers.
 */
export function useOpenScreen() {
  const place = shallowReactive<OpenScreen>({ view: START_VIEW, over: null })
  watch(
    () => ({ view: place.view, over: place.over?.page ?? null }),
    (now) => Object.assign(currentScreen, now),
    { immediate: true },
  )
  /** What each view was last asked to show */
  const requests = reactive<{ [View in ViewKey]?: ViewRequests[View] }>({})
  const opened = shallowReactive<{ page: PageRequest | null }>({ page: null })

  /** Returns whether the runner has moved on; true at once if there is no unsaved work. */
  function go(next: Partial<OpenScreen>): true | Promise<boolean> {
    const move = () => {
      pageChange.value = {}
      Object.assign(place, next)
      return true as const
    }
    const may = mayLeavePage()
    return may === true ? move() : may.then((leaves) => leaves && move())
  }

  /** Goes where an address leads. */
  function arrive({ view, over, inner, request }: ScreenFromHash) {
    if (!over) void loadScreen({ view, inner })
    // If the view already shows that page, it stays as the runner left it.
    const isShown = inner !== undefined && inner === innerPageOf(view)
    // A copy, so that the view notices if the same address is opened again.
    if (request && !isShown) Object.assign(requests, { [view]: { ...request } })
    if (inner !== undefined) Object.assign(innerPages, { [view]: inner })
    Object.assign(place, { view, over: isSamePage(over, place.over) ? place.over : over })
  }

  watch(requestedView, async (wanted) => {
    if (!wanted || !isViewAvailable(wanted.view) || !(await go({ view: wanted.view, over: null }))) return
    if (wanted.request) Object.assign(requests, { [wanted.view]: wanted.request })
  })
  watch(requestedPage, async (wanted) => {
    if (!wanted) return
    const may = go({ over: pageAddressOf(wanted) })
    // An `await` would draw the page twice, so it is only used if the runner is asked about unsaved work.
    if (may === true || (await may)) opened.page = wanted
  })
  // When the page closes, forget what its opener knew.
  watch(
    () => place.over,
    (over) => {
      if (!over) opened.page = null
    },
  )

  // ---- After an expired session, runners continue where they were ----

  const runner = runnerId.value
  onBeforeUnmount(() => saveForRunner(KEPT, screenToHash(place), runner))
  onMounted(() => {
    const kept = readSaved(KEPT)
    removeSaved(KEPT)
    const left = typeof kept === 'string' && hashToScreen(kept)
    if (left && place.view === START_VIEW && !place.over) arrive(left)
  })

  return { place, requests, opened, go, arrive }
}
