import { flushPromises } from '@vue/test-utils'
import { toast as notices } from 'vue-sonner'
import { expect, test, vi } from 'vitest'
import { markToastHostReady, toast, toastHostEnabled, type ToastFacade } from './toast'

test('notices raised before their list is there all wait for it, and none is lost', async () => {
  const success = vi.spyOn(notices, 'success')
  const undo = { action: { label: '撤销', onClick: () => {} } }
  toast.success('跑鞋已删除', undo)
  toast.success('训练计划已应用到课表')
  expect(toastHostEnabled.value).toBe(true)
  await flushPromises()
  expect(success).not.toHaveBeenCalled()
  markToastHostReady()
  await expect.poll(() => success).toHaveBeenCalledTimes(2)
  // What can be taken back waits longer than anything else.
  expect(success.mock.calls[0]).toEqual(['跑鞋已删除', { duration: 10_000, ...undo }])
})

test('an unknown kind of notice does nothing', async () => {
  const odd = toast as ToastFacade & { shout(text: string): void }
  expect(odd.shout('！')).toBeUndefined()
  await flushPromises()
})
