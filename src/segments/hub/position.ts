/*
 * Asks the browser for a position once, as a promise, and wraps that for a component: on mounting
 * it locates silently if permission is already granted, otherwise only when `locate` is called.
 * Both ways write to the same `position`.
 */
import { onMounted, ref, shallowRef } from 'vue'
import type { TrackPoint } from '@/maps/polyline'

/** The runner's present position, from the browser. It isn't stored on the device. */

const NO_ANSWER_CODE = 3
/** Some web views never answer. */
const GUARD_MS = 2000

export const getCurrentPositionOnce = (timeout = 30_000): Promise<TrackPoint> =>
  new Promise((resolve, reject) => {
    if (!navigator.geolocation) return reject(new Error('geolocation-unavailable'))
    // Fires two seconds after the browser's own timeout, so after 17 seconds for `locate`; an
    // answer in time clears it.
    const guard = setTimeout(
      () => reject(Object.assign(new Error('geolocation-no-answer'), { code: NO_ANSWER_CODE })),
      timeout + GUARD_MS,
    )
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => {
        clearTimeout(guard)
        resolve([coords.latitude, coords.longitude])
      },
      (failure) => {
        clearTimeout(guard)
        reject(failure)
      },
      { enableHighAccuracy: true, timeout, maximumAge: 60_000 },
    )
  })

/**
 * A browser that can't tell counts as unsupported, which also prevents locating on mounting.
 */
export async function geolocationPermissionState(): Promise<PermissionState | 'unsupported'> {
  try {
    return (await navigator.permissions.query({ name: 'geolocation' })).state
  } catch {
    return 'unsupported'
  }
}

/** The runner is only asked for permission when they want to be located. */
export function useRunnerLocation() {
  const position = shallowRef<TrackPoint | null>(null)
  const isLocating = ref(false)
  const problem = ref('')

  onMounted(async () => {
    if ((await geolocationPermissionState()) !== 'granted') return
    const found = await getCurrentPositionOnce(8000).catch(() => null)
    // A position that `locate` found in the meantime is kept, and a failure here stays silent.
    position.value ??= found
  })

  async function locate() {
    if (isLocating.value) return
    isLocating.value = true
    problem.value = ''
    try {
      // If this fails, the earlier position remains.
      position.value = await getCurrentPositionOnce(15_000)
    } catch {
      problem.value = '定位失败，请在系统设置开启定位权限'
    }
    isLocating.value = false
  }
  return { position, isLocating, problem, locate }
}
