/*
 * Opens activities from the records list and checks the map, charts, notes, scrolling, menus and
 * accessibility. Most tests look up a suitable run with `latestRun`, then reach it by a click in
 * the list or directly by its address. Tests about going back start from the list, since they need
 * it in the browser's history. Checks on scroll positions and pictures are polled, because the
 * page settles only some time after an action.
 */
import type { Locator, Page } from '@playwright/test'
import type { SampleName } from '../service/people.ts'
import { accessibilityFaultsOn, dayAgo, expect, openAppAs, test, trainingOf } from './support/journey.ts'

/** A person's latest activity that has a matching name and is at least `leastDaysAgo` days old */
async function latestRun(page: Page, person: SampleName, name: RegExp, leastDaysAgo = 1) {
  const { trainResults } = await trainingOf(page, person, dayAgo(400), dayAgo(leastDaysAgo))
  // The last match is the latest only as long as `trainingOf` returns the oldest first. If nothing
  // matches, this line throws, since `!` checks nothing at run time.
  return trainResults.filter(({ trainResult }) => name.test(trainResult.name ?? '')).at(-1)!.trainResult
}

const map = (page: Page) => page.getByRole('figure', { name: '轨迹地图' })

/** The chart is only drawn once it is near the screen. */
async function openChart(page: Page) {
  await page.locator('[data-block=charts]').scrollIntoViewIfNeeded()
  await page.getByRole('button', { name: '放大查看图表' }).click()
}

/** A screenshot, once nothing moves any more */
async function pictureOf(element: Locator) {
  // Kept outside the callback so that each attempt can compare with the one before. The first
  // attempt compares with the empty string and fails, so at least two screenshots are taken.
  let picture = ''
  await expect(async () => {
    const before = picture
    picture = (await element.screenshot()).toString('base64')
    expect(picture === before).toBe(true)
  }).toPass()
  return picture
}

test('a chosen rep is highlighted on the map, and Back returns to the run in the list', async ({ page }) => {
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await openAppAs(page, 'runner', '/#/records')
  // The name has the form 8 × 400 米, so the run has reps to choose from. It is at least 20 days
  // old, which is why the list is taken to its day first.
  const run = await latestRun(page, 'runner', /^\d+ × \d+ 米$/, 20)
  const record = page.locator(`[data-record="activity-${run.id}"]`)
  await page.getByLabel('跳到某一天').fill(run.date.slice(0, 10))
  // The comma after the name is part of the button's label and keeps longer names that begin the
  // same way from matching.
  await record.getByRole('button', { name: `${run.name}，` }).click()
  await expect(page.getByRole('heading', { level: 1 })).toContainText(run.name!)

  // Must be taken before a rep is chosen, as the picture to compare with.
  const wholeRoute = await pictureOf(map(page))
  const rep = page.getByRole('button', { name: /^第 3 组/ })
  await rep.click()
  await expect(rep).toHaveAttribute('aria-pressed', 'true')
  // `aria-pressed` can change before the map is redrawn, so pictures are taken until one differs.
  await expect.poll(() => pictureOf(map(page))).not.toBe(wholeRoute)

  await openChart(page)
  await page.getByRole('button', { name: '放大图表' }).click()
  await expect(
    page.getByRole('dialog', { name: '训练图表' }).getByRole('img', { name: '详细数据' }),
  ).toBeInViewport()
  await page.getByRole('button', { name: '关闭图表' }).click()
  // The enlarged view is closed by its button; Back then closes the chart beneath it. The run
  // itself stays open, as the next step uses a button on its page.
  await page.goBack()
  await expect(page.getByRole('dialog')).toHaveCount(0)

  await page.getByRole('button', { name: '返回上一页' }).click()
  await expect(record).toBeInViewport()
})

test('the first screen compares a run with its plan, and each tab keeps its scroll position', async ({
  page,
}) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await openAppAs(page, 'runner', '/#/records')
  const run = await latestRun(page, 'runner', /^\d+ × \d+ 米$/)
  await page.goto(`/#/records/activity/${run.id}`)
  await expect(page.getByText(`计划 ${run.name}`)).toBeInViewport()

  const top = () => page.evaluate(() => scrollY)
  // The wheel acts on whatever is under the pointer, so it is placed over the page first.
  await page.mouse.move(200, 600)
  await page.mouse.wheel(0, 1000)
  // The page must have arrived at 1000 before it is scrolled back by 100, or the 900 expected at
  // the end wouldn't come out.
  await expect.poll(top).toBe(1000)
  // Scrolling up a little shows the tabs again.
  await page.mouse.wheel(0, -100)
  await page.getByRole('tab', { name: '状态' }).click()
  // The other tab starts at its top and doesn't take over the 900 of the first.
  await expect.poll(top).toBe(0)
  await page.getByRole('tab', { name: '概述' }).click()
  await expect.poll(top).toBe(900)
})

test('another run opens at its top, and the list keeps its scroll position', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/records')
  const runs = page.locator('[data-record^="activity-"]')
  const top = () => page.evaluate(() => scrollY)
  // Two runs in a row: the second must open at 0 although the first was left at 600.
  for (const index of [6, 7]) {
    await runs.nth(index).getByRole('button', { name: /，/ }).click()
    await expect(page.getByRole('heading', { level: 1 })).toBeVisible()
    await expect.poll(top).toBe(0)
    await page.mouse.wheel(0, 600)
    await expect.poll(top).toBe(600)
    await page.goBack()
    // The click has scrolled the row into sight, which is below the first screen.
    await expect(runs.nth(index)).toBeInViewport()
  }
})

test('a trail run of many hours opens, and the mouse wheel scrolls its page even over the map', async ({
  page,
}) => {
  await openAppAs(page, 'veteran', '/#/records')
  const run = await latestRun(page, 'veteran', /越野/)
  await page.goto(`/#/records/activity/${run.id}`)
  await expect(page.getByRole('heading', { level: 1 })).toContainText(run.name!)
  // With the pointer over the map, the wheel could zoom it instead. The page moving by exactly 200
  // shows that it doesn't hold the wheel back.
  await map(page).getByRole('application').hover()
  await page.mouse.wheel(0, 200)
  await expect.poll(() => page.evaluate(() => scrollY)).toBe(200)
  await openChart(page)
  await expect(page.getByRole('dialog', { name: '图表' }).getByRole('img').first()).toBeVisible()
})

test('a trail run of many hours fits a small phone with the largest text', async ({ page }) => {
  await page.setViewportSize({ width: 360, height: 740 })
  // An init script runs before the page's own scripts, so the text size is already stored when the
  // app starts.
  await page.addInitScript(() => localStorage.setItem('klvr.display.fontScale', 'larger'))
  await openAppAs(page, 'veteran', '/#/records')
  const run = await latestRun(page, 'veteran', /越野/)
  await page.goto(`/#/records/activity/${run.id}`)
  // So many samples take their time on a busy machine.
  await expect(page.getByText('每 4 公里配速')).toBeVisible()
  await page.locator('[data-block=details]').scrollIntoViewIfNeeded()
  await expect(page.getByRole('heading', { name: '明细' })).toBeVisible()
  // `scrollWidth` grows beyond the 360 pixels of the window as soon as something sticks out
  // sideways. It is measured after scrolling to the details, so that they are included.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)
})

test('a health recording from a watch can neither be shared nor analysed from its chart', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  const { id } = await latestRun(page, 'runner', /跑/)
  // No sample activity is a health recording.
  await page.route(`**/api/statistic/train/${id}*`, async (route) => {
    // Fetches the real answer and changes only the activity's type, so the samples and all other
    // values stay those of a run.
    const response = await route.fetch()
    // Matches the JSON as text, so there must be no space after the colon. Without a match the
    // type would stay RUN.
    const body = (await response.text()).replaceAll('"activityType":"RUN"', '"activityType":"HEALTH_MONITOR"')
    await route.fulfill({ response, body })
  })
  await page.goto(`/#/records/activity/${id}`)
  await page.getByRole('button', { name: '更多操作' }).click()
  // Shows that the menu is open. Otherwise the count of zero below would also be met by a menu
  // that hasn't appeared yet.
  await expect(page.getByRole('menuitem', { name: '重命名' })).toBeVisible()
  await expect(page.getByRole('menuitem', { name: '分享' })).toHaveCount(0)
  await page.keyboard.press('Escape')
  await page.locator('[data-block=charts]').scrollIntoViewIfNeeded()
  // For the same reason, the chart's tools must be visible before the missing button means
  // anything.
  await expect(page.getByRole('button', { name: '放大查看图表' })).toBeVisible()
  await expect(page.getByRole('button', { name: '分析', exact: true })).toHaveCount(0)
})

test('an unsaved note on a chart stays while the runner moves the cursor, presses Escape and turns the tablet', async ({
  page,
}) => {
  await page.setViewportSize({ width: 1100, height: 820 })
  await openAppAs(page, 'runner', '/#/records')
  const run = await latestRun(page, 'runner', /^\d+ × \d+ 米$/)
  await page.goto(`/#/records/activity/${run.id}`)
  await openChart(page)
  const chart = page.getByRole('dialog', { name: '图表' })
  const curves = chart.getByRole('slider', { name: '时刻', exact: true })
  await curves.click({ position: { x: 300, y: 80 } })
  await chart.getByRole('button', { name: '记录这一刻' }).click()
  // Typed without choosing a field, so this also requires that the note has received the focus.
  await page.keyboard.type('左腿有点紧')

  // Picks another moment while the note is still unsaved.
  await curves.click({ position: { x: 500, y: 80 } })
  // Escape leads to a question instead of discarding the text, and the runner chooses to go on
  // editing.
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: '继续编辑' }).click()
  // Width and height are swapped, as when a tablet is turned. The new layout must neither ask
  // again nor lose the text.
  await page.setViewportSize({ width: 820, height: 1100 })
  await expect(page.getByRole('alertdialog')).toHaveCount(0)
  await expect(chart.getByPlaceholder('记录这一刻…')).toHaveValue('左腿有点紧')
  await chart.getByRole('button', { name: '保存' }).click()

  await chart.getByRole('button', { name: '放大图表' }).click()
  // The saved note is a mark in the enlarged view, and choosing it opens the text in the chart
  // again.
  await page.getByRole('dialog', { name: '训练图表' }).getByRole('button', { name: /^标注/ }).click()
  await expect(chart.getByPlaceholder('记录这一刻…')).toHaveValue('左腿有点紧')
})

test('a runner who opens an activity that was deleted meanwhile is told so', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/records')
  const run = await latestRun(page, 'runner', /跑/)
  const record = page.locator(`[data-record="activity-${run.id}"]`)
  await expect(record).toBeVisible()
  // The run is deleted by a direct request, which needs the CSRF token in a header. The open page
  // isn't told, so its list still offers the run.
  const { data } = await (await page.request.get('/api/auth/csrf')).json()
  const headers = { 'X-CSRF-TOKEN': data.token }
  expect(await page.request.delete(`/api/statistic/train/${run.id}`, { headers })).toBeOK()
  await record.getByRole('button', { name: `${run.name}，` }).click()
  await expect(page.getByText('训练记录不存在')).toBeVisible()
  await page.getByRole('button', { name: '返回', exact: true }).click()
  // After going back, the list must no longer contain the deleted run.
  await expect(page.getByRole('heading', { name: run.name! })).toBeHidden()
})

for (const colorScheme of ['light', 'dark'] as const) {
  test(`activities have no accessibility problems in the ${colorScheme} theme`, async ({ page }) => {
    // Triples the time limit, as one test opens and checks three activities.
    test.slow()
    await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' })
    await openAppAs(page, 'runner', '/#/records')
    // A session with reps, an easy run and a strength session.
    for (const name of [/^\d+ × \d+ 米$/, /^有氧跑$/, /^下肢力量$/]) {
      const run = await latestRun(page, 'runner', name)
      await page.goto(`/#/records/activity/${run.id}`)
      await expect(page.getByRole('heading', { level: 1 })).toContainText(run.name!)
      // Parts that load late would otherwise be missing from the check.
      await page.waitForLoadState('networkidle')
      expect(await accessibilityFaultsOn(page)).toEqual([])
    }
  })
}
