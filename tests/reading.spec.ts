/*
 * Reads a sample book and checks that the place, the marks and the chosen look survive what comes
 * between: another device, larger letters, a turned phone, chapters loading above, a reload. On
 * the page, data-part gives the chapter and data-anchor the paragraph within it. The progress
 * stored by the service uses the same pair, so a stored place can be looked up directly as an
 * element. It is stored some time after the scrolling, which is why the tests poll for it before
 * they go on.
 */
import type { Page } from '@playwright/test'
import { accessibilityFaultsOn, expect, openAppAs, pageElsewhere, test } from './support/journey.ts'

const TITLE = '组与组之间'
const ADDRESS = `/#/home/book/${encodeURIComponent(TITLE)}`
/**
 * Several toasts may be on the screen at once, so the text picks the right one.
 */
const notice = (page: Page, text: string) => page.locator('[data-sonner-toast]').filter({ hasText: text })
const paragraph = (page: Page, words: string) => page.locator('[data-anchor]').filter({ hasText: words })

/** Selects the text from the beginning of `from` to the end of `to`, even across paragraphs. */
const select = (page: Page, from: string, to: string) =>
  page.evaluate(
    (ends) => {
      // Searches the text nodes in document order and returns the first that holds all the words.
      // Words that are split between two nodes, for instance by the edge of a mark, aren't found
      // and raise the error below.
      const placeOf = (words: string) => {
        const texts = document.createTreeWalker(document.querySelector('[data-page]')!, NodeFilter.SHOW_TEXT)
        for (let node = texts.nextNode(); node; node = texts.nextNode()) {
          const at = node.textContent!.indexOf(words)
          if (at >= 0) return [node, at] as const
        }
        throw new Error(`${words} isn't on the page`)
      }
      // The start is where `from` begins, the end is behind the last character of `to`: if 5
      // characters are found at offset 30, the selection ends at 35.
      const [[first, at], [last, end]] = [placeOf(ends.from), placeOf(ends.to)]
      document.getSelection()!.setBaseAndExtent(first, at, last, end + ends.to.length)
    },
    { from, to },
  )

/**
 * Focus and Enter reach the button without a tap that shows the toolbars first. The returned
 * locator also fits the dialog when it is opened again later.
 */
const openContents = async (page: Page) => {
  await page.getByRole('button', { name: '目录', exact: true }).focus()
  await page.keyboard.press('Enter')
  return page.getByRole('dialog', { name: '目录' })
}

test('a chapter begun on a phone opens at the same paragraph on a desktop, with all marks', async ({
  page,
  browser,
}) => {
  test.slow()
  await openAppAs(page, 'runner', ADDRESS)
  await expect(page.getByRole('heading', { name: TITLE }).last()).toBeInViewport()
  // A tap in the middle of the screen shows the toolbars.
  await page.touchscreen.tap(195, 420)
  // Filling a slider sets its value and fires its input events, much like dragging it there. The
  // same number 2 comes back below as the chapter in the stored progress.
  await page.getByRole('slider', { name: '拖到第几章' }).fill('2')
  const chapter = page.getByRole('region', { name: '最后一组定成败' })
  await expect(chapter.getByRole('heading', { level: 2 })).toBeInViewport()

  // An earlier mark stays, even if the next one fails.
  const words = await chapter.locator('[data-anchor]').allInnerTexts()
  // With more than 60 characters, a paragraph has room for all the pieces cut out below without
  // any overlap.
  const [first, second] = words.filter((text) => text.length > 60) as [string, string]
  // The selection runs from the last 12 characters of one paragraph to the first 10 of another. It
  // is one mark, but each paragraph shows its own piece, hence the count of 2.
  await select(page, first.slice(-12), second.slice(0, 10))
  await page.getByRole('button', { name: '高亮', exact: true }).click()
  await expect(notice(page, '已高亮')).toBeVisible()
  const highlighted = page.getByRole('button', { name: '已标：' })
  await expect(highlighted).toHaveCount(2)
  await page.request.post('/api/sample/refuse', {
    data: { path: '/reading/marks', msg: 'service-busy', times: 1 },
  })
  // Characters 20 to 35 lie clear of the 10 already highlighted, so select still finds both ends
  // whole.
  await select(page, second.slice(20, 25), second.slice(30, 35))
  await page.getByRole('button', { name: '加粗', exact: true }).click()
  await expect(notice(page, '加粗失败，请重试')).toBeVisible()
  await expect(highlighted).toHaveCount(2)

  // The same passage is selected anew for the next action, after the failed one.
  await select(page, second.slice(20, 25), second.slice(30, 35))
  await page.getByRole('button', { name: 'AI 解释' }).click()
  const explanation = page.getByRole('region', { name: 'AI 解释' })
  await expect(explanation).toContainText('第一组就跑多少')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await page.keyboard.press('Escape')

  // The last paragraph but one is far from the beginning of the chapter, so the stored place has
  // to move with the scrolling.
  await paragraph(page, words.at(-2)!).scrollIntoViewIfNeeded()
  const progress = async () =>
    (await (await page.request.get(`/api/library/book?title=${encodeURIComponent(TITLE)}`)).json()).data
      .progress
  // While nothing is stored, Number(undefined) is NaN, which isn't greater than 3, so the poll
  // goes on instead of failing.
  await expect.poll(async () => Number((await progress())?.anchor)).toBeGreaterThan(3)
  const { chapter: part, anchor } = await progress()
  expect(part).toBe(2)

  const desk = await pageElsewhere(browser, page)
  await desk.setViewportSize({ width: 1280, height: 800 })
  await openAppAs(desk, 'runner', ADDRESS)
  // The paragraph is looked up by the anchor that the phone stored, whatever its position in the
  // wider layout.
  await expect(desk.locator(`[data-part="2"] [data-anchor="${anchor}"]`)).toBeInViewport()
  const contents = await openContents(desk)
  await contents.getByRole('tab', { name: '你问过' }).click()
  await contents.getByRole('tabpanel').getByRole('button').first().click()
  // The note beside the passage shows the latest question whose answer quoted the passage.
  await expect(desk.getByRole('button', { name: /^你问过.*「.+」/ })).toBeInViewport()
  await openContents(desk)
  // The tab counts two marks: the highlight, once although it spans two paragraphs, and the
  // explanation. The bold type that failed must not be counted.
  await contents.getByRole('tab', { name: '我的标记 2' }).click()
  await contents.getByRole('button', { name: '最后一组定成败 · AI 解释' }).click()
  await desk.getByRole('button', { name: 'AI 解释：' }).click()
  await expect(desk.getByRole('region', { name: 'AI 解释' })).toContainText('第一组就跑多少')
  expect(await accessibilityFaultsOn(desk)).toEqual([])
})

test('the line being read stays in sight when letters grow, the phone is turned or chapters load above', async ({
  page,
}) => {
  await openAppAs(page, 'runner', ADDRESS)
  // Three chapter requests are slowed down, so that neighbours arrive after the chosen chapter is
  // already on the screen.
  await page.request.post('/api/sample/delay', { data: { path: '/library/chapter', ms: 400, times: 3 } })
  const contents = await openContents(page)
  await contents.getByRole('button', { name: '歇多久算够' }).click()
  const read = page.locator('[data-part="3"] [data-anchor="0"]')
  const topOf = async () => Math.round((await read.boundingBox())!.y)
  await expect(read).toBeInViewport()
  // The position is taken before the chapter above is waited for. Inserting that chapter would
  // push this paragraph down by its whole height if the scroll position weren't corrected.
  const top = await topOf()
  // The chapters around it load by themselves.
  await expect(page.locator('[data-part="2"]')).toBeAttached()
  await expect.poll(async () => Math.abs((await topOf()) - top)).toBeLessThan(5)

  await page.getByRole('button', { name: '字号和背景' }).focus()
  await page.keyboard.press('Enter')
  for (let step = 0; step < 3; step++) await page.getByRole('button', { name: '增大字号' }).click()
  await page.keyboard.press('Escape')
  // The phone is turned on its side and back, and each turn wraps the lines anew.
  await page.setViewportSize({ width: 844, height: 390 })
  await page.setViewportSize({ width: 390, height: 844 })
  // This is the upper limit, toBeInViewport the lower one. If the paragraph was at 100 px, it may
  // now be anywhere above 96 that is still visible.
  await expect.poll(topOf).toBeGreaterThan(top - 4)
  await expect(read).toBeInViewport()
})

test('a finger that scrolls over the chapter slider doesn’t jump to another chapter', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner', ADDRESS)
  // The text has to be there before the tap, which is meant to bring up the toolbars.
  await page.locator('[data-anchor]').first().waitFor()
  await page.touchscreen.tap(195, 420)
  const line = page.getByRole('slider', { name: '拖到第几章' })
  const { x, y, width, height } = (await line.boundingBox())!
  const finger = await context.newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', movedBy = 0) => {
    // The finger lands at four fifths of the slider, where a mere tap would choose a late chapter.
    // It then moves straight up, by 120 px in ten steps.
    const point = { x: x + 0.8 * width, y: y + height / 2 - movedBy }
    const touchPoints = type === 'touchEnd' ? [] : [point]
    return finger.send('Input.dispatchTouchEvent', { type, touchPoints })
  }
  // The browser cancels a pointer when it takes the touch over for scrolling. The attribute makes
  // that event visible to the test.
  await line.evaluate((input) => {
    input.addEventListener('pointercancel', () => input.setAttribute('data-canceled', ''))
  })
  await touch('touchStart')
  for (let step = 1; step <= 10; step++) await touch('touchMove', 12 * step)
  await touch('touchEnd')
  // Without this check, the value 0 could also mean that the touch never reached the slider.
  await expect(line).toHaveAttribute('data-canceled')
  await expect(line).toHaveValue('0')
})

test('the list of chapters shows the current one, also after a look at another tab', async ({ page }) => {
  // On such a low screen the list has to scroll before its last chapter can be seen.
  await page.setViewportSize({ width: 390, height: 420 })
  await openAppAs(page, 'runner', ADDRESS)
  const contents = await openContents(page)
  const last = contents.getByRole('button', { name: '一周两堂就够' })
  await last.click()
  await expect(page.getByRole('heading', { name: '一周两堂就够' })).toBeInViewport()
  await openContents(page)
  await expect(last).toBeInViewport()
  await contents.getByRole('tab', { name: '我的标记' }).click()
  // The list is removed while another tab is shown, so it has to find the current chapter again
  // when it returns.
  await expect(last).toHaveCount(0)
  await contents.getByRole('tab', { name: '目录' }).click()
  await expect(last).toBeInViewport()
})

test('in the dark theme, a book’s background is 夜间 until the runner chooses another', async ({ page }) => {
  await page.emulateMedia({ colorScheme: 'dark' })
  await openAppAs(page, 'runner', ADDRESS)
  await page.getByRole('button', { name: '字号和背景' }).focus()
  await page.keyboard.press('Enter')
  // This follows whichever background is pressed at the moment, so it serves both before and after
  // the choice.
  const chosen = page.getByRole('group', { name: '背景' }).locator('[aria-pressed=true]')
  await expect(chosen).toHaveText('夜间')
  await page.getByRole('button', { name: '米白' }).click()
  await expect(chosen).toHaveText('米白')
})

test('a book read to its end counts as finished, and 回去 closes it', async ({ page }) => {
  // The home view is opened first, so that there is a view behind the book when it closes.
  await openAppAs(page, 'runner', '/#/home')
  await page.goto(ADDRESS)
  await page.getByRole('button', { name: '目录', exact: true }).focus()
  await page.getByRole('button', { name: '下一章' }).waitFor()
  await page.getByRole('slider', { name: '拖到第几章' }).fill('4')
  await expect(page.getByRole('region', { name: '一周两堂就够' })).toBeInViewport()
  await page.getByText('已读完').scrollIntoViewIfNeeded()
  // Focusing is separated from pressing, so the book stays open until the progress reads 100%.
  // Closing it earlier could store an older place.
  await page.getByRole('button', { name: '回去' }).focus()
  // The app only learns of the scrolling in the next frame.
  await expect(page.getByText('全书 100%')).toBeVisible()
  await page.keyboard.press('Enter')
  await expect(page.getByRole('article', { name: TITLE })).toBeHidden()
  const shelf = async () =>
    (await (await page.request.get('/api/langchain/citation-shelf')).json()).data.books
  // The percentage reaches the shelf after the book has closed, and until then a book may have no
  // progress at all.
  await expect
    .poll(
      async () => (await shelf()).find(({ title }: { title: string }) => title === TITLE).progress?.percent,
    )
    .toBe(100)
})

test('a book that is closed at the end of a chapter reopens at the next chapter', async ({ page }) => {
  await openAppAs(page, 'runner', ADDRESS)
  const contents = await openContents(page)
  await contents.getByRole('button', { name: '歇多久算够' }).click()
  const end = page.locator('[data-part="3"] [data-part-end]')
  const next = page.locator('[data-part="4"] [data-anchor="0"]')
  // Nearing the end of chapter 3 makes chapter 4 load, which must be attached before the next step
  // can scroll past the end.
  await end.scrollIntoViewIfNeeded()
  await expect(next).toBeAttached()
  // Scrolls like a reader who has finished the chapter: what follows its text is at the top of the screen.
  await end.evaluate((element) => element.scrollIntoView({ block: 'start' }))
  const progress = async () =>
    (await (await page.request.get(`/api/library/book?title=${encodeURIComponent(TITLE)}`)).json()).data
      .progress
  // The end of chapter 3 is at the top of the screen, yet the stored place is the first paragraph
  // of chapter 4.
  await expect.poll(progress).toMatchObject({ chapter: 4, anchor: '0' })
  // The address names only the book, so the chapter has to come from the stored progress.
  await page.reload()
  await expect(next).toBeInViewport()
})
