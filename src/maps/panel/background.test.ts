/*
 * Checks that the background is cached only after a successful load, and that parsing drops
 * unusable entries without rejecting the whole file.
 */
import { expect, test } from 'vitest'
import { startService } from '../../../tests/support/service'
import { loadMapBackground, parseBackground } from './background'

test('once the map’s background has loaded, it is reused; after a failure, it is loaded again', async () => {
  const { url } = await startService()
  const refuse = { method: 'POST', body: JSON.stringify({ path: '/map-background', status: 503, times: 1 }) }
  // Only one request is refused, so the first load gives null and the next one succeeds.
  await fetch(`${url}/api/sample/refuse`, refuse)
  expect(await loadMapBackground()).toBeNull()

  const city = await loadMapBackground()
  expect(city?.places.map(({ name }) => name)).toContain('江北公园')
  // A river has two banks, a lake one closed shore.
  expect(city?.water.map((shores) => shores.length)).toEqual([2, 1])
  const layers = ['avenues', 'streets', 'lanes', 'paths', 'bridges', 'parks', 'contours'] as const
  expect(layers.filter((layer) => !city?.[layer].length)).toEqual([])
  // `toBe` compares identity: the second call must return the same object, not an equal copy.
  expect(await loadMapBackground()).toBe(city)
})

test('invalid entries in the background file are ignored', () => {
  const line = '_p~iF~ps|U_ulLnnqC'
  const background = parseBackground({
    streets: [line, '', 7, null],
    lanes: 'none',
    water: [[line], [], 'sea', [3]],
    places: [['湖', 117.4, 30.8], ['山'], 'x'],
  })
  expect(background.streets).toEqual([
    [
      [-120.2, 38.5],
      [-120.95, 40.7],
    ],
  ])
  expect(background.lanes).toEqual([])
  // `'sea'` counts as an empty list and `[3]` keeps no line, so both disappear along with `[]`.
  expect(background.water).toHaveLength(1)
  expect(background.places).toEqual([{ name: '湖', position: [117.4, 30.8] }])
  expect(parseBackground(null).parks).toEqual([])
})
