/*
 * Checks growth from both sides: a home page without it must neither show nor request it, while
 * `/kit#growth` is walked through from card to poster. The second test is one continuous visit, in
 * which the last seen level in `localStorage` is turned back to bring on the congratulation. The
 * level read early on is what later titles and the file name are checked against.
 */
import type { Page } from '@playwright/test'
import { accessibilityFaultsOn, expect, openAppAs, test } from './support/journey.ts'

/**
 * The returned list keeps filling as requests come, so this must be called before the app opens.
 * Only the path is searched, not the query.
 */
const growthRequests = (page: Page) => {
  const requests: string[] = []
  page.on('request', (request) => {
    if (/growth/i.test(new URL(request.url()).pathname)) requests.push(request.url())
  })
  return requests
}

test('in a build without growth, the home page shows nothing of it and requests nothing for it', async ({
  page,
}) => {
  const requests = growthRequests(page)
  await openAppAs(page, 'runner')
  await expect(page.locator('[data-block="body"]')).toBeVisible()
  await page.getByRole('tab', { name: '数据' }).tap()
  // The absence checks below would pass at once on a page that is still loading.
  await expect(page.getByText('最快成绩').first()).toBeVisible()
  await expect(page.getByRole('region', { name: '成长' })).toHaveCount(0)
  expect(requests).toEqual([])
})

test('a runner sees the experience points of the week, and is congratulated on a new level only once', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/kit#growth')
  const card = page.getByRole('region', { name: '成长', exact: true }).getByRole('button')
  await card.tap()
  const growth = page.getByRole('dialog', { name: '成长', exact: true })
  // The text names the next level, so `升至 Lv. 8` gives 7, the current one.
  const level = Number(/Lv\.\s*(\d+)/.exec(await growth.getByText(/^升至 Lv/).innerText())![1]) - 1
  await expect(growth.getByRole('progressbar', { name: '等级经验' })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await growth.getByRole('tab', { name: '里程碑' }).tap()
  await growth.getByRole('button', { name: /总里程/ }).tap()
  const milestone = page.getByRole('dialog', { name: '总里程' })
  await expect(milestone.getByText('千里之行，已达成')).toBeVisible()
  await milestone.getByRole('button', { name: '关闭' }).tap()
  await growth.getByRole('tab', { name: '周报' }).tap()
  await expect(growth.getByRole('heading', { name: '本周经验' })).toBeVisible()
  await growth.getByRole('button', { name: '关闭' }).tap()

  // As if the runner had reached two levels since the last visit
  await page.evaluate(() => {
    const seen = Object.keys(localStorage).find((key) => key.startsWith('growthLevelSeen.'))!
    // A stored 7 becomes 5, yet only the dialog for level 7 is expected.
    localStorage.setItem(seen, String(Number(localStorage.getItem(seen)) - 2))
  })
  await card.tap()
  const celebration = page.getByRole('dialog', { name: `升至 Lv.${level}` })
  await celebration.getByRole('button', { name: '分享海报' }).tap()
  const poster = page.getByRole('dialog', { name: '成长海报' })
  // Listening starts before the tap, or a quick download could be missed.
  const saved = page.waitForEvent('download')
  await poster.getByRole('button', { name: '保存海报' }).tap()
  expect((await saved).suggestedFilename()).toMatch(new RegExp(`^Strivon-成长-Lv${level}-[\\d-]+\\.png$`))
  await celebration.getByRole('button', { name: '知道了' }).tap()
  await growth.getByRole('button', { name: '关闭' }).tap()
  await card.tap()
  // Waits for the reopened dialog, since `toBeHidden` passes at once when nothing is there.
  await expect(growth.getByText('今日任务')).toBeVisible()
  await expect(celebration).toBeHidden()
})
