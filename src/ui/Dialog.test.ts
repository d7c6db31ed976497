/*
 * Checks when dialogs, questions, menus and selects close, and where the focus goes. Closing can
 * be asked for by Escape, by the host's Back or by leaving the view, and the tests send these
 * through the real key events and the shared stack of Back handlers. Since that stack, the
 * document and its focus are shared by all tests, several unmount what they have attached before
 * they end.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h, KeepAlive, ref, shallowRef, type Component } from 'vue'
import { expect, test, vi } from 'vitest'
import { useConfirmDialog } from '@/lib/confirm'
import { useForm } from '@/lib/form'
import { runTopBackHandler } from '@/lib/host/layers'
import { keepKeysForInputMethod } from '@/lib/input-method'
import AlertDialog from './AlertDialog.vue'
import Dialog from './Dialog.vue'
import Menu from './Menu.vue'
import Select from './Select.vue'

/**
 * Sent to the window, so it doesn't depend on which element has the focus. The wait lets handlers
 * and Vue's rendering finish before anything is checked.
 */
const escape = async () => {
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', cancelable: true, bubbles: true }))
  await flushPromises()
}
const panel = () => document.querySelector('[role="dialog"]')

test('Escape that cancels a word in the input method does not close the dialog', async () => {
  keepKeysForInputMethod()
  const open = ref(true)
  mount(() => h(Dialog, { open: open.value, title: '跑鞋', 'onUpdate:open': (is) => (open.value = is) }))
  await flushPromises()
  async function press(keyCode: number) {
    panel()!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', keyCode, bubbles: true }))
    await flushPromises()
  }
  // Browsers report key code 229 for a key that the input method is handling; 27 is Escape itself.
  // `key` is the same in both, so only the code tells them apart here.
  await press(229)
  expect(open.value).toBe(true)
  await press(27)
  expect(open.value).toBe(false)
})

test('a dialog whose `beforeClose` refuses stays open on Escape and Back, but closes when its view is left', async () => {
  const open = ref(true)
  const beforeClose = vi.fn(() => false)
  const Sheet = defineComponent(
    () => () =>
      h(Dialog, {
        open: open.value,
        title: '跑鞋',
        beforeClose,
        'onUpdate:open': (is: boolean) => (open.value = is),
      }),
  )
  const Other = defineComponent(() => () => h('i'))
  const view = shallowRef<Component>(Sheet)
  // `KeepAlive` deactivates a view that is left instead of unmounting it, so closing can't rely on
  // unmount hooks.
  mount(() => h(KeepAlive, null, () => h(view.value)), { attachTo: document.body })
  await flushPromises()
  expect(panel()?.getAttribute('aria-modal')).toBe('true')
  await escape()
  runTopBackHandler()
  await flushPromises()
  // Two calls, one for Escape and one for Back: each way asks, and each is refused.
  expect([open.value, beforeClose.mock.calls.length]).toEqual([true, 2])
  view.value = Other
  await flushPromises()
  // `beforeClose` would still refuse, but leaving the view doesn't depend on its answer.
  expect(open.value).toBe(false)
})

test('while a form in a dialog is being saved, the dialog has the focus and waits to close; after a refusal, the field has its text and the focus again', async () => {
  const { confirmState, handleCancel } = useConfirmDialog()
  // Set when the form calls `overLatest`. Until the test calls it, that promise is pending and so
  // is the save, which gives time to look at the dialog in between.
  let read!: (latest: []) => void
  const Note = defineComponent(() => {
    const form = useForm('note:1', { words: '' })
    const { write, isSending } = form.useWrite(async () => ({ code: 403, data: null }), {
      failed: '保存失败',
      quiet: true,
      overLatest: () => new Promise((resolve) => (read = resolve)),
    })
    const onInput = ({ target }: Event) => (form.values.words = (target as HTMLInputElement).value)
    return () =>
      h('form', { inert: isSending.value, onSubmit: () => void write() }, [
        h('input', { value: form.values.words, onInput }),
      ])
  })
  const dialog = mount(Dialog, {
    props: { open: true, title: '备注' },
    slots: { default: () => h(Note) },
    attachTo: document.body,
  })
  await flushPromises()
  const field = panel()!.querySelector('input')!
  field.focus()
  field.value = '疼'
  field.dispatchEvent(new Event('input'))
  field.form!.dispatchEvent(new Event('submit'))
  await flushPromises()
  // The form is inert while sending, so its field can't hold the focus. The panel takes it, which
  // keeps the keyboard inside the dialog.
  expect(document.activeElement).toBe(panel())
  await escape()
  // Escape is neither obeyed nor answered with a question as long as the outcome of the save is
  // open.
  expect([confirmState.open, dialog.emitted('close')]).toEqual([false, undefined])

  read([])
  // The earlier Escape was not forgotten: once the save has failed, the question about discarding
  // the change appears without another key press.
  await expect.poll(() => confirmState.title).toBe('放弃这次修改？')
  // Declining to discard keeps the dialog open with the typed text.
  handleCancel()
  await flushPromises()
  expect([document.activeElement, field.value, dialog.emitted('close')]).toEqual([field, '疼', undefined])
  dialog.unmount()
})

test('a dialog that replaced another one returns the focus to what had opened the first', async () => {
  // 0 shows no dialog, 1 the first and 2 the second; the button in a dialog leads to the next
  // step.
  const step = ref(0)
  const opener = document.createElement('button')
  document.body.append(opener)
  opener.focus()
  const show = (title: string, at: number) =>
    h(Dialog, { title, open: step.value === at }, () => h('button', { onClick: () => (step.value += 1) }))
  const dialogs = mount(() => [show('详情', 1), show('编辑', 2)], { attachTo: document.body })
  step.value = 1
  await flushPromises()
  // Skips buttons that have only an `aria-label`, to reach the one from the slot.
  const next = panel()!.querySelector<HTMLElement>('button:not([aria-label])')!
  next.focus()
  next.click()
  await flushPromises()
  expect(document.activeElement).toBe(panel())
  step.value = 0
  // The button that led to the second dialog went away with the first, so the focus has to return
  // to the element from before both. Polling allows for it moving a little later.
  await expect.poll(() => document.activeElement).toBe(opener)
  dialogs.unmount()
  opener.remove()
})

test.each([
  ['Escape and Back do nothing while a dialog is not dismissible', false],
  ['a dialog that replaces the app does not handle Back', true],
])('%s', async (_, passesBack) => {
  const onUpdate = vi.fn()
  const dialog = mount(Dialog, {
    props: { open: true, title: '欢迎', dismissible: false, passesBack, 'onUpdate:open': onUpdate },
    attachTo: document.body,
  })
  await flushPromises()
  await escape()
  // The return value says whether Back was handled. A dialog that can't be dismissed still
  // swallows it, so that nothing beneath reacts; with `passesBack` it is left to others.
  expect(runTopBackHandler()).toBe(!passesBack)
  expect(onUpdate).not.toHaveBeenCalled()
  expect(document.querySelector('[aria-label="关闭"]')).toBeNull()
  dialog.unmount()
})

test('Escape and Back each cancel a question exactly once', async () => {
  for (const leave of [escape, async () => void runTopBackHandler()]) {
    const question = mount(AlertDialog, {
      props: { open: true, variant: 'destructive' },
      attachTo: document.body,
    })
    await flushPromises()
    await leave()
    // Escape and Back might each reach the question by more than one path, so the number of events
    // matters, not just that there is one.
    expect(question.emitted('cancel')).toHaveLength(1)
    expect(question.emitted('update:open')).toEqual([[false]])
    question.unmount()
  }
})

test.each<[string, Component, object]>([
  ['menu', Menu, { open: true }],
  ['select', Select, { options: [{ value: 1, label: '一' }], label: '选一个' }],
])('an open %s closes when its view is left', async (_, Piece, props) => {
  const View = defineComponent(
    () => () => h(Piece, props, { trigger: () => h('button', '打开'), default: () => h('p', '里面') }),
  )
  const Other = defineComponent(() => () => h('i'))
  const view = shallowRef<Component>(View)
  mount(() => h(KeepAlive, null, () => h(view.value)), { attachTo: document.body })
  await flushPromises()
  // Only the select starts closed. For the menu, which is open from the start, nothing may match,
  // hence the optional calls.
  const trigger = document.querySelector<HTMLElement>('[aria-expanded="false"]')
  trigger?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  await flushPromises()
  const floating = () => document.querySelector('[data-reka-popper-content-wrapper]')
  // Clicks only if the key opened nothing, because a click on an open trigger could close it
  // again.
  if (!floating()) trigger?.click()
  await flushPromises()
  // Without this, the last check would also pass for a piece that had never opened.
  expect(floating()).not.toBeNull()
  view.value = Other
  await flushPromises()
  expect(floating()).toBeNull()
})
