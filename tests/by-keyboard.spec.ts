import type { Page } from '@playwright/test'
import { expect, openAppAs, runWithRoute, test } from './support/journey.ts'

test.use({ viewport: { width: 1280, height: 800 } })

/** A list with the text of the focused element if something covers it, else an empty one; null if nothing is focused */
const hiddenFocus = (page: Page) =>
  page.evaluate(() => {
    const { activeElement } = document
    // The middle of an arc isn't on the arc itself.
    const focused = activeElement!.closest('svg') ?? activeElement!
    if (focused === document.body) return null
    const { left, right, top, bottom } = focused.getBoundingClientRect()
    // The coach's bird may be partly beyond the right edge, so take the middle of its visible part.
    const onTop = document.elementFromPoint((left + Math.min(right, innerWidth)) / 2, (top + bottom) / 2)
    const isSeen = onTop && (focused.contains(onTop) || onTop.contains(focused))
    return isSeen ? [] : [focused.textContent || focused.ariaLabel]
  })

test.describe('with a mouse and a keyboard', () => {
  test.use({ hasTouch: false })
  test('the coach’s page opens with the focus in its text field', async ({ page }) => {
    await openAppAs(page, 'runner')
    await page.getByRole('button', { name: 'Orv教练', exact: true }).press('Enter')
    await expect(page.getByRole('textbox', { name: '问Orv教练' })).toBeFocused()
  })
})

test('somebody who tabs backwards through the statistics or a run always sees the focused element', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  const run = await runWithRoute(page)
  for (const address of ['/#/statistics', `/#/records/activity/${run.id}`]) {
    await page.goto(address)
    await page.waitForLoadState('networkidle')
    const last = page.getByRole('main').getByRole('button').last()
    await last.focus()
    const hidden: unknown[] = []
    for (let step = 0; step < 40; step++) {
      await page.keyboard.press('Shift+Tab')
      const found = await hiddenFocus(page)
      // Before the first element come the browser's own controls, then the end of the page.
      if (!found) break
      hidden.push(...found)
    }
    expect(hidden).toEqual([])
  }
})

test('after a run was closed, what had opened it has the focus again, also from a dialog or over another run', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  const run = page.getByRole('main').getByRole('button', { name: /^昨日节奏跑/ })
  const back = page.getByRole('button', { name: '返回上一页' })
  await run.press('Enter')
  await page
    .getByRole('button', { name: /^查看.*这次的训练$/ })
    .first()
    .press('Enter')
  await expect(page).toHaveURL(/team/)
  await page.goBack()
  await expect(page).not.toHaveURL(/team/)
  await back.press('Enter')
  await expect(run).toBeFocused()

  await page.goto('/#/statistics')
  const week = page.getByRole('button', { name: /^打开 1月4日/ })
  await week.press('Enter')
  await page.getByRole('dialog').getByRole('button', { name: /^周六/ }).press('Enter')
  await back.press('Enter')
  await expect(week).toBeFocused()
})
