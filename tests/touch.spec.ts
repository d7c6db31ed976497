import type { Locator, Page } from '@playwright/test'
import { addMonths, todayKey } from '../src/lib/time.ts'
import { expect, openAppAs, test } from './support/journey.ts'

/** These tests need real touches: Playwright's clicks come from a mouse, which never counts as hasty. */
test.use({ isMobile: true, tapsHastily: true })

type Point = readonly [x: number, y: number]

async function middleOf(button: Locator): Promise<Point> {
  const { x, y, width, height } = (await button.boundingBox())!
  return [x + width / 2, y + height / 2]
}

/** A finger on the screen. Its taps are 0.2 s apart for the page, however long the machine takes. */
async function fingerOn(page: Page) {
  const browser = await page.context().newCDPSession(page)
  let timestamp = (performance.timeOrigin + performance.now()) / 1000
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', at?: Point) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: at ? [{ x: at[0], y: at[1] }] : [],
      timestamp: (timestamp += 0.02),
    })
  return {
    async tap(at: Point) {
      timestamp += 0.16
      await send('touchStart', at)
      await send('touchEnd')
    },
    async drag([x, y]: Point, down: number) {
      await send('touchStart', [x, y])
      for (const share of [0.2, 0.4, 0.6, 0.8, 1]) await send('touchMove', [x, y + share * down])
      await send('touchEnd')
    },
  }
}

test('a finger that scrolls over the pain slider doesn’t change it, and a tap on 0 reports no pain', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  await page.getByRole('tab', { name: '身体' }).click()
  await page.getByRole('button', { name: '状态管理' }).click()
  const form = page.getByRole('dialog', { name: '今天身体怎么样' })
  // A low screen, on which the form scrolls
  await page.setViewportSize({ width: 390, height: 600 })
  const slider = form.getByRole('slider')
  await slider.scrollIntoViewIfNeeded()
  const finger = await fingerOn(page)
  async function pointAt(score: number): Promise<Point> {
    const { x, y, width, height } = (await slider.locator('..').boundingBox())!
    return [x + (score / 10) * width, y + height / 2]
  }

  const [, before] = await pointAt(6)
  await finger.drag(await pointAt(6), -120)
  await expect.poll(async () => (await pointAt(6))[1]).toBeLessThan(before - 50)
  await expect(slider).toHaveAttribute('aria-valuetext', '还没选')

  await slider.scrollIntoViewIfNeeded()
  await finger.tap(await pointAt(0))
  await expect(slider).toHaveValue('0')
  await form.getByRole('button', { name: '不错' }).click()
  await form.getByRole('button', { name: '保存状态' }).click()
  await expect(page.getByRole('region', { name: '伤势' })).toContainText('疼痛 0 分')
})

test('a hasty second tap is ignored if its target has only just appeared, but counts if it hits the same button again', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  await page.getByRole('button', { name: '录入', exact: true }).click()
  await page.getByRole('menuitem', { name: '添加计划' }).click()
  const form = page.getByRole('dialog', { name: '安排训练' })
  const days = page.getByRole('dialog', { name: '日期' })
  const finger = await fingerOn(page)
  const close = await middleOf(form.getByRole('button', { name: '关闭' }))
  await form.getByRole('button', { name: /^日期/ }).click()
  await expect(days).toBeVisible()
  await finger.tap(close)
  await expect(days).toBeHidden()
  await finger.tap(close)

  await form.getByRole('button', { name: /^日期/ }).click()
  const next = await middleOf(days.getByRole('button', { name: '下个月' }))
  for (let month = 0; month < 12; month += 1) await finger.tap(next)
  const [year, month] = addMonths(todayKey().slice(0, 7), 12).split('-')
  await expect(days).toContainText(`${year} 年 ${Number(month)} 月`)
})

test('a hasty second tap on 下一步 doesn’t skip a step of the plan request', async ({ page }) => {
  await openAppAs(page, 'veteran', '/#/records/planRequest')
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await button('下一步').tap()
  await expect(button('上一步')).toBeVisible()
  const finger = await fingerOn(page)
  const next = await middleOf(button('下一步'))
  await finger.tap(next)
  await finger.tap(next)
  await expect(button('生成课表')).toBeEnabled()
})
