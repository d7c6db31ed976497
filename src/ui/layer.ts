import { computed, nextTick, onDeactivated, ref, watch, type Ref } from 'vue'
import { useBackHandlerWhile, useBodyScrollLock, useNativeRefreshBlock } from '@/lib/host/layers'
import { pageChange } from '@/lib/leaving'
import { useIsShown } from '@/lib/shown'

interface Layer {
  isShown: Readonly<Ref<boolean>>
  /** True from when its view is hidden until it's the layer's turn to return */
  isWaiting: Ref<boolean>
  takesBack: () => boolean
}
/** All open layers, the topmost last, also those in hidden views */
const openLayers: Layer[] = []

let isReturning = false
/** The layers of a view return one after the other, because each one hides from screen readers what is there already. */
function returnLayers() {
  if (isReturning) return
  isReturning = true
  // Vue activates the newest component first. After this tick, all layers know that they are shown.
  void nextTick(returnLowest)
}
async function returnLowest() {
  const lowest = openLayers.find(({ isShown, isWaiting }) => isShown.value && isWaiting.value)
  isReturning = lowest !== undefined
  if (!lowest) return
  lowest.isWaiting.value = false
  // Vue renders it in the first tick, and Reka UI hides the rest in the third.
  await nextTick()
  await nextTick()
  await nextTick()
  void returnLowest()
}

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

  const isWaiting = ref(false)
  const layer: Layer = { isShown, isWaiting, takesBack }
  watch(
    isOpen,
    (opens, _, onCleanup) => {
      if (!opens) return
      openLayers.push(layer)
      onCleanup(() => openLayers.splice(openLayers.indexOf(layer), 1))
    },
    { immediate: true, flush: 'sync' },
  )
  watch(
    [isOpen, isShown],
    ([opens, shown]) => {
      if (opens && shown && isWaiting.value) returnLayers()
      else isWaiting.value = !shown
    },
    { immediate: true, flush: 'sync' },
  )
  /** Open, and in a view that is on the screen */
  const isPresent = computed(() => isOpen() && !isWaiting.value)
  useBackHandlerWhile(() => isPresent.value && takesBack(), onBack)
  if (modal) {
    useBodyScrollLock(isOpen)
    useNativeRefreshBlock(isOpen)
  }
  const isOnTop = () =>
    openLayers.filter((each) => !each.isWaiting.value && each.takesBack()).at(-1) === layer
  return { isPresent, isOnTop }
}

export const isInToast = (target: EventTarget | null | undefined) =>
  target instanceof Element && target.closest('[data-sonner-toaster]') !== null

/** Toasts are above everything; pressing one doesn't count as a press outside. */
export const isToastPress = (event: Event) =>
  isInToast((event as CustomEvent<{ originalEvent: Event }>).detail?.originalEvent?.target)
