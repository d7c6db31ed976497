/*
 * Checks how a form keeps typed text through reloads, sign-outs, saves and changes made elsewhere.
 * Most tests mount a page that calls `useForm`, type into it, unmount it and mount another, which
 * stands for a reload: only what is in `localStorage` can pass from one to the other. The
 * signed-in runner decides whose text is found, so the order of signing in, signing out and
 * closing matters in each test. Where age counts, only the date is faked and moved forward.
 */
import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { toast as sonner } from 'vue-sonner'
import { useConfirmDialog } from '@/lib/confirm'
import { readSaved, removeSaved, saveForRunner } from '@/lib/runner-storage'
import { mayLeavePage } from '@/lib/leaving'
import { RequestError } from '@/lib/requests/request-error'
import { definePanel, providePanel, useOpenOnRequest } from '@/lib/panels'
import { markSignedIn, markSignedOut, signOutAndForget } from '@/lib/session'
import { markToastHostReady } from '@/lib/toast'
import { useForm, type Form } from '.'

interface Note {
  title: string
  words: string
}
const stored: Note = { title: '左膝', words: '' }

let page: VueWrapper | undefined
/**
 * `mount` runs the setup function at once, so `form` is assigned before it is returned. The page
 * is kept in `page` for `close`, so only one can be open at a time.
 */
function open<T extends object = Note>(name: string | null = 'note:1', record = stored as T): Form<T> {
  let form!: Form<T>
  page = mount(
    defineComponent(() => {
      form = useForm(name, record)
      return () => h('p')
    }),
  )
  return form
}
const close = () => page?.unmount()
/**
 * The wait lets Vue's watchers react to the change before the test goes on.
 */
const type = async (form: Form<Note>, words: string) => {
  form.values.words = words
  await flushPromises()
}

markToastHostReady()
// Each test starts without stored text and with runner 1001, whose id the storage keys below rely
// on.
beforeEach(() => {
  localStorage.clear()
  markSignedIn(1001)
})
afterEach(() => {
  close()
  markSignedOut()
})

test('what was typed is restored for the same runner and record, even over a newer version of the record', async () => {
  const form = open()
  expect(form.isChanged.value).toBe(false)
  await type(form, '下楼时疼')
  expect(form.changed()).toEqual(['words'])
  // The session ends while the form is still open, so the text has to be kept for 1001 although
  // nobody is signed in when the page closes.
  markSignedOut()
  close()

  markSignedIn(1002)
  expect(open().values.words).toBe('')
  close()
  markSignedIn(1001)
  expect(open('note:2').values.words).toBe('')
  close()
  // The merge goes field by field: only `words` was typed, so `title` comes from the newer record.
  const again = open('note:1', { title: '右膝', words: '' })
  expect([again.values, again.isChanged.value]).toEqual([{ title: '右膝', words: '下楼时疼' }, true])
  again.end()
  close()
  expect(open().isChanged.value).toBe(false)
})

// The page is closed after the sign-out as well, and closing it must not store the text again.
test.each([
  [
    'a day has passed',
    () => {
      close()
      vi.setSystemTime(Date.now() + 25 * 3_600_000)
    },
  ],
  ['the runner has signed out', signOutAndForget],
])('what was typed is gone once %s', async (_, happen) => {
  // Only `Date` is faked. Real timers keep running, so that waiting for promises still works.
  vi.useFakeTimers({ toFake: ['Date'] })
  await type(open(), '疼')
  happen()
  close()
  markSignedIn(1001)
  expect(open().values.words).toBe('')
  vi.useRealTimers()
})

test('signing out removes the runner’s personal data, but keeps the device’s settings and other runners’ data', () => {
  // The last key belongs to runner 10011: an id that merely begins with 1001 must not match. The
  // key for the digest stays although it ends in this runner's id.
  const stays = [
    'klvr.chatBackground.v1.1002:*',
    'klvr.display.fontScale',
    'klvr.notification-digest.disabled.1001',
    'klvr.plan.criteria.10011',
  ]
  // Some of these keys name no runner, or name one only as the other side of a chat, and are
  // removed all the same.
  const theirs = [
    'klvr.chatBackground.v1.1001:dm:1002',
    'klvr.chatBackground.v1.team:501',
    'klvr.plan.criteria.1001',
    'strivon.plan.raceAiStrategy.v1:plan:7',
    'klvr.calendarExport.labelEdits.v1',
  ]
  for (const key of [...stays, ...theirs]) localStorage.setItem(key, '{}')
  signOutAndForget()
  expect(Object.keys(localStorage).sort()).toEqual(stays)
})

test('text that is saved for three days is there after two and gone after four', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  saveForRunner('plan', '全马', undefined, 3)
  vi.setSystemTime(Date.now() + 2 * 24 * 3_600_000)
  expect(readSaved('plan')).toBe('全马')
  // Two more days make four, one more than the three for which the text was saved.
  vi.setSystemTime(Date.now() + 2 * 24 * 3_600_000)
  expect(readSaved('plan')).toBeUndefined()
  vi.useRealTimers()
})

test('a form without a name, such as one for passwords, stores nothing on the device', async () => {
  await type(open(null), 'geheim')
  close()
  // The whole storage is searched, so the text would be found under any key.
  expect(JSON.stringify({ ...localStorage })).not.toContain('geheim')
})

test('the browser asks before it closes a page with text for which the device has no room, or with a photo', async () => {
  // `dispatchEvent` returns false if a listener has called `preventDefault`, which is how a page
  // makes the browser ask.
  const asksToStay = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const form = open()
  await type(form, '疼')
  // Hiding the page stores the text, so closing it would lose nothing.
  dispatchEvent(new Event('pagehide'))
  expect(asksToStay()).toBe(false)
  // Without `localStorage` nothing can be written, as on a device that has no room. The text typed
  // next exists only in the form.
  vi.stubGlobal('localStorage', undefined)
  await type(form, '下楼时疼')
  dispatchEvent(new Event('pagehide'))
  expect(asksToStay()).toBe(true)
  form.end()
  expect(asksToStay()).toBe(false)
  vi.unstubAllGlobals()
  close()

  const photo = ref(true)
  // `hasMore` reports something that isn't among the form's values, here a photo. It is a
  // function, so that each attempt to close the page sees the current state.
  page = mount({ setup: () => (useForm('shoe', stored, { hasMore: () => photo.value }), () => h('p')) })
  expect(asksToStay()).toBe(true)
  photo.value = false
  expect(asksToStay()).toBe(false)
  photo.value = true
  close()
  expect(asksToStay()).toBe(false)
})

// A stored copy lasts a day, but text in an open form must outlive it. After 48 hours a missing
// copy has merely expired, so closing the form stores the text again. After 20 hours it should
// still be there; if it isn't, another tab has removed it, and the text must not come back.
test.each([
  ['there again a day later', 'after 13 hours', 13, () => {}, '疼'],
  ['there again', 'after two days, when its copy has expired', 48, () => {}, '疼'],
  ['gone', 'if another tab has saved the form meanwhile', 20, () => removeSaved('note:1'), ''],
  ['what another tab has made of it', 'if it was changed there', 20, changeElsewhere, '不疼了'],
])('text in a form that stays open is %s %s', async (_, __, hours, happens, restored) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  await type(open(), '疼')
  dispatchEvent(new Event('pagehide'))
  vi.setSystemTime(Date.now() + hours * 3_600_000)
  happens()
  close()
  // In the first case this is 33 hours after the typing but 20 after the closing, so the text is
  // there only if closing the form renewed its copy.
  vi.setSystemTime(Date.now() + 20 * 3_600_000)
  expect(open().values.words).toBe(restored)
  vi.useRealTimers()
})
/**
 * Writes what another tab would store: the typed values, the record they were typed over, and the
 * time.
 */
function changeElsewhere() {
  const typed = { ...stored, words: '不疼了' }
  saveForRunner('note:1', { typed, over: stored, at: Date.now() })
}

test('the runner can’t leave the page without agreeing to discard what was typed', async () => {
  const { confirmState, handleCancel, handleConfirm } = useConfirmDialog()
  const form = open()
  expect(mayLeavePage()).toBe(true)
  await type(form, '疼')
  // Both requests are made before the runner answers, and one refusal has to settle both.
  const [first, second] = [mayLeavePage(), form.mayClose()]
  expect(confirmState.title).toBe('放弃这次修改？')
  handleCancel()
  expect([await first, await second]).toEqual([false, false])
  const third = mayLeavePage()
  handleConfirm()
  // Agreeing has discarded the text, so the second call has nothing to ask and returns true itself
  // instead of a promise.
  expect([await third, mayLeavePage()]).toEqual([true, true])
})

test('saving asks only if the same field was changed to different values here and elsewhere', async () => {
  const { confirmState, handleCancel } = useConfirmDialog()
  const form = open()
  await type(form, '疼')
  // Only `title` differs from the record that the form was opened with, and the runner didn't
  // touch it, so there is nothing to ask.
  expect(await form.resolveConflicts({ title: '右膝', words: '' })).toBe(true)
  // The same was typed here and elsewhere.
  expect(await form.resolveConflicts({ title: '右膝', words: '疼' })).toBe(true)
  await type(form, '疼得轻了')
  expect(form.values).toEqual({ title: '右膝', words: '疼得轻了' })
  // `words` is now 疼得轻了 here and 好了 elsewhere, and neither is the earlier 疼. The second argument
  // gives the name by which the question calls the field.
  const settled = form.resolveConflicts({ title: '右膝', words: '好了' }, { words: '备注' })
  expect(confirmState.description).toContain('「备注」')
  handleCancel()
  expect([await settled, form.values.words]).toEqual([false, '疼得轻了'])
})

test('a record whose parts only list their fields in another order hasn’t changed', async () => {
  const form = open('run:1', { run: { km: 8, zone: 'Z2' }, words: '' })
  // Shadows the record at the top of the file. It holds the same values as the form's record, with
  // the fields in another order at both levels.
  const stored = { words: '', run: { zone: 'Z2', km: 8 } }
  form.follow(stored)
  expect([form.isChanged.value, form.changed()]).toEqual([false, []])
  // `run` is compared as one field. It was changed here, but elsewhere only its order differs, so
  // the typed 9 stays without a question.
  form.values.run.km = 9
  expect(await form.resolveConflicts({ ...stored, run: { km: 8, zone: 'Z2' } })).toBe(true)
  expect(form.values.run.km).toBe(9)
})

test('fields that were saved follow later changes of the record', async () => {
  const form = open()
  const { write } = form.useWrite(async () => ({ code: 200, data: 1 }), { failed: '' })
  await type(form, ' 疼 ')
  // Not awaited yet, so that the changed record arrives while the write is still under way. The
  // typed text has spaces around it that the record lacks, and must count as saved nonetheless.
  const saving = write()
  // The changed record is read again before the answer to the write arrives.
  form.follow({ title: '右膝', words: '疼' })
  await saving
  expect([form.isChanged.value, form.changed()]).toEqual([false, []])
  form.follow({ title: '右膝', words: '疼' })
  expect([{ ...form.values }, form.isChanged.value]).toEqual([{ title: '右膝', words: '疼' }, false])
})

test('after a lost answer the form looks for the record, even after a reload; a file is then described by its name, size and time', async () => {
  // Every call makes a new `File`, so the form can't recognize the photo by identity, only by its
  // description.
  const photo = () => new File(['x'], 'shoes.jpg', { lastModified: 7 })
  let isHeard = false
  const send = vi.fn(async (words: string, _photo: File) => {
    if (!isHeard) throw new RequestError('network')
    return { code: 200, data: words }
  })
  // Finds nothing, so the form has to send the turn's words again after the reload.
  const findSent = vi.fn<(sent: [string, File]) => Promise<null>>(async () => null)
  const write = (form: Form<Note>) =>
    form.useWrite(send, { failed: '保存失败', quiet: true, findSent }).write(form.values.words, photo())

  const form = open()
  await type(form, '下楼时疼')
  expect(await write(form)).toBeNull()
  close()
  const again = open()
  isHeard = true
  // Forgets the calls made before the reload, so that the check below concerns the reopened form
  // alone.
  findSent.mockClear()
  expect(await write(again)).toEqual({ code: 200, data: '下楼时疼' })
  expect(findSent).toHaveBeenCalledWith(
    ['下楼时疼', { name: 'shoes.jpg', size: 1, lastModified: 7 }],
    expect.anything(),
  )
  close()
  expect(open().isChanged.value).toBe(false)
})

test('if the runner starts over after a reload, the form no longer looks for what was sent before', async () => {
  const info = vi.spyOn(sonner, 'info')
  const form = open()
  await type(form, '下楼时疼')
  const findSent = async () => ({ code: 200, data: '下楼时疼' })
  // Sets the state that a lost answer leaves behind, without a failing write.
  form.lost.value = { sent: ['下楼时疼'], known: [] }
  close()
  const again = open()
  await expect.poll(() => info.mock.calls.length).toBe(1)
  const { action } = info.mock.calls[0]![1] as { action: { onClick: () => void } }
  // The message about the restored text offers to start over, and this presses its button.
  action.onClick()
  expect(again.values.words).toBe('')
  await type(again, '上楼时疼')
  const { write } = again.useWrite(async (words: string) => ({ code: 200, data: words }), {
    failed: '',
    findSent,
  })
  // `findSent` would return the old text 下楼时疼, so this result shows that the new text was really
  // sent.
  expect(await write('上楼时疼')).toEqual({ code: 200, data: '上楼时疼' })
})

// `given` wins over the stored text, but only in its own fields: 跟腱 replaces 右膝, while 疼 is
// restored. Saving then empties `words` and keeps `title`.
test('new values given to a form replace what was typed in their fields; fields in `keptAfterSave` stay filled after saving', async () => {
  const openWith = (given: Partial<Note>) => {
    let form!: Form<Note>
    const outlives = ['title'] as const
    page = mount(
      defineComponent(() => {
        form = useForm('note:new', stored, { keepsDraft: true, given, keptAfterSave: outlives })
        return () => h('p')
      }),
    )
    return form
  }
  await type(openWith({ title: '右膝' }), '疼')
  close()
  const form = openWith({ title: '跟腱' })
  expect({ ...form.values }).toEqual({ title: '跟腱', words: '疼' })
  await form.useWrite(async () => ({ code: 200, data: 1 }), { failed: '' }).write()
  expect({ ...form.values }).toEqual({ title: '跟腱', words: '' })
})

test('if the session ends while somebody is typing, both the text and the panel can be restored', async () => {
  const Desk = defineComponent(() => {
    const { values } = useForm('profile', { hrv: '' })
    return () => h('input', { onInput: () => (values.hrv = '62') })
  })
  const panel = definePanel('profile', async () => ({ default: Desk }))
  markSignedIn(1003)
  panel.open({ field: 'hrv' })
  page = mount(
    defineComponent(() => {
      providePanel(panel)
      return () => h(Desk)
    }),
  )
  await page.get('input').trigger('input')
  // Signing out comes before unmounting, as when a session expires under an open panel. Both
  // entries are read only after 1003 has signed in again, since they belong to that runner.
  markSignedOut()
  close()
  markSignedIn(1003)
  expect(readSaved('panel')).toEqual({ name: 'profile', request: { field: 'hrv' } })
  expect(readSaved('profile')).toMatchObject({ typed: { hrv: '62' } })
})

test('a panel that the runner closed keeps its text, but doesn’t reopen by itself', async () => {
  // `Desk` is declared below, which works only because the loader isn't run before that line.
  const panel = definePanel('note', async () => ({ default: Desk }))
  const Desk = defineComponent(() => {
    const { isOpen } = useOpenOnRequest(() => panel.request.value!)
    const { values } = useForm('note', { words: '' }, { keepsDraft: true })
    return () => [
      h('input', { onInput: () => (values.words += '慢') }),
      h('button', { onClick: () => (isOpen.value = false) }),
    ]
  })
  markSignedIn(1003)
  panel.open()
  page = mount(
    defineComponent(() => {
      providePanel(panel)
      return () => h(Desk)
    }),
  )
  await page.get('input').trigger('input')
  // Stores the panel as open. Closing it by the button must remove this entry again, or the panel
  // would reopen by itself.
  dispatchEvent(new Event('pagehide'))
  expect(readSaved('panel')).toMatchObject({ name: 'note' })
  await page.get('input').trigger('input')
  await page.get('button').trigger('click')
  close()
  expect(readSaved('panel')).toBeUndefined()
  // Both inputs are there, including the one typed after the page was hidden.
  expect(readSaved('note')).toMatchObject({ typed: { words: '慢慢' } })
})
