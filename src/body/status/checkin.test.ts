import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { callsOf } from '../../../tests/support/people'
import { signInPage, signOutPage } from '../../../tests/support/client'
import { watchRequests } from '../../../tests/support/requests'
import { startService } from '../../../tests/support/service'
import { injuryApi } from '@/lib/api/injuries'
import { statusApi } from '@/lib/api/status'
import BodyStatusCheckin from './BodyStatusCheckin.vue'

test('what hurts today is written down once, though both answers are lost and the page is read again', async () => {
  const service = await startService()
  await signInPage('runner')
  const loseAnswer = (path: string) =>
    callsOf(service, 'runner')('POST', '/sample/cut', { path, method: 'POST', times: 1 })
  const sent: string[] = []
  watchRequests((line) => void (line.startsWith('POST') && sent.push(line)))
  const known = (await injuryApi.listMine(false)).data!.length

  async function open() {
    const { data: status } = await statusApi.mine()
    const page = mount(BodyStatusCheckin, { props: { status }, attachTo: document.body })
    const press = (name: string) =>
      page
        .findAll('button')
        .find((button) => [button.text(), button.attributes('aria-label')].includes(name))!
        .trigger('click')
    return { page, press, save: () => page.get('form').trigger('submit') }
  }

  const first = await open()
  await first.press('有伤在身')
  await first.press('别处也疼')
  await first.press('左小腿')
  await loseAnswer('/injuries')
  await first.save()
  await expect.poll(() => first.page.find('[role=alert]').exists()).toBe(true)
  first.page.unmount()

  const again = await open()
  await loseAnswer('/status/checkins')
  await again.save()
  await expect.poll(() => sent).toContain('POST /status/checkins')
  await expect.poll(() => again.page.get('[type=submit]').attributes('disabled')).toBeUndefined()
  expect(again.page.emitted('saved')).toBeUndefined()
  await again.save()
  await expect.poll(() => again.page.emitted('saved')).toHaveLength(1)

  expect(sent).toEqual(['POST /injuries', 'POST /status/checkins'])
  const injuries = (await injuryApi.listMine(false)).data!
  expect(injuries).toHaveLength(known + 1)
  expect(injuries.filter(({ bodySite }) => bodySite === '左小腿')).toHaveLength(1)
  again.page.unmount()
  await signOutPage()
})
