/*
 * Operates the exercise library dialog as a user would, through the text and buttons in the
 * document, and checks what it emits. The helpers look in the whole document instead of the
 * mounted wrapper. Content arrives asynchronously, so `open` waits for either the index or a
 * single exercise before a test goes on.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import ExerciseLibraryDialog from './ExerciseLibraryDialog.vue'

type Props = InstanceType<typeof ExerciseLibraryDialog>['$props']

const shown = () => document.querySelector('[role=dialog]')?.textContent?.replaceAll(/\s+/g, ' ') ?? ''
/**
 * Takes the first button in document order that contains the text, so the text must be specific
 * enough. It throws if there is none, which names the missing button in the failure.
 */
const button = (text: string) => {
  const found = [...document.querySelectorAll('button')].find(({ textContent }) =>
    textContent?.includes(text),
  )
  if (!found) throw new Error(`No button ${text}`)
  return found
}
async function press(text: string) {
  button(text).click()
  await nextTick()
}
async function type(text: string) {
  const field = document.querySelector('input')!
  field.value = text
  // Setting the value from a script fires no event, so the dialog would not notice the text
  // without this.
  field.dispatchEvent(new Event('input'))
  await nextTick()
}

async function open(props: Props) {
  const dialog = mount(ExerciseLibraryDialog, { props: { open: true, ...props } })
  await expect.poll(() => shown()).toMatch(/共 1367 个|动作步骤/)
  return dialog
}

test('an exercise can be searched for, opened and chosen', async () => {
  const dialog = await open({ selectable: true })
  expect(shown()).toContain('Orv教练演示 · 116 个')
  await type('高脚杯深蹲')
  await press('壶铃高脚杯深蹲')
  expect(shown()).toMatch(/kettlebell goblet squat.*动作库编号 0534.*器械：壶铃.*动作步骤/)
  await press('选择动作')
  expect(dialog.emitted()).toMatchObject({ select: [[{ id: '0534' }]], 'update:open': [[false]] })
})

test('exercises are added one after another until the session is full', async () => {
  // With 11 of 12 chosen there is room for one, but the count belongs to the parent: it stays 11
  // until setProps changes it, so both additions are emitted.
  const dialog = await open({ selectable: true, appendMode: true, selectedCount: 11, appendLimit: 12 })
  await press('侧桥')
  await press('加入本节')
  await press('鸟狗')
  await press('加入本节')
  expect(dialog.emitted()).toMatchObject({
    // The move itself, not one of its variants in the library
    'add-coach-move': [[{ key: 'side-plank' }], [{ key: 'bird-dog' }]],
  })
  // Choosing a single exercise closes the dialog; adding to a session leaves it open for the next
  // one.
  expect(dialog.emitted()).not.toHaveProperty('update:open')

  await dialog.setProps({ selectedCount: 12 })
  expect(shown()).toContain('已选 12 个动作 · 已达上限')
  await press('四分之三仰卧起坐')
  expect(button('加入本节').disabled).toBe(true)
})

test('the dialog opens with the requested exercise, and leads back to the index', async () => {
  await open({ exerciseId: '0043' })
  expect(shown()).toMatch(/^ ?杠铃深蹲/)
  document.querySelector<HTMLElement>('[data-dialog-back]')!.click()
  await expect.poll(shown).toMatch(/^ ?动作库/)
})

test('a library that didn’t load can be loaded again', async () => {
  // Earlier tests have already loaded the library. Fresh modules make the dialog fetch it again,
  // so that the failing fetch has an effect.
  vi.resetModules()
  const { default: FreshDialog } = await import('./ExerciseLibraryDialog.vue')
  const fetchFile = globalThis.fetch
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  mount(FreshDialog, { props: { open: true } })
  await expect.poll(() => shown()).toContain('加载失败，请重试')

  vi.stubGlobal('fetch', fetchFile)
  await press('重试')
  await expect.poll(() => shown()).toContain('共 1367 个，已显示 24')
})
