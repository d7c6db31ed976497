import {
  defineAsyncComponent,
  hasInjectionContext,
  inject,
  provide,
  ref,
  shallowRef,
  watch,
  type Component,
  type InjectionKey,
  type ShallowRef,
  type WatchSource,
} from 'vue'
import { readSaved, removeSaved, saveForRunner } from './runner-storage'
import { isRecord } from './checks'
import { onAccountChange, runnerId } from './session'
import { trackEvent } from './telemetry'

/**
 * What any screen can open over the view. A room defines its panel beside its openers and writes a desk, which gets the
 * `request`; the shell lists it.
 */
export interface Panel<Request extends object = object> {
  name: string
  /** A new object each time; null while nobody has asked */
  request: ShallowRef<Request | null>
  desk: Component
  open: (request?: Request) => void
}

/** A new object each time somebody asks for a panel */
export const requestedPanel = shallowRef<object | null>(null)
/** How many were asked for that still have to be loaded */
export const loadingPanels = ref(0)

export function definePanel<Request extends object>(
  name: string,
  load: () => Promise<{ default: Component }>,
): Panel<Request> {
  const request = shallowRef(null) as ShallowRef<Request | null>
  onAccountChange(() => {
    request.value = null
  })
  return {
    name,
    request,
    desk: defineAsyncComponent(load),
    open: (wanted) => {
      request.value = requestedPanel.value = { ...wanted } as Request
      loadingPanels.value += 1
      const arrive = () => void (loadingPanels.value -= 1)
      load().then(arrive, arrive)
    },
  }
}

/** For a desk with one dialog: each request opens it anew, so `opening` is its key. */
export function useOpenOnRequest(request: () => object) {
  const isOpen = ref(false)
  const opening = ref(0)
  watch(
    request,
    () => {
      isOpen.value = true
      opening.value += 1
    },
    { immediate: true },
  )
  watch(isOpen, usePanelMemory().heed)
  return { isOpen, opening }
}

/** The telemetry knows panels by names of its own. */
export const usePanelVisits = (panel: string, isOpen: WatchSource<boolean>) =>
  watch(
    isOpen,
    (isHere, _before, onLeaving) => {
      if (!isHere) return
      const openedAt = performance.now()
      trackEvent('panel_opened', { panel })
      onLeaving(() =>
        trackEvent('panel_closed', { panel, durationMs: Math.round(performance.now() - openedAt) }),
      )
    },
    { immediate: true },
  )

// ---- A panel with unsaved work is there again after a reload ----

const OPEN_PANEL: InjectionKey<{ panel: Panel; isClosed: boolean }> = Symbol('panel')
const KEPT = 'panel'

/** As long as this page lives, the browser's other tabs have something else to show. Older web views have one page. */
const BUSY_TAB = 'klvr.busy-tab'
let isHolding = false
function holdForThisTab() {
  if (isHolding) return
  isHolding = true
  void navigator.locks?.request(BUSY_TAB, { ifAvailable: true }, () => new Promise(() => {}))
}
const isBusyElsewhere = async () =>
  !isHolding && ((await navigator.locks?.query())?.held?.some(({ name }) => name === BUSY_TAB) ?? false)

export const providePanel = (panel: Panel) => provide(OPEN_PANEL, { panel, isClosed: false })

/** The panel around the component, if there is one */
export function usePanelMemory() {
  const place = hasInjectionContext() ? inject(OPEN_PANEL, null) : null
  // When a session ends, the panel is shut before its form has written down the last words.
  const runner = runnerId.value
  const request = place?.panel.request.value
  return {
    remember(days?: number) {
      if (!place || place.isClosed) return
      saveForRunner(KEPT, { name: place.panel.name, request }, runner, days)
      holdForThisTab()
    },
    forget: () => place && removeSaved(KEPT, runner),
    /** What was typed may wait longer than the panel, which opens by itself only if the runner left it open. */
    heed(isOpen: boolean) {
      if (!place || runner !== runnerId.value) return
      place.isClosed = !isOpen
      const kept = readSaved(KEPT)
      if (!isOpen && isRecord(kept) && kept.name === place.panel.name) removeSaved(KEPT)
    },
  }
}

/** Opens what the runner was busy with when the page went away. */
export async function reopenPanel(panels: readonly Panel[]) {
  const kept = readSaved(KEPT)
  if (!isRecord(kept) || !isRecord(kept.request) || (await isBusyElsewhere())) return
  panels.find(({ name }) => name === kept.name)?.open(kept.request)
}
