// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import type { LngLatPoint } from '../coordinates'
import type { MapRouteData, MapViewOptions } from './map'
import { createController, type MapSurface, type SurfaceOptions } from './controller'

/**
 * Runs the controller's resize callback, as if the map's element had changed size.
 */
let changeSize = () => {}
beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal(
    'ResizeObserver',
    class {
      /**
       * The controller creates its observer at once, so `changeSize` is set before the map has
       * loaded.
       */
      constructor(report: () => void) {
        changeSize = report
      }
      observe() {}
      disconnect() {
        changeSize = () => {}
      }
    },
  )
  // Vitest runs a function returned from `beforeEach` as cleanup after the test.
  return () => vi.useRealTimers()
})

/**
 * The first longitude identifies a line in the log of drawings.
 */
const line = (from: number): LngLatPoint[] => [
  [from, 30],
  [from + 1, 31],
]
const dataOf = (...routes: LngLatPoint[][]): MapRouteData => ({ routes, center: [120, 30] })
const options: MapViewOptions = {
  mapType: 'standard',
  dark: false,
  zoom: 17,
  strokeColor: 'teal',
  strokeWeight: 5,
}

/** A map that records its calls, and loads when the test says so */
function startMap(convert?: MapSurface['convert']) {
  // Calls in the order they were made, so tests can check the sequence as well as the details.
  const told: [string, unknown][] = []
  const note = (what: string) => (detail?: unknown) => void told.push([what, detail])
  let place: SurfaceOptions | undefined
  const surface: MapSurface = {
    convert,
    // Logs each line as its first longitude and its width: `line(2)` with weight 5 becomes `[2,
    // 5]`.
    draw: (scene) => note('draw')(scene.lines.map(({ points, width }) => [points[0]![0], width])),
    // A view that fits routes is logged by their indices, any other by its centre.
    look: (view) => note('look')('routes' in view ? view.routes : view.centre),
    setType: note('type'),
    setDark: note('dark'),
    setCursor: () => {},
    resize: () => {},
    destroy: note('destroy'),
  }
  let load = () => {}
  const loading = new Promise<void>((resolve) => {
    load = resolve
  })
  const map = createController(async () => {
    await loading
    return (given) => {
      place = given
      told.push(['create', given.type])
      return surface
    }
  })
  // `place` is a function because the options don't exist until the surface has been created.
  return { map, told, load, place: () => place! }
}

test('changes made while the map loads are in its first drawing', async () => {
  const { map, told, load } = startMap()
  const mounted = map.mount(document.body, dataOf(line(1)), options)
  // Without a surface, `update` only replaces the wanted data, which `mount` reads once loading is
  // over. Hence one drawing, with `line(2)`.
  await map.update(dataOf(line(2)), options)
  map.setMapType('satellite')
  load()
  await mounted
  expect(told).toEqual([
    ['create', 'satellite'],
    ['draw', [[2, 5]]],
    ['look', [0]],
  ])
})

test('a map that is destroyed while it loads is never created', async () => {
  const { map, told, load } = startMap()
  const mounted = map.mount(document.body, dataOf(line(1)), options)
  map.destroy()
  load()
  await mounted
  // Not even `destroy` is logged, because there was no surface to destroy.
  expect(told).toEqual([])
})

test('a late coordinate conversion neither replaces newer routes nor draws on a destroyed map', async () => {
  const answers: (() => void)[] = []
  const { map, told, load } = startMap(
    (scene) => new Promise((resolve) => answers.push(() => resolve(scene))),
  )
  const mounted = map.mount(document.body, dataOf(line(1)), options)
  load()
  await expect.poll(() => answers.length === 1).toBeTruthy()
  const updates = [map.update(dataOf(line(2)), options), map.update(dataOf(line(3)), options)]
  // Answers the newest of the three drawings first. It is drawn; the two older ones then find that
  // `latestDraw` has moved on and stop. `splice` also empties the list, so the next conversion is
  // at index 0.
  for (const answer of answers.splice(0).reverse()) answer()
  await Promise.all([mounted, ...updates])
  const last = map.update(dataOf(line(4)), options)
  // Destroying raises `latestDraw` and clears the surface, so the conversion answered afterwards
  // draws nothing.
  map.destroy()
  answers[0]!()
  await last
  expect(told.filter(([what]) => what === 'draw')).toEqual([['draw', [[3, 5]]]])
})

test('the map stays where the runner has moved it until there is something else to show', async () => {
  const { map, told, load, place } = startMap()
  load()
  await map.mount(document.body, dataOf(line(1), line(2)), options)
  // Empties the log, so each check sees only the looks since the previous one.
  const looks = () =>
    told
      .splice(0)
      .filter(([what]) => what === 'look')
      .map(([, at]) => at)
  changeSize()
  expect(looks()).toEqual([
    [0, 1],
    [0, 1],
  ])
  place().onMove()
  changeSize()
  // A new colour leaves the view's key unchanged, so the map is redrawn but not moved.
  await map.update({ ...dataOf(line(1), line(2)), routeColors: ['red'] }, options)
  expect(looks()).toEqual([])
  await map.update({ ...dataOf(line(1), line(2)), selectedRouteIndex: 1 }, options)
  changeSize()
  // The selection changes the key, which gives the first look and also clears `hasRunnerMoved`.
  // That is why the resize afterwards looks again.
  expect(looks()).toEqual([[1], [1]])
})

test('a selected route is wider than the others, unless it is the only one', async () => {
  const { map, told, load } = startMap()
  load()
  // A route with fewer than two points isn't drawn, but keeps its index.
  await map.mount(document.body, { ...dataOf([], line(1), line(2)), selectedRouteIndex: 2 }, options)
  await map.update({ ...dataOf(line(1)), selectedRouteIndex: 0 }, options)
  // Index 2 is `line(2)`, since the empty route still counts, and its width grows from 5 to 7.
  // Alone on the map, a selected route stays at 5.
  expect(told.filter(([what]) => what === 'draw').map(([, lines]) => lines)).toEqual([
    [
      [1, 5],
      [2, 7],
    ],
    [[1, 5]],
  ])
})

test('if the pointer moves quickly from one route to the next, null isn’t reported in between', async () => {
  const onHoverRoute = vi.fn<(index: number | null) => void>()
  const { map, load, place } = startMap()
  load()
  await map.mount(document.body, dataOf(line(1), line(2)), { ...options, onHoverRoute })
  place().onHover(0)
  place().onHover(null)
  // One millisecond short of the delay, so the next hover still cancels the waiting null.
  vi.advanceTimersByTime(79)
  place().onHover(1)
  place().onHover(null)
  vi.advanceTimersByTime(80)
  expect(onHoverRoute.mock.calls).toEqual([[0], [1], [null]])
})
