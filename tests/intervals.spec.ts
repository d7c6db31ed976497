/*
 * Browser tests of a session of reps: its table of laps, the figures of a single lap and the
 * correction of a lap's role. The expected numbers aren't fixed in the tests. `latestSession`
 * fetches the runner's trainings and passes the record through the app's own `segmentationOf`, so
 * calling it again after a change shows what the service has stored.
 */
import type { Page } from '@playwright/test'
import { segmentationOf } from '../src/training/zones/segmentation.ts'
import { accessibilityFaultsOn, dayAgo, expect, openAppAs, test, trainingOf } from './support/journey.ts'

/** The runner's latest session of reps, and how many reps the service counts in it now */
async function latestSession(page: Page) {
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(100), dayAgo(1))
  // Recognises a session by its name: '6 × 800 米' fits, as 8 followed by 00, while a distance such
  // as 50 doesn't.
  const sessions = trainResults.filter(({ trainResult }) => /^\d+ × \d+00 米$/.test(trainResult.name!))
  // Relies on the trainings being ordered from oldest to newest.
  const { trainResult } = sessions.at(-1)!
  const { label, workBouts } = segmentationOf(trainResult)!.structure!
  return { address: `/#/records/activity/${trainResult.id}`, label: label!, reps: workBouts!.length }
}

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })

  test('the table of a session can be reduced to the reps, and a tap on a lap shows more figures', async ({
    page,
  }) => {
    await openAppAs(page, 'runner')
    const { address, label, reps } = await latestSession(page)
    await page.goto(address)
    await page.getByRole('tab', { name: '间歇训练' }).tap()
    const panel = page.getByRole('tabpanel', { name: '间歇训练' })
    await expect(panel.getByText(label, { exact: true })).toBeVisible()

    // The heading row contains the unit '/公里' and is filtered out, so the number of rows equals
    // the number of reps.
    const rows = panel
      .getByRole('table', { name: '逐组明细' })
      .getByRole('row')
      .filter({ hasNotText: '/公里' })
    await panel.getByRole('button', { name: `训练 ${reps}`, exact: true }).tap()
    await expect(rows).toHaveCount(reps)
    await expect(rows.last()).toContainText(/\d:\d\d/)

    await panel.getByRole('button', { name: '设备原始分段' }).tap()
    const slip = page.getByRole('status').filter({ hasText: '第 2 段' })
    // `nth` counts from 0 and the heading is row 0, so row 2 is the second lap, as the slip says.
    await panel.getByRole('region', { name: '设备原始分段' }).getByRole('row').nth(2).tap()
    await expect(slip).toContainText('步频')
    await page.mouse.wheel(0, -60)
    await expect(slip).toBeHidden()
    // A page no wider than the 390 pixel viewport can't be scrolled sideways.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(390)
    expect(await accessibilityFaultsOn(page)).toEqual([])
  })
})

test('a rep that the runner marks as cool-down no longer counts as a rep, until the change is undone', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  const { address, reps } = await latestSession(page)
  await page.goto(address)
  const paces = page.getByRole('button', { name: /^第 \d+ 组/ })
  await expect(paces).toHaveCount(reps)
  await page.getByRole('tab', { name: '间歇训练' }).click()

  // Lap 4 must be a rep for this test; the next line makes sure of it.
  const role = page.getByRole('button', { name: /^修改第 4 段角色/ })
  await expect(role).toHaveText('训练')
  await role.click()
  await page.getByRole('dialog').getByRole('button', { name: '冷身' }).click()
  await expect(role).toHaveText('冷身')
  await expect(page.getByText('手动修改')).toBeVisible()
  await page.getByRole('tab', { name: '概述' }).click()
  await expect(paces).toHaveCount(reps - 1)
  // The overview shows one rep fewer, and so does the service when it is asked again.
  expect(await latestSession(page)).toMatchObject({ reps: reps - 1 })

  await page.getByRole('button', { name: '撤销' }).click()
  await expect(page.getByText('已撤销角色修改')).toBeVisible()
  await expect(paces).toHaveCount(reps)
  expect(await latestSession(page)).toMatchObject({ reps })
})
