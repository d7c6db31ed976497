/*
 * Mounts the statistics panel against a running test service and works it through clicks, as a
 * runner would. A second client, signed in as the same runner, reads the expected figures straight
 * from the service and switches its behaviour through the `/sample` paths. The panel doesn't
 * notice such a switch by itself: a test either calls `invalidateTraining` or presses a button or
 * lets time pass to make it read again. Since answers arrive asynchronously, most expectations
 * poll.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { LoadTrend } from '@/lib/api/schedule'
import { requestedPage } from '@/lib/navigation'
import { invalidateTraining } from '@/training/reading'
import { monthDayLabel, shiftDateKey, todayKey } from '@/lib/time'
import { clientFor } from '../../../tests/support/people.ts'
import { signPageInAs } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { weekLabel } from '@/training/load/training-days'
import TrainingStatisticsPanel from './TrainingStatisticsPanel.vue'
import { weeklyLoadBuckets } from '@/training/load/training-weeks'

/**
 * Signs the page in before mounting, because the panel loads its data as that runner. It returns
 * once a drawing exists, so tests can press its parts at once.
 */
async function openStatistics() {
  const service = await startService()
  const runner = clientFor(service, 'runner')
  await signPageInAs('runner')
  const panel = mount(TrainingStatisticsPanel, { attachTo: document.body })
  await expect.poll(() => panel.find('[role=img]').exists()).toBe(true)
  return { panel, runner }
}

test('pressing a day with one run opens the run, and pressing a week with several asks which one', async () => {
  const { panel, runner } = await openStatistics()
  const today = todayKey()
  const range = `dateFrom=${shiftDateKey(today, -60)}&dateTo=${today}`
  const { days } = (await runner<LoadTrend>('GET', `/statistic/train/load-trend?${range}`)).data!
  // Reads the id from the shared navigation state; null if no activity was asked for.
  const openedActivity = () => {
    const asked = requestedPage.value
    return asked?.page === 'activity' ? asked.request.id : null
  }
  const idsOf = (date: string) =>
    days.find((day) => day.date === date)!.intensityContributions!.map(({ activityId }) => activityId)

  // The day is picked from the service's data, so the test doesn't depend on fixed dates. It needs
  // a distance because the selector below looks for a label that ends in 公里.
  const { date } = days.find(({ intensityContributions: runs, volumeKm }) => runs?.length === 1 && volumeKm)!
  await panel.get(`button[aria-label*=" ${monthDayLabel(date)} "][aria-label$="公里"]`).trigger('click')
  expect(openedActivity()).toBe(idsOf(date)[0])

  // More than two days with training means several runs, so pressing the week has to ask instead
  // of opening one directly.
  const week = weeklyLoadBuckets(days, today, 4).find(({ daysTrained }) => daysTrained > 2)!
  await panel.get(`[aria-label="打开 ${weekLabel(week.start)} 的训练"]`).trigger('click')
  await expect.poll(() => document.querySelector('[role=dialog]')).toBeTruthy()
  const choice = document.querySelector('[role=dialog]')!
  expect(choice.textContent).toContain(weekLabel(week.start))
  // Which day the last button stands for isn't known beforehand; it is read from the button's text
  // further down.
  const last = [...choice.querySelectorAll('button')].at(-1)!
  last.click()
  await flushPromises()
  const chosen = days.find((day) => last.textContent!.includes(monthDayLabel(day.date)))!
  // The day may hold several runs, so the opened one only has to be among them.
  expect(idsOf(chosen.date)).toContain(openedActivity())
  expect(document.querySelector('[role=dialog]')).toBeNull()
})

test('after a failed refresh the loaded figures stay, and the runner is told; older years that failed to load can be loaded again', async () => {
  const { panel, runner } = await openStatistics()
  // The drawing's label carries its figures, so comparing it before and after the failure shows
  // that they stayed.
  const loaded = panel.get('[role=img]').attributes('aria-label')
  await runner('POST', '/sample/refuse', { path: '/statistic/train/load-trend', msg: 'internal-error' })
  await invalidateTraining()
  await expect.poll(() => panel.get('[role=alert]').text()).toContain('刷新失败')
  expect(panel.get('[role=img]').attributes('aria-label')).toBe(loaded)

  // Compares the whole text, so that 年 doesn't match a longer label containing it. It searches
  // anew on each call, as the buttons may have been rendered again.
  const button = (text: string) => panel.findAll('button').find((found) => found.text() === text)!
  await button('年').trigger('click')
  await button('更早').trigger('click')
  await expect.poll(() => panel.text()).toContain('更早的记录没加载出来')
  // Ends the refusal before the retries, which would fail again otherwise.
  await runner('POST', '/sample/behave', {})
  // There can be more than one alert, each with its own button, and the last expectation needs all
  // of them gone.
  for (const retry of panel.findAll('[role=alert] button')) await retry.trigger('click')
  await expect.poll(() => panel.text()).toMatch(/\d{3}训练天/)
  await expect.poll(() => panel.find('[role=alert]').exists()).toBe(false)
})

test('days that are still being summed up are read again after a while', async () => {
  // Only these timers are faked, so the date stays real. `shouldAdvanceTime` lets the fake clock
  // follow the real one, so timers still fire while the test waits for the service.
  vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'setInterval', 'clearInterval'] })
  // Runs even if the test fails, so later tests get real timers back.
  onTestFinished(() => void vi.useRealTimers())
  const { panel, runner } = await openStatistics()
  await runner('POST', '/sample/stale-load-trend', { days: 3 })
  await invalidateTraining()
  await expect.poll(() => panel.text()).toContain('待汇总')
  await runner('POST', '/sample/stale-load-trend', { days: 0 })
  // Nothing invalidates the data this time, so only the panel's own timer can fetch the finished
  // days within this minute.
  await vi.advanceTimersByTimeAsync(60_000)
  await expect.poll(() => panel.text()).not.toContain('待汇总')
})
