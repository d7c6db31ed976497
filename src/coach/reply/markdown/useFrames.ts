import { onScopeDispose, shallowRef, watch, type ShallowRef } from 'vue'

/** A value that changes many times a second, taken at most once a frame; at once when `isGrowing` ends. */
export function useFrames<T>(value: () => T, isGrowing: () => boolean): Readonly<ShallowRef<T>> {
  const shown = shallowRef(value()) as ShallowRef<T>
  let frame = 0
  const show = () => {
    frame = 0
    shown.value = value()
  }
  const cancel = () => cancelAnimationFrame(frame)
  watch([value, isGrowing], () => {
    if (isGrowing()) frame ||= requestAnimationFrame(show)
    else {
      cancel()
      show()
    }
  })
  onScopeDispose(cancel)
  return shown
}
