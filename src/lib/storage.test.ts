// @vitest-environment happy-dom
import { nextTick, ref, watchEffect } from 'vue'
import { expect, test, vi } from 'vitest'
import { readStored, useStored, writeStored } from './storage'

/**
 * Stands in for a component's `validate`: null and anything that isn't a number become 0, so an
 * expected 0 below means that nothing usable was stored.
 */
const asCount = (stored: unknown) => (typeof stored === 'number' ? stored : 0)

test('a stored value is read back, and invalid JSON counts as no value', () => {
  const count = useStored('klvr.planRatingDeclinedUpTo', asCount)
  count.value = 3
  expect(useStored('klvr.planRatingDeclinedUpTo', asCount).value).toBe(3)
  writeStored('klvr.planRatingDeclinedUpTo', '{not json')
  expect(useStored('klvr.planRatingDeclinedUpTo', asCount).value).toBe(0)
})

test('if a value is stored for each runner, the current runner’s is used, and changes from another tab arrive', async () => {
  const runner = ref(1)
  const count = useStored(() => `klvr.startup.claim-days.${runner.value}`, asCount)
  // Each `nextTick` below lets the effect run once; without them, several changes would merge into
  // one entry.
  const seen: number[] = []
  watchEffect(() => seen.push(count.value))
  count.value = 5
  await nextTick()
  runner.value = 2
  await nextTick()
  // Browsers send a `storage` event only to other tabs, so the write alone leaves the ref
  // unchanged and the event is dispatched by hand.
  writeStored('klvr.startup.claim-days.2', '8')
  window.dispatchEvent(new StorageEvent('storage', { key: 'klvr.startup.claim-days.2' }))
  await nextTick()
  // First runner 1 without a value, then the 5 set here, then runner 2 without a value, then its
  // 8.
  expect(seen).toEqual([0, 5, 0, 8])
})

test('a value still works on this page if storage is full or blocked', () => {
  const refuse = () => {
    throw new DOMException('full', 'QuotaExceededError')
  }
  vi.stubGlobal('localStorage', { getItem: refuse, setItem: refuse })
  const count = useStored('klvr.planRatingDeclinedUpTo', asCount)
  count.value = 3
  expect(count.value).toBe(3)
  expect(readStored('klvr.planRatingDeclinedUpTo')).toBeNull()
})
