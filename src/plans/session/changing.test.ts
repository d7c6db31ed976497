/*
 * Tests the session sheet and the list of changes against a started service, from the press of a
 * button to the plan that is stored. Each test calls open, which prepares the plan through the
 * API, signs the page in, mounts a component and waits for its sheet. After that, the tests act on
 * the page through press and compare what the service returns with what it held before.
 */
import { mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { toast as toasts } from 'vue-sonner'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { GeneratedPlanRecord, PlanVersion } from '@/lib/api/generated-plans'
import { parsePlanSkeleton, type PlanSkeleton } from '@/lib/api/plan-skeleton'
import type { ScheduleData, TrainSet } from '@/lib/api/records'
import { useConfirmDialog } from '@/lib/confirm'
import { shiftDateKey } from '@/lib/time'
import { markToastHostReady } from '@/lib/toast'
import { sessionAt, type PlanSessionRef } from '@/training/plan/session-ref'
// Loaded in advance: the sheet loads it lazily, which takes long on a busy machine.
import './PlanSessionEditor.vue'
import PlanChanges from '../changes/PlanChanges.vue'
import PlanSessionDesk from './PlanSessionDesk.vue'

const TODAY = '2026-12-24'
// Without fake timers this changes only the date; timeouts still run, which the polling relies on.
beforeEach(() => void vi.setSystemTime(`${TODAY}T12:00:00+08:00`))
let desk: VueWrapper | undefined
afterEach(async () => {
  desk?.unmount()
  await signPageOut()
  vi.useRealTimers()
})

type Call = ReturnType<typeof clientFor>

/** Opens the next key session with repeats, or what `show` opens. `stored` reads the plan from the service. */
async function open(
  prepare = async (_call: Call, sessionRef: PlanSessionRef) => sessionRef,
  show = (request: PlanSessionRef) => {
    // Attached to the body because the helpers look for the dialog in the document, not in the
    // wrapper.
    desk = mount(PlanSessionDesk, { props: { request }, attachTo: document.body })
  },
) {
  const call = clientFor(await startService(), 'runner')
  const [{ id: planId }] = (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data as [PlanVersion]
  const stored = async () => {
    const { data } = await call<GeneratedPlanRecord>('GET', `/ai/generated-plans/${planId}`)
    return parsePlanSkeleton(data.planResultJson)!
  }
  // Read before prepare runs, so that it holds the original plan even if prepare moves or deletes
  // a session.
  const before = await stored()
  // The returned reference replaces the first one, since a moved session is found under another
  // day.
  const sessionRef = await prepare(call, nextRepeats(before, planId))
  await signPageInAs('runner')
  show(sessionRef)
  // The sheet shows one of these two buttons once it has loaded, depending on whether the session
  // was already changed.
  await expect.poll(sheetText).toMatch(/调整分段|恢复原版/)
  return { call, sessionRef, before, stored, repeats: async () => repeatsAt(await stored(), sessionRef) }
}

const repeatsAt = (plan: PlanSkeleton, sessionRef: PlanSessionRef) =>
  sessionAt(plan, sessionRef)!.session.segments!.find(({ repeat }) => (repeat ?? 1) > 1)!.repeat!

/**
 * Takes a day after today, not today itself. The index counts all sessions of the day, as a
 * session reference does, not only the key ones.
 */
function nextRepeats({ weeks }: PlanSkeleton, planId: number): PlanSessionRef {
  for (const day of weeks.flatMap(({ days }) => days)) {
    const index = (day.sessions ?? []).findIndex(
      ({ sessionRole, segments }) =>
        sessionRole === 'KEY' && segments?.some(({ repeat }) => (repeat ?? 1) > 1),
    )
    if (day.date > TODAY && index >= 0) return { planId, date: day.date, index }
  }
  throw new Error('The plan has no repeats to come.')
}

const sheet = () => document.querySelector<HTMLElement>('[role="dialog"]')!
const sheetText = () => document.querySelector('[role="dialog"]')?.textContent ?? ''
/**
 * Icon buttons have no matching text and are found by their label.
 */
const button = (name: string) =>
  [...sheet().querySelectorAll('button')].find(
    (one) => one.textContent.trim() === name || one.getAttribute('aria-label') === name,
  )
/**
 * A button that isn't there yet gives undefined, not false, so this waits until it both exists and
 * is enabled.
 */
async function press(name: string) {
  await expect.poll(() => button(name)?.disabled).toBe(false)
  button(name)!.click()
}
const formerTotals = () => [...sheet().querySelectorAll('dl del')].map(({ textContent }) => textContent)

test('an added repeat changes the totals and is saved, and one press restores the original', async () => {
  const { repeats } = await open()
  const before = await repeats()
  await press('调整分段')
  await press('组数增加')
  await expect.poll(() => formerTotals()).toHaveLength(2)
  await press('保存改动')
  await expect.poll(sheetText).toContain('我改过')
  // Read from the service, so this proves that the edit was stored and not just shown.
  expect(await repeats()).toBe(before + 1)
  expect(sheetText()).toContain(`${before + 1} ×`)

  await press('恢复原版')
  await expect.poll(sheetText).not.toContain('我改过')
  expect(await repeats()).toBe(before)
})

const daysOf = ({ weeks }: PlanSkeleton) => weeks.flatMap(({ days }) => days)

async function inCalendar(call: Call, { date }: PlanSessionRef): Promise<TrainSet> {
  const { data } = await call<ScheduleData>('GET', `/schedule/query?dateFrom=${date}&dateTo=${date}`)
  return data.soloTrainSets.find(({ details }) => details?.planWeek)!
}
/** Moves the session to the next day. */
async function moveOn(call: Call, sessionRef: PlanSessionRef): Promise<PlanSessionRef> {
  const { date } = sessionRef
  const session = await inCalendar(call, sessionRef)
  // Sends the whole calendar entry back with only its date replaced.
  await call('PUT', `/schedule/trainset/${session.id}`, { ...session, date: shiftDateKey(date, 1) })
  // The service is asked for the new reference, because the position within the new day can differ
  // from the old one.
  return (await call<PlanSessionRef>('GET', `/ai/plan-skeletons/calendar-session/${session.id}`)).data
}

test('restoring a moved session takes it back to its original day', async () => {
  const { before, stored } = await open(moveOn)
  // Makes sure that the move took effect; otherwise the comparison at the end would pass without
  // any restoring.
  expect(daysOf(await stored())).not.toEqual(daysOf(before))
  await press('恢复原版')
  // The text is empty once no dialog is left, so this waits for the sheet to close.
  await expect.poll(sheetText).toBe('')
  expect(daysOf(await stored())).toEqual(daysOf(before))
})

test('a day whose session was deleted can be restored from the list of changes', async () => {
  const { before, stored } = await open(
    async (call, sessionRef) => {
      await call('DELETE', `/schedule/trainset/${(await inCalendar(call, sessionRef)).id}`)
      return sessionRef
    },
    (request) => {
      // The list of changes is mounted instead of the desk, as the deleted session can no longer
      // be opened by itself.
      desk = mount(PlanChanges, { props: { request }, attachTo: document.body })
    },
  )
  expect(daysOf(await stored())).not.toEqual(daysOf(before))
  await press('恢复原版')
  await expect.poll(async () => daysOf(await stored())).toEqual(daysOf(before))
  // The dialog must still be open here, since button throws without one.
  await expect.poll(() => button('恢复原版')).toBeUndefined()
})

test('an edit is refused if the session was moved to another day meanwhile', async () => {
  const { call, sessionRef, stored } = await open()
  await press('调整分段')
  await press('组数增加')
  // The open sheet still holds the reference to the old day, which now leads to no such session.
  await moveOn(call, sessionRef)
  // Taken after the move, so that any later difference could come only from the refused edit.
  const now = daysOf(await stored())
  const refused = vi.spyOn(toasts, 'error')
  markToastHostReady()
  await press('保存改动')
  await expect.poll(() => refused).toHaveBeenCalledWith('未找到该课，请刷新后重试', expect.anything())
  expect(daysOf(await stored())).toEqual(now)
})

test('before an edit overwrites what was changed elsewhere meanwhile, the runner is asked', async () => {
  // The question is read and answered through the shared state of the dialog, without a press on
  // the page.
  const { confirmState, handleCancel } = useConfirmDialog()
  const { call, sessionRef, repeats } = await open()
  const before = await repeats()
  await press('调整分段')
  await press('组数增加')
  const { planId, date, index } = sessionRef
  // The other change sets three more repeats and the sheet only one more, so the stored number
  // tells which of them won.
  const segments = [
    { zone: 'Z2', distanceKm: 2 },
    { zone: 'Z3', distanceKm: 1, repeat: before + 3 },
  ]
  await call('PUT', `/ai/plan-skeletons/${planId}/sessions`, { date, index, segments })

  await press('保存改动')
  await expect.poll(() => confirmState.title).toBe('别处也改过')
  handleCancel()
  expect(await repeats()).toBe(before + 3)
  // After the refusal the sheet is still in editing mode, so the runner's own change isn't lost.
  expect(sheetText()).toContain('保存改动')
})
