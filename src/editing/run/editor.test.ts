/*
 * Drives the interval editor and the plan dialog by pressing buttons, found by the name a user
 * would read or hear, and checks the summary or preview that results. Each test starts the service
 * and signs in as a runner before it mounts anything, and signs out afterwards. Buttons are
 * searched in the whole document, so menus and sheets count wherever they are rendered.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { queryClient } from '@/lib/requests/read'
import PlanEditDialog from '../plan-edit/PlanEditDialog.vue'
import { defaultQuickRun, type QuickRunWorkout } from './quick-run'
import { quickRunToTrainTask } from './quick-run-task'
import QuickRunWorkoutEditor from './QuickRunWorkoutEditor.vue'

afterEach(signPageOut)

async function open(run: Partial<QuickRunWorkout> = {}) {
  await startService()
  await signPageInAs('runner')
  // The update handler puts each new value back into the props, as v-model would, so
  // `editor.props('modelValue')` is the run after the latest press.
  const editor = mount(QuickRunWorkoutEditor, {
    props: {
      modelValue: { ...defaultQuickRun(), ...run },
      'onUpdate:modelValue': (modelValue: QuickRunWorkout) => editor.setProps({ modelValue }),
    },
    attachTo: document.body,
  })
  // The runner's own paces come from requests, so a press before these end could meet labels
  // without a pace.
  await expect.poll(() => queryClient.isFetching() === 0).toBeTruthy()
  await flushPromises()
  return editor
}

const nameOf = (button: Element) => button.getAttribute('aria-label') ?? button.textContent!.trim()
/**
 * When several buttons have the same name, the last in document order is taken: with two work
 * intervals, '更多：工作段' means the second.
 */
const named = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('button, [role=menuitem]')]
    .filter((button) => nameOf(button) === name)
    .at(-1)!

/**
 * Each press waits until its button exists, because the press before it may still be opening the
 * sheet or menu that contains it.
 */
async function press(...names: string[]) {
  for (const name of names) {
    await expect.poll(() => named(name)).toBeTruthy()
    named(name).click()
    await nextTick()
  }
}

test('setting up 6 × 1 km with 90 s of jogging takes five presses', async () => {
  const editor = await open()
  await press('间歇', '设为 6 组', '1000', '慢跑', '1:30')
  expect(quickRunToTrainTask(editor.props('modelValue'))?.summary).toBe(
    '热身 10 分钟 · 6 × 1000 米 / 慢跑 1 分 30 秒 · 放松 10 分钟',
  )
  // The field already shows the runner's own pace in this zone.
  expect(named('工作段配速：3:43–3:58，点一下选')).toBeTruthy()
  expect(editor.text()).toContain('重复 6 组')
})

test('a session for a team doesn’t show the planner’s own paces', async () => {
  await startService()
  await signPageInAs('runner')
  const dialog = mount(PlanEditDialog, { props: { open: true, teamId: 501 }, attachTo: document.body })
  await press('间歇')
  // Without this wait, the check could pass merely because the paces hadn't arrived yet.
  await expect.poll(() => queryClient.isFetching() === 0).toBeTruthy()
  expect(named('工作段配速：不设，点一下选')).toBeTruthy()
  dialog.unmount()
})

test('a new run shows no amount until a time or a distance is chosen', async () => {
  await startService()
  await signPageInAs('runner')
  const dialog = mount(PlanEditDialog, { props: { open: true, teamId: 501 }, attachTo: document.body })
  await press('按时间，切换为按距离')
  await expect.poll(() => named('距离（公里）：还没选，点一下选')).toBeTruthy()
  const preview = () => document.querySelector('[aria-label=队员日历预览]')!.textContent
  expect(preview()).toMatch(/这节课$/)
  // Confirming the wheel without turning it is a choice, too.
  await press('距离（公里）：还没选，点一下选', '确定')
  await expect.poll(preview).toMatch(/10 公里$/)
  dialog.unmount()
})

const summary = (editor: Awaited<ReturnType<typeof open>>) =>
  quickRunToTrainTask(editor.props('modelValue'))?.summary

/**
 * Opens the menu with the Enter key instead of a click, then presses the entry once it appears.
 */
async function choose(menu: string, action: string) {
  named(menu).dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  await press(action)
}

test('work intervals can be added, separated by a recovery, put into a loop and removed again', async () => {
  const editor = await open({ kind: 'INTERVAL', warmupMinutes: 0, cooldownMinutes: 0 })
  await press('添加工作段', '段间恢复：无恢复', '慢跑')
  expect(summary(editor)).toBe('8 × (400 米 + （段间慢跑 1 分钟）400 米) / 原地休息 1 分钟')
  // The sheet is still open, and can remove the new recovery again.
  await press('无恢复')
  expect(summary(editor)).toBe('8 × (400 米 + 400 米) / 原地休息 1 分钟')

  await choose('更多：工作段', '嵌套循环')
  expect(summary(editor)).toBe('8×(400m+2×400m)')
  await choose('更多：循环', '添加工作段')
  expect(summary(editor)).toBe('8×(400m+2×(400m+400m))')
  await choose('更多：循环', '去掉循环')
  expect(summary(editor)).toBe('8 × (400 米 + 400 米 + 400 米) / 原地休息 1 分钟')

  // Three intervals are left once the loop is dissolved. Removing the last of them leaves no valid
  // run, so there is no summary.
  for (let works = 3; works > 0; works--) await choose('更多：工作段', '删除工作段')
  expect(summary(editor)).toBeUndefined()
  await press('再加一段')
  expect(summary(editor)).toBe('6 × 200 米 / 原地休息 1 分钟')
})
