/*
 * Tests the workout editor inside a small form that plays its parent, so that a change goes out as
 * an update and returns as a new model value. The tests compare three views of the same workout:
 * what `getCurrentTask` gives at once, what the parent holds after a tick, and what the fields
 * show. The last test checks with random input that these agree.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import type { TrainTaskNode } from '@/lib/api/records'
import { seededRandom } from '../../../service/random.ts'
import { normalizedTask } from './stored-tree'
import TrainTaskEditor from './TrainTaskEditor.vue'

/** A field that this client doesn't know */
const theirs = { tempo: '3-1-1' }
/**
 * The group and its only step share a name, which is why a new name typed for the group is
 * expected on both.
 */
const workout: TrainTaskNode = {
  kind: 'GROUP',
  name: '深蹲',
  repeatance: 3,
  exerciseId: 'squat',
  children: [
    {
      kind: 'SINGLE',
      name: '深蹲',
      targetType: 'REPS',
      targetValue: { targetType: 'REPS', value: 10 },
      restSeconds: 90,
      targetWeightKg: 42.5,
      ...theirs,
    },
  ],
}

/** Mounts the editor in a form that stores the workout and passes a copy back to the editor after every change. */
function open(stored: TrainTaskNode | null) {
  const held = ref(stored)
  const updates: unknown[] = []
  const Form = defineComponent(
    () => () =>
      h(TrainTaskEditor, {
        modelValue: held.value,
        activityType: 'STRENGTH',
        'onUpdate:modelValue': (task: TrainTaskNode | null) => {
          updates.push(task)
          // The copy is a different object with equal content, so the editor can't recognise its
          // own change by identity.
          held.value = task && JSON.parse(JSON.stringify(task))
        },
      }),
  )
  const form = mount(Form, { attachTo: document.body })
  const editor = form.findComponent(TrainTaskEditor)
  return {
    form,
    held,
    updates,
    current: () => (editor.vm as unknown as { getCurrentTask(): TrainTaskNode | null }).getCurrentTask(),
    button: (text: string) => form.findAll('button').find((button) => button.text().includes(text))!,
  }
}

test('opening a workout neither changes it nor emits an update', async () => {
  const { current, updates } = open(workout)
  await nextTick()
  // Compared with the normalised workout because reading and writing adds fields, such as the list
  // of targets.
  expect(current()).toEqual(normalizedTask(workout))
  expect(updates).toEqual([])
})

test('every keystroke changes the workout at once, even during IME composition', async () => {
  const { form, current, held } = open(workout)
  const name = form.get<HTMLInputElement>('input')
  // The events are dispatched by hand because `isComposing` has to be set. A plain `v-model` would
  // hold the text back until the composition ends.
  name.element.dispatchEvent(new CompositionEvent('compositionstart'))
  name.element.value = '深蹲 tiao'
  name.element.dispatchEvent(new InputEvent('input', { isComposing: true }))
  expect(current()).toMatchObject({ name: '深蹲 tiao', children: [{ name: '深蹲 tiao' }] })

  const reps = form.get<HTMLInputElement>('[aria-label="次数"]')
  reps.element.focus()
  // A full-width digit counts as a digit and other characters are dropped: １2次 becomes 12.
  reps.element.value = '１2次'
  reps.element.dispatchEvent(new InputEvent('input'))
  expect(reps.element.value).toBe('12')
  expect(current()!.children![0]).toMatchObject({
    targetValue: { value: 12 },
    restSeconds: 90,
    targetWeightKg: 42.5,
    tempo: '3-1-1',
  })
  await nextTick()
  expect(held.value).toEqual(current())
})

test('when the editor’s own change comes back through the model, rows stay folded and the cursor stays in place', async () => {
  const { form, held } = open(workout)
  await form.findAll('[title="收起"]')[1]!.trigger('click')
  const name = form.get<HTMLInputElement>('input')
  name.element.focus()
  // The space at the end is trimmed in the stored name but has to stay in the field, or nobody
  // could type a second word.
  await name.setValue('硬拉 ')
  await nextTick()
  expect(held.value!.name).toBe('硬拉')
  expect(form.findAll('[title="展开"]')).toHaveLength(1)
  expect(document.activeElement).toBe(name.element)
  expect(name.element.value).toBe('硬拉 ')

  // This change doesn't come from the editor, so it has to read the workout anew, and the folded
  // row opens again.
  held.value!.name = '卧推'
  await nextTick()
  expect(form.findAll('[title="展开"]')).toHaveLength(0)
  expect(form.get<HTMLInputElement>('input').element.value).toBe('卧推')
})

test('90 typed minutes are shown as an hour and 30 minutes', async () => {
  const { form, current, button } = open(null)
  await button('新建单项任务').trigger('click')
  await button('时间').trigger('click')
  const minutes = form.get<HTMLInputElement>('[aria-label="分"]')
  await minutes.setValue('90')
  // The duration is kept as typed, 90 minutes, and only the fields split it into 1 and 30. One
  // hour less then leaves 30 minutes.
  expect(current()).toMatchObject({ targetValue: { duration: 'PT90M' } })
  expect(minutes.element.value).toBe('30')
  await form.get('[aria-label="时"]').trigger('keydown', { key: 'ArrowDown' })
  expect(current()).toMatchObject({ targetValue: { duration: 'PT30M' } })
})

test('an unreadable workout is cleared, and the runner is told', async () => {
  // A `$ref` marks a reference and not a node, so there is nothing to edit and the parent gets
  // null too.
  const { form, held, current } = open({ $ref: '1' } as object)
  await nextTick()
  expect(form.text()).toContain('原任务数据无法识别，已清空')
  expect([held.value, current()]).toEqual([null, null])
})

/** The texts and values that the editor shows */
const seenIn = (form: Element) =>
  [...form.querySelectorAll('input, textarea, b, button span, [aria-pressed=true]')].map((element) =>
    ((element as HTMLInputElement).value ?? element.textContent).trim(),
  )

test('after random presses and input, the workout is what the screen shows', async () => {
  const random = seededRandom(5)
  for (let round = 0; round < 8; round += 1) {
    const { form, current, held, button } = open(null)
    await button(random.pick(['新建训练组', '新建单项任务'])).trigger('click')
    for (let step = 0; step < 16; step += 1) {
      const fields = form.findAll<HTMLInputElement>('input, textarea')
      if (fields.length && random.chance(0.5)) {
        const field = random.pick(fields)
        field.element.focus()
        await field.setValue(random.pick(['', '5', '12.5', '90', '0.', '7x', ' 深蹲 ']))
        field.element.blur()
      } else {
        // Leaves out buttons that open something, drag handles and disabled ones, and also 清空,
        // which would empty the workout.
        const changes = form
          .findAll('button:not([aria-expanded], [aria-haspopup], [data-handle], :disabled)')
          .filter((one) => !/清空|并列/.test(one.text()))
        await random.pick(changes).trigger('click')
      }
      await nextTick()
      expect(held.value).toEqual(current())
      // What the editor hands out is already normalised; reading it again changes nothing.
      expect(normalizedTask(current())).toEqual(current())
    }
    // A second editor knows only the stored workout, so a text that the first one shows but never
    // stored would be missing here.
    const again = open(current())
    expect(seenIn(again.form.element)).toEqual(seenIn(form.element))
  }
})
