import { mount, type VueWrapper } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { signInPage, signOutPage } from '../../../tests/support/client.ts'
import { callsOf } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { GeneratedPlanRecord, PlanVersion } from '@/lib/api/generated-plans'
import { parsePlanSkeleton, type PlanSkeleton } from '@/lib/api/plan-skeleton'
import { useConfirmDialog } from '@/lib/confirm'
import { sessionAt, type PlanSessionPlace } from '@/training/plan/place'
// The sheet loads it lazily, which takes its time on a busy machine.
import './PlanSessionEditor.vue'
import PlanSessionDesk from './PlanSessionDesk.vue'

const TODAY = '2026-12-24'
beforeEach(() => void vi.setSystemTime(`${TODAY}T12:00:00+08:00`))
let desk: VueWrapper | undefined
afterEach(async () => {
  desk?.unmount()
  await signOutPage()
  vi.useRealTimers()
})

/** The sheet of the next session of repeats, and the plan as the service holds it */
async function open() {
  const call = callsOf(await startService(), 'runner')
  const [{ id: planId }] = (await call<PlanVersion[]>('GET', '/ai/plan-skeletons')).data as [PlanVersion]
  const stored = async () => {
    const { data } = await call<GeneratedPlanRecord>('GET', `/ai/generated-plans/${planId}`)
    return parsePlanSkeleton(data.planResultJson)!
  }
  const place = nextRepeats(await stored(), planId)
  setActivePinia(createPinia())
  await signInPage('runner')
  desk = mount(PlanSessionDesk, { props: { request: place }, attachTo: document.body })
  await expect.poll(sheetText).toContain('调整分段')
  return { call, place, repeats: async () => repeatsAt(await stored(), place) }
}

const repeatsAt = (plan: PlanSkeleton, place: PlanSessionPlace) =>
  sessionAt(plan, place)!.session.segments!.find(({ repeat }) => (repeat ?? 1) > 1)!.repeat!

function nextRepeats({ weeks }: PlanSkeleton, planId: number): PlanSessionPlace {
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
const button = (name: string) =>
  [...sheet().querySelectorAll('button')].find(
    (one) => one.textContent.trim() === name || one.getAttribute('aria-label') === name,
  )
async function press(name: string) {
  await expect.poll(() => button(name)?.disabled).toBe(false)
  button(name)!.click()
}
const prices = () => [...sheet().querySelectorAll('dl del')].map(({ textContent }) => textContent)

test('a repeat more shows its price, is saved, and goes again by one press', async () => {
  const { repeats } = await open()
  const before = await repeats()
  await press('调整分段')
  await press('组数增加')
  await expect.poll(() => prices()).toHaveLength(2)
  await press('保存改动')
  await expect.poll(sheetText).toContain('我改过')
  expect(await repeats()).toBe(before + 1)
  expect(sheetText()).toContain(`${before + 1} ×`)

  await press('恢复原版')
  await expect.poll(sheetText).not.toContain('我改过')
  expect(await repeats()).toBe(before)
})

test('what was changed elsewhere meanwhile is not overwritten unasked', async () => {
  const { confirmState, handleCancel } = useConfirmDialog()
  const { call, place, repeats } = await open()
  const before = await repeats()
  await press('调整分段')
  await press('组数增加')
  const { planId, date, index } = place
  const segments = [
    { zone: 'Z2', distanceKm: 2 },
    { zone: 'Z3', distanceKm: 1, repeat: before + 3 },
  ]
  await call('PUT', `/ai/plan-skeletons/${planId}/sessions`, { date, index, segments })

  await press('保存改动')
  await expect.poll(() => confirmState.title).toBe('别处也改过')
  handleCancel()
  expect(await repeats()).toBe(before + 3)
  expect(sheetText()).toContain('保存改动')
})
