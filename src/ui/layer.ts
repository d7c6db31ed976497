import { computed, onDeactivated, watch } from 'vue'
import { useBackHandlerWhile, useBodyScrollLock, useNativeRefreshBlock } from '@/lib/host/layers'
import { pageChange } from '@/lib/leaving'
import { useIsShown } from '@/lib/shown'

/** The open layers, each by its `onBack`, the topmost last. Not everything that handles Back is a layer. */
const openLayers: (() => void)[] = []

/**
 * Connects a floating element with the page. While open it handles Back if `takesBack` allows it, and a modal one stops
 * the page from scrolling. `onLeave` is called when the runner goes to another page, usually to close the element.
 */
export function useFloatingLayer(
  isOpen: () => boolean,
  {
    modal = false,
    takesBack = () => true,
    onBack,
    onLeave = onBack,
  }: { modal?: boolean; takesBack?: () => boolean; onBack: () => void; onLeave?: () => void },
) {
  const isShown = useIsShown()
  const leave = () => {
    if (isOpen()) onLeave()
  }
  onDeactivated(leave)
  watch(pageChange, leave, { flush: 'sync' })
  useBackHandlerWhile(() => isOpen() && takesBack(), onBack)
  if (modal) {
    useBodyScrollLock(isOpen)
    useNativeRefreshBlock(isOpen)
  }
  /** Open, and in a view that is on the screen */
  const isPresent = computed(() => isOpen() && isShown.value)
  watch(
    () => isPresent.value && takesBack(),
    (isLayer, _, onCleanup) => {
      if (!isLayer) return
      openLayers.push(onBack)
      onCleanup(() => openLayers.splice(openLayers.lastIndexOf(onBack), 1))
    },
    { immediate: true, flush: 'sync' },
  )
  return { isPresent, isOnTop: () => openLayers.at(-1) === onBack }
}

export const isInToast = (target: EventTarget | null | undefined) =>
  target instanceof Element && target.closest('[data-sonner-toaster]') !== null

/** Toasts are above everything; pressing one doesn't count as a press outside. */
export const isToastPress = (event: Event) =>
  isInToast((event as CustomEvent<{ originalEvent: Event }>).detail?.originalEvent?.target)
