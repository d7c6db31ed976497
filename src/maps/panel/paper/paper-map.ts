/*
 * Shows a map on a canvas and returns the handle through which its owner changes it. One camera
 * object is shared by the painter, the gestures and the cursor dot, so a change of view is written
 * into that object and followed by a motion or a redraw. The painter holds the scene and the
 * background and asks for a redraw when either is replaced. The cursor dot is an element above the
 * canvas, so it can move without the map being painted again.
 */
import { whenIdle } from '@/lib/when-idle'
import type { LngLatPoint } from '../../coordinates'
import { loadMapBackground } from '../background'
import type { MapSurface, SurfaceOptions } from '../controller'
import { cameraFor, toPixels, type Camera } from './camera'
import { createRedrawLoop } from './frames'
import { createGestureNote } from './gesture-note'
import { listenToGestures } from './gestures'
import { isBackgroundPrepared, preparedBackgroundOf } from './land'
import { flyTo } from './motion'
import { createMapPainter } from './picture'

/** Our own map: blank paper with the streets and waters of the background file, or satellite tiles. */
export function createPaperMap(place: SurfaceOptions): MapSurface {
  const { element } = place
  const canvas = document.createElement('canvas')
  canvas.className = 'absolute inset-0 size-full'
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('There is nothing to draw a map on')
  const cursorDot = document.createElement('i')
  cursorDot.className =
    'pointer-events-none absolute -top-2 -left-2 size-4 rounded-full border-[0.17rem] border-background bg-brand'
  element.append(canvas, cursorDot)

  // The size stays 0 until fit() measures the element, and draw() paints nothing until then.
  // Change this object in place: the painter and the gestures hold the same one.
  const camera: Camera = { x: 0, y: 0, zoom: place.zoom, width: 0, height: 0 }
  let cursor: LngLatPoint | null = null
  const { redraw, startMotion, stop } = createRedrawLoop(draw)
  const picture = createMapPainter(pen, camera, redraw)
  // The type must be set before the centre is converted, because toWorld shifts positions for
  // satellite tiles only.
  picture.setType(place.type)
  ;[camera.x, camera.y] = picture.toWorld(place.centre)

  function draw() {
    if (!camera.width || !camera.height) return
    picture.draw()
    moveCursor()
  }

  function moveCursor() {
    cursorDot.hidden = !cursor
    if (!cursor) return
    const [right, down] = toPixels(camera, ...picture.toWorld(cursor))
    // The dot's classes pull it up and left by half its size, so this puts its centre on the
    // position, not its corner.
    cursorDot.style.transform = `translate(${right}px, ${down}px)`
  }

  /** Returns whether the size has changed. */
  function fit(): boolean {
    const { clientWidth: width, clientHeight: height } = element
    if (width === camera.width && height === camera.height) return false
    Object.assign(camera, { width, height })
    // The canvas counts device pixels, the camera CSS pixels: a width of 300 at a ratio of 2 gives
    // 600, and the painter scales by 600 / 300 when it draws.
    canvas.width = Math.round(width * devicePixelRatio)
    canvas.height = Math.round(height * devicePixelRatio)
    return true
  }

  function resize() {
    // Resizing a canvas clears it.
    if (fit()) draw()
  }

  // A fixed map gets an empty function, so destroy() can call letGo in both cases.
  const letGo = place.isFixed
    ? () => {}
    : listenToGestures({
        element,
        camera,
        onMove(motion) {
          place.onMove()
          startMotion(motion ?? null)
        },
        onPress(...at) {
          const route = picture.routeAt(...at)
          if (route !== null) place.onSelect(route)
        },
        onPoint(at) {
          // Without a position the route is null too, which ends the highlight.
          const route = at && picture.routeAt(...at)
          // The pointer moves far more often than the route below it changes, so the rest runs
          // only on a change.
          if (!picture.hover(route)) return
          element.style.cursor = route === null ? '' : 'pointer'
          place.onHover(route)
        },
        onScroll: createGestureNote(element),
      })

  fit()
  void loadMapBackground().then((background) => {
    if (!background) return
    const lay = () => picture.setLand(preparedBackgroundOf(background))
    // Preparing the background takes a while, so the page finishes its other work first.
    if (isBackgroundPrepared(background)) lay()
    else whenIdle(lay)
  })
  // destroy() has to pass this same function to remove the listener, so don't wrap it in a new
  // one.
  document.fonts.addEventListener('loadingdone', picture.renewInk)

  return {
    draw: picture.setScene,
    look(view, { atOnce }) {
      const next = cameraFor(view, camera, picture.toWorld)
      if (!atOnce) return startMotion(flyTo(camera, next))
      // Right after the first drawing, the controller asks for the same view again.
      if (next.x === camera.x && next.y === camera.y && next.zoom === camera.zoom) return
      Object.assign(camera, next)
      startMotion(null)
    },
    setType(type) {
      // The two map types put the same place at slightly different world coordinates. The shift is
      // measured at the centre and added to the camera: if the centre goes from 100 to 100.3, a
      // camera at 120 goes to 120.3 and still shows about the same ground.
      const [x, y] = picture.toWorld(place.centre)
      picture.setType(type)
      const [nextX, nextY] = picture.toWorld(place.centre)
      camera.x += nextX - x
      camera.y += nextY - y
      startMotion(null)
    },
    setDark: () => picture.renewInk(),
    setCursor(position) {
      cursor = position
      moveCursor()
    },
    resize,
    destroy() {
      stop()
      letGo()
      document.fonts.removeEventListener('loadingdone', picture.renewInk)
      element.replaceChildren()
      // Without a width, late answers no longer draw anything.
      camera.width = 0
    },
  }
}
