/*
 * Checks how the conversation behaves while it is read and used: the scroll position holds when
 * turns are added above or text grows below, and stored facts and goals show their state. The
 * scrolling test runs on a kit page with a long conversation, while the other one asks the sample
 * coach real questions in turn.
 */
import type { Page } from '@playwright/test'
import { expect, openAppAs, test } from './support/journey.ts'

/** Picks the text in the middle of the conversation; the returned function measures how far down the screen it is. */
async function positionOfMiddleText(page: Page) {
  // The handle keeps hold of this very element, so later measurements follow it even when other
  // turns are inserted above.
  const words = await page.evaluateHandle(() => {
    const { top, left, width, height } = document.querySelector('[data-coach-area]')!.getBoundingClientRect()
    return document.elementFromPoint(left + width / 2, top + height / 2)!
  })
  return () => words.evaluate((element) => Math.round(element.getBoundingClientRect().top))
}

test('a long conversation opens at its end, and text that a runner reads further up doesn’t move', async ({
  page,
}) => {
  await page.goto('/kit#coach')
  await page.getByRole('button', { name: '三百轮' }).click()
  const area = page.locator('[data-coach-area]')
  const turns = area.getByRole('article')
  // Pixels left below the visible part: 5000 high, 600 visible and scrolled to 4400 gives 0.
  // Limits of 2 allow for fractional scroll positions.
  const toEnd = () =>
    area.evaluate((element) => element.scrollHeight - element.clientHeight - element.scrollTop)
  await expect(turns.last()).toContainText('第 300 个问题')
  await expect.poll(toEnd).toBeLessThan(2)
  // Only part of the 300 turns is in the page at first.
  expect(await turns.count()).toBeLessThan(40)

  // Earlier turns are added above, but the text only moves as far as the wheel scrolls.
  await area.hover()
  for (let count = await turns.count(), scrolled = 0; scrolled < 24; scrolled += 1) {
    // A new text is picked for each step, because the previous one moves down with every scroll.
    const top = await positionOfMiddleText(page)
    const before = await top()
    await page.mouse.wheel(0, -250)
    await expect.poll(top).toBeGreaterThanOrEqual(before + 249)
    // Text at 300 must land between 549 and 551. The poll waits for the scroll to arrive, and this
    // upper limit catches a jump caused by added turns.
    expect(await top()).toBeLessThanOrEqual(before + 251)
    if ((await turns.count()) > count + 8) break
  }

  const newest = page.getByRole('button', { name: '回到最新消息' })
  await newest.click()
  await expect.poll(toEnd).toBeLessThan(2)
  await page.getByRole('button', { name: '问一句' }).click()
  await expect(turns.last()).toContainText('第一组快了')
  await expect.poll(toEnd).toBeLessThan(60)

  // While the runner reads further up, the answer keeps growing below.
  await area.hover()
  await page.mouse.wheel(0, -150)
  await expect(newest).toBeVisible()
  const top = await positionOfMiddleText(page)
  const before = await top()
  // Waiting for these later words ensures that the answer really grew between the two
  // measurements.
  await expect(turns.last()).toContainText('心率 176 算不算高？')
  expect(await top()).toBe(before)
  await newest.click()
  await expect(newest).toBeHidden()
})

test('facts and goals that the coach stores are marked as stored, and one remembered fact can be undone without the other', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  await page.request.post('/api/sample/coach', { data: { pace: 0, mayRead: true } })
  await page.goto('/#/ai')
  const kept = page.locator('.kept-line')
  const asked = [
    ['记住我周三晚上不能跑', '已记住'],
    ['记住我不喝牛奶', '已记住'],
    ['我想全马跑进 3 小时，帮我存成目标', '已更新目标'],
  ] as const
  for (const [place, [question, state]] of asked.entries()) {
    await page.getByRole('textbox').last().fill(question)
    await page.getByRole('textbox').last().press('Enter')
    // Waiting for the new line before the next question makes the last line belong to the question
    // just asked.
    await expect(kept).toHaveCount(place + 1)
    await expect(kept.last()).toContainText(state)
  }
  // An updated goal has no undo here: it is changed and removed in the profile.
  await kept.last().getByRole('button').click()
  await expect(page.getByRole('dialog', { name: '训练档案' })).toContainText('目标比赛')
  await page.goBack()

  const undo = kept.getByRole('button', { name: '撤销' })
  await expect(undo).toHaveCount(2)
  // The goal's line has no undo button, so the last one belongs to the second fact, at index 1.
  await undo.last().click()
  await expect(kept.nth(1)).toContainText('已撤销')
  await expect(undo).toHaveCount(1)
})
