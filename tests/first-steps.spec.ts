/*
 * Follows new runners through their first days, from registration to a bound watch, a first run
 * and a first planned session. One test registers an account through the form; the others sign in
 * as 'newcomer' and accept the agreement before anything else. Sessions and runs are mostly added
 * by direct requests, so a reload has to follow before the page can show them. What the home view
 * offers then depends on what the runner already has.
 */
import type { Page } from '@playwright/test'
import { accessibilityFaultsOn, callAs, dayAgo, expect, openAppAs, test } from './support/journey.ts'

const dialog = (page: Page, name: string | RegExp) => page.getByRole('dialog', { name })
/**
 * Finds a step by the heading inside it, so that a button such as 去绑定 can be looked up within the
 * right step.
 */
const step = (page: Page, name: string) =>
  page.getByRole('listitem').filter({ has: page.getByRole('heading', { name }) })
const profileRow = (page: Page) => page.getByRole('button', { name: /^填写训练档案/ })

/**
 * Ends with the greeting on the home view, which shows that the new account is signed in.
 */
async function register(page: Page) {
  await page.goto('/#/home')
  await page.getByRole('button', { name: '注册并连接手表' }).tap()
  await expect(page.getByRole('form', { name: '创建账户' })).toBeVisible()
  await page.getByLabel('用户名').fill('xiaohe')
  await page.getByLabel('密码').fill('a-long-secret')
  await page.getByLabel('昵称').fill('小禾')
  await page.getByLabel('邮箱').fill('xiaohe@example.com')
  await page.getByLabel('性别').selectOption('女')
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: '注册', exact: true }).tap()
  await expect(page.getByRole('heading', { name: /好，小禾/ })).toBeVisible()
}

test('a new runner gets paces from a 10 km time, binds a watch, and then sees this week in the home view', async ({
  page,
}) => {
  await register(page)
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await profileRow(page).tap()
  const profile = dialog(page, '训练档案')
  await profile.getByRole('button', { name: '继续' }).tap()
  // Presses the button that slows the suggested time. The paces checked below belong to the time
  // after this press.
  await profile.getByRole('button', { name: '调慢' }).tap()
  await profile.getByRole('button', { name: '继续' }).tap()
  await profile.getByRole('button', { name: '保存' }).tap()

  const done = dialog(page, '建档完成')
  await expect(done.getByRole('list', { name: '训练配速' })).toContainText('4\'35"')
  // The profile's dialog is closed.
  await expect(page.locator('[role=dialog]')).toHaveCount(1)
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await done.getByRole('button', { name: '去绑定' }).tap()
  // The row disappears once the profile is complete.
  await expect(profileRow(page)).toBeHidden()

  await page.locator('[data-device-row="coros"]').tap()
  await page.getByRole('button', { name: '用高驰官方授权绑定', exact: true }).tap()
  await page.getByRole('button', { name: '同意', exact: true }).tap()
  await expect(page.getByText(/高驰官方授权已绑定，已导入 \d+ 条活动/)).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('heading', { name: '本周', exact: true })).toBeVisible()
  await expect(page.getByRole('heading', { name: '绑定手表' })).toBeHidden()

  // The calendar also shows the imported activities, which are older than the account.
  await page.goto('/#/calendar')
  await page.getByRole('button', { name: '往前七天' }).tap()
  await expect(page.locator('[data-day]')).toHaveCount(7)
  // At least one of the seven days must show a number with a decimal, such as a distance. A count
  // of zero would mean an empty week.
  await expect(page.locator('[data-day]', { hasText: /\d+\.\d/ })).not.toHaveCount(0)
})

test('for a new runner without a watch, the home view shows the first run, and that the week has no plan yet', async ({
  page,
}) => {
  await openAppAs(page, 'newcomer')
  await page.getByRole('button', { name: '同意', exact: true }).tap()
  const skip = page.getByRole('button', { name: '先手动记录 / 稍后绑定' })
  await skip.tap()
  await expect(skip).toBeHidden()
  // The runner's choice to go without a watch must outlast a reload.
  await page.reload()
  await expect(page.getByRole('heading', { name: '今天没排课' })).toBeVisible()
  // The step itself remains, so the watch can still be bound later. Only the button to postpone it
  // is gone.
  await expect(step(page, '绑定手表').getByRole('button', { name: '去绑定' })).toBeVisible()
  await expect(skip).toBeHidden()

  await page.goto('/#/records')
  await expect(page.getByRole('heading', { name: '暂无训练记录' })).toBeVisible()
  await expect(page.getByLabel('跳到某一天')).toBeHidden()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  // Five past midnight keeps the run on today's date, and in the past at nearly every hour at
  // which the test may run.
  const run = { date: `${dayAgo(0)}T00:05`, setType: 'SINGLE', activityType: 'RUN', name: '第一次跑步' }
  // 1800 seconds for 5 km are six minutes per kilometre, a plausible run.
  await callAs(page, 'newcomer', 'POST', '/statistic/train/manual', {
    ...run,
    distanceKm: 5,
    durationSeconds: 1800,
  })
  await page.reload()
  await expect(page.getByText('5.00', { exact: false }).first()).toBeVisible()
  // With a single run there is nothing older to load.
  await expect(page.getByRole('button', { name: /^再往前/ })).toBeHidden()

  await page.goto('/#/home')
  await expect(page.getByRole('button', { name: '打开今天的第一次跑步' })).toBeVisible()
  // A run alone isn't a plan, so the view still says that the week has none.
  await expect(page.getByRole('heading', { name: '本周还没排训练' })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
})

test('the home view shows a planned session instead of the first steps, even without a watch', async ({
  page,
}) => {
  await openAppAs(page, 'newcomer')
  await page.getByRole('button', { name: '同意', exact: true }).tap()
  // Confirms that the first steps were there to begin with. Otherwise their absence at the end
  // would prove nothing.
  await expect(page.getByRole('heading', { name: '绑定手表' })).toBeVisible()
  const details = { activityType: 'RUN', name: '江边慢跑' }
  await callAs(page, 'newcomer', 'POST', '/schedule/trainset', { date: dayAgo(0), details })
  await page.reload()
  await expect(page.getByText('江边慢跑').first()).toBeVisible()
  await expect(page.getByRole('heading', { name: '绑定手表' })).toBeHidden()
})

test('a run much shorter than today’s session doesn’t count as the session, but one of similar length does', async ({
  page,
}) => {
  await openAppAs(page, 'newcomer')
  await page.getByRole('button', { name: '同意', exact: true }).tap()
  // Otherwise a reload would ask again.
  await expect(page.getByRole('dialog')).toBeHidden()
  const trainTask = { targetType: 'DISTANCE', targetValue: { value: 5, unit: 'KM' } }
  const details = { activityType: 'RUN', name: '江边慢跑', trainTask }
  await callAs(page, 'newcomer', 'POST', '/schedule/trainset', { date: dayAgo(0), details })
  // The duration follows from the distance at 400 seconds per kilometre, so 2 km take 800 seconds.
  // Only the length sets the two runs apart, not the pace.
  const run = (name: string, distanceKm: number) =>
    callAs(page, 'newcomer', 'POST', '/statistic/train/manual', {
      date: `${dayAgo(0)}T00:05`,
      activityType: 'RUN',
      name,
      distanceKm,
      durationSeconds: 400 * distanceKm,
    })
  // 2 km are 40 % of the planned 5 km, so the home view must keep showing the plan.
  await run('遛狗', 2)
  await page.reload()
  await expect(page.getByRole('button', { name: /^计划：今天 江边慢跑/ })).toBeVisible()
  // 5.1 km are close enough to the planned 5, and now the run takes the place of the plan in the
  // home view.
  await run('晨跑', 5.1)
  await page.reload()
  await expect(page.getByRole('button', { name: '打开今天的晨跑' })).toBeVisible()

  await page.goto('/#/calendar')
  const today = page.locator('[data-today]')
  await expect(today.getByRole('button', { name: /晨跑/ }).last()).toBeVisible()
  await expect(today.getByRole('button', { name: /^计划/ })).toBeHidden()
  // Similar length hides the plan but doesn't connect the two. The runner does this by hand, and
  // only then is the run marked as 按计划.
  await today.getByRole('button', { name: '把「晨跑」连到计划「江边慢跑」' }).tap()
  await expect(today.getByLabel('按计划')).toBeVisible()
})

test('after binding a watch, a runner finds it and their best run in the profile, and no toast covers the profile’s buttons', async ({
  page,
}) => {
  await openAppAs(page, 'newcomer')
  await page.getByRole('button', { name: '同意', exact: true }).tap()
  await step(page, '绑定手表').getByRole('button', { name: '去绑定' }).tap()
  await page.locator('[data-device-row="coros"]').tap()
  await page.getByRole('button', { name: '用高驰官方授权绑定', exact: true }).tap()
  await page.getByRole('button', { name: '同意', exact: true }).tap()
  const notice = page.locator('[data-sonner-toast]').filter({ hasText: '高驰官方授权已绑定' })
  await expect(notice).toBeVisible()
  await dialog(page, '设备管理').getByRole('button', { name: '关闭' }).tap()
  await page.getByRole('button', { name: '去填写' }).tap()

  const profile = dialog(page, '训练档案')
  await expect(profile.getByRole('button', { name: '高驰 COROS' })).toHaveAttribute('aria-pressed', 'true')
  // Measured once, while the profile is open. The toast's position is compared with the top of
  // this button below.
  const buttons = await profile.getByRole('button', { name: '继续' }).boundingBox()
  await expect
    .poll(async () => {
      // The toast may still be moving, so its bottom edge is read repeatedly. If it has gone, the
      // list is empty and `every` is true, which is fine as well: nothing covers the button.
      const bottoms = await notice.evaluateAll((all) => all.map((one) => one.getBoundingClientRect().bottom))
      return bottoms.every((bottom) => bottom <= buttons!.y)
    })
    .toBe(true)
  await profile.getByRole('button', { name: '继续' }).tap()
  // The label contains a time from the runner's own best run, whose digits vary, so only its shape
  // is matched.
  await profile.getByRole('button', { name: /^用 [\d:]+（/ }).tap()
  await expect(profile.getByRole('list', { name: '训练配速' })).toContainText('"')
})
