// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { deferWhileTouching } from './touch-hold'

const pointer = (pointerType: string) => new PointerEvent('pointer', { pointerType })

test('what was acquired for a touch is released once the last finger or pen is lifted', () => {
  const letGo = vi.fn<() => void>()
  const acquire = vi.fn<() => () => void>(() => letGo)
  const gate = deferWhileTouching(acquire)

  gate.onPointerDown(pointer('mouse'))
  gate.release()
  expect(acquire).not.toHaveBeenCalled()

  // Finger and pen share one hold. Lifting the finger leaves the pen holding, and the `touch`
  // pointer event is ignored.
  gate.onTouchStart()
  gate.onPointerDown(pointer('pen'))
  gate.onTouchEnd()
  gate.onPointerUp(pointer('touch'))
  expect(letGo).not.toHaveBeenCalled()
  gate.onPointerUp(pointer('pen'))
  expect([acquire, letGo].map((call) => call.mock.calls.length)).toEqual([1, 1])

  // An early `release` already lets go, so the touch end that follows finds nothing held and the
  // counts stay at two.
  gate.onTouchStart()
  gate.release()
  gate.onTouchEnd()
  expect([acquire, letGo].map((call) => call.mock.calls.length)).toEqual([2, 2])
})
