/*
 * Keeps one map controller in step with reactive values. New data or options go through refresh(),
 * which creates the controller, updates it, or destroys it when the data or the element is gone.
 * The type, dark mode and cursor go straight to the controller, if there is one. The returned
 * state tells whether the map is loading, ready or failed.
 */
import { onBeforeUnmount, onMounted, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { isDark } from '@/ui/color-mode'
import type { LngLatPoint } from '../coordinates'
import {
  createMapController,
  type MapController,
  type MapRouteData,
  type MapType,
  type MapViewOptions,
} from './map'

/** Shows a map in the element while there is something to draw. */
export function useMap(shown: {
  element: MaybeRefOrGetter<HTMLElement | null>
  data: MaybeRefOrGetter<MapRouteData | null>
  options: MaybeRefOrGetter<Omit<MapViewOptions, 'mapType' | 'dark'>>
  type: MaybeRefOrGetter<MapType>
  cursor: MaybeRefOrGetter<LngLatPoint | null>
}) {
  const state = ref<'loading' | 'ready' | 'failed'>('loading')
  let controller: MapController | null = null
  const optionsNow = () => ({ ...toValue(shown.options), mapType: toValue(shown.type), dark: isDark.value })

  function leave() {
    controller?.destroy()
    controller = null
  }

  async function enter(element: HTMLElement, data: MapRouteData) {
    // The controller is stored before it has mounted, so a refresh in the meantime updates it and
    // doesn't start a second map. `entered` lets this call notice that it was replaced while
    // waiting; its outcome then no longer touches the state.
    const entered = (controller = createMapController())
    state.value = 'loading'
    try {
      // The watcher below reports only changes, so a new controller has to be given the current
      // cursor.
      entered.setCursor(toValue(shown.cursor))
      await entered.mount(element, data, optionsNow())
      if (controller === entered) state.value = 'ready'
    } catch (failure) {
      if (controller !== entered) return
      console.error('The map did not load', failure)
      leave()
      state.value = 'failed'
    }
  }

  async function refresh() {
    const element = toValue(shown.element)
    const data = toValue(shown.data)
    if (!data || !element) return leave()
    if (!controller) return enter(element, data)
    try {
      await controller.update(data, optionsNow())
    } catch (failure) {
      // The controller and the state stay as they are, so the next change tries again.
      console.error('The map did not change', failure)
    }
  }

  const retry = () => {
    // A failed start has cleared the controller, so refresh() creates a new one.
    if (state.value === 'failed') void refresh()
  }
  onMounted(() => {
    void refresh()
    window.addEventListener('online', retry)
  })
  onBeforeUnmount(() => {
    window.removeEventListener('online', retry)
    leave()
  })
  // Runs after the page has been updated, so refresh() finds the element that belongs to the new
  // data.
  watch([() => toValue(shown.data), () => toValue(shown.options)], refresh, { flush: 'post' })
  watch(
    () => toValue(shown.type),
    (type) => controller?.setMapType(type),
  )
  watch(isDark, (dark) => controller?.setDark(dark))
  watch(
    () => toValue(shown.cursor),
    (position) => controller?.setCursor(position),
  )
  return state
}
