/*
 * Runs the feedback panel against a started service through a failed load, a retry, an edit, a
 * remount, a refused save and a successful one. The test makes the service refuse requests and
 * lifts each refusal before the step that has to succeed. `press` reads `panel` at the time of the
 * call, so it also works on the second mount.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { activityFeedbackApi } from '@/lib/api/activity-feedback'
import type { BodyStatus } from '@/lib/api/status'
import { invalidateTraining } from '@/training/reading'
import ActivityFeedbackPanel from './ActivityFeedbackPanel.vue'

test('the feedback form appears only after earlier answers are loaded, and keeps what was typed if saving fails', async () => {
  const call = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  const { trainResultId } = (await call<BodyStatus>('GET', '/status/me/body')).data.status.recentRuns[1]!
  const stored = async () => (await activityFeedbackApi.get(trainResultId)).data
  // Without a method even the first load fails; with PUT only the save is meant to fail.
  const refuse = (method?: string) =>
    call('POST', '/sample/refuse', { path: '/statistic/activity-feedback/*', method, msg: 'busy' })
  const behave = () => call('POST', '/sample/behave')
  const press = (text: string) =>
    panel
      .findAll('button')
      .find((button) => button.text() === text)!
      .trigger('click')

  await refuse()
  const open = () =>
    mount(ActivityFeedbackPanel, { props: { trainResultId, readonly: false }, attachTo: document.body })
  let panel = open()
  await expect.poll(() => panel.text()).toContain('加载失败')
  expect(panel.find('form').exists()).toBe(false)

  await behave()
  await press('重试')
  // Nothing has been chosen yet, so the pressed buttons can only come from stored answers.
  await expect.poll(() => panel.findAll('[aria-pressed=true]').length).toBeGreaterThan(2)
  await panel.find('textarea').setValue('风很大')
  // The typed note has to survive both stale cached answers and a new mount.
  await invalidateTraining({ activityId: trainResultId })
  panel.unmount()
  panel = open()
  const note = panel.find('textarea')
  expect(note.element.value).toBe('风很大')

  await refuse('PUT')
  await press('保存')
  await expect.poll(() => panel.text()).toContain('保存失败，请重试')
  expect(note.element.value).toBe('风很大')
  await behave()
  // Read just before the save, so the comparison shows that only the note changed.
  const before = await stored()
  await press('保存')
  await expect.poll(() => panel.text()).toContain('已保存')
  expect(await stored()).toEqual({ ...before, note: '风很大' })
  panel.unmount()
  await signPageOut()
})
