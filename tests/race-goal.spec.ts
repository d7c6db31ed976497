/*
 * Drives the wheels for a race's target time and for a pace by touch, by keyboard and in a larger
 * font. Each test opens the inputs at /kit, changes a value in a wheel dialog, confirms it with 确定
 * and reads the result from the button that opened the wheel. A race goal has an outer dialog as
 * well, which must be saved before the goal appears on the page. swipe sends raw touch events,
 * because a tap can't turn a wheel.
 */
import type { Locator, Page } from '@playwright/test'
import { dayAgo, expect, test } from './support/journey.ts'

/** Swipes a column of the wheel by so many rows. */
async function swipe(page: Page, column: Locator, rows: number) {
  // The column is taken to show five rows. If it is 200 px high, a swipe by 3 rows covers -3 × 40
  // - 24 = -144 px, so the finger moves up and the wheel goes on to higher values.
  const box = (await column.boundingBox())!
  // The DevTools protocol is only available in Chromium.
  const touch = await page.context().newCDPSession(page)
  const x = box.x + box.width / 2
  const from = box.y + box.height / 2
  // A little more than the rows, so that the wheel has to come to rest by itself.
  const distance = -rows * (box.height / 5) - Math.sign(rows) * 24
  // Without y the list of touch points is empty, as touchEnd requires.
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    touch.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x, y }] })
  await send('touchStart', from)
  // Twelve small moves, about a frame apart, look like a finger that drags. One big jump wouldn't.
  for (let step = 1; step <= 12; step += 1) {
    await send('touchMove', from + (distance * step) / 12)
    await page.waitForTimeout(16)
  }
  // The finger rests before it lifts, so the wheel isn't flung on past the intended rows.
  await page.waitForTimeout(150)
  await send('touchEnd')
}

test('on a touch screen, a runner sets a race goal, changes it, and sees the days until the race', async ({
  page,
}) => {
  await page.goto('/kit#inputs')
  await page.getByRole('button', { name: '添加比赛' }).tap()
  const dialog = page.getByRole('dialog', { name: '比赛目标' })
  // A negative number of days lies ahead, hence the 14 days expected on the saved goal.
  await dialog.getByLabel('比赛日期').fill(dayAgo(-14))
  await dialog.getByRole('button', { name: '全程马拉松' }).tap()

  await dialog.getByRole('button', { name: /比赛目标时间/ }).tap()
  const wheels = page.getByRole('dialog', { name: '比赛目标时间' })
  const hours = wheels.getByRole('spinbutton', { name: '时' })
  await swipe(page, hours, 3)
  // Wherever the thumb lets go, the wheel comes to rest exactly on a row.
  const rowsTurned = () =>
    hours.evaluate((column) => {
      // The real height of a row is measured here. With rows of 40 px, a scrollTop of 120 gives
      // "3.0", and 130 gives "3.3", which is between two rows.
      const row = Number.parseFloat(getComputedStyle(column.querySelector('li')!).height)
      return (column.scrollTop / row).toFixed(1)
    })
  await expect(hours).not.toHaveAttribute('aria-valuenow', '0')
  // Which row the swipe reaches is left open, as long as it is a whole one from 1 to 9. Polling
  // gives the wheel time to settle.
  await expect.poll(rowsTurned).toMatch(/^[1-9]\.0$/)
  // Tapping a row sets a known hour, whatever the swipe left behind.
  await hours.getByText('03').tap()
  await wheels.getByRole('spinbutton', { name: '分' }).getByText('02').tap()
  await wheels.getByRole('button', { name: '确定' }).tap()
  await expect(dialog.getByRole('button', { name: /3:02:00/ })).toBeVisible()
  await dialog.getByRole('button', { name: '保存' }).tap()

  const race = page.getByRole('button', { name: /全程马拉松.*还有 14 天（约 2 周）.*3:02:00/ })
  await race.tap()
  await dialog.getByRole('button', { name: '其它' }).tap()
  const custom = dialog.getByLabel('自定义距离（km）')
  // Text that isn't a number is reported but stays in the field, so the runner can correct it.
  await custom.fill('三十')
  await expect(dialog.getByText('比赛距离无效')).toBeVisible()
  await expect(custom).toHaveValue('三十')
  // These are full-width digits, as a Chinese keyboard may produce them. They have to count as 30.
  await custom.fill('３０')
  await dialog.getByRole('button', { name: '保存' }).tap()
  await expect(page.getByRole('button', { name: /30km.*还有 14 天/ })).toBeVisible()
})

test('a race goal is set with the keyboard alone', async ({ page }) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.goto('/kit#inputs')
  await page.getByRole('button', { name: '添加比赛' }).focus()
  await page.keyboard.press('Enter')
  const dialog = page.getByRole('dialog', { name: '比赛目标' })
  await dialog.getByLabel('比赛日期').fill(dayAgo(-14))
  await dialog.getByRole('button', { name: '全程马拉松' }).focus()
  await page.keyboard.press('Enter')
  await dialog.getByRole('button', { name: /比赛目标时间/ }).focus()
  await page.keyboard.press('Enter')
  const wheels = page.getByRole('dialog', { name: '比赛目标时间' })
  await wheels.getByRole('spinbutton', { name: '时' }).focus()
  await page.keyboard.press('3')
  await page.keyboard.press('Tab')
  await page.keyboard.type('15')
  // Smaller numbers are above, so ArrowUp turns 15 into 14 and the result is 3:14:00.
  await page.keyboard.press('ArrowUp')
  await wheels.getByRole('button', { name: '确定' }).focus()
  await page.keyboard.press('Enter')
  // Focus must return to the button that opened the wheel, or a keyboard user would lose their
  // place in the dialog.
  await expect(dialog.getByRole('button', { name: /3:14:00/ })).toBeFocused()
  await dialog.getByRole('button', { name: '保存' }).focus()
  await page.keyboard.press('Enter')
  await expect(page.getByRole('button', { name: /全程马拉松.*还有 14 天.*3:14:00/ })).toBeVisible()
})

test('a pace wheel keeps its value in a larger font, and a chosen pace zone can be adjusted', async ({
  page,
}) => {
  await page.addInitScript(() => localStorage.setItem('klvr.display.fontScale', 'larger'))
  await page.goto('/kit#inputs')
  const field = page.getByRole('button', { name: /每组配速/ })
  const sheet = page.getByRole('dialog', { name: '每组配速' })
  await field.tap()
  // Confirming without turning anything must give back the same pace. A wheel that misjudged its
  // taller rows would return another one.
  await sheet.getByRole('button', { name: '确定' }).tap()
  await expect(sheet).toBeHidden()
  await expect(field).toHaveText('3:50–3:55/公里')

  await field.tap()
  const band = sheet.getByRole('button', { name: /重复跑/ })
  await band.tap()
  await expect(band).toHaveAttribute('aria-pressed', 'true')
  // Two rows down on the second wheel, the pace no longer equals that of the chosen zone, so the
  // zone must lose its pressed state.
  await sheet.getByRole('spinbutton').nth(1).focus()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowDown')
  await expect(band).toHaveAttribute('aria-pressed', 'false')
  await sheet.getByRole('button', { name: '确定' }).tap()
  await expect(field).toHaveText('3:30–3:34/公里')
})
