import {
  defineAsyncComponent,
  defineComponent,
  h,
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
 * Something that any screen can open over the view, such as a dialog. A room defines its panel beside the functions
 * that open it, and writes its desk: the component that gets the `request`. The shell lists all panels.
 */
export interface Panel<Request extends object = object> {
  name: string
  /** A new object each time the panel is opened; null until then, and after a change of account */
  request: ShallowRef<Request | null>
  desk: Component
  open: (request?: Request) => void
}

/** A new object each time any panel is opened */
export const requestedPanel = shallowRef<object | null>(null)
/** How many opened panels are still being loaded */
export const loadingPanelCount = ref(0)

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
    desk: defineAsyncComponent(async () => (await load()).default),
    open: (wanted) => {
      request.value = requestedPanel.value = { ...wanted } as Request
      loadingPanelCount.value += 1
      const arrive = () => void (loadingPanelCount.value -= 1)
      load().then(arrive, arrive)
    },
  }
}

/** For a desk with one dialog. With `opening` as the dialog's key, each request starts a new one. */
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
  watch(isOpen, usePanelMemory().trackOpen)
  return { isOpen, opening }
}

/** `panel` is only the name in telemetry, as `visits` of `defineDialogPanel`, not that of `definePanel`. */
export const trackPanelVisits = (panel: string, isOpen: WatchSource<boolean>) =>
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

/**
 * A panel that is a single dialog with `v-model:open`; each request opens a new one. `propsOf` returns its other props.
 */
export const defineDialogPanel = <Request extends object>(
  name: string,
  load: () => Promise<{ default: Component }>,
  { propsOf, visits }: { propsOf?: (request: Request) => object; visits?: string } = {},
) =>
  definePanel<Request>(name, async () => {
    const { default: dialog } = await load()
    const desk = defineComponent({
      props: { request: { type: Object, required: true } },
      setup(props) {
        const { isOpen, opening } = useOpenOnRequest(() => props.request)
        if (visits) trackPanelVisits(visits, isOpen)
        return () =>
          h(dialog, {
            ...propsOf?.(props.request as Request),
            key: opening.value,
            open: isOpen.value,
            'onUpdate:open': (open: boolean) => (isOpen.value = open),
          })
      },
    })
    return { default: desk }
  })

// ---- Reopening a panel with unsaved work after a reload ----

const OPEN_PANEL: InjectionKey<{ panel: Panel; isClosed: boolean }> = Symbol('panel')
const SAVED_PANEL = 'panel'

/**
 * The first tab with unsaved work in a panel holds this lock until it closes or reloads, so that no other tab reopens
 * the panel. Without `navigator.locks`, another tab may.
 */
const TAB_LOCK = 'klvr.busy-tab'
let hasTabLock = false
/** Resolves to false if another tab holds the lock. */
const takeTabLock = () =>
  new Promise<boolean>((resolve) => {
    if (hasTabLock || !navigator.locks) return resolve(true)
    void navigator.locks.request(TAB_LOCK, { ifAvailable: true }, (lock) => {
      hasTabLock ||= lock !== null
      resolve(hasTabLock)
      return lock && new Promise(() => {})
    })
  })

export const providePanel = (panel: Panel) => provide(OPEN_PANEL, { panel, isClosed: false })

/** Remembers the panel around the component, if there is one, so that it can reopen with its unsaved work. */
export function usePanelMemory() {
  const openPanel = hasInjectionContext() ? inject(OPEN_PANEL, null) : null
  // Runner and request are read now, because the end of a session resets both before the form saves its last text.
  const runner = runnerId.value
  const request = openPanel?.panel.request.value
  return {
    remember(days?: number) {
      if (!openPanel || openPanel.isClosed) return
      saveForRunner(SAVED_PANEL, { name: openPanel.panel.name, request }, runner, days)
      void takeTabLock()
    },
    forget: () => openPanel && removeSaved(SAVED_PANEL, runner),
    /**
     * A form's text may stay saved after its panel was closed, but only a panel that was left open reopens by itself.
     */
    trackOpen(isOpen: boolean) {
      if (!openPanel || runner !== runnerId.value) return
      openPanel.isClosed = !isOpen
      const saved = readSaved(SAVED_PANEL)
      if (!isOpen && isRecord(saved) && saved.name === openPanel.panel.name) removeSaved(SAVED_PANEL)
    },
  }
}

/** Reopens the panel in which the runner was working when the page went away. */
export async function reopenPanel(panels: readonly Panel[]) {
  const saved = readSaved(SAVED_PANEL)
  if (!isRecord(saved) || !isRecord(saved.request) || !(await takeTabLock())) return
  panels.find(({ name }) => name === saved.name)?.open(saved.request)
}
