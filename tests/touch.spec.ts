/*
 * Checks that scrolling, hasty taps and taps just beside a target do what the finger meant.
 * fingerOn sends raw touch events with a clock of its own, at points computed from bounding boxes,
 * while Playwright's tap serves for steps whose timing doesn't matter. Points are fixed when they
 * are measured, so each has to be taken after the layout has settled and again after scrolling.
 * Checks that something did not happen are paired with one that shows the touch had an effect.
 */
import type { Locator, Page } from '@playwright/test'
import { addMonths, todayKey } from '../src/lib/time.ts'
import { expect, openAppAs, test } from './support/journey.ts'

/** These tests are about when and where exactly a finger touches the screen. */
test.use({ isMobile: true, tapsHastily: true })

type Point = readonly [x: number, y: number]

/**
 * Gives the point in pixels of the viewport: a button at 100, 40 that is 60 wide and 20 high gives
 * 130, 50. An invisible button has no box, and the call then throws.
 */
async function middleOf(button: Locator): Promise<Point> {
  const { x, y, width, height } = (await button.boundingBox())!
  return [x + width / 2, y + height / 2]
}

/** A finger on the screen. Its taps are 0.2 s apart for the page, however long the machine takes. */
async function fingerOn(page: Page) {
  // Playwright's own tap takes neither a time nor a radius, so the events go through the DevTools
  // protocol, which ties these tests to Chromium.
  const browser = await page.context().newCDPSession(page)
  // The protocol counts in seconds since 1970, whereas performance gives milliseconds.
  let timestamp = (performance.timeOrigin + performance.now()) / 1000
  // Every event moves the clock on by 0.02 s. The list of points names the fingers still on the
  // screen, so it is empty when the finger is lifted.
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', at?: Point) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      // As wide as a fingertip: browsers pass a tap on to a button that it touches at the side.
      touchPoints: at ? [{ x: at[0], y: at[1], radiusX: 12, radiusY: 12 }] : [],
      timestamp: (timestamp += 0.02),
    })
  return {
    async tap(at: Point) {
      // With the 0.02 s of each of the two events this makes 0.2 s from one tap to the next:
      // touches at 0.18 and 0.38, lifted at 0.20 and 0.40.
      timestamp += 0.16
      await send('touchStart', at)
      await send('touchEnd')
    },
    async drag([x, y]: Point, down: number) {
      await send('touchStart', [x, y])
      // Moves in five steps, as a real finger would, and not in one jump. A negative distance goes
      // up: from 400 with -120 the steps are 376, 352, 328, 304 and 280.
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
  // Scores run from 0 to 10 along the element around the slider: with x 45 and width 300, a 6 lies
  // at 225. The box is measured on each call, so the result also tells how far the form has
  // scrolled.
  async function pointAt(score: number): Promise<Point> {
    const { x, y, width, height } = (await slider.locator('..').boundingBox())!
    return [x + (score / 10) * width, y + height / 2]
  }

  const [, before] = await pointAt(6)
  await finger.drag(await pointAt(6), -120)
  // Shows first that the form really scrolled, since otherwise an unchanged slider would prove
  // nothing. 50 of the 120 px are enough, as browsers don't turn the whole movement into
  // scrolling.
  await expect.poll(async () => (await pointAt(6))[1]).toBeLessThan(before - 50)
  await expect(slider).toHaveAttribute('aria-valuetext', '还没选')

  await slider.scrollIntoViewIfNeeded()
  await finger.tap(await pointAt(0))
  await expect(slider).toHaveValue('0')
  await form.getByRole('button', { name: '不错' }).click()
  await form.getByRole('button', { name: '保存状态' }).click()
  // A 0 that was chosen has to be kept apart from no answer, so the saved state must name it.
  await expect(page.getByRole('region', { name: '伤势' })).toContainText('疼痛 0 分')
})

test('a hasty second tap is ignored if its target has only just appeared, but counts if it hits the same button again', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  await page.getByRole('button', { name: '录入', exact: true }).click()
  // Not by a tap: the button for the day appears at the same place, so the next tap would count as hasty.
  await page.getByRole('menuitem', { name: '添加计划' }).press('Enter')
  const form = page.getByRole('dialog', { name: '安排训练' })
  const days = page.getByRole('dialog', { name: '日期' })
  const finger = await fingerOn(page)
  // Measured before the calendar opens on top. At this point the first tap only closes the
  // calendar, and the second, 0.2 s later, meets 关闭, which has only just been uncovered.
  const close = await middleOf(form.getByRole('button', { name: '关闭' }))
  await form.getByRole('button', { name: /^日期/ }).click()
  await expect(days).toBeVisible()
  await finger.tap(close)
  await expect(days).toBeHidden()
  await finger.tap(close)

  // Works only if the form is still open, which proves that the second tap was ignored.
  await form.getByRole('button', { name: /^日期/ }).click()
  const next = await middleOf(days.getByRole('button', { name: '下个月' }))
  // These taps are just as hasty, but they hit the same button each time, so all twelve have to
  // count. The point is measured once, so the button mustn't move from month to month.
  for (let month = 0; month < 12; month += 1) await finger.tap(next)
  // From 2030-03 twelve months lead to 2031-03, shown as 2031 年 3 月. Number drops the leading
  // zero.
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
  // The first tap leads to this step. The button being there and ready shows that the request
  // still waits for a press of its own.
  await expect(button('生成课表')).toBeEnabled()
})

/**
 * Returns a locator without waiting for the form. The caller's next action on it does the waiting.
 */
const openForm = async (page: Page) => {
  await page.getByRole('button', { name: '录入', exact: true }).tap()
  await page.getByRole('menuitem', { name: '添加计划' }).tap()
  return page.getByRole('dialog', { name: '安排训练' })
}

test('a runner who has discarded a form opens it again, and 继续编辑 or a tap beside the question leads back to what was typed', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  const question = page.getByRole('alertdialog', { name: '放弃这次修改？' })
  // Types before closing, since the question is about changes that would be lost. It leaves the
  // question open, and the caller has to answer it.
  async function writeAndClose() {
    const form = await openForm(page)
    await form.getByRole('textbox').first().fill('河边慢跑')
    await form.getByRole('button', { name: '关闭' }).tap()
    return form
  }
  const discarded = await writeAndClose()
  await question.getByRole('button', { name: '放弃' }).tap()
  await expect(discarded).toBeHidden()

  // Opening and typing once more shows that discarding left nothing behind that blocks the form.
  const form = await writeAndClose()
  await question.getByRole('button', { name: '继续编辑' }).tap()
  await expect(question).toBeHidden()
  await form.getByRole('button', { name: '关闭' }).tap()
  const { x, y } = (await question.boundingBox())!
  const finger = await fingerOn(page)
  // 30 px above the upper edge of the question, so outside it. Such a tap has to mean the same as
  // 继续编辑.
  await finger.tap([x + 30, y - 30])
  await expect(question).toBeHidden()
  await expect(form.getByRole('textbox').first()).toHaveValue('河边慢跑')
})

test('a tap just above a form closes it', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/records')
  const form = await openForm(page)
  // While it slides in, it is lower.
  await form.evaluate((panel) => Promise.all(panel.getAnimations().map(({ finished }) => finished)))
  const { x, y } = (await form.boundingBox())!
  const finger = await fingerOn(page)
  // The centre is 8 px above the form, but the fingertip has a radius of 12 px and still touches
  // it. The centre has to decide.
  await finger.tap([x + 30, y - 8])
  await expect(form).toBeHidden()
})

test('a tap beside 删除 only closes the menu', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/records')
  await page.locator('[data-record^="activity-"]').first().tap()
  await page.getByRole('button', { name: '更多操作' }).tap()
  const remove = page.getByRole('menuitem', { name: '删除' })
  const { x, y, height } = (await remove.boundingBox())!
  const finger = await fingerOn(page)
  // 6 px to the left of the entry, so the fingertip overlaps it and the browser might pass the tap
  // on to it.
  await finger.tap([x - 6, y + height / 2])
  await expect(remove).toBeHidden()
  await expect(page.getByRole('alertdialog')).toBeHidden()
})

test('a tap that closes a message’s menu presses nothing else, and the next tap counts', async ({ page }) => {
  await page.request.post('/api/sample/talk', { data: { answers: false } })
  await openAppAs(page, 'runner', '/#/groups/501/discussion')
  const talk = page.getByRole('region', { name: '团队讨论' })
  const menu = talk.getByRole('toolbar', { name: '消息操作' })
  // Stands in for a long press, which opens the menu of a message.
  await talk.getByRole('article').last().dispatchEvent('contextmenu')
  await expect(menu).toBeVisible()
  const more = talk.getByRole('button', { name: '更多功能' })
  await more.tap()
  await expect(menu).toBeHidden()
  const runs = talk.getByRole('button', { name: '训练 / 计划' })
  await expect(runs).toBeHidden()
  // Directly after the tap that was swallowed, the same button has to work again at once.
  await more.tap()
  await expect(runs).toBeVisible()
})

test('a finger that scrolls over 调慢 enters no race time', async ({ page }) => {
  await openAppAs(page, 'newcomer')
  await page.getByRole('button', { name: '同意', exact: true }).tap()
  await page.getByRole('button', { name: 'menu' }).tap()
  await page.getByRole('menuitem', { name: '训练档案' }).tap()
  const profile = page.getByRole('dialog', { name: '训练档案' })
  await profile.getByRole('button', { name: '填 1 项 1500 米及以上全力成绩即可推算' }).tap()
  // On this low screen the profile has to scroll, which gives the drag below something to move.
  await page.setViewportSize({ width: 390, height: 560 })
  const slower = profile.getByRole('button', { name: '调慢' })
  await slower.scrollIntoViewIfNeeded()
  const before = await middleOf(slower)
  const finger = await fingerOn(page)
  await finger.drag(before, -120)
  await expect.poll(async () => (await middleOf(slower))[1]).toBeLessThan(before[1] - 50)
  // A time entered by accident would fill in paces, so a single digit in the list is a failure.
  await expect(profile.getByRole('list', { name: '训练配速' })).not.toContainText(/\d/)
})

test('one tap leads from one explanation to the next, and a tap beside it only closes it', async ({
  page,
}) => {
  await page.goto('/kit#inputs')
  const finger = await fingerOn(page)
  // 节奏跑 comes twice: first with nothing open, at the end while another explanation is. The title
  // can differ from the word that was tapped.
  for (const [word, title] of [
    ['节奏跑', '阈值强度'],
    ['高乳酸阈值', '高乳酸阈值'],
    ['RPE', 'RPE'],
    ['节奏跑', '阈值强度'],
  ]) {
    await finger.tap(await middleOf(page.getByRole('button', { name: `${word}，查看解释` })))
    await expect(page.getByRole('dialog', { name: title!, exact: true })).toBeVisible()
    // The previous explanation has to be gone, not just covered by the new one.
    await expect(page.getByRole('dialog')).toHaveCount(1)
  }
  const add = page.getByRole('button', { name: '添加比赛' })
  // With an explanation still open, this tap may only close it. The same tap on the same button
  // then opens the form.
  await add.tap()
  await expect(page.getByRole('dialog')).toBeHidden()
  await add.tap()
  await expect(page.getByRole('dialog', { name: '比赛目标' })).toBeVisible()
})

test.describe('on a tablet', () => {
  test.use({ viewport: { width: 820, height: 1180 } })

  test('a tap beside 设备管理 closes it, even if a device is chosen', async ({ page }) => {
    await openAppAs(page, 'runner', '/#/records')
    await page.getByRole('button', { name: 'menu' }).tap()
    await page.getByRole('menuitem', { name: '设备管理' }).tap()
    const dialog = page.getByRole('dialog', { name: '设备管理' })
    await dialog.locator('[data-device-row]').first().tap()
    await expect(dialog.getByRole('button', { name: '全部设备' })).toBeVisible()
    // Near the left edge of the 820 px wide screen, beside the dialog. It has to close the dialog
    // as a whole, not just go back to the list of devices.
    await page.touchscreen.tap(10, 500)
    await expect(dialog).toBeHidden()
  })
})
