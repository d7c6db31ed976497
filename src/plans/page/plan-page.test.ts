/*
 * Mounts the plan page against a started service and checks when leaving it makes a rating due.
 * The tests read `due` outside the page, so it has to be state that outlives the unmounted
 * component.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { markSignedOut } from '@/lib/session'
import { declineRating, markRated, useRatingPrompt } from '../rating/rating'
import PlanPage from './PlanPage.vue'

const { due } = useRatingPrompt()
afterEach(signPageOut)

async function open() {
  await startService()
  await signPageInAs('runner')
  const page = mount(PlanPage)
  // Waits until the plan is on the page; leaving is only tested from there.
  await expect.poll(() => page.text()).toContain('已排')
  return page
}

test('a runner who leaves a plan is asked to rate it, but the next runner isn’t if they sign out there', async () => {
  const page = await open()
  page.unmount()
  expect(due.value).not.toBeNull()

  const again = await open()
  // Has to come before unmounting: the runner is already signed out when the page goes.
  markSignedOut()
  again.unmount()
  expect(due.value).toBeNull()
})

test.each([
  ['rated', markRated],
  ['declined to rate', declineRating],
])('a runner who has %s a plan isn’t asked about it again', async (_, answer) => {
  const page = await open()
  page.unmount()
  answer(due.value!)
  expect(due.value).toBeNull()

  const again = await open()
  again.unmount()
  expect(due.value).toBeNull()
})
