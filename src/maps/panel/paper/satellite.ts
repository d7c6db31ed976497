import { clamp } from '@/lib/checks'
import { satelliteTileUrl } from '../../satellite-tiles'
import { TILE_SIZE } from '../../world-pixels'
import { viewportOf, type Camera } from './camera'

const LOWEST_ZOOM = 3
const HIGHEST_ZOOM = 18
const KEPT_TILES = 300

/** Returns a function that draws the visible tiles. `onLoad` is called when another tile has loaded. */
export function createSatelliteLayer(onLoad: () => void) {
  const tiles = new Map<string, HTMLImageElement>()

  function tile(column: number, row: number, zoom: number, load: boolean): HTMLImageElement | null {
    const href = satelliteTileUrl(column, row, zoom)
    let image = tiles.get(href)
    if (!image && load) {
      image = new Image()
      image.referrerPolicy = 'no-referrer'
      image.addEventListener('load', onLoad)
      image.src = href
    }
    if (!image) return null
    // Moves the tile to the end, because the first ones are removed when there are too many.
    tiles.delete(href)
    tiles.set(href, image)
    if (tiles.size > KEPT_TILES) tiles.delete(tiles.keys().next().value!)
    return image.complete && image.naturalWidth ? image : null
  }

  return (pen: CanvasRenderingContext2D, camera: Camera) => {
    const zoom = clamp(Math.round(camera.zoom), LOWEST_ZOOM, HIGHEST_ZOOM)
    const { scale, left, top } = viewportOf(camera)
    const count = 2 ** zoom
    const side = TILE_SIZE / count
    for (let column = Math.floor(left / side); column * side < left + camera.width / scale; column++) {
      for (let row = Math.max(0, Math.floor(top / side)); row * side < top + camera.height / scale; row++) {
        if (row >= count) break
        const wrapped = ((column % count) + count) % count
        const [right, down] = [(column * side - left) * scale, (row * side - top) * scale]
        // Until a tile has loaded, the matching part of a coarser one is shown, if that has loaded.
        for (let up = 0; up <= Math.min(4, zoom - LOWEST_ZOOM); up++) {
          const image = tile(wrapped >> up, row >> up, zoom - up, up === 0)
          if (!image) continue
          const part = TILE_SIZE / 2 ** up
          const [partX, partY] = [(wrapped % 2 ** up) * part, (row % 2 ** up) * part]
          const size = side * scale + 0.6
          pen.drawImage(image, partX, partY, part, part, right, down, size, size)
          break
        }
      }
    }
  }
}
