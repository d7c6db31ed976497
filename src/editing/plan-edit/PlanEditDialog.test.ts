/*
 * Mounts the dialog into the document body, with the service started and 'captain' signed in
 * before each test, and reads the outcome from the page itself. One table sends Enter to the name
 * input and looks at whether the key event was cancelled. The other opens stored sessions and
 * compares the hint in the footer with the state of the save button.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import type { TrainSet } from '@/lib/api/records'
import { runnerId } from '@/lib/session'
import { shiftDateKey, todayKey } from '@/lib/time'
import PlanEditDialog from './PlanEditDialog.vue'

beforeEach(async () => {
  await startService()
  await signPageInAs('captain')
})
afterEach(signPageOut)

const session = (more: Partial<TrainSet> = {}): TrainSet => ({
  id: 1,
  date: todayKey(),
  ownerId: runnerId.value!,
  details: {
    activityType: 'RUN',
    name: '慢跑',
    trainTask: {
      kind: 'SINGLE',
      targetType: 'DISTANCE',
      targetValue: { targetType: 'DISTANCE', value: 8, unit: 'KM' },
    },
  },
  ...more,
})

test.each([
  ['a new session of a team, which goes to everybody at once, is not sent', { teamId: 501 }, true],
  ['a stored one is saved', { teamId: 501, plan: session({ teamId: 501 }) }, false],
  ['a new session of the runner’s own is saved', {}, false],
])('after Enter in the name, %s', async (_, props, isStopped) => {
  const dialog = mount(PlanEditDialog, { props: { open: true, ...props }, attachTo: document.body })
  const field = () => document.querySelector('[placeholder]:is(input)')
  await expect.poll(field).toBeTruthy()
  // Without `cancelable`, `preventDefault` would do nothing and `defaultPrevented` would stay
  // false in every case; `bubbles` lets listeners on ancestors of the input see the key.
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
  field()!.dispatchEvent(enter)
  // Browsers send the form unless the event was stopped.
  expect(enter.defaultPrevented).toBe(isStopped)
  // The queries search the whole document, so a dialog left mounted could be found by the next
  // case instead of its own.
  dialog.unmount()
})

test.each([
  ['of yesterday has to be moved first', { date: shiftDateKey(todayKey(), -1) }, '先选今天或以后的日期'],
  ['that was trained can’t be changed', { correspondingTrainResultId: 7 }, '练过的课不能改'],
  ['of today can be saved', {}, ''],
])('a session %s', async (_, more, hint) => {
  const dialog = mount(PlanEditDialog, {
    props: { open: true, plan: session(more) },
    attachTo: document.body,
  })
  const save = () => document.querySelector<HTMLButtonElement>('button[form=plan-edit]')
  await expect.poll(save).toBeTruthy()
  const footer = save()!.parentElement!.querySelector('[role=status]')!
  // Hint and button go together: the save button is disabled exactly when the hint has text.
  expect([footer.textContent!.trim(), save()!.disabled]).toEqual([hint, hint !== ''])
  dialog.unmount()
})
