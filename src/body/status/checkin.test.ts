/*
 * Mounts the check-in components against a test service and checks both what they emit and what
 * the service has stored. The tests sign in as the same sample runner and press buttons found
 * anywhere in the document, so each test unmounts its component and signs out before it ends.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { clientFor } from '../../../tests/support/people'
import { signPageInAs, signPageOut } from '../../../tests/support/client'
import { watchRequests } from '../../../tests/support/requests'
import { startService } from '../../../tests/support/service'
import { injuryApi } from '@/lib/api/injuries'
import { statusApi } from '@/lib/api/status'
import BodyStatusCheckin from './BodyStatusCheckin.vue'
import CheckinDialog from './CheckinDialog.vue'

async function press(name: string) {
  // A function, so that every poll and the click itself search the current DOM; an element kept
  // from earlier could have been replaced by a rerender.
  const button = () =>
    [...document.querySelectorAll('button')].find((one) =>
      [one.textContent!.trim(), one.getAttribute('aria-label')].includes(name),
    )
  await expect.poll(button).toBeTruthy()
  button()!.click()
  await nextTick()
}

test('a new pain is recorded only once, even if the service’s answers are lost', async () => {
  const service = await startService()
  await signPageInAs('runner')
  const loseAnswer = (path: string) =>
    clientFor(service, 'runner')('POST', '/sample/cut', { path, method: 'POST', times: 1 })
  // Only POSTs are collected, so reads before or after saving don't affect the comparison below.
  const sent: string[] = []
  watchRequests((line) => void (line.startsWith('POST') && sent.push(line)))
  // Counted beforehand, so the test doesn't depend on how many injuries the sample runner has.
  const known = (await injuryApi.listMine(false)).data!.length

  const { data: status } = await statusApi.mine()
  const page = mount(BodyStatusCheckin, { props: { status }, attachTo: document.body })

  await press('有伤在身')
  await press('别处也疼')
  await press('左小腿')
  // One loss is arranged for each of the two requests that submitting sends, just before it
  // happens.
  await loseAnswer('/injuries')
  await loseAnswer('/status/checkins')
  await page.get('form').trigger('submit')
  await expect.poll(() => page.emitted('saved')).toHaveLength(1)

  // Neither request is repeated after its lost answer, and the injury is created before the
  // check-in.
  expect(sent).toEqual(['POST /injuries', 'POST /status/checkins'])
  const injuries = (await injuryApi.listMine(false)).data!
  expect(injuries).toHaveLength(known + 1)
  expect(injuries.filter(({ bodySite }) => bodySite === '左小腿')).toHaveLength(1)
  page.unmount()
  await signPageOut()
})

test('a check-in can be saved even if one of its injuries was marked as healed on another device', async () => {
  const service = await startService()
  await signPageInAs('runner')
  const [injury] = (await statusApi.mine()).data!.injuries
  const dialog = mount(CheckinDialog, { props: { open: true }, attachTo: document.body })
  await press('累')
  await press('好转')
  // The injury is healed after the dialog has already taken an answer about it.
  await clientFor(service, 'runner')('PUT', `/injuries/${injury!.id}/status`, { status: 'RECOVERED' })

  await press('保存状态')
  // The first attempt only removes the healed injury. The single `false` event after the second
  // press shows that the dialog stayed open in between.
  await expect.poll(() => document.body.textContent).not.toContain(injury!.bodySite)
  await press('保存状态')
  await expect.poll(() => dialog.emitted('update:open')).toEqual([[false]])
  expect((await statusApi.mine()).data!.checkin).toMatchObject({ overall: 'TIRED', note: null })
  dialog.unmount()
  await signPageOut()
})
