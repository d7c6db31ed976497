/*
 * Follows a changed session from the plan into the calendar, once by the runner's own hand and
 * once through the coach. The first test asks the server which coming day has a key session with
 * reps, because that depends on today's date, and then walks the page forward to it. Reloads
 * separate what is stored from what the page merely remembers, both for a draft and for a change
 * already applied.
 */
import type { Page } from '@playwright/test'
import type { GeneratedPlanRecord, PlanVersion } from '../src/lib/api/generated-plans.ts'
import type { PlanDay, PlanWeek } from '../src/lib/api/plan-skeleton.ts'
import { todayKey } from '../src/lib/time.ts'
import { accessibilityFaultsOn, callAs, expect, openAppAs, test } from './support/journey.ts'

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).tap()
const day = (page: Page, { date }: PlanDay) => page.locator(`[data-day="${date}"]`)

/**
 * A segment without a repeat count is done once, so it doesn't qualify, and a day without sessions
 * gives undefined, which counts as no.
 */
const hasRepeats = ({ sessions }: PlanDay) =>
  sessions?.some(
    ({ sessionRole, segments }) => sessionRole === 'KEY' && segments?.some(({ repeat }) => (repeat ?? 1) > 1),
  )

/** The next day after today that has a key session with reps, and how many weeks away that day is */
async function nextRepeats(page: Page) {
  const asked = async <T>(path: string) => (await callAs(page, 'runner', 'GET', path)).data as T
  const [{ id }] = await asked<[PlanVersion]>('/ai/plan-skeletons')
  const { planResultJson } = await asked<GeneratedPlanRecord>(`/ai/generated-plans/${id}`)
  const weeks = planResultJson!.weeks as PlanWeek[]
  // Both searches return positions in the same list of weeks, so their difference is the number of
  // presses: today in week 5 and the session in week 7 give 2, and a session later this week gives
  // 0. Without such a session the lookup below throws and the test stops there.
  const now = weeks.findIndex(({ days }) => days.some(({ date }) => date === todayKey()))
  const next = weeks.findIndex(({ days }) => days.some((one) => one.date > todayKey() && hasRepeats(one)))
  const found = weeks[next]!.days.find((one) => one.date > todayKey() && hasRepeats(one))!
  return { found, weeksAway: next - now }
}

test('a rep that is added to a planned session is still there after a reload, and once saved, it is in the calendar, too', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/plan')
  const { found, weeksAway } = await nextRepeats(page)
  for (let week = 0; week < weeksAway; week += 1) await press(page, '下一周')
  await day(page, found).getByRole('button').first().tap()
  const sheet = page.getByRole('dialog')
  await expect(sheet.getByRole('region', { name: '教练的思路' })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await press(page, '调整分段')
  const count = sheet.getByRole('group', { name: '组数' }).getByRole('status')
  // parseInt reads the leading digits and ignores the unit after them, so a count that starts with
  // 6 gives 7 as the number to look for from here on.
  const repeats = parseInt((await count.textContent())!, 10) + 1
  await press(page, '组数增加')
  await expect(sheet.getByRole('deletion')).toHaveCount(2)
  expect(await accessibilityFaultsOn(page)).toEqual([])
  // Nothing has been saved yet, so the new count can only come from a kept draft, and the sheet
  // has to open again by itself.
  await page.reload()
  await expect(count).toHaveText(new RegExp(`^${repeats}`))
  await press(page, '保存改动')
  await expect(page.getByText('已修改，日历已同步')).toBeVisible()
  await expect(sheet).toContainText(`${repeats} ×`)
  await sheet.getByRole('button', { name: '关闭' }).tap()

  await press(page, '活日历')
  // The calendar moves by seven days per press, so the number of presses found for the plan leads
  // to the same day here.
  for (let week = 0; week < weeksAway; week += 1) await press(page, '往后七天')
  // A closed day may only show an easier session that the coach suggests.
  await day(page, found)
    .getByRole('button', { name: /，展开$/ })
    .tap({ position: { x: 20, y: 20 } })
  await expect(day(page, found)).toContainText(`${repeats} ×`)
})

test('a runner asks the coach for less distance this week, and the changed sessions are put into the plan', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/plan')
  await page.request.post('/api/sample/coach', { data: { pace: 0, mayRead: true } })
  await press(page, '微调')
  await page.getByText('让 Orv 教练调').tap()
  await press(page, '本周跑量降 10%')
  await press(page, '生成修改草案')
  await press(page, '应用到课表')
  // The confirmation repeats the label of the button that opened it, so the press is limited to
  // the alert dialog.
  await page.getByRole('alertdialog').getByRole('button', { name: '应用到课表' }).tap()
  await expect(page.getByText('训练计划已应用到课表')).toBeVisible()
  await page.goto('/#/plan')
  await page.reload()
  await expect(page.getByRole('button', { name: /^已调 \d 天$/ })).toBeVisible()
})
