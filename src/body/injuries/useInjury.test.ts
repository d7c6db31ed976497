/*
 * Mounts the real injury form against a sample service and checks what a save does to an injury
 * that was healed elsewhere.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { clientFor } from '../../../tests/support/people'
import { signPageInAs, signPageOut } from '../../../tests/support/client'
import { startService } from '../../../tests/support/service'
import { injuryApi } from '@/lib/api/injuries'
import InjuryForm from './InjuryForm.vue'

test('saving details of an injury that healed meanwhile leaves it healed, and a refusal is not reported as saved', async () => {
  const service = await startService()
  await signPageInAs('runner')
  const [injury] = (await injuryApi.listMine(false)).data!
  const { id } = injury!
  const initial = { ...(await injuryApi.detail(id)).data, note: '' }
  const page = mount(InjuryForm, { props: { initial } })
  // The form is already open, so it still holds the earlier status.
  await injuryApi.updateStatus(id, 'RECOVERED')

  const slider = page.get('[type=range]')
  await slider.setValue('7')
  const phone = clientFor(service, 'runner')
  // Saving takes two requests, because the first one makes the injury active again.
  for (const path of [`/injuries/${id}`, `/injuries/${id}/status`]) {
    // The first round refuses the details. In the second the details are saved and only the status
    // is refused, which leaves the injury open.
    await phone('POST', '/sample/refuse', { path, method: 'PUT', msg: 'x', times: 1 })
    await page.get('form').trigger('submit')
    await expect.poll(() => page.find('[role=alert]').exists()).toBe(true)
    await expect.poll(() => page.find('[role=alert]').text()).toBe('保存失败，请重试')
    expect(page.emitted('saved')).toBeUndefined()
  }

  // This attempt finds an open injury, so it ends as RECOVERED only if the form remembers the
  // healing from before.
  await page.get('form').trigger('submit')
  await expect.poll(() => page.emitted('saved')).toHaveLength(1)
  expect((await injuryApi.detail(id)).data).toMatchObject({ painScore: 7, status: 'RECOVERED' })
  page.unmount()
  await signPageOut()
})
