/*
 * Presses the tab of each feature on the landing page and expects a text from that feature's
 * picture to be inside the viewport, not merely present.
 */
import { expect, test } from './support/journey.ts'

const IN_ITS_PICTURE = { 自动同步: 'GARMIN', 计划与完成: '11月', 跑团管理: '6/8', 分段强度: '6 × 800 米' }

test('choosing a feature on the landing page shows its picture', async ({ page }) => {
  await page.goto('/')
  await page.locator('#first-frame').waitFor({ state: 'detached' })
  for (const [feature, text] of Object.entries(IN_ITS_PICTURE)) {
    await page.getByRole('tab', { name: feature }).click()
    await expect(page.getByText(text, { exact: true })).toBeInViewport()
  }
})
