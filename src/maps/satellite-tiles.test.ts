/*
 * Checks the choice of zoom, frame and tiles for a route. Most tracks lie on the equator, where
 * `wide` turns pixels at zoom 17 into degrees, so that the expected sizes can be worked out by
 * hand. The zoom and tile numbers are read back from the tile addresses, because the layout
 * doesn't contain them.
 */
import { expect, test, vi } from 'vitest'
import type { TrackPoint } from './polyline'
import { routeTileLayout, satelliteTileUrl, satelliteViewOf } from './satellite-tiles'
import { lngLatToWorldPixel } from './world-pixels'

// Must run before the imports: the list of tile servers is built once, when the module is loaded.
vi.hoisted(() =>
  vi.stubEnv('VITE_SATELLITE_TILE_URLS', 'https://t1.test https://t2.test https://t3.test https://t4.test'),
)

/** How many degrees on the equator are `pixels` wide at the highest zoom */
const wide = (pixels: number) => (pixels * 360) / (256 * 2 ** 17)
/**
 * Without duplicates, so a single entry means that the tiles share one zoom.
 */
const zoomsOf = (layout: ReturnType<typeof routeTileLayout>) => [
  ...new Set(layout!.tiles.map(({ href }) => Number(new URL(href).searchParams.get('z')))),
]

test.each<[string, TrackPoint[], number | undefined, number, number]>([
  [
    'a few steps',
    [
      [0, 0],
      [0, wide(6)],
    ],
    undefined,
    17,
    33.3,
  ],
  [
    'laps on a track',
    [
      [0, 0],
      [0, wide(144)],
    ],
    undefined,
    17,
    200,
  ],
  [
    'a long run',
    [
      [0, 0],
      [0, wide(288)],
    ],
    undefined,
    16,
    200,
  ],
  [
    'a route with much room around it',
    [
      [0, 0],
      [0, wide(100)],
    ],
    45,
    17,
    500,
  ],
  [
    'a flight',
    [
      [0, -150],
      [0, 150],
    ],
    undefined,
    3,
    2370.4,
  ],
])('the satellite picture of %s has the zoom $3 and is $4 pixels wide', (_, points, padding, zoom, side) => {
  const layout = routeTileLayout(points, padding)!
  expect(zoomsOf(layout)).toEqual([zoom])
  expect(layout.viewBox).toBe(`0 0 ${side.toFixed(1)} ${side.toFixed(1)}`)
})

test('tiles cover the whole frame, at the route’s position', () => {
  // The route extends 72 pixels to both sides of a corner where four tiles meet, in a frame of 200.
  const layout = routeTileLayout([
    [0, -wide(72)],
    [0, wide(72)],
  ])!
  expect(layout).toMatchObject({
    points: '28,100 172,100',
    start: { x: 28, y: 100 },
    startRadius: 5.2,
    length: 144,
  })
  // Zoom 17 has 2 ** 17 columns and rows, so the tile with this number begins at the middle of the
  // map. That corner is at 100 in the frame, and the tile before it starts at 100 - 256 = -156.
  const edge = 2 ** 16
  expect(layout.tiles).toEqual([
    { href: satelliteTileUrl(edge - 1, edge - 1, 17), x: -156, y: -156 },
    { href: satelliteTileUrl(edge - 1, edge, 17), x: -156, y: 100 },
    { href: satelliteTileUrl(edge, edge - 1, 17), x: 100, y: -156 },
    { href: satelliteTileUrl(edge, edge, 17), x: 100, y: 100 },
  ])
})

test('tiles continue beyond the 180th meridian, but not beyond the poles', () => {
  const { tiles } = routeTileLayout([
    [0, 179],
    [0, 179.9],
  ])!
  const columns = new Map(tiles.map(({ href, x }) => [Number(new URL(href).searchParams.get('x')), x]))
  const last = Math.max(...columns.keys())
  // Column 0 follows the last one without a gap; positions are rounded to tenths, hence the loose
  // comparison.
  expect(columns.get(0)).toBeCloseTo(columns.get(last)! + 256, 0)
  // Latitude 89 is projected above the map's upper edge, where there are no rows.
  const atThePole = routeTileLayout([
    [89, 0],
    [89, 1],
  ])!
  expect(atThePole.tiles.every(({ href }) => !href.includes('y=-'))).toBe(true)
  // At 90 degrees the logarithm would be infinite if the sine weren't clamped.
  expect(lngLatToWorldPixel(0, 90, 3).every(Number.isFinite)).toBe(true)
})

test('in China the route is converted to the map’s coordinates', () => {
  const [x, y] = lngLatToWorldPixel(116.40324, 39.9094, 17)
  const { tiles, start } = routeTileLayout([
    [39.908, 116.397],
    [39.909, 116.397],
  ])!
  const { searchParams } = new URL(tiles[0]!.href)
  // A tile's column times 256, less its place in the frame, is the frame's left edge on the world
  // map; adding the start gives the route's world pixel. The precision of -1 allows a difference
  // of 5 pixels, while the unconverted longitude would be about 580 off.
  expect(Number(searchParams.get('x')) * 256 + start.x - tiles[0]!.x).toBeCloseTo(x, -1)
  expect(Number(searchParams.get('y')) * 256 + start.y - tiles[0]!.y).toBeCloseTo(y, -1)
})

test('tiles are spread over four servers; a single position has no picture', () => {
  // The server is chosen by (x + y) % 4, so a tile keeps its address and can be cached.
  expect(satelliteTileUrl(0, 0, 3)).toBe('https://t1.test/appmaptile?style=6&x=0&y=0&z=3')
  expect(satelliteTileUrl(1, 2, 3)).toMatch('https://t4.test/')
  expect(satelliteTileUrl(3, 1, 3)).toMatch('https://t1.test/')
  expect(satelliteViewOf('_p~iF~ps|U')).toBeNull()
})
