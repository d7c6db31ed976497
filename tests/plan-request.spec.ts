/*
 * Fills in the plan request step by step and checks the plan that the server then holds, not just
 * the page that follows. Different sample runners cover different starts: a race already in the
 * profile, no records at all, a goal without a race, and hard days that can't be placed. Most
 * tests open the form by its address, set the pace of the sample plan maker before submitting, and
 * compare the first plan in the server's list at the end. The last test submits nothing and checks
 * that the unfinished request survives a reload.
 */
import type { Page } from '@playwright/test'
import { accessibilityFaultsOn, expect, openAppAs, test } from './support/journey.ts'

const FORM = '/#/records/planRequest'
/**
 * With exact, a string has to be the whole name: '同意' would otherwise also match '同意并继续'. Regular
 * expressions are not affected by it.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).tap()
const atPace = (page: Page, pace: number) => page.request.post('/api/sample/plans', { data: { pace } })
/**
 * Relies on the server listing the newest plan first. For a runner without plans the result is
 * undefined, so a caller that reads a field from it has to allow for that.
 */
const newestPlan = async (page: Page) =>
  (await (await page.request.get('/api/ai/plan-skeletons')).json()).data[0]

/**
 * Looks the day up afresh at each use, and only inside an open dialog. Days that can't be chosen
 * are disabled and skipped, so the result is the latest date the form accepts.
 */
const pickLastDay = (page: Page) =>
  page.getByRole('dialog', { name: '比赛日' }).locator('[data-day]:enabled').last()

test('a marathon plan is requested on a phone', async ({ page }) => {
  // The pace expected below follows from a 3:05:00 marathon: 11,100 seconds over 42.195 km are
  // about 263 seconds per km, or 4'23.
  await openAppAs(page, 'runner', FORM)
  await atPace(page, 0.1)
  // The runner's next race is filled in already, with its target time.
  await expect(page.getByText("目标配速约 4'23/公里")).toBeVisible()
  // If that race is more than twelve weeks away, its fields are open already.
  const change = page.getByRole('button', { name: '改比赛' })
  // isVisible doesn't wait, but the target pace has been seen by now, so the form is drawn and the
  // answer can be relied on.
  if (await change.isVisible()) await change.tap()
  await expect(page.getByRole('combobox')).toHaveText('全程马拉松')
  await press(page, /^比赛日：/)
  // Read before the tap, because the lookup needs the dialog and choosing a day may close it.
  const raceDate = await pickLastDay(page).getAttribute('data-day')
  await pickLastDay(page).tap()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await press(page, '下一步')
  // Accepts one to six rest days, so a week without rest and a week without running both fail.
  await expect(page.getByText(/休 [1-6] 天/)).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await press(page, '下一步')
  await press(page, '辅助训练')
  await press(page, '力量：不限')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await press(page, '生成课表')

  await expect(page.getByText(/全程马拉松 · .*每周 \d 天/)).toBeVisible()
  await expect(page).toHaveURL(/#\/plan$/)
  await expect(page.getByRole('button', { name: '周期课表' })).toHaveAttribute('aria-pressed', 'true')
  const race = { raceDate, raceProject: '全程马拉松' }
  expect(await newestPlan(page)).toMatchObject(race)
  // The event may reach the server after the page has moved on, hence the polling. The array has
  // to match in length too, so a second submission event would fail the test.
  await expect
    .poll(async () => (await page.request.get('/api/sample/telemetry?name=plan_submitted')).json())
    .toMatchObject({ data: [{ props: { ...race, hasTargetPace: true, effort: 'low' } }] })
})

test('a new runner gets a first plan without having to go back to an earlier step', async ({ page }) => {
  await openAppAs(page, 'newcomer')
  await atPace(page, 0)
  await press(page, '同意')
  await page.getByRole('navigation').getByText('训练').tap()
  await page.getByRole('tab', { name: '课表日历' }).tap()
  await press(page, '周期课表')
  await expect(page.getByText('先选一个比赛距离')).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await page.getByRole('radio', { name: '10 公里' }).tap()
  // Nothing is pressed to open the date dialog here: it has to be on screen once the distance is
  // chosen.
  await pickLastDay(page).tap()
  await press(page, '下一步')
  await expect(page.getByText('先填一项成绩')).toBeVisible()
  // One press is enough to turn the suggested time into an entered result, which the profile later
  // holds as 30:15 for 5 km.
  await press(page, '调慢')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await press(page, '下一步')
  await press(page, '下一步')
  await press(page, '同意并继续')
  await expect(page).toHaveURL(/#\/plan$/)
  expect(await newestPlan(page)).toMatchObject({ raceProject: '10 公里' })
  // The result was typed into the plan request, yet it has to end up in the runner's profile,
  // where other pages can use it.
  const profile = await (await page.request.get('/api/ai/athlete-profile')).json()
  expect(profile.data.personalBests).toMatchObject({ '5k': '30:15' })

  // After one more press, home says that the plan waits to be confirmed, and later shows the confirmed week.
  await press(page, /^放进日历/)
  await page.getByRole('navigation').getByText('主页').tap()
  await expect(page.getByRole('heading', { name: /^\d+ 天待确认$/ })).toBeVisible()
  await page.goto('/#/plan')
  await page.getByRole('tab', { name: '周期与负荷' }).tap()
  await press(page, '确认最近一周')
  await page.getByRole('navigation').getByText('主页').tap()
  await expect(page.getByRole('heading', { name: '本周', exact: true })).toBeVisible()
})

test('a plan can be requested for a goal without a race', async ({ page }) => {
  await openAppAs(page, 'friend', FORM)
  await atPace(page, 0)
  await press(page, '改比赛')
  await press(page, '没有比赛')
  await expect(page.getByText('先选一个方向')).toBeVisible()
  await page.getByRole('radio', { name: /^打基础/ }).tap()
  await press(page, '4 周')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await press(page, '下一步')
  await press(page, '3 天')
  await press(page, '下一步')
  await press(page, '生成课表')
  await expect(page).toHaveURL(/#\/plan$/)
  // The direction 打基础 is stored as BASE, and the length comes from the '4 周' that was pressed.
  expect(await newestPlan(page)).toMatchObject({ goal: 'BASE', weekCount: 4 })
})

test('the plan request offers the runner’s next race with its date, and the race can be changed', async ({
  page,
}) => {
  await openAppAs(page, 'friend', '/#/plan')
  await page.getByRole('radio', { name: /还有 \d+ 天/ }).tap()
  await press(page, '下一步')
  const form = page.getByRole('article', { name: '制定课表页' })
  await expect(form.getByRole('button', { name: /目标成绩：43:00$/ })).toBeVisible()
  // The distance stays folded away while the offered race is accepted, and 改比赛 brings it out
  // already filled in.
  await expect(form.getByRole('combobox')).toBeHidden()
  await press(page, '改比赛')
  await expect(form.getByRole('combobox')).toHaveText('10 公里')
})

test('a runner whose hard days don’t fit into a week reads why, and corrects them in the step where they were chosen', async ({
  page,
}) => {
  await openAppAs(page, 'veteran', FORM)
  await atPace(page, 0)
  // Kept for the comparison at the end: a different id proves that a new plan was made after the
  // correction, even though the page looks alike.
  const before = await newestPlan(page)
  await press(page, '下一步')
  await press(page, /^强度课哪几天跑/)
  const hardDays = page.getByRole('group', { name: '强度课星期' })
  // Wednesday and Thursday are neighbours. The form lets both be chosen, and the refusal comes
  // only when the plan is requested.
  await hardDays.getByRole('button', { name: /^周三/ }).tap()
  await hardDays.getByRole('button', { name: /^周四/ }).tap()
  await press(page, '下一步')
  await press(page, '生成课表')
  await expect(page.getByRole('alert')).toContainText('请回到第 2 步调整「强度课哪几天跑」')
  await press(page, '去改')
  await press(page, /^强度课哪几天跑/)
  // The name says that Thursday is still a hard day, so the refusal has kept the choices and this
  // tap takes just one of them back.
  await hardDays.getByRole('button', { name: '周四，强度日' }).tap()
  await press(page, '下一步')
  await press(page, '生成课表')
  await expect(page).toHaveURL(/#\/plan$/)
  expect((await newestPlan(page)).id).not.toBe(before?.id)
})

test('a plan request that was left halfway is unchanged when the runner comes back', async ({ page }) => {
  await openAppAs(page, 'veteran', FORM)
  await press(page, '下一步')
  await page.getByRole('switch').tap()
  await press(page, '周二下午：不排，点击切换')
  await expect(page.getByText('（1 天两练）')).toBeVisible()
  await press(page, '返回课表')
  await page.goto(FORM)
  // Going to the form again might reuse what the page remembers; after the reload the answers can
  // only come from storage. The form also has to reopen at the step where it was left.
  await page.reload()
  await expect(page.getByRole('heading', { name: '每周训练日' })).toBeVisible()
  await expect(page.getByText('（1 天两练）')).toBeVisible()
  await press(page, '上一步')
  await expect(page.getByText('半程马拉松', { exact: true })).toBeVisible()
})
