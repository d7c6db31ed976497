/*
 * Drives the toast proxy against the real vue-sonner module, with a spy in place of its success
 * method. The ready signal stays given once sent, so the second test no longer has to wait.
 */
import { flushPromises } from '@vue/test-utils'
import { toast as sonner } from 'vue-sonner'
import { expect, test, vi } from 'vitest'
import { markToastHostReady, toast, toastHostEnabled, type ToastFacade } from './toast'

test('toasts that are raised before their host has loaded wait for it, and none is lost', async () => {
  const success = vi.spyOn(sonner, 'success')
  const undo = { action: { label: '撤销', onClick: () => {} } }
  toast.success('跑鞋已删除', undo)
  toast.success('训练计划已应用到课表')
  expect(toastHostEnabled.value).toBe(true)
  await flushPromises()
  // Settled promises alone don't release the toasts: both still wait for the ready signal or the
  // 2-second limit.
  expect(success).not.toHaveBeenCalled()
  markToastHostReady()
  await expect.poll(() => success).toHaveBeenCalledTimes(2)
  // A toast with an undo button stays longer.
  expect(success.mock.calls[0]).toEqual(['跑鞋已删除', { duration: 10_000, ...undo }])
})

test('an unknown kind of toast does nothing', async () => {
  const odd = toast as ToastFacade & { shout(text: string): void }
  expect(odd.shout('！')).toBeUndefined()
  await flushPromises()
})
