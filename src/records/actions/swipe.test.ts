/*
 * Feeds made-up touches to the swipe logic and checks which row has moved and how far. Two bare
 * elements serve as rows, and the time and path of each touch are given, so speed and distance are
 * exact. The composable runs inside a mounted component that renders nothing.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, nextTick } from 'vue'
import { useRowSwipe } from './swipe'

/**
 * In pixels; a slow swipe has to pass half of it, 100, to open a row.
 */
const TRAY = 200

function openList() {
  let swipe!: ReturnType<typeof useRowSwipe>
  mount(
    defineComponent(() => {
      swipe = useRowSwipe(
        (target) => (target as HTMLElement).dataset?.row,
        () => TRAY,
      )
      return () => null
    }),
  )
  const rows = ['a', 'b'].map((row) => Object.assign(document.createElement('div'), { textContent: row }))
  for (const row of rows) row.dataset.row = row.textContent!
  document.body.append(...rows)

  /** Swipes over a row. `path` is relative to where the finger starts, `ms` is how long the swipe takes. */
  async function move(rowIndex: number, path: [x: number, y: number][], ms: number) {
    // Holds just the fields that the listeners read.
    const event = (timeStamp: number, x = 0, y = 0) =>
      ({ target: rows[rowIndex], timeStamp, touches: [{ clientX: 300 + x, clientY: 100 + y }] }) as never
    // An open row listens on the document for touches elsewhere, so a real event is needed besides
    // the direct call.
    rows[rowIndex]!.dispatchEvent(new Event('touchstart', { bubbles: true }))
    swipe.onTouchStart(event(1000))
    for (const [x, y] of path) swipe.onTouchMove(event(1000 + ms, x, y))
    swipe.onTouchEnd(event(1000 + ms))
    // Gives the watcher time to add or remove the document's listeners before the next step.
    await nextTick()
    return [swipe.row.value, swipe.offset.value]
  }
  return { swipe, move }
}

const isTouchOnly = (matches: boolean) => vi.stubGlobal('matchMedia', () => ({ matches }))
beforeEach(() => isTouchOnly(true))

// The slow swipes move at about 0.1 pixels per millisecond, below the 0.4 of a flick, so distance
// decides: 120 opens, 90 doesn't. The flick covers 20 in 30 ms, about 0.67, and opens despite its
// length. The tremble stays under 8 both ways. In the last case 12 down outweighs 9 across, so the
// later 150 is ignored.
test.each<[string, [number, number][], number, number]>([
  [
    'slowly over more than half of the tray opens the row',
    [
      [-60, 0],
      [-120, 0],
    ],
    1000,
    -TRAY,
  ],
  [
    'slowly over less than half of the tray doesn’t open the row',
    [
      [-60, 0],
      [-90, 0],
    ],
    1000,
    0,
  ],
  ['a short flick opens the row', [[-20, 0]], 30, -TRAY],
  ['a tremble does nothing', [[-6, 5]], 30, 0],
  [
    'a touch that begins downwards only scrolls the page',
    [
      [-9, 12],
      [-150, 12],
    ],
    300,
    0,
  ],
])('swiping a row: %s', async (_, path, ms, offset) => {
  const { move } = openList()
  expect((await move(0, path, ms))[1]).toBe(offset)
})

test('a press on an open row only closes it, and so does touching another row or scrolling', async () => {
  const { swipe, move } = openList()
  await move(0, [[-150, 0]], 200)
  expect(swipe.takesPress()).toBe(true) // the click that the browser sends after the swipe
  expect(swipe.isOpen.value).toBe(true)
  // The first call used up the swipe, so this one counts as a press of its own and closes the row.
  expect(swipe.takesPress()).toBe(true)
  expect(swipe.isOpen.value).toBe(false)
  expect(swipe.takesPress()).toBe(false)

  await move(0, [[-150, 0]], 200)
  // A touch without movement closes the open row but doesn't become the moved one, so the name
  // stays that of the first row.
  expect(await move(1, [], 50)).toEqual(['a', 0])
  expect(await move(1, [[-150, 0]], 200)).toEqual(['b', -TRAY])
  document.dispatchEvent(new Event('scroll'))
  expect(swipe.isOpen.value).toBe(false)
})

test('rows don’t slide on devices with a mouse', async () => {
  isTouchOnly(false)
  // The touch is dropped at its start, so no row is ever named.
  expect(await openList().move(0, [[-150, 0]], 200)).toEqual([undefined, 0])
})
