/*
 * Mounts the privacy components against a started service and checks what the runner sees while
 * requests fail or take long. Each test starts a service, signs the page in, tells the service
 * through its sample routes how to misbehave, and then works the page. Since answers arrive later,
 * expectations on the page poll until they hold. Each test ends by unmounting and signing out,
 * because the component is attached to the shared document.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { clientFor } from '../../../tests/support/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import PrivacyZones from './PrivacyZones.vue'
import SegmentPrivacySettings from './SegmentPrivacySettings.vue'

test('if the privacy zones can’t be read, the runner isn’t told that there are none', async () => {
  const service = await startService()
  const runner = clientFor(service, 'runner')
  await signPageInAs('runner')
  // Has to come before mounting, as the component's first request is the one that must fail.
  await runner('POST', '/sample/refuse', { path: '/segments/privacy-zones', msg: 'internal-error' })
  const page = mount(PrivacyZones, { attachTo: document.body })
  const button = (text: string) => page.findAll('button').find((found) => found.text() === text)

  await expect.poll(() => page.text()).toContain('加载失败，请重试')
  // Means something only after the error has appeared; earlier, the button could be absent just
  // because loading goes on.
  expect(button('设置隐私区')).toBeUndefined()
  // The service must answer normally again before the retry is clicked, or the second attempt
  // would fail too.
  await runner('POST', '/sample/behave', {})
  await button('重试')!.trigger('click')
  await expect.poll(() => Boolean(button('设置隐私区'))).toBe(true)
  page.unmount()
  await signPageOut()
})

test('no switch is shown before the preferences are read', async () => {
  const service = await startService()
  const runner = clientFor(service, 'runner')
  // Stores one value that differs from the others, so that the last expectation shows stored
  // preferences and not a default.
  await runner('PATCH', '/user/display-preferences', { segmentGlobalVisible: false })
  await runner('POST', '/sample/refuse', {
    path: '/user/display-preferences',
    msg: 'internal-error',
    times: 1,
  })
  // The lists below the switches take long to load, so their requests are refused, too.
  await runner('POST', '/sample/refuse', { path: '/segments*', msg: 'internal-error' })
  await signPageInAs('runner')
  const page = mount(SegmentPrivacySettings, { attachTo: document.body })
  const switches = () => page.findAll('[role=switch]').map((one) => one.attributes('aria-checked'))

  // Waits until all three requests have failed, so that the missing switches aren't merely late.
  await expect.poll(() => page.findAll('[role=alert]').length).toBe(3)
  expect(switches()).toEqual([])
  // The first alert belongs to the preferences. Their refusal was meant for one request, so this
  // attempt succeeds.
  await page.find('[role=alert] button').trigger('click')
  await expect.poll(switches).toEqual(['true', 'true', 'false'])
  page.unmount()
  await signPageOut()
})

test('a switch turns only after the service has stored the change, and keeps the keyboard focus; the others can be pressed meanwhile', async () => {
  const runner = clientFor(await startService(), 'runner')
  const stored = async () => {
    const path = '/user/display-preferences'
    return (await runner<{ preferences: object }>('GET', path)).data.preferences
  }
  // Limited to one PATCH, so that reading the preferences still works.
  const next = { path: '/user/display-preferences', method: 'PATCH', times: 1 }
  await signPageInAs('runner')
  const page = mount(SegmentPrivacySettings, { attachTo: document.body })
  const switches = () => page.findAll<HTMLButtonElement>('[role=switch]')
  const shown = () => switches().map((one) => one.attributes('aria-checked'))
  const busy = () => switches().map((one) => one.attributes('aria-disabled') === 'true')
  await expect.poll(shown).toEqual(['true', 'true', 'true'])

  await runner('POST', '/sample/refuse', { ...next, status: 503 })
  const [joins, , isPublic] = switches()
  // A triggered click only dispatches the event and doesn't move the focus, so it is set by hand
  // for the check at the end.
  isPublic!.element.focus()
  await isPublic!.trigger('click')
  // Read straight after the click, while the request is under way: the switch is busy but still
  // shows the old value.
  expect([shown(), busy()]).toEqual([
    ['true', 'true', 'true'],
    [false, false, true],
  ])
  await expect.poll(busy).toEqual([false, false, false])
  expect([shown(), await stored()]).toEqual([
    ['true', 'true', 'true'],
    expect.not.objectContaining({ segmentGlobalVisible: false }),
  ])

  // The delay leaves time to press the other switch while the first change is still pending.
  await runner('POST', '/sample/delay', { ...next, ms: 700 })
  await isPublic!.trigger('click')
  await joins!.trigger('click')
  await expect.poll(shown).toEqual(['false', 'true', 'false'])
  expect(await stored()).toMatchObject({ segmentAutoJoin: false, segmentGlobalVisible: false })
  expect(document.activeElement).toBe(isPublic!.element)
  page.unmount()
  await signPageOut()
})
