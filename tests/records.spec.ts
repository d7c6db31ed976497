/*
 * Exercises the runner's list of records: finding, linking, merging and deleting them, and loading
 * weeks as the list moves. A row carries a data-record made of its kind and id, such as
 * "activity-" or "personal-plan-" with the id behind it. Tests that read training data from the
 * service with trainingOf can therefore address exactly the row they mean, wherever it stands.
 * Actions that need a mouse, such as hovering for a menu or dragging, are grouped under the wide
 * viewport without touch. The tests after that group keep the default device unless they set
 * something themselves.
 */
import type { Page } from '@playwright/test'
import {
  accessibilityFaultsOn,
  dayAgo,
  expect,
  holdBack,
  openAppAs,
  test,
  trainingOf,
} from './support/journey.ts'

const wide = { viewport: { width: 1280, height: 800 }, hasTouch: false }

const records = (page: Page) => page.locator('[data-record^="activity-"]')
const notice = (page: Page, text: string | RegExp) =>
  page.locator('[data-sonner-toast]').filter({ hasText: text })

async function openMenuOf(page: Page, record: ReturnType<typeof records>) {
  await record.hover()
  await record.getByRole('button', { name: '更多操作' }).click()
}

test.describe('on a desktop', () => {
  test.use(wide)

  test('an old race is found by its date, and is still in view when its page is closed', async ({ page }) => {
    await openAppAs(page, 'runner', '/#/records')
    await expect(records(page).first()).toBeVisible()
    const { soloTrainSets } = await trainingOf(page, 'runner', dayAgo(330), dayAgo(200))
    // The race needs a linked run as well, because its row is looked up by the id of the run.
    const race = soloTrainSets.find(
      ({ details, correspondingTrainResultId }) => details?.raceGoalId && correspondingTrainResultId,
    )!
    await page.getByLabel('跳到某一天').fill(race.date)
    const row = page.locator(`[data-record="activity-${race.correspondingTrainResultId}"]`)
    await expect(row).toBeInViewport()
    // The name of the button begins with the name of the race and may go on with other details, so
    // only its start is compared.
    await row.getByRole('button', { name: new RegExp(`^${race.details!.name!}`) }).click()
    await expect(page.getByRole('heading', { level: 1 })).toContainText(race.details!.name!)
    await page.goBack()
    await expect(row).toBeInViewport()
    // The focus returns as well as the scroll position, so a keyboard user continues at the same
    // row.
    await expect(row.locator('[data-open]')).toBeFocused()
  })

  /** Unlinks the latest run before today that is linked to a planned session. */
  async function unlinkRun(page: Page) {
    // The range ends yesterday, so a run of today is never the one that gets unlinked. Of the
    // linked runs, the last in the service's order is taken.
    const { trainResults } = await trainingOf(page, 'runner', dayAgo(9), dayAgo(1))
    const { trainResult } = trainResults.filter(({ trainResult: run }) => run.correspondingTrainSetId).at(-1)!
    const record = page.locator(`[data-record="activity-${trainResult.id}"]`)
    const plan = page.locator(`[data-record="personal-plan-${trainResult.correspondingTrainSetId}"]`)
    await record.scrollIntoViewIfNeeded()
    await openMenuOf(page, record)
    await page.getByRole('menuitem', { name: '解绑计划' }).click()
    await expect(notice(page, '已解除配对')).toBeVisible()
    // A planned session has a row of its own while no run is linked to it. Both callers rely on
    // this and later expect the row to vanish.
    await expect(plan).toBeVisible()
    return { record, plan, name: trainResult.name! }
  }

  test('a run is linked to its planned session from the menu', async ({ page }) => {
    await openAppAs(page, 'runner', '/#/records')
    const { record, plan } = await unlinkRun(page)
    await openMenuOf(page, record)
    await page.getByRole('menuitem', { name: '配对计划' }).click()
    // Candidates begin with month and day, such as 03-15. The first must be the session that was
    // just unlinked, or its row wouldn't disappear below.
    await page
      .getByRole('dialog', { name: '配对到计划' })
      .getByRole('button', { name: /^\d\d-\d\d/ })
      .first()
      .click()
    await expect(notice(page, '已配对到计划')).toBeVisible()
    await expect(plan).toBeHidden()
    await record.getByRole('button', { name: /^查看计划/ }).click()
    await expect(page.getByRole('dialog', { name: '训练计划详情' })).toBeVisible()
  })

  test('a run is linked to its planned session by dragging the session onto the run', async ({ page }) => {
    await openAppAs(page, 'runner', '/#/records')
    const { record, plan } = await unlinkRun(page)
    // On the left, because a toast lies over the middle
    await plan.hover({ position: { x: 20, y: 20 } })
    // The button is held down from here until the pointer is over the run. Plain clicks would
    // never start a drag.
    await page.mouse.down()
    // The first move begins the drag, the second is over the run.
    await record.hover()
    await record.hover({ position: { x: 300, y: 20 } })
    await page.mouse.up()
    await expect(notice(page, '已配对到计划')).toBeVisible()
    await expect(plan).toBeHidden()
  })

  test('a warm-up and its race are merged into one record, and that is undone', async ({ page }) => {
    await openAppAs(page, 'runner', '/#/records')
    const { trainResults } = await trainingOf(page, 'runner', dayAgo(120), dayAgo(1))
    // The last warm-up in the range is taken. The race is then the first result with a later date,
    // which relies on the results being in ascending order.
    const warmUp = trainResults.filter(({ trainResult: run }) => run.name === '赛前热身').at(-1)!.trainResult
    const race = trainResults.find(({ trainResult }) => trainResult.date > warmUp.date)!.trainResult
    // The field takes a bare date, so the time is cut off: 2024-05-04T07:30 becomes 2024-05-04.
    await page.getByLabel('跳到某一天').fill(race.date.slice(0, 10))
    const first = page.locator(`[data-record="activity-${warmUp.id}"]`)
    const second = page.locator(`[data-record="activity-${race.id}"]`)
    await openMenuOf(page, first)
    await page.getByRole('menuitem', { name: '合并…' }).click()
    // The record whose menu was used is already chosen, and one alone can't be merged.
    await expect(page.getByText('请至少选 2 段')).toBeVisible()
    await second.getByRole('button').first().click()
    await page.getByRole('button', { name: '合并', exact: true }).click()
    await expect(notice(page, '已把 2 条合成一条')).toBeVisible()
    // Afterwards the row of the warm-up is gone. Undoing it must bring back both rows under their
    // old ids.
    await expect(first).toBeHidden()
    await notice(page, '已把 2 条合成一条').getByRole('button', { name: '撤销' }).click()
    await expect(notice(page, '已拆回 2 条')).toBeVisible()
    await expect(first).toBeVisible()
    await expect(second).toBeVisible()
  })

  test('a record is only deleted after the runner has confirmed it', async ({ page }) => {
    await openAppAs(page, 'runner', '/#/records')
    const record = records(page).first()
    // `record` means whichever row is first at the moment, and after the deletion that is another
    // one. The key holds on to the row that was meant.
    const key = await record.getAttribute('data-record')
    await openMenuOf(page, record)
    await page.getByRole('menuitem', { name: '删除' }).click()
    const question = page.getByRole('alertdialog')
    await question.getByRole('button', { name: '取消' }).click()
    // The same record is still first, so cancelling has deleted nothing.
    await expect(record).toHaveAttribute('data-record', key!)
    await openMenuOf(page, record)
    await page.getByRole('menuitem', { name: '删除' }).click()
    // The request is held back from before the confirmation, so the busy state lasts long enough
    // to be seen. It ends with goOn.
    const removal = await holdBack(page, '**/api/statistic/train/**')
    await question.getByRole('button', { name: '确认' }).click()
    const deleted = page.locator(`[data-record="${key}"]`)
    await expect(question).toBeHidden()
    await expect(deleted).toHaveAttribute('aria-busy', 'true')
    removal.goOn()
    await expect(deleted).toHaveCount(0)
  })
})

test('the first screen shows the next session, today and the latest run; later sessions unfold above them', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  const today = page.getByText('今天', { exact: true })
  // Later sessions are further up, so the last item of this list is the nearest one.
  const nextDay = page.getByRole('region', { name: '待完成计划' }).getByRole('listitem').last()
  for (const part of [nextDay, today, records(page).first()]) await expect(part).toBeInViewport()
  await expect(page.getByRole('button', { name: /^后续/ })).not.toBeInViewport()

  await page.getByRole('button', { name: /^后续/ }).scrollIntoViewIfNeeded()
  // Scrolling to the button moves the list, so the position is measured after that and just before
  // the click.
  const before = (await nextDay.boundingBox())!.y
  await page.getByRole('button', { name: /^后续/ }).click()
  await expect(page.getByRole('button', { name: '收起后续计划' })).toBeInViewport()
  // Sessions that unfold above would push the next one down. Less than a pixel means that the list
  // made up for their height.
  expect(Math.abs((await nextDay.boundingBox())!.y - before)).toBeLessThan(1)

  await page.getByLabel('跳到某一天').fill(dayAgo(900))
  await expect(today).not.toBeInViewport()
  // Pressing the tab of the view that is already open leads back to today. The filter passes over
  // a tab that is in the page but hidden.
  await page.locator('[data-tab=training]').filter({ visible: true }).click()
  for (const part of [today, records(page).first()]) await expect(part).toBeInViewport()
})

test('the list ends at the first run, and only weeks near the screen are loaded', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/records')
  await expect(records(page).first()).toBeVisible()
  let reads = 0
  // Counting starts once the first records are shown, so it covers the jump and not the first
  // load. Each matching request adds Number(true), which is 1.
  page.on('request', (request) => (reads += Number(request.url().includes('/schedule/query'))))
  // This day is meant to be before the first run, so the jump goes to the end of the list, where
  // nothing earlier is offered.
  await page.getByLabel('跳到某一天').fill('2010-03-05')
  await expect(page.getByRole('button', { name: /^再往前/ })).toHaveCount(0)
  await expect(records(page).last()).toBeInViewport()
  // Requests that are still on their way belong in the count too.
  await page.waitForLoadState('networkidle')
  expect(reads).toBeLessThan(12)
})

test('without a network, loaded records stay, and missing weeks say that they couldn’t be read', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  await expect(records(page).first()).toBeVisible()
  // Scripts that are still missing couldn't be loaded without a network.
  await page.waitForLoadState('networkidle')
  await context.setOffline(true)
  await page.getByRole('button', { name: '再往前 4 周' }).click()
  await expect(page.getByText('这几周没加载出来').first()).toBeVisible()
  // Weeks that were loaded before must still be there on the way back to today.
  await page.getByRole('button', { name: '训练', exact: true }).click()
  await expect(records(page).first()).toBeInViewport()
  await context.setOffline(false)
  // Nothing is pressed after the network returns, so the missing weeks have to load by themselves.
  await expect(page.getByText('这几周没加载出来')).toHaveCount(0)
})

test('a runner who comes back after two months finds the last runs with one press', async ({ page }) => {
  await openAppAs(page, 'luoyi', '/#/records')
  await expect(page.getByText('该范围暂无记录或计划')).toBeVisible()
  // The weeks on the screen are empty, and this button leads past them to the last run.
  await page.getByRole('button', { name: /^上次训练/ }).tap()
  await expect(page.locator('[data-record^="activity-"]').first()).toBeInViewport()
})

test('a list that reaches back nine years draws only the weeks near the screen', async ({ page }) => {
  await openAppAs(page, 'veteran', '/#/records')
  await expect(records(page).first()).toBeVisible()
  await page.getByLabel('跳到某一天').fill(dayAgo(9 * 365))
  const heading = page.locator('[data-week-key]').first()
  await expect(heading).toBeVisible()
  // Nine years are 9 × 365 = 3285 days, or a little over 469 weeks. The pattern allows 460 to 479,
  // because the count depends on where the weeks begin.
  await expect(page.getByText('已加载 470 周').or(page.getByText(/已加载 4[67]\d 周/))).toBeAttached()
  // Far more weeks are loaded than drawn, so the number of rows in the page has to stay small.
  expect(await page.locator('[data-record]').count()).toBeLessThan(300)
})

for (const colorScheme of ['light', 'dark'] as const) {
  test(`the records are accessible in the ${colorScheme} theme`, async ({ page }) => {
    test.slow()
    // With reduced motion, colours are less likely to be measured in the middle of a transition.
    await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' })
    await openAppAs(page, 'runner', '/#/records')
    await expect(records(page).first()).toBeVisible()
    expect(await accessibilityFaultsOn(page)).toEqual([])
    // Each choice needs the menu opened anew, and the month button shows that the view is ready to
    // be checked.
    for (const mode of ['卡片', '列表']) {
      await page.getByRole('button', { name: '筛选' }).click()
      await page.getByRole('menuitemcheckbox', { name: mode }).click()
      await expect(page.getByRole('button', { name: '选择月份' })).toBeVisible()
      expect(await accessibilityFaultsOn(page)).toEqual([])
    }
    await page.getByRole('tab', { name: '统计' }).click()
    await expect(page.getByText('最近 12 周', { exact: true })).toBeVisible()
    expect(await accessibilityFaultsOn(page)).toEqual([])
  })
}
