import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { useHovering } from './hovering'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function slip() {
  const open = ref(false)
  const { ofTrigger, ofSlip } = effectScope().run(() => useHovering(open, () => true))!
  const mouse = { pointerType: 'mouse' } as PointerEvent
  const enter = () => void (ofTrigger.onPointermove(mouse), vi.advanceTimersByTime(250))
  const leave = () => void (ofTrigger.onPointerleave(mouse), vi.advanceTimersByTime(200))
  const press = () => {
    const event = { stopImmediatePropagation: vi.fn() }
    ofTrigger.onClickCapture(event as unknown as MouseEvent)
    return event.stopImmediatePropagation
  }
  return { open, ofTrigger, ofSlip, enter, leave, press }
}

test('a slip opens under the mouse and goes with it, a press keeps it, and a finger only presses', () => {
  const { open, ofTrigger, enter, leave, press } = slip()
  ofTrigger.onPointermove({ pointerType: 'touch' } as PointerEvent)
  vi.advanceTimersByTime(1000)
  expect(open.value).toBe(false)
  enter()
  expect(open.value).toBe(true)
  leave()
  expect(open.value).toBe(false)
  enter()
  expect(press()).toHaveBeenCalled()
  leave()
  expect(open.value).toBe(true)
  // The next press closes it, as anywhere.
  expect(press()).not.toHaveBeenCalled()
})

test('on the way into it the slip stays, and another takes its place', () => {
  const [one, other] = [slip(), slip()]
  one.enter()
  one.ofTrigger.onPointerleave({ pointerType: 'mouse' } as PointerEvent)
  one.ofSlip.onPointerenter()
  vi.advanceTimersByTime(1000)
  expect(one.open.value).toBe(true)
  other.enter()
  expect([one.open.value, other.open.value]).toEqual([false, true])
})
