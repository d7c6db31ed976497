/*
 * Runs the race dialog against a started test service, from typing into its fields to the race
 * sessions that the schedule then holds. Each dialog test starts its own service and signs the
 * page in before it mounts the dialog. Since loading and saving are asynchronous, the tests poll
 * for the outcome instead of reading it at once. The last test only checks the form of new race
 * ids.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { signPageInAs } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { ScheduleData } from '@/lib/api/records'
import { useConfirmDialog } from '@/lib/confirm'
import { shiftDateKey, todayKey } from '@/lib/time'
import { newRaceGoalId } from './race-goal'
import RaceEditDialog from '@/editing/race-goal/RaceEditDialog.vue'

async function begin() {
  const call = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  // The range starts today and ends 200 days later; a race outside it would look as if it were
  // missing.
  const range = `dateFrom=${todayKey()}&dateTo=${shiftDateKey(todayKey(), 200)}`
  // Sessions without a `raceGoalId` are ordinary training and are left out, so the counts below
  // are counts of races.
  const races = async () =>
    (await call<ScheduleData>('GET', `/schedule/query?${range}`)).data.soloTrainSets.filter(
      ({ details }) => details?.raceGoalId,
    )
  return { call, races }
}

type Props = InstanceType<typeof RaceEditDialog>['$props']
/**
 * The update handler writes `open` back as a prop, as `v-model` would in a parent, so the dialog
 * can close itself. It is attached to the body because the helpers below search the whole
 * document.
 */
function open(props: Props) {
  const dialog = mount(RaceEditDialog, {
    props: { open: true, 'onUpdate:open': (isOpen) => dialog.setProps({ open: isOpen }), ...props },
    attachTo: document.body,
  })
  return dialog
}
const field = (id: string) => document.querySelector<HTMLInputElement>(`#race-dialog-${id}`)!
/**
 * Setting `value` from a script fires no event, so the input event has to be sent by hand before
 * Vue notices the text.
 */
async function write(id: string, text: string) {
  field(id).value = text
  field(id).dispatchEvent(new Event('input'))
  await nextTick()
}
/**
 * A cancelable event lets a submit handler prevent the browser's own form submission.
 */
const save = () => document.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }))
const page = () => document.body.textContent!

test('moving and renaming a race also moves and renames its session', async () => {
  const { races } = await begin()
  const [race] = await races()
  const dialog = open({ goalId: race!.details!.raceGoalId })
  // The stored goal has to be in the form before anything is typed, or loading it could overwrite
  // the new text.
  await expect.poll(() => field('name')?.value).toBe(race!.details!.name)
  const day = shiftDateKey(race!.date, 7)
  await write('date', day)
  await write('name', '江城马拉松')
  save()
  await expect.poll(() => dialog.props('open')).toBe(false)
  const [moved, another] = await races()
  // A second race here would mean that the move had left a copy on the old day.
  expect(another).toBeUndefined()
  expect(moved).toMatchObject({ id: race!.id, date: day, details: { name: '江城马拉松' } })
})

test('if a race is incomplete or the service refuses it, the dialog stays open with everything as it was typed', async () => {
  const { call, races } = await begin()
  const before = (await races()).length
  const dialog = open({ defaultDate: '' })
  await nextTick()
  await write('name', '越野')
  save()
  await nextTick()
  expect(page()).toContain('请选择比赛距离')

  await dialog.setProps({ open: false })
  await dialog.setProps({ open: true })
  // Still there, because the runner didn't discard it
  expect(field('name').value).toBe('越野')
  // Reopening keeps the typed name but clears the earlier message.
  expect(page()).not.toContain('请选择比赛距离')
  expect(await races()).toHaveLength(before)

  const [race] = await races()
  await dialog.setProps({ open: false })
  await dialog.setProps({ goalId: race!.details!.raceGoalId, open: true })
  await expect.poll(() => field('name')?.value).toBe(race!.details!.name)
  // One refusal is requested, for a path under the races, so the next save should meet it.
  await call('POST', '/sample/refuse', {
    path: '/ai/athlete-profile/races/*',
    msg: '本周不能再改比赛',
    times: 1,
  })
  await write('name', '改名')
  save()
  await expect.poll(() => page()).toContain('本周不能再改比赛')
  expect([dialog.props('open'), field('name').value]).toEqual([true, '改名'])

  const closing = document.querySelector<HTMLElement>('[aria-label="关闭"]')!
  // Closing with unsaved text first asks the runner; cancelling that question keeps the dialog
  // open.
  closing.click()
  await expect.poll(() => useConfirmDialog().confirmState.open).toBe(true)
  useConfirmDialog().handleCancel()
  await nextTick()
  expect(dialog.props('open')).toBe(true)
})

test('a race that was deleted on the phone is only created again if the runner agrees', async () => {
  const { call, races } = await begin()
  const [race] = await races()
  const goalId = race!.details!.raceGoalId!
  const dialog = open({ goalId })
  await expect.poll(() => field('name')?.value).toBe(race!.details!.name)
  // Undoing the goal with no previous state removes it behind the dialog's back, as another device
  // would.
  const deleteElsewhere = () => call('POST', `/ai/athlete-profile/goals/${goalId}/undo`, { previous: null })
  await deleteElsewhere()
  await write('name', '江城马拉松')
  const { confirmState, handleCancel, handleConfirm } = useConfirmDialog()
  save()
  await expect.poll(() => confirmState.title).toBe('重新加上这场比赛？')
  handleCancel()
  // After cancelling, nothing was created and the typed name is still there.
  expect([await races(), field('name').value]).toEqual([[], '江城马拉松'])

  save()
  await expect.poll(() => confirmState.open).toBe(true)
  handleConfirm()
  await expect.poll(() => dialog.props('open')).toBe(false)
  // The race comes back under its old goal id, with the new name.
  expect(await races()).toMatchObject([{ details: { raceGoalId: goalId, name: '江城马拉松' } }])

  // Opened from a calendar that still shows the deleted race
  await deleteElsewhere()
  await dialog.setProps({ open: true })
  await expect.poll(page).toContain('没找到比赛目标，可能在别处删了')
})

test('every new race has an id of its own', () => {
  const ids = [newRaceGoalId(), newRaceGoalId()]
  expect(new Set(ids).size).toBe(2)
  for (const id of ids)
    expect(id).toMatch(/^race-[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/)
})
