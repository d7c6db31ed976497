import { whenIdle } from '@/lib/when-idle'
import type { LngLatPoint } from '../../coordinates'
import { loadMapBackground } from '../background'
import type { MapPlace, MapSurface } from '../steering'
import { cameraFor, toPixels, type Camera } from './camera'
import { createFrames } from './frames'
import { createGestureNote } from './gesture-note'
import { takeInHand } from './gestures'
import { isLandReady, landOf } from './land'
import { flyTo } from './motion'
import { createPicture } from './picture'

/** Our own map: paper, the streets and waters of the background file, and the run as its only colour. */
export function createPaperMap(place: MapPlace): MapSurface {
  const { element } = place
  const canvas = document.createElement('canvas')
  canvas.className = 'absolute inset-0 size-full'
  const pen = canvas.getContext('2d')
  if (!pen) throw new Error('There is nothing to draw a map on')
  const cursorDot = document.createElement('i')
  cursorDot.className =
    'pointer-events-none absolute -top-2 -left-2 size-4 rounded-full border-[0.17rem] border-background bg-brand'
  element.append(canvas, cursorDot)

  const camera: Camera = { x: 0, y: 0, zoom: place.zoom, width: 0, height: 0 }
  let cursor: LngLatPoint | null = null
  const { redraw, ride, stop } = createFrames(draw)
  const picture = createPicture(pen, camera, redraw)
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
    cursorDot.style.transform = `translate(${right}px, ${down}px)`
  }

  /** Answers whether that is another size than before. */
  function fit(): boolean {
    const { clientWidth: width, clientHeight: height } = element
    if (width === camera.width && height === camera.height) return false
    Object.assign(camera, { width, height })
    canvas.width = Math.round(width * devicePixelRatio)
    canvas.height = Math.round(height * devicePixelRatio)
    return true
  }

  function resize() {
    // A canvas of another size is empty until it is drawn.
    if (fit()) draw()
  }

  const letGo = place.isFixed
    ? () => {}
    : takeInHand({
        element,
        camera,
        onMove(motion) {
          place.onMove()
          ride(motion ?? null)
        },
        onPress(...at) {
          const route = picture.routeAt(...at)
          if (route !== null) place.onSelect(route)
        },
        onPoint(at) {
          const route = at && picture.routeAt(...at)
          if (!picture.hover(route)) return
          element.style.cursor = route === null ? '' : 'pointer'
          place.onHover(route)
        },
        onScroll: createGestureNote(element),
      })

  fit()
  void loadMapBackground().then((background) => {
    if (!background) return
    const lay = () => picture.setLand(landOf(background))
    // The route is there, and what is written beside the map comes before the ground.
    if (isLandReady(background)) lay()
    else whenIdle(lay)
  })
  document.fonts.addEventListener('loadingdone', picture.renewInk)

  return {
    draw: picture.setScene,
    look(view, { atOnce }) {
      const next = cameraFor(view, camera, picture.toWorld)
      if (!atOnce) return ride(flyTo(camera, next))
      // Each map is told its size once more when it has just been drawn.
      if (next.x === camera.x && next.y === camera.y && next.zoom === camera.zoom) return
      Object.assign(camera, next)
      ride(null)
    },
    setType(type) {
      const [x, y] = picture.toWorld(place.centre)
      picture.setType(type)
      const [nextX, nextY] = picture.toWorld(place.centre)
      camera.x += nextX - x
      camera.y += nextY - y
      ride(null)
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
      // What still arrives finds nothing to draw on.
      camera.width = 0
    },
  }
}
