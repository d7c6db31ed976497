/*
 * Feeds sequences of gestures through `applyGesture` and checks where the strip ends up. With
 * columns 100 pixels wide, column 10 rests at position 1000. Times are plain numbers in
 * milliseconds, so the tests need neither a page nor a clock.
 */
import { expect, test } from 'vitest'
import { applyGesture, dragStepCount, restingDrag, type Drag, type Gesture } from './drag'

const strip = { step: 100, last: 20, farthestFlick: 3 }
const run = (from: Drag, ...gestures: Gesture[]) =>
  gestures.reduce((drag, gesture) => applyGesture(drag, gesture, strip), from)
const take = (x: number, position: number): Gesture => ({ kind: 'take', x, time: 0, position })
const move = (x: number, time: number): Gesture => ({ kind: 'move', x, time })
const letGo = (time: number): Gesture => ({ kind: 'let-go', time })

/** Each drag begins at x = 300, with column 10 in front. The first move only distinguishes it from a tap. */
test.each([
  { what: 'a tap moves nothing', moves: [[303, 10]], end: 20, front: 10 },
  {
    what: 'less than half a column springs back',
    moves: [
      [310, 10],
      [350, 400],
    ],
    end: 900,
    front: 10,
  },
  {
    what: 'more than half a column goes on to the next',
    moves: [
      [290, 10],
      [215, 400],
    ],
    end: 900,
    front: 11,
  },
  {
    what: 'a quick flick goes on for several columns',
    moves: [
      [290, 10],
      [260, 30],
    ],
    end: 35,
    front: 13,
  },
  {
    what: 'a finger that rests before it lifts doesn’t flick',
    moves: [
      [290, 10],
      [260, 30],
    ],
    end: 300,
    front: 10,
  },
])('dragging a strip: $what', ({ moves, end, front }) => {
  // For the quick flick, the speed is (260 - 290) / (30 - 10) = -1.5 pixels per millisecond. That
  // projects to 390 pixels, or about 4 columns, which the limit cuts to 3: column 13. Lifting at
  // 300 instead is 270 ms after the last move, so the speed no longer counts.
  const drag = run(
    restingDrag(10, strip),
    take(300, 1000),
    ...moves.map(([x, time]) => move(x!, time!)),
    letGo(end),
  )
  expect(drag.front).toBe(front)
  expect(drag.position).toBe(front * 100)
})

test('a strip pulled beyond its end follows only partly and springs back', () => {
  // The move to 110 only starts the drag and becomes its grip. The next one pulls 100 pixels
  // beyond the start, of which the strip follows 30.
  const pulled = run(restingDrag(0, strip), take(100, 0), move(110, 10), move(210, 500))
  expect(pulled.position).toBe(-30)
  expect(run(pulled, letGo(900)).front).toBe(0)
})

test('a moving strip is caught where it is on the screen', () => {
  const leaving = run(restingDrag(10, strip), { kind: 'go', front: 12 })
  expect(leaving).toMatchObject({ phase: 'settling', position: 1200 })
  // The drag counts from 1130, where the strip was seen, not from its target 1200: 1130 + 290 -
  // 280 = 1140. Since `front` is already 12, letting go 60 pixels short of it goes back to 11.
  const caught = run(leaving, take(300, 1130), move(290, 10), move(280, 400))
  expect(caught.position).toBe(1140)
  expect(run(caught, letGo(900)).front).toBe(11)
})

test.each([
  [[-100], 11],
  [[-60, -120], 11],
  [[30], 10],
])('after the wheel has been turned to %o pixels, column %d is in front', (turns, front) => {
  // The turns are totals since the wheel was taken, not increments. Letting go at `Infinity` rules
  // out a flick, so only the distance counts.
  const wheel: Gesture = { kind: 'take', x: 0, time: 0, position: 2000, isWheel: true }
  const wide = { ...strip, step: 200 }
  const turned = [wheel, ...turns.map((x, at) => move(x, at + 1)), letGo(Infinity)]
  expect(
    turned.reduce((drag, gesture) => applyGesture(drag, gesture, wide), restingDrag(10, wide)).front,
  ).toBe(front)
})

// Dividing by a width of 0 would give infinity, which the limit would turn into 3 steps; the
// result must be 0.
test('a flick moves a strip by three columns at most', () =>
  expect([dragStepCount(0.4, 50), dragStepCount(-9, 50), dragStepCount(1, 0)]).toEqual([2, -3, 0]))
