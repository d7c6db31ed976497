// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { markSignedIn, markSignedOut } from '@/lib/session'
import { useShareCapture } from './useShareCapture'

/** happy-dom can't draw: the test finishes the drawing with a canvas of its own. */
const drawing = vi.hoisted(() => ({ finish: null as ((canvas: unknown) => void) | null }))
vi.mock('modern-screenshot', () => ({
  createContext: async () => ({}),
  // The promise stays pending until the test calls `finish`, which leaves time to change the
  // runner in the middle of a drawing.
  domToCanvas: () => new Promise((resolve) => (drawing.finish = resolve)),
}))
const canvas = {
  getContext: () => ({ fillRect() {} }),
  toBlob: (take: (picture: Blob) => void) => take(new Blob(['x'])),
}

test('a picture that is still being drawn when its runner signs out isn’t offered to the next one', async () => {
  const { shareImage, exporting } = useShareCapture()
  // This comes before `shareImage`, which remembers the runner as soon as it is called.
  markSignedIn(1001)
  const shared = shareImage(() => document.body, '海报.png', '海报')
  // The drawing starts a few ticks after the call; until then `finish` is null and couldn't be
  // called below.
  await expect.poll(() => drawing.finish).not.toBeNull()
  markSignedOut()
  markSignedIn(1002)
  drawing.finish!(canvas)
  await expect(shared).rejects.toThrow('runner-gone')
  expect(exporting.value).toBe(false)
})
