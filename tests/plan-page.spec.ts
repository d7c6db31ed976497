/*
 * Reads and changes plans on the plan page: switching versions, confirming a week, adding the next
 * block, deleting a plan that is over, and browsing weeks. Several checks compare two views of the
 * same plan, such as a day on the plan page with that day in the calendar, or a week with its
 * entry in the list of weeks. Days are found by date key in both views, which is what makes the
 * comparison possible. The sessions are read by request where the page can't show that something
 * is absent.
 */
import type { Page } from '@playwright/test'
import { shiftDateKey, todayKey } from '../src/lib/time.ts'
import {
  accessibilityFaultsOn,
  callAs,
  dayAgo,
  expect,
  openAppAs,
  test,
  trainingOf,
} from './support/journey.ts'

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).tap()
/**
 * Narrows a search to the plan itself, so that the same words in dialogs or notices elsewhere
 * don't match.
 */
const plan = (page: Page) => page.getByRole('region', { name: '制定课表页' })
const day = (page: Page, date: string) => page.locator(`[data-day="${date}"]`)

test('the plan page shows the current plan, and another version of the plan can be opened and put into the calendar', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  await page.getByRole('tab', { name: '课表日历' }).tap()
  await press(page, '周期课表')
  // The count runs to 18 weeks, although the block that exists so far covers weeks 1 to 12.
  await expect(
    plan(page).getByRole('button', { name: /全程马拉松 · 累积 W\d+\/18，还有 \d+ 天/ }),
  ).toBeVisible()
  await expect(day(page, todayKey())).toContainText('今天')
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await press(page, '下一周')
  // Today's weekday one week on is visible only while next week is chosen, so the same locator
  // later proves that the choice was kept.
  const next = day(page, shiftDateKey(todayKey(), 7))
  await expect(next).toBeVisible()
  await page.getByRole('tab', { name: '周期与负荷' }).tap()
  await expect(plan(page)).toContainText('这份课表已应用到训练日历')
  await page.getByRole('combobox', { name: '版本' }).tap()
  // The last option is taken to be a version other than the one in the calendar, as the button to
  // put it there must appear.
  await page.getByRole('option').last().tap()
  await expect(plan(page).getByRole('button', { name: '放进日历 · 第 1–12 周' }).first()).toBeVisible()
  // The chosen week stays.
  await page.getByRole('tab', { name: '本周课表' }).tap()
  await expect(next).toBeVisible()

  // The other version replaces the first, so that no day has key sessions of both.
  await press(page, /^放进日历/)
  await press(page, '换成这份')
  await expect(page.getByText(/^已写入 \d+ 天/)).toBeVisible()
  const { soloTrainSets } = await trainingOf(page, 'runner', dayAgo(0), dayAgo(-30))
  const keyDays = soloTrainSets.filter(({ details }) => details?.planKeySession).map(({ date }) => date)
  // A set drops repeated dates. Two key sessions on one day would make the list longer than its
  // set and fail the comparison.
  expect(keyDays).toEqual([...new Set(keyDays)])
})

test('a plan is put into the calendar, its first week is confirmed, and the rest is withdrawn', async ({
  page,
}) => {
  await openAppAs(page, 'weilai')
  await callAs(page, 'weilai', 'POST', '/sample/plans', { pace: 0 })
  const startDate = todayKey()
  const raceDate = shiftDateKey(startDate, 70)
  const wanted = { startDate, raceDate, raceProject: '半程马拉松', weeklyTrainableDays: 7 }
  await callAs(page, 'weilai', 'POST', '/ai/plan-skeletons/jobs', wanted)
  await page.goto('/#/plan')

  // Picks the first day that has a button and an amount such as 8 公里, which passes over days of
  // rest.
  const planned = plan(page)
    .locator('[data-day]', { has: page.getByRole('button'), hasText: /\d (公里|米)/ })
    .first()
  await expect(planned).toBeVisible()
  // The date is kept to find the same day in the calendar later, where the rows are different
  // elements.
  const date = (await planned.getAttribute('data-day'))!
  await press(page, /^放进日历/)
  await page.getByRole('tab', { name: '周期与负荷' }).tap()
  await press(page, '确认最近一周')
  await expect(page.getByText(/^已确认 .* 课表$/)).toBeVisible()
  // This withdraws the days still waiting, while the week just confirmed must stay.
  await page.getByRole('region', { name: '训练日历' }).getByRole('button', { name: '撤销' }).tap()
  await expect(page.getByText(/^已撤销 \d+ 天待确认$/)).toBeVisible()
  await page.getByRole('tab', { name: '本周课表' }).tap()
  // The optional middle part keeps reps whole: from 6 × 800 米 it takes all of it, not just 800 米.
  const [amount] = (await planned.innerText()).match(/[\d.]+ (?:× \d+ )?(?:公里|米)/)!

  await press(page, '活日历')
  await expect(day(page, date)).toContainText(amount)
})

test('the next block of a plan is made, and a plan whose race is over is opened and deleted', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/plan')
  await page.request.post('/api/sample/plans', { data: { pace: 0 } })
  await press(page, /生成下一阶段/)
  await press(page, '继续生成')
  await expect(plan(page)).toContainText('已排 1–18 周')
  // A knee that hurts now doesn't reduce the distance of later weeks.
  await expect(plan(page).getByRole('button', { name: /^第 13 周，计划 [78]\d/ })).toBeVisible()
  await expect(plan(page).getByRole('button', { name: '放进日历 · 第 13–18 周' }).first()).toBeVisible()

  const library = page.getByRole('dialog', { name: '备战档案' })
  await press(page, /^切换备战档案/)
  await library.getByText('已过比赛日的课表（1）').tap()
  await library.getByRole('button', { name: /^半马/ }).tap()
  await expect(page.getByRole('heading', { name: '12 周训练计划' })).toBeVisible()
  // Opening the old plan left the library, so it is opened again and its group of past plans is
  // unfolded once more.
  await press(page, /^切换备战档案/)
  await library.getByText('已过比赛日的课表（1）').tap()
  await library.getByRole('button', { name: /^更多操作：.*半程马拉松/ }).tap()
  await page.getByRole('menuitem', { name: /^删除/ }).tap()
  await library.getByRole('button', { name: '确认删除' }).tap()
  await expect(page.getByText(/^已删除/)).toBeVisible()
  // With its single plan deleted, the group must disappear altogether instead of showing a count
  // of zero.
  await expect(library.getByText(/已过比赛日/)).toHaveCount(0)
  await library.getByRole('button', { name: '关闭' }).tap()
  // The deleted plan was the one on display, so the page has to return to the current one.
  await expect(plan(page).getByRole('button', { name: /全程马拉松.*还有 \d+ 天/ })).toBeVisible()
})

test('a week of the plan shows what was run, what is next, and the coach’s reasons', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/plan')
  const columns = plan(page).getByRole('list', { name: '本周每日跑量与强度' }).getByRole('button')
  const words = plan(page).locator('[data-day]')
  await expect(words.first()).toContainText('今天')
  await columns.last().tap()
  // The last column is Sunday. If the test runs on a Sunday, that day is labelled as today
  // instead.
  await expect(words.first()).toContainText(/周日|今天/)

  // The list of all weeks shows the same distance as the week itself.
  await press(page, '上一周')
  const week = plan(page).getByRole('region', { name: /^第 \d+ 周$/ })
  // Takes the number out of the text, and converting it later drops trailing zeros: 42.0 becomes
  // 42, as the list writes it.
  const ran = (await week.getByText(/^已跑/).first().innerText()).match(/[\d.]+/)![0]
  const weeks = plan(page).getByRole('list', { name: '按周查看计划与实际跑量' })
  await expect(weeks.getByRole('button', { pressed: true })).toHaveAccessibleName(
    new RegExp(`已跑 ${Number(ran)} 公里`),
  )
  await weeks.getByRole('button', { name: /^第 9 周/ }).tap()
  await expect(week).toHaveAccessibleName('第 9 周')
  // Choosing a week must also bring its heading into view, not just change the selection.
  await expect(week.getByRole('heading', { name: /^第 9 周 · 转化/ })).toBeInViewport()

  // The same locator serves whichever dialog is open, so the week's reasons and the session's
  // details are both read through it.
  const sheet = page.getByRole('dialog')
  await press(page, /^这周怎么安排/)
  await expect(sheet.getByRole('figure')).toContainText('教练的思路')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await sheet.getByRole('button', { name: /长距离/ }).tap()
  await expect(sheet.getByRole('button', { name: '调整分段' })).toBeVisible()
  await sheet.getByRole('button', { name: '关闭' }).tap()
  await press(page, '回到本周')
  await expect(words.first()).toContainText('今天')

  await page.getByRole('tab', { name: '周期与负荷' }).tap()
  await press(page, '每周的强度分配')
  // One entry is expected for each of the twelve weeks in the block.
  await expect(sheet.getByRole('listitem')).toHaveCount(12)
})
