/*
 * Uses the app with the keyboard alone, and checks where the focus is after each step. The helper
 * hiddenFocus tells whether the focused element can really be seen; two tests call it after every
 * press of Tab, one going backwards on a wide screen, one forwards on a phone. The others check
 * that the focus returns to what opened a view, that Enter sends no form by accident, that the
 * arrow keys reach everything in menus and on the body map, and what is offered to a screen
 * reader.
 */
import type { Locator, Page } from '@playwright/test'
import { sampleId } from '../service/people.ts'
import { compose, expect, openAppAs, runWithRoute, test } from './support/journey.ts'

// The wide screen holds for the whole file, unless a test or group sets its own size.
test.use({ viewport: { width: 1280, height: 800 }, isUsualDay: true })

/** A list with the text of the focused element if something covers it, else an empty one; null if nothing is focused */
const hiddenFocus = (page: Page) =>
  page.evaluate(() => {
    // This function runs in the browser, so it can't use anything from the test's own scope.
    const { activeElement } = document
    // The middle of an arc isn't on the arc itself.
    const focused = activeElement!.closest('svg') ?? activeElement!
    if (focused === document.body) return null
    // With left 1200, right 1300 and a window 1280 wide, the point lies at 1240. For a point
    // outside the window, elementFromPoint gives null, so an element that is scrolled away counts
    // as hidden, too.
    const { left, right, top, bottom } = focused.getBoundingClientRect()
    // The coach's bird may be partly beyond the right edge, so take the middle of its visible part.
    const onTop = document.elementFromPoint((left + Math.min(right, innerWidth)) / 2, (top + bottom) / 2)
    // The point may hit a child, such as an icon in a button, or an ancestor, where the element
    // itself has a gap. Both count as seen; anything else lies on top.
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
    // Cards that load late could add buttons, so the last button is looked for only when the
    // network is quiet.
    await page.waitForLoadState('networkidle')
    const last = page.getByRole('main').getByRole('button').last()
    await last.focus()
    // All covered elements are collected before the expectation, so that one failure names every
    // one of them.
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
  // Pressing a key on a locator focuses it first, which makes this button the one that must get
  // the focus back.
  await run.press('Enter')
  await page
    .getByRole('button', { name: /^查看.*这次的训练$/ })
    .first()
    .press('Enter')
  await expect(page).toHaveURL(/team/)
  // The way into the team's view and back must not make the app forget what had opened the run.
  await page.goBack()
  await expect(page).not.toHaveURL(/team/)
  await back.press('Enter')
  await expect(run).toBeFocused()

  await page.goto('/#/statistics')
  const week = page.getByRole('button', { name: /^打开 1月4日/ })
  await week.press('Enter')
  await page.getByRole('dialog').getByRole('button', { name: /^周六/ }).press('Enter')
  await back.press('Enter')
  // The day's button was in the dialog, so the focus has to return to the week, which had opened
  // the dialog.
  await expect(week).toBeFocused()
})

test('in a form that goes to other people, Enter sends nothing, and Tab leads on to the next field', async ({
  page,
}) => {
  // A single Tab after Enter tells two faults apart from success: had Enter sent the form, the
  // next field would be gone, and had Enter itself moved on, Tab would lead one field too far.
  async function leaveByEnter(field: Locator, next: Locator) {
    await field.fill('江湾')
    await compose(page, 'C1')
    await field.press('Enter')
    await page.keyboard.press('Tab')
    await expect(next).toBeFocused()
  }
  await openAppAs(page, 'runner', '/#/groups/501/discussion')
  await page.getByRole('button', { name: '更多功能' }).press('Enter')
  await page.getByRole('button', { name: '活动报名' }).press('Enter')
  const signup = page.getByRole('dialog', { name: '发起活动报名' })
  await leaveByEnter(signup.getByLabel('标题'), signup.getByLabel('开始时间'))

  await page.goto(`/#/groups/friends/${sampleId.friend}`)
  await page.getByRole('button', { name: '放弃', exact: true }).press('Enter')
  await page.getByRole('button', { name: /分享训练、约跑$/ }).press('Enter')
  await page.getByRole('button', { name: '约跑', exact: true }).press('Enter')
  const invitation = page.getByRole('dialog', { name: /^约/ })
  await leaveByEnter(invitation.getByLabel('在哪'), invitation.getByLabel('跑多少公里'))
})

for (const [width, device] of [
  [390, 'phone'],
  [1280, 'desktop'],
] as const) {
  test(`on a ${device}, the down arrow leads through all of the main menu and of a run’s menu`, async ({
    page,
  }) => {
    await page.setViewportSize({ width, height: 800 })
    await openAppAs(page, 'runner')
    const run = await runWithRoute(page)
    const items = page.getByRole('menuitem')
    // Works for a menu that opens as a menu or as a dialog. The focus must be inside before Home
    // is pressed, and the items must be there before they are listed, since all() doesn't wait.
    async function walkThrough(menu: string) {
      await page.getByRole('button', { name: menu, exact: true }).press('Enter')
      await expect(page.locator('[role="menu"]:focus-within, [role="dialog"]:focus-within')).toBeVisible()
      await page.keyboard.press('Home')
      for (const item of await items.all()) {
        // After Home the first item has the focus already, so no arrow is pressed for it. Three
        // items thus take two presses.
        if (await item.evaluate((one) => one !== document.activeElement))
          await page.keyboard.press('ArrowDown')
        await expect(item).toBeFocused()
      }
    }
    await walkThrough('menu')
    await page.goto(`/#/records/activity/${run.id}`)
    await walkThrough('更多操作')
  })
}

test('the arrow keys reach every place on the body map', async ({ page }) => {
  await openAppAs(page, 'runner')
  await page.getByRole('tab', { name: '身体' }).press('Enter')
  await page.getByRole('button', { name: '伤病管理' }).press('Enter')
  await page.getByRole('heading', { name: '当前伤病' }).waitFor()
  const missed = await page.getByRole('group', { name: '全身伤病部位' }).evaluate((map) => {
    // Buttons that are hidden from screen readers needn't be reachable.
    const spots = [...map.querySelectorAll<HTMLElement>('button:not([aria-hidden])')]
    // The search starts at the one place that Tab reaches, and follows the arrows from there.
    const reached = new Set<Element>([map.querySelector('[tabindex="0"]')!])
    // What is added meanwhile gets its turn, too.
    for (const spot of reached) {
      // Each key moves the focus away, so the spot is focused again before the next one.
      for (const key of ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown']) {
        ;(spot as HTMLElement).focus()
        // Listeners run before dispatchEvent returns, so the new focus can be read on the next
        // line. The event has to bubble to reach a listener on the map itself.
        spot.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
        reached.add(document.activeElement!)
      }
    }
    return spots.filter((spot) => !reached.has(spot)).map(({ ariaLabel }) => ariaLabel)
  })
  expect(missed).toEqual([])
})

test('a screen reader reads an explanation, the name of another view, and the first notice above an open dialog', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner')
  await page.getByRole('button', { name: '看日历' }).press('Enter')
  // Such an announcement may be invisible on the screen, so it need only be in the document.
  await expect(page.getByRole('status').filter({ hasText: /^训练$/ })).toBeAttached()

  await page.goto('/#/statistics')
  const word = page.getByRole('button', { name: '负荷比，查看解释' })
  await word.press('Enter')
  await expect(page.getByRole('dialog', { name: '负荷比' })).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(word).toBeFocused()

  await page.reload()
  await page.getByRole('button', { name: '消息', exact: true }).press('Enter')
  await expect(page.getByRole('dialog')).toBeVisible()
  // Going offline and back brings up the notice while the dialog is open.
  await context.setOffline(true)
  await context.setOffline(false)
  // What the dialog hides from screen readers has no role.
  await expect(page.getByRole('listitem').filter({ hasText: '网络已恢复' })).toBeVisible()
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, isMobile: true })

  test('the tab bar never covers the focused element', async ({ page }) => {
    await openAppAs(page, 'runner')
    await page.waitForLoadState('networkidle')
    await page.getByRole('main').getByRole('button').first().focus()
    for (let step = 0; step < 40; step++) {
      await page.keyboard.press('Tab')
      // An empty list is truthy, so the loop ends only when nothing has the focus, not when the
      // element is visible.
      if (!(await hiddenFocus(page))) break
      // Cards that have loaded since may have moved it away. With the focus again, it must be visible.
      const hiddenNow = async () => {
        // The result from before the refocusing is returned, so the poll succeeds only in a later
        // round that finds the element visible by itself.
        const hidden = await hiddenFocus(page)
        if (hidden?.length)
          await page.locator(':focus').evaluate((focused: HTMLElement) => {
            // Focusing an element that has the focus already does nothing. After blur, focus()
            // scrolls it into view again.
            focused.blur()
            focused.focus()
          })
        return hidden
      }
      await expect.poll(hiddenNow).toEqual([])
    }
  })

  test('a keyboard opens the menu of a message, whose author a screen reader names; a finger leaves no focus ring', async ({
    page,
  }) => {
    await openAppAs(page, 'runner', `/#/groups/friends/${sampleId.friend}`)
    const message = page.locator('[data-message-id]').filter({ hasText: '谁告诉你的！' })
    await expect(message).toHaveText(/你\s*谁告诉你的！/)
    const menu = page.getByRole('toolbar', { name: '消息操作' })
    const text = message.getByText('谁告诉你的！')
    // The first tap opens the toolbar and the second closes it, neither leaving a visible focus
    // ring.
    await text.tap()
    await expect(menu).toBeVisible()
    await text.tap()
    await expect(menu).toBeHidden()
    await expect(page.locator(':focus-visible')).toHaveCount(0)

    const opener = message.getByRole('button', { name: '消息操作' })
    await opener.press('Enter')
    await page.keyboard.press('Tab')
    await expect(menu.getByRole('button').first()).toBeFocused()
    await page.keyboard.press('Escape')
    await expect(opener).toBeFocused()

    // While the button is visible, it takes no room from the message.
    const last = page.locator('[data-message-id]').last()
    // Measured before the button is focused, and compared in position and size, so that even a
    // small shift of the message would show.
    const before = await last.boundingBox()
    await last.getByRole('button', { name: '消息操作' }).focus()
    expect(await last.boundingBox()).toEqual(before)
  })
})
