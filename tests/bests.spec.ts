/*
 * Checks what the app makes of a runner's best times: the way from a best to its run, the
 * estimates for other races, and the celebration of a new best. Expected values come from the
 * service, from the view before a click, or from a generated activity file whose distance and pace
 * are known. The last test also opens the app as the same runner on a second device, because what
 * was celebrated on one must stay quiet on the other.
 */
import type { Page } from '@playwright/test'
import type { BestEffortsData } from '../src/lib/api/schedule.ts'
import { fitFile } from './support/activity-files.ts'
import { accessibilityFaultsOn, dayAgo, expect, openAppAs, pageElsewhere, test } from './support/journey.ts'

/**
 * Opens the import from the main menu and returns the dialog's locator without waiting for it; the
 * caller's first action on it does the waiting.
 */
async function openImport(page: Page) {
  await page.getByRole('button', { name: 'menu', exact: true }).click()
  await page.getByRole('menuitem', { name: '运动录入' }).click()
  return page.getByRole('dialog', { name: '运动录入' })
}
const openData = (page: Page) => page.getByRole('tab', { name: '数据' }).click()

test('a best time opens its run, which shows the same time', async ({ page }) => {
  await openAppAs(page, 'runner')
  // The button shows only the time, so the name of the run that it should open is taken from the
  // service.
  const { data } = await (await page.request.get('/api/statistic/best-efforts')).json()
  const { best } = (data as BestEffortsData).distances.find(({ distanceM }) => distanceM === 5000)!
  await openData(page)
  const button = page.getByRole('button', { name: '5 公里历史最快，打开活动' })
  // The time has to be read before the click, which leaves this view.
  const time = (await button.innerText()).trim()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await button.click()

  await expect(page.getByRole('heading', { level: 1 })).toContainText(best!.name!)
  await page.getByRole('tab', { name: '统计' }).click()
  await page.getByRole('button', { name: '5K', exact: true }).click()
  const shown = page.getByRole('paragraph').filter({ hasText: best!.name! })
  await expect(shown.filter({ hasText: time })).toBeVisible()
  await page.getByRole('button', { name: /^负荷比 \d/ }).click()
  await expect(page.getByRole('dialog', { name: '负荷比' })).toContainText('长期基线')
})

test('a single time in the profile is enough to estimate times for other races', async ({ page }) => {
  await openAppAs(page, 'newcomer')
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await openData(page)
  // Without any time the view asks for one over at least 1500 m. This shows that the estimates
  // below come from the profile alone.
  await expect(page.getByText('需 1500 米以上成绩')).toBeVisible()

  await page.getByRole('button', { name: '训练档案' }).click()
  const profile = page.getByRole('dialog', { name: '训练档案' })
  await profile.getByRole('button', { name: '填 1 项 1500 米及以上全力成绩即可推算' }).click()
  await profile.getByRole('button', { name: '调慢' }).click()
  await profile.getByRole('button', { name: '继续' }).click()
  await profile.getByRole('button', { name: '保存' }).click()
  await expect(page.getByText(/^按 档案 10 公里 /)).toBeVisible()
  await page.getByRole('button', { name: '配速与成绩单' }).click()
  // The pattern admits only times with an hour, such as 1:45:30 but not 48:20, so exactly two of
  // the estimates must take an hour or longer.
  await expect(page.getByRole('definition').filter({ hasText: /^\d:\d\d:\d\d$/ })).toHaveCount(2)
})

test.describe('with the app’s own prompts', () => {
  test.use({ meetsPrompts: true })

  test('a new best is celebrated only once, on whichever device sees it first', async ({ page, browser }) => {
    await openAppAs(page, 'runner')
    // The new run may be uploaded only after the service has stored this property, or the upload
    // could overtake the record of what was already seen.
    await expect
      .poll(
        async () => (await (await page.request.get('/api/user/display-preferences')).json()).data.preferences,
      )
      .toHaveProperty('seenPersonalBests')

    const start = new Date(`${dayAgo(1)}T05:02:00+08:00`)
    // At 220 s per km, 5 km take 1100 s, which is 18:20. The same number is looked for as ':1100'
    // in the service's answer and as '18:20' in the dialog. The extra 0.1 km makes the run a
    // little longer than the distance in question.
    const buffer = Buffer.from(fitFile({ start, km: 5.1, pace: 220 }))
    const panel = await openImport(page)
    await panel
      .getByLabel('选择文件')
      .setInputFiles({ name: 'race.fit', mimeType: 'application/octet-stream', buffer })
    // Until the app knows the new best, and that no other device has celebrated it, it may show another prompt.
    let isNews: Promise<boolean> | false = false
    // The order matters: an answer with display preferences counts only if the latest bests before
    // it contained the new time. Until bests have arrived, isNews is false; afterwards it is a
    // promise, which waitForResponse awaits. The wait must be set up before the upload starts, as
    // the answers could otherwise be missed.
    const isKnown = page.waitForResponse((answer) => {
      if (answer.url().includes('/best-efforts'))
        isNews = answer.text().then((bests) => bests.includes(':1100'))
      return answer.url().includes('/display-preferences') && isNews
    })
    await panel.getByRole('button', { name: '上传 1 个文件' }).click()
    await expect(panel.locator('[data-landed]')).toContainText('1')
    await isKnown
    await panel.getByRole('button', { name: '关闭' }).click()

    const moment = page.getByRole('dialog', { name: '5 公里 PB' })
    await expect(moment.getByRole('img', { name: '18:20' })).toBeVisible()
    await expect(moment).toContainText('NEW PB')
    expect(await accessibilityFaultsOn(page)).toEqual([])
    await moment.getByText('提速').first().click()
    await expect(moment).toBeHidden()

    const elsewhere = await pageElsewhere(browser, page, { meetsPrompts: true })
    await openAppAs(elsewhere, 'runner')
    await page.reload()
    // Nothing is celebrated before the runner has opened something.
    for (const device of [page, elsewhere])
      await (await openImport(device)).getByRole('button', { name: '关闭' }).click()
    // Longer than the page must be quiet before a prompt appears
    await page.waitForTimeout(5000)
    // An expectation that something is hidden passes immediately, so it proves something only
    // after the pause above.
    await expect(moment).toBeHidden()
    await expect(elsewhere.getByRole('dialog', { name: '5 公里 PB' })).toBeHidden()
  })
})
