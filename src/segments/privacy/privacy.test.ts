import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { callsOf } from '../../../tests/support/people.ts'
import { signInPage, signOutPage } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import PrivacyZones from './PrivacyZones.vue'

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
