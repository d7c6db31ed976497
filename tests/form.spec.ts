/*
 * Checks what the home view says about a runner's stamina in three situations: regular training, a
 * long break and too little data for a score. Each test signs in as a sample person in that
 * situation and reads the sentence or the link that belongs to it.
 */
import { accessibilityFaultsOn, expect, openAppAs, test } from './support/journey'

// Thursday, after Wednesday's intervals or tempo run
test.use({ isUsualDay: true })

test('a runner gets from the stamina score to the run that explains it', async ({ page }) => {
  await openAppAs(page, 'runner')

  const form = page.getByRole('region', { name: /^体力 \d+ 分/ })
  await expect(form.getByRole('img')).toHaveAccessibleName(/^体力 \d+ \/ 100，把握区间 \d+ 到 \d+$/)
  expect(await accessibilityFaultsOn(page)).toEqual([])
  // The link's label depends on which session was done the day before, so both kinds are accepted.
  await form.getByRole('button', { name: /^昨日(间歇|节奏跑) [\d.]+ 公里$/ }).click()
  await expect(page.getByRole('heading', { name: /× \d+ 米/ }).first()).toBeVisible()
})

test('a runner who comes back after two months reads how long ago the last training was', async ({
  page,
}) => {
  await openAppAs(page, 'luoyi')
  await expect(page.getByRole('heading', { name: /^上次训练是 .+，已经 \d+ 天没练了$/ })).toBeVisible()
})

test('a new runner reads from which day there will be a stamina score, and can connect a watch', async ({
  page,
}) => {
  await openAppAs(page, 'rentian')
  await expect(page.getByText(/就能算出训练状态。/)).toBeVisible()
  await page.getByRole('button', { name: '连上手表' }).click()
  await expect(page.getByRole('dialog', { name: /设备/ })).toBeVisible()
})
