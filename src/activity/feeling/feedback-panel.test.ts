import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { faults, type Fault } from '../../../service/faults.ts'
import { isRun } from '../../../service/training/activity.ts'
import { diaryOf } from '../../../service/training/diary.ts'
import { feedbackOf } from '../../../service/training/feedback.ts'
import { signInPage, signOutPage } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { trainingChanged } from '@/training/reading'
import ActivityFeedbackPanel from './ActivityFeedbackPanel.vue'

test('what was told is never written over with an empty form', async () => {
  const { world } = await startService()
  setActivePinia(createPinia())
  const userId = await signInPage('runner')
  const told = feedbackOf(world)
  const trainResultId = diaryOf(world, userId).activities.filter(isRun).at(-2)!.item.trainResult.id
  const refuse = (...refused: Fault[]) => void (faults(world).list = refused)
  const press = (text: string) =>
    panel
      .findAll('button')
      .find((button) => button.text() === text)!
      .trigger('click')

  refuse({ path: '/statistic/activity-feedback/*', refusal: { msg: 'busy' } })
  const open = () =>
    mount(ActivityFeedbackPanel, { props: { trainResultId, readonly: false }, attachTo: document.body })
  let panel = open()
  await expect.poll(() => panel.text()).toContain('加载失败')
  expect(panel.find('form').exists()).toBe(false)

  refuse()
  await press('重试')
  await expect.poll(() => panel.findAll('[aria-pressed=true]').length).toBeGreaterThan(2)
  await panel.find('textarea').setValue('风很大')
  await trainingChanged({ activityId: trainResultId })
  panel.unmount()
  panel = open()
  const note = panel.find('textarea')
  expect(note.element.value).toBe('风很大')

  refuse({ path: '/statistic/activity-feedback/*', method: 'PUT', refusal: { msg: 'busy' } })
  await press('保存')
  await expect.poll(() => panel.text()).toContain('保存失败，请重试')
  expect(note.element.value).toBe('风很大')
  refuse()
  const before = told.get(trainResultId)
  await press('保存')
  await expect.poll(() => panel.text()).toContain('已保存')
  expect(told.get(trainResultId)).toEqual({ ...before, note: '风很大' })
  panel.unmount()
  await signOutPage()
})
