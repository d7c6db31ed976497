import { prefersReducedMotion } from '@/lib/motion'
import { moveBy, zoomTo, type Camera } from './camera'

/** Moves the camera by `elapsed` milliseconds. Returns whether the motion goes on. */
export type Motion = (elapsed: number) => boolean

const FLIGHT_MS = 280

export function flyTo(camera: Camera, to: Pick<Camera, 'x' | 'y' | 'zoom'>): Motion {
  const from = { ...camera }
  const [wide, narrow] = [2 ** -from.zoom, 2 ** -to.zoom]
  let past = 0
  return (elapsed) => {
    past += prefersReducedMotion() ? FLIGHT_MS : elapsed
    const share = 1 - (1 - Math.min(1, past / FLIGHT_MS)) ** 3
    const zoom = from.zoom + (to.zoom - from.zoom) * share
    // While the zoom changes, one point stays fixed and everything else moves straight towards it or away from it.
    const left = Math.abs(wide - narrow) < narrow / 100 ? 1 - share : (2 ** -zoom - narrow) / (wide - narrow)
    Object.assign(camera, { x: to.x + (from.x - to.x) * left, y: to.y + (from.y - to.y) * left, zoom })
    return past < FLIGHT_MS
  }
}

/** Lets the map slide on after a push, with a speed in pixels per millisecond. */
export function slideToStop(camera: Camera, right: number, down: number): Motion {
  return (elapsed) => {
    moveBy(camera, right * elapsed, down * elapsed)
    const left = Math.exp(-elapsed / 220)
    right *= left
    down *= left
    return Math.hypot(right, down) > 0.02
  }
}

/** Zooms smoothly, also between the steps of a wheel; at once if the runner prefers reduced motion. */
export function zoomTowards(camera: Camera, zoom: number, right: number, down: number): Motion {
  return (elapsed) => {
    const left = prefersReducedMotion() ? 0 : (zoom - camera.zoom) * Math.exp(-elapsed / 60)
    const isThere = Math.abs(left) < 0.003
    zoomTo(camera, isThere ? zoom : zoom - left, right, down)
    return !isThere
  }
}
