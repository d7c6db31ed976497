/*
 * Paints a map once on the given canvas, with no gestures and no redraw loop. The painter's redraw
 * callback is empty, so setting the background and the scene only prepares them, and nothing
 * appears until draw() is called.
 */
import type { MapBackground } from '../background'
import type { MapRouteData, MapViewOptions } from '../map'
import { sceneOf, viewOf } from '../scene'
import { cameraFor, type Camera } from './camera'
import { preparedBackgroundOf } from './land'
import { createMapPainter } from './picture'

/** Draws a map that can't be moved. */
export function drawStillMap(
  pen: CanvasRenderingContext2D,
  { width, height }: { width: number; height: number },
  data: MapRouteData,
  options: MapViewOptions,
  background: MapBackground | null,
) {
  pen.canvas.width = Math.round(width * devicePixelRatio)
  pen.canvas.height = Math.round(height * devicePixelRatio)
  const camera: Camera = { x: 0, y: 0, zoom: options.zoom, width, height }
  const picture = createMapPainter(pen, camera, () => {})
  const scene = sceneOf(data, options)
  // cameraFor needs the canvas size, so the camera starts with it and then takes the result in
  // place, because the painter already holds this object.
  Object.assign(camera, cameraFor(viewOf(data, options, scene.lines).view, camera, picture.toWorld))
  if (background) picture.setLand(preparedBackgroundOf(background))
  picture.setScene(scene)
  picture.draw()
  // Fonts may still be loading.
  if (document.fonts.status === 'loading') {
    void document.fonts.ready.then(() => {
      // This also discards the placed labels, so they are laid out again with the loaded fonts.
      picture.renewInk()
      picture.draw()
    })
  }
}
