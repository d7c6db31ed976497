/*
 * Watches a plan being made, from the queue to the finished page, on one or two devices and inside
 * a conversation. The tests tell the sample service at which step to hold, look at the page in
 * that state, and then move or lift the hold so that the job goes on. Requests are posted outside
 * the page, so the page has to discover the job itself. Failure and cancelling are covered in the
 * same way.
 */
import type { Page } from '@playwright/test'
import { mondayOf, shiftDateKey, todayKey } from '../src/lib/time.ts'
import { accessibilityFaultsOn, callAs, expect, openAppAs, pageElsewhere, test } from './support/journey.ts'

const FORM = '/#/records/planRequest'
const making = (page: Page) => page.locator('[data-plan-making]')
const drafted = (page: Page) => page.locator('[data-plan-live-weeks]')

/** The service waits before this step until the journey has looked. */
const waitAt = (page: Page, waitsAt: string) => page.request.post('/api/sample/plans', { data: { waitsAt } })

/** Requests a plan from another device. */
async function askForPlan(page: Page, manner: object, wishes: object = {}) {
  // The manner is set before the job is posted, so that the job meets the hold from its start. The
  // race lies 83 = 11 × 7 + 6 days after this week's Monday, and wishes come last so that they can
  // replace any default.
  await callAs(page, 'runner', 'POST', '/sample/plans', manner)
  await callAs(page, 'runner', 'POST', '/ai/plan-skeletons/jobs', {
    startDate: todayKey(),
    // The Sunday of the twelfth week, whatever day it is
    raceDate: shiftDateKey(mondayOf(todayKey()), 83),
    raceProject: '全程马拉松',
    weeklyTrainableDays: 6,
    ...wishes,
  })
}

test('a plan is made even if the runner leaves the page or loses the connection, and every device shows it', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'runner')
  // The cut is arranged before the form is opened, so that it hits the first progress stream. It
  // happens once, so a new connection can carry on.
  await page.request.post('/api/sample/cut', { data: { path: '/jobs/*/stream', after: 3000, times: 1 } })
  await askForPlan(page, { pace: 0.1, ahead: 1, waitsAt: 'queue' })
  await page.goto(FORM)
  await expect(making(page)).toContainText('排队中，前面还有 1 份')
  // Moving the hold from the queue to a later step lets the weeks be drafted, yet keeps the plan
  // unfinished for the checks below.
  await waitAt(page, 'validated')
  const way = making(page).getByRole('group', { name: '整条计划共 12 周，本次排 8 周' })
  await expect(way).toBeVisible({ timeout: 20_000 })

  // A week can be read as soon as it is drafted.
  await drafted(page).getByRole('button', { name: '公里' }).nth(1).tap()
  const sheet = page.getByRole('dialog')
  await expect(sheet).toContainText('第 1 周')
  // Going back must close the sheet without leaving the form.
  await page.goBack()
  await expect(sheet).toBeHidden()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await page.goto('/#/home')
  // Changing the part after the # keeps the document loaded, so it is the reload that discards
  // what the page had in memory.
  await page.reload()
  await page.goto(FORM)
  const elsewhere = await pageElsewhere(browser, page)
  await openAppAs(elsewhere, 'runner', FORM)
  for (const device of [page, elsewhere])
    await expect(making(device)).toContainText(/已排好 ?[2-8] 周 \/ 共 8 周/)
  await waitAt(page, '')
  for (const device of [page, elsewhere]) {
    // Nobody navigates here: both devices must move to the plan page by themselves when the plan
    // is finished.
    await expect(device).toHaveURL(/#\/plan$/, { timeout: 20_000 })
    await expect(device.getByRole('region', { name: '制定课表页' })).toContainText('全程马拉松')
  }
})

test('a runner whose plan can’t be made reads what to change, and one who cancels a plan reads that they can try again', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  // The two days for hard sessions, 2 and 3, follow each other, and the alert must send the runner
  // back to that choice.
  const wishes = { availableWeekdays: [1, 2, 3, 6, 7], qualityWeekdays: [2, 3] }
  await askForPlan(page, { pace: 0, waitsAt: 'intensity_started' }, wishes)
  await page.goto(FORM)
  await expect(making(page)).toBeVisible()
  await waitAt(page, '')
  await expect(page.getByRole('alert').first()).toContainText('请回到第 2 步调整「强度课哪几天跑」')

  // The hold keeps the job unfinished, so that there is still something to cancel after the
  // reload.
  await askForPlan(page, { waitsAt: 'validated' })
  await page.reload()
  await page.getByRole('button', { name: '取消生成' }).tap()
  await expect(page.getByText('已取消生成。改一改条件，可以再排一次。')).toBeVisible()
})

test('a plan requested in a conversation shows its progress there', async ({ page }) => {
  await openAppAs(page, 'veteran')
  await page.request.post('/api/sample/plans', { data: { pace: 0.1, waitsAt: 'validated' } })
  await page.request.post('/api/sample/coach', { data: { pace: 0, mayRead: true } })
  await page.request.post('/api/sample/coach-conversation', { data: { questions: ['组间歇多久'] } })
  await page.goto('/#/ai')
  const composer = page.getByRole('textbox', { name: '问Orv教练' })
  await composer.fill('帮我做个备赛计划')
  await composer.press('Enter')

  const card = page.locator('[data-plan-skeleton-chat-card]')
  await expect(card).toContainText(/已排好 [1-5] \/ 5 周/)
  await card.getByRole('button', { name: '先看第 1 周' }).tap()
  await expect(drafted(page)).toContainText('第 1 周')
  await waitAt(page, '')
  await expect(page).toHaveURL(/#\/plan$/)
  await page.goBack()
  await page.goto('/#/ai')
  // The card in the conversation must have changed from progress to a finished plan, although the
  // page was left in between.
  await expect(card).toContainText('课表已生成')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await card.getByRole('button', { name: '查看课表' }).tap()
  await expect(page.getByRole('region', { name: '制定课表页' })).toContainText('半程马拉松')
})
