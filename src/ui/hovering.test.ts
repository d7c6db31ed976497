/*
 * Drives `useOpenOnHover` with fake timers and bare event objects, without a component. The
 * helpers of `popup` advance the clock by just the delays that the code waits for, 250 ms to open
 * and 200 ms to close.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { useOpenOnHover } from './hovering'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function popup() {
  const open = ref(false)
  // The scope stands in for a component, which `onScopeDispose` would otherwise miss.
  const { ofTrigger, ofPopup } = effectScope().run(() => useOpenOnHover(open, () => true))!
  const mouse = { pointerType: 'mouse' } as PointerEvent
  const enter = () => void (ofTrigger.onPointermove(mouse), vi.advanceTimersByTime(250))
  const leave = () => void (ofTrigger.onPointerleave(mouse), vi.advanceTimersByTime(200))
  const press = () => {
    const event = { stopImmediatePropagation: vi.fn() }
    ofTrigger.onClickCapture(event as unknown as MouseEvent)
    // Whether this spy was called tells if the press was kept from the popup's own click handler.
    return event.stopImmediatePropagation
  }
  return { open, ofTrigger, ofSlip: ofPopup, enter, leave, press }
}

test('a popup opens when the mouse points at its button and closes when the mouse leaves, unless the button was pressed; a finger that moves over the button opens nothing', () => {
  const { open, ofTrigger, enter, leave, press } = popup()
  ofTrigger.onPointermove({ pointerType: 'touch' } as PointerEvent)
  vi.advanceTimersByTime(1000)
  expect(open.value).toBe(false)
  enter()
  expect(open.value).toBe(true)
  leave()
  expect(open.value).toBe(false)
  enter()
  // The popup is open by hover alone, so this press only pins it, and leaving no longer closes it.
  expect(press()).toHaveBeenCalled()
  leave()
  expect(open.value).toBe(true)
  // The next press closes it, as with any popover.
  expect(press()).not.toHaveBeenCalled()
})

test('a popup stays open while the mouse moves into it, and closes when another one opens', () => {
  const [one, other] = [popup(), popup()]
  one.enter()
  // Not `one.leave()`, which would let the 200 ms run out before the mouse reaches the popup.
  one.ofTrigger.onPointerleave({ pointerType: 'mouse' } as PointerEvent)
  one.ofSlip.onPointerenter()
  vi.advanceTimersByTime(1000)
  expect(one.open.value).toBe(true)
  other.enter()
  expect([one.open.value, other.open.value]).toEqual([false, true])
})
