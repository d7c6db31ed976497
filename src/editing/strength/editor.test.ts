/*
 * Drives the mounted quick editor the way a user does, by pressing buttons and filling fields, and
 * checks the session that comes out. `write` puts the editor into a small parent that keeps the
 * session and passes each update back in, and returns helpers for pressing and reading. For the
 * exercise library the tests emit the dialog's events themselves instead of choosing entries in
 * it. Some effects come later than the press or event, which is why those tests poll.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import ExerciseLibraryDialog from '@/strength/library/ExerciseLibraryDialog.vue'
import WheelField from '@/training/inputs/WheelField.vue'
import { strengthToTrainTask } from './conversion'
import { newPrescribedExercise, type PrescribedExercise } from '@/training/strength/prescription'
import QuickStrengthWorkoutEditor from './QuickStrengthWorkoutEditor.vue'

function write({ isPersonal = true, exercises = [] as PrescribedExercise[] } = {}) {
  const session = ref({ exercises })
  const form = mount(
    defineComponent(() => () => {
      // Reading `session.value` during rendering makes the parent render again after each update,
      // so the editor gets its own changes back as a prop.
      return h(QuickStrengthWorkoutEditor, {
        personalPrescription: isPersonal,
        modelValue: session.value,
        'onUpdate:modelValue': (value) => (session.value = value),
      })
    }),
    { attachTo: document.body },
  )
  // Finds a button whose whole text or label is the name, so 12 次 doesn't match a longer text. It
  // searches anew on each call, as buttons come and go; undefined means there is none.
  const button = (name: string) =>
    form.findAll('button').find((each) => [each.text(), each.attributes('aria-label')].includes(name))
  return {
    form,
    button,
    press: (name: string) => button(name)!.trigger('click'),
    // Undefined while the session is invalid, so it also tells whether it could be saved.
    summary: () => strengthToTrainTask(session.value)?.summary,
    exercises: () => session.value.exercises,
    text: () => form.text().replaceAll(/\s+/g, ' '),
  }
}
const squats = (count: number) => Array.from({ length: count }, () => newPrescribedExercise('深蹲'))

test('squats 3 × 12 and calf raises 3 × 45 seconds are set up in a few presses', async () => {
  const { press, exercises, text, button } = write()
  await press('手动添加')
  expect(text()).toContain('给动作起个名字')
  await press('深蹲')
  await press('12 次')
  await press('手动添加')
  await press('提踵')
  await press('按时长')
  await press('45 秒')
  expect(text()).toMatch(/2 个动作.*深蹲.*3 组 × 12 次 · 休息 1 分钟.*提踵.*3 组 × 45 秒/)
  // The open exercise is timed now, so it no longer offers numbers of repeats.
  expect(button('12 次')).toBeUndefined()

  // Switching the mode keeps the number of the other one: the 45 seconds are still there beside
  // the default of 10 repeats.
  await press('按次数')
  expect(exercises()).toMatchObject([
    { name: '深蹲', sets: 3, mode: 'REPS', reps: 12 },
    { name: '提踵', mode: 'REPS', reps: 10, holdSeconds: 45 },
  ])
})

test('a number out of range makes the session invalid until it is corrected', async () => {
  const { form, press, summary, text } = write({ exercises: squats(1) })
  await press('训练参数：深蹲')
  await press('其他')
  const field = form.get('[aria-label="次数（次）"]')
  await field.setValue('150')
  // The number out of range is kept in the session rather than dropped, which makes the conversion
  // return null.
  expect(summary()).toBeUndefined()
  await press('训练参数：深蹲')
  expect(text()).toContain('次数不对')
  await press('训练参数：深蹲')
  // The field is looked up again, because the parameters were folded and opened since it was first
  // found.
  await form.get('[aria-label="次数（次）"]').setValue('50')
  expect(summary()).toBe('1 个动作 · 共 3 组')
})

test("the last exercise can be deleted from a personal session, but not from a team's", async () => {
  const own = write({ exercises: squats(1) })
  await own.press('删除动作 1')
  expect(own.exercises()).toEqual([])
  // Two exercises, so that one deletion is possible; the button then disappears for the one that
  // is left.
  const shared = write({ isPersonal: false, exercises: squats(2) })
  await shared.press('删除动作 1')
  expect(shared.button('删除动作 1')).toBeUndefined()
  expect(shared.text()).not.toContain('计划重量')
})

test('a session can’t have more than twelve exercises', async () => {
  // One below the limit, so a single press fills the session.
  const { press, button, text } = write({ exercises: squats(11) })
  await press('手动添加')
  expect(text()).toContain('12 个动作 · 已满')
  expect(button('手动添加')).toBeUndefined()
  expect(button('继续添加')!.attributes()).toHaveProperty('disabled')
})

test('the library can add exercises, and replace one that is in the session', async () => {
  const { form, press, exercises, button } = write()
  await press('添加动作')
  // The dialog isn't there right after the press, so the test waits up to a minute for it.
  const library = await vi.waitFor(() => form.getComponent(ExerciseLibraryDialog), 60_000)
  const entry = { id: '0043', name: 'barbell full squat', name_zh: '' }
  library.vm.$emit('add', entry)
  await expect.poll(() => library.props()).toMatchObject({ appendMode: true, selectedCount: 1 })
  library.vm.$emit('add-coach-move', { name: '死虫' })
  await expect.poll(() => button('训练参数：死虫')).toBeDefined()

  await press('训练参数：死虫')
  await press('动作库')
  // Opened from an exercise, the library replaces that exercise instead of adding another.
  expect(library.props('appendMode')).toBe(false)
  library.vm.$emit('select', { ...entry, name_zh: '杠铃深蹲' })
  await expect.poll(() => button('查看步骤')).toBeDefined()
  await press('查看步骤')
  expect(library.props('exerciseId')).toBe('0043')
  // The same library entry may be in a session twice.
  expect(exercises()).toMatchObject([
    { name: 'barbell full squat', exerciseId: '0043' },
    { name: '杠铃深蹲', exerciseId: '0043' },
  ])

  // Choosing a common name drops the link to the library entry, and the button for its steps goes
  // with it.
  await press('硬拉')
  expect(button('查看步骤')).toBeUndefined()
  expect(exercises()[1]!.exerciseId).toBeUndefined()
})

test('a weight above the limit is refused, and the previous one stays', async () => {
  const { form, press, exercises, text } = write({ exercises: squats(1) })
  await press('训练参数：深蹲')
  const wheel = form.findAllComponents(WheelField).find((each) => each.props('title') === '计划重量')!
  // The second number of the wheel counts hundredths of a kilogram: 62 and 5 make 62.05, while
  // 1000 and 50 make 1000.5, which is above the limit.
  wheel.vm.$emit('pick', [62, 5])
  await expect.poll(() => text()).toContain('62.05 kg')
  wheel.vm.$emit('pick', [1000, 50])
  await expect.poll(() => text()).toContain('上限 1000 kg')
  expect(exercises()[0]!.targetWeightKg).toBe(62.05)
})
