/*
 * Drives the statistics view of the records page in a browser and checks its load and intensity
 * charts by tap, pinch and keyboard. The tests start with `openLoad`, which opens the app as a
 * sample person and returns only once the chart is visible. After that they steer the chart and
 * read the chosen period back from the slider's `aria-valuetext`. From the chosen period they go
 * on to the list of runs, the grouping or a single run.
 */
import type { Page } from '@playwright/test'
import type { SampleName } from '../service/people.ts'
import type { LoadTrend } from '../src/lib/api/schedule.ts'
import { daysBetween, weekdayIndex } from '../src/lib/time.ts'
import { accessibilityFaultsOn, dayAgo, expect, openAppAs, test } from './support/journey.ts'

const chart = (page: Page) => page.getByRole('slider', { name: /^训练统计图/ })
const runs = (page: Page) => page.getByRole('list', { name: '训练记录预览' }).getByRole('button')
const grouping = (page: Page) => page.getByRole('combobox', { name: '统计粒度' })

async function openLoad(page: Page, person: SampleName) {
  await openAppAs(page, person, '/#/records')
  await page.getByRole('tab', { name: '统计' }).click()
  await page.getByRole('button', { name: '看负荷图' }).click()
  await expect(chart(page)).toBeVisible()
}

test('pressing a peak in the load chart shows its day and leads to a run', async ({ page }) => {
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await openLoad(page, 'runner')
  const range = `dateFrom=${dayAgo(28)}&dateTo=${dayAgo(0)}`
  const answer = await page.request.get(`/api/statistic/train/load-trend?${range}`)
  const { days, computedThrough: today } = (await answer.json()).data as LoadTrend
  // A day without a load counts as 0, and the strict comparison keeps the earliest of several
  // equal peaks.
  const peak = days.reduce((most, day) => ((day.dailyLoad ?? 0) > (most.dailyLoad ?? 0) ? day : most))

  // The chart also shows the days until Sunday.
  const span = 29 + 7 - weekdayIndex(today!)
  const { width, height } = (await chart(page).boundingBox())!
  // Today's slot has its middle at 29.5 day widths from the left, and each day back moves it by
  // one. For a peak 10 days ago and a `weekdayIndex` of 2, the span is 34 and the tap lands at
  // 19.5 / 34, about 57% of the width.
  const position = { x: (width * (29.5 - daysBetween(peak.date, today!))) / span, y: height / 2 }
  await chart(page).tap({ position })
  const [, month, day] = peak.date.split('-').map(Number)
  await expect(chart(page)).toHaveAttribute(
    'aria-valuetext',
    new RegExp(`${month}月${day}日 .* ${Math.round(peak.dailyLoad!)}$`),
  )

  // The name is read before the click, so that it can be compared with the heading of the opened
  // run and again with the list after Back.
  const name = await runs(page).first().locator('b').first().textContent()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await runs(page).first().click()
  await expect(page.getByRole('heading', { level: 1 })).toContainText(name!)
  await page.goBack()
  await expect(runs(page).first()).toContainText(name!)
})

test('pinching the load chart shows several years at once, and from there a runner gets to the days of a month', async ({
  page,
  context,
}) => {
  await openLoad(page, 'veteran')
  // Scrolling has to come before measuring: the box is relative to the viewport, and so are the
  // raw touch points. A later scroll would make them miss the chart.
  await chart(page).evaluate((element) => element.scrollIntoView({ block: 'center', behavior: 'instant' }))
  const { x, y, width } = (await chart(page).boundingBox())!
  const browser = await context.newCDPSession(page)
  // The index serves as the touch id, so each finger keeps its identity from one event to the
  // next. Without shares the list is empty, as an end of the touch requires.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...shares: number[]) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: shares.map((share, id) => ({ x: x + share * width, y: y + 40, id })),
    })
  async function squeeze() {
    await touch('touchStart', 0.05, 0.95)
    // The fingers start 0.9 of the width apart and close in over gaps of 0.6, 0.4 and 0.2 to 0.08.
    for (const share of [0.2, 0.3, 0.4, 0.46]) await touch('touchMove', share, 1 - share)
    await touch('touchEnd')
  }
  for (const by of ['按周', '按月']) {
    await squeeze()
    await expect(grouping(page)).toHaveText(by)
  }
  await squeeze()
  // The fourth match must be visible, so at least four years are labelled at once.
  await expect(page.getByText(/^20\d\d年$/).nth(3)).toBeVisible()

  // On a busy machine, the chart may still take the tap for a part of the pinch. Then the current month stays chosen.
  const thisYear = new RegExp(`^${dayAgo(0).slice(0, 4)}年`)
  await expect(async () => {
    await chart(page).tap({ position: { x: width * 0.4, y: 60 } })
    await expect(chart(page)).not.toHaveAttribute('aria-valuetext', thisYear, { timeout: 2000 })
  }).toPass()
  await expect(runs(page).first()).toContainText('公里')
  await page.getByRole('button', { name: '查看逐日' }).click()
  await expect(grouping(page)).toHaveText('按日')
  await expect(page.getByText(/^20\d\d年\d+月1日 — \d+月(28|29|30|31)日$/)).toBeVisible()
})

test('with the keyboard, a runner chooses a period in the intensity chart, and opens another run of the same intensity', async ({
  page,
}) => {
  await openLoad(page, 'runner')
  await page.getByRole('button', { name: '强度构成' }).click()
  await page.getByRole('button', { name: '3个月' }).click()
  await page.getByRole('button', { name: /^阈值/ }).click()
  await chart(page).focus()
  const newest = await chart(page).getAttribute('aria-valuetext')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.press('ArrowLeft')
  // Only a change from the newest period is required, not a certain period, so the test holds for
  // whatever dates the sample data has.
  await expect(chart(page)).not.toHaveAttribute('aria-valuetext', newest!)
  await expect(runs(page).first()).toBeVisible()
  await page.getByRole('button', { name: '查看其他时间段的同强度训练' }).press('Enter')
  const others = page.getByRole('group', { name: '同强度训练对比' })
  await expect(others.getByRole('heading').nth(2)).toBeVisible()
  await others.getByRole('listitem').getByRole('button').first().press('Enter')
  await expect(page.getByRole('button', { name: '返回上一页' })).toBeVisible()
})
