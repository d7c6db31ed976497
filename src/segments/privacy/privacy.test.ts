import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { callsOf } from '../../../tests/support/people.ts'
import { signInPage, signOutPage } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import PrivacyZones from './PrivacyZones.vue'
import SegmentPrivacySettings from './SegmentPrivacySettings.vue'

test('zones that could not be read are not shown as none', async () => {
  const service = await startService()
  const runner = callsOf(service, 'runner')
  await signInPage('runner')
  await runner('POST', '/sample/refuse', { path: '/segments/privacy-zones', msg: 'internal-error' })
  const page = mount(PrivacyZones, { attachTo: document.body })
  const button = (text: string) => page.findAll('button').find((found) => found.text() === text)

  await expect.poll(() => page.text()).toContain('加载失败，请重试')
  expect(button('设置隐私区')).toBeUndefined()
  await runner('POST', '/sample/behave', {})
  await button('重试')!.trigger('click')
  await expect.poll(() => Boolean(button('设置隐私区'))).toBe(true)
  page.unmount()
  await signOutPage()
})

test('what is shared stands on no switch before it is read', async () => {
  const service = await startService()
  const runner = callsOf(service, 'runner')
  await runner('PATCH', '/user/display-preferences', { segmentGlobalVisible: false })
  await runner('POST', '/sample/refuse', {
    path: '/user/display-preferences',
    msg: 'internal-error',
    times: 1,
  })
  // What stands below them takes long.
  await runner('POST', '/sample/refuse', { path: '/segments*', msg: 'internal-error' })
  await signInPage('runner')
  const page = mount(SegmentPrivacySettings, { attachTo: document.body })
  const switches = () => page.findAll('[role=switch]').map((one) => one.attributes('aria-checked'))

  await expect.poll(() => page.findAll('[role=alert]').length).toBe(3)
  expect(switches()).toEqual([])
  await page.find('[role=alert] button').trigger('click')
  await expect.poll(switches).toEqual(['true', 'true', 'false'])
  page.unmount()
  await signOutPage()
})
