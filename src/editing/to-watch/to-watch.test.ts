/*
 * Drives the mounted import dialog the way a person would, through page texts, button presses and
 * toasts, against a sample service that `open` starts. Requests through `call` prepare or change
 * what the service holds while the dialog is mounted. An import moves on when a test sets the
 * service's clock forward, so the tests control when it ends. What follows a request is polled
 * for, since it reaches the page later.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { toast as notices } from 'vue-sonner'
import { signPageInAs } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { SampleName } from '../../../service/people.ts'
import type { TrainSet } from '@/lib/api/records'
import { shiftDateKey, todayKey } from '@/lib/time'
import { markToastHostReady } from '@/lib/toast'
import CorosPlanImportDialog from './CorosPlanImportDialog.vue'

markToastHostReady()

async function open(person: SampleName, days = 14) {
  const call = clientFor(await startService(), person)
  await signPageInAs(person)
  // The toast history outlives a single test, so `told` skips the entries that were there before.
  // With 2 older toasts it starts at index 2.
  const before = notices.getHistory().length
  const dialog = mount(CorosPlanImportDialog, {
    props: { open: true, from: todayKey(), to: shiftDateKey(todayKey(), days) },
    attachTo: document.body,
  })
  // Runs of whitespace become one space, so that `.*` in a pattern can also match across line
  // breaks in the text.
  const page = () => document.body.textContent!.replaceAll(/\s+/g, ' ')
  return {
    call,
    dialog,
    page,
    // Takes the first match in document order and throws if there is none.
    press: (text: string) =>
      [...document.querySelectorAll('button')].find((button) => button.textContent!.includes(text))!.click(),
    told: () =>
      notices
        .getHistory()
        .slice(before)
        .map((notice) => ('title' in notice ? notice.title : '')),
  }
}

test('all sessions are sent to the watch one by one, and one toast reports the result, even if the dialog was closed meanwhile', async () => {
  const { call, dialog, page, press, told } = await open('runner')
  await expect.poll(() => page()).toMatch(/全部导入高驰（\d+ 节）/)
  expect(page()).toContain('高驰里已有')
  press('全部导入高驰')
  await expect.poll(() => page()).toMatch(/导入中（1\/\d+）.*正在导.*排队中/)
  expect(page()).not.toContain('再试')

  // The clock moves while the dialog is closed, so the import has to go on without it.
  await dialog.setProps({ open: false })
  await call('POST', '/sample/clock', { minutes: 1 })
  await dialog.setProps({ open: true })
  await expect.poll(() => told()).toHaveLength(1)
  expect(told()[0]).toMatch(/^完成：\d+ 节已导入，\d 节失败（见各节提示）$/)
  expect(page()).toContain('高驰没有回应')

  press('再试')
  await expect.poll(() => page()).toContain('导入中')
  await call('POST', '/sample/clock', { minutes: 1 })
  // The first toast still counts, so the retry has added exactly one.
  await expect.poll(() => told()).toHaveLength(2)
})

test('a team’s session can be sent to the watch once the runner takes part', async () => {
  const { call, dialog, page } = await open('runner')
  const days = `dateFrom=${todayKey()}&dateTo=${shiftDateKey(todayKey(), 14)}`
  const { data } = await call<{ teamTrainSets: TrainSet[] }>('GET', `/team/schedule/query?teamId=501&${days}`)
  const [session] = data.teamTrainSets as [TrainSet]
  const { name, teamPlanGroups } = session.details!
  // Waits for the list first; on a page still loading, the next check would pass for the wrong
  // reason.
  await expect.poll(() => page()).toContain('全部导入高驰')
  expect(page()).not.toContain(name)

  // A session with groups is joined by choosing one. Without groups `groupId` is undefined, and
  // the session is joined directly.
  const groupId = teamPlanGroups?.variants?.[0]!.id
  await call('PUT', `/team/trainset/${session.id}/${groupId ? 'group' : 'join'}`, { groupId })
  await dialog.setProps({ open: false })
  await dialog.setProps({ open: true })
  await expect.poll(() => page()).toContain(name)
})

test('if sending to the watch is refused, the runner is told why and can try again', async () => {
  const { call, page, press, told } = await open('runner')
  await expect.poll(() => page()).toContain('全部导入高驰')
  // `times: 1` refuses only the first attempt, so the second press gets through.
  await call('POST', '/sample/refuse', {
    path: '/coros/plan-import',
    method: 'POST',
    msg: 'coros-oauth-expired',
    times: 1,
  })
  press('全部导入高驰')
  await expect.poll(() => told()).toEqual(['高驰授权已失效，请到设备页重新授权'])
  press('全部导入高驰')
  await expect.poll(() => page()).toContain('导入中')
})

test('if the watch only skips sessions, the runner isn’t told that some were imported', async () => {
  const { call, dialog, page, told } = await open('runner')
  const details = { name: '壶铃', activityType: 'STRENGTH' }
  await call('POST', '/schedule/trainset', { date: shiftDateKey(todayKey(), 1), details })
  await dialog.setProps({ open: false })
  await dialog.setProps({ open: true })
  // Finds the row only while its text ends in 导入, and gives undefined until the new session is
  // listed, which the poll waits out.
  const send = () =>
    [...document.querySelectorAll('li')]
      .find((row) => /壶铃.*导入$/.test(row.textContent!))
      ?.querySelector('button')
  await expect.poll(send).toBeTruthy()
  send()!.click()
  await expect.poll(() => page()).toContain('导入中')
  await call('POST', '/sample/clock', { minutes: 1 })
  await expect.poll(() => told()).toEqual(['没有新导入的课（见各节提示）'])
  await expect.poll(() => page()).toContain('力量课请在手表上直接记录')
})

test('without a watch the dialog says where to bind one', async () => {
  const { page } = await open('friend')
  await expect.poll(() => page()).toContain('请先到设备页完成高驰官方授权绑定')
})
