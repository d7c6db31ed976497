/*
 * Drives a chart's slider with touch events on a small viewport. A sideways stroke has to change
 * the slider's reading without scrolling the page, and an upward stroke has to scroll the page
 * without changing the reading.
 */
import { accessibilityFaultsOn, expect, test } from './support/journey.ts'

test('on a chart, swiping sideways moves the cursor, and swiping up scrolls the page', async ({
  page,
  context,
}) => {
  await page.setViewportSize({ width: 390, height: 500 })
  await page.goto('/kit#charts')
  const cursor = page.getByRole('slider', { name: '负荷与心率变异' })
  await expect(cursor).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  // Measured once for both strokes. The second can reuse it because the page is checked to be
  // unscrolled after the first.
  const { x, y, width } = (await cursor.boundingBox())!
  const browser = await context.newCDPSession(page)
  async function stroke(by: { x?: number; y?: number }) {
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', share = 0) => {
      // With `by.x` = -120, the share 0.2 puts the finger 24 px left of the slider's middle, and 1
      // puts it 120 px left.
      const at = { x: x + width / 2 + (by.x ?? 0) * share, y: y + 150 + (by.y ?? 0) * share }
      return browser.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [at] })
    }
    await touch('touchStart')
    for (const share of [0.2, 0.4, 0.6, 0.8, 1]) await touch('touchMove', share)
    await touch('touchEnd')
  }
  const reading = () => cursor.getAttribute('aria-valuetext')
  const latest = await reading()
  await stroke({ x: -120 })
  await expect.poll(reading).not.toBe(latest)
  expect(await page.evaluate(() => scrollY)).toBe(0)

  const chosen = await reading()
  await stroke({ y: -120 })
  await expect.poll(() => page.evaluate(() => scrollY)).toBeGreaterThan(50)
  expect(await reading()).toBe(chosen)
})
