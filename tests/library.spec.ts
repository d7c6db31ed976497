/*
 * Browser tests of the library: searching, the runner's shelf, browsing a section, reading a
 * chapter and the question about a search word. Each test begins with `enterLibrary`, and opened
 * books, piles and chapters are then left with the browser's Back. Reading positions are checked
 * against the service, while `getByRole` shows which layer screen readers can reach.
 */
import type { Page } from '@playwright/test'
import { accessibilityFaultsOn, expect, openAppAs, test } from './support/journey.ts'

const search = (page: Page) => page.getByRole('searchbox', { name: '搜书名、作者、章名' })
const enterLibrary = async (page: Page) => {
  await openAppAs(page, 'runner')
  await page.getByRole('tab', { name: '书馆' }).click()
}

test('a runner finds a book by a word, adds it to the shelf, and finds it there after a reload', async ({
  page,
}) => {
  await enterLibrary(page)
  await search(page).fill('步频')
  const found = page.getByRole('list', { name: '搜到的书' }).getByRole('button')
  // Given an array, the check also fixes the number of results: exactly one book is found.
  await expect(found).toContainText(['章节：步频没有标准数'])
  await found.first().click()

  const book = page.getByRole('dialog', { name: '脚落在哪儿' })
  // Refuses a single request, so the second press succeeds without resetting the service.
  await page.request.post('/api/sample/refuse', { data: { path: '*/library/shelf', times: 1 } })
  await book.getByRole('button', { name: '加入书架' }).click()
  await expect(page.getByText('加入失败，请重试')).toBeVisible()
  await book.getByRole('button', { name: '加入书架' }).click()
  await expect(book.getByRole('button', { name: '已在书架' })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await book.getByRole('button', { name: '关闭' }).click()
  await expect(found.first()).toContainText('在书架')

  // After a reload, the library is open again.
  await page.reload()
  // Found without choosing the library's tab again.
  await page.getByRole('button', { name: '我的书架', exact: true }).click()
  const mine = page.getByRole('list', { name: '我的书' })
  await expect(mine.getByRole('button', { name: /脚落在哪儿/ })).toContainText('在书架')
  await page.getByRole('button', { name: /^我收藏的/ }).click()
  await expect(mine.getByRole('button')).toHaveCount(3)

  await page.getByRole('tab', { name: '今日开练' }).click()
  const card = page.getByRole('region', { name: '训练书架' })
  await page.getByRole('heading', { name: '本周', exact: true }).scrollIntoViewIfNeeded()
  await page.mouse.wheel(0, 2000)
  await card.getByRole('button', { name: /^全部 \d+ 本$/ }).click()
  const shelf = page.getByRole('dialog', { name: '训练书架' })
  await expect(shelf.getByRole('button', { name: '脚落在哪儿，还没读，书馆加的' })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  // The book opens at the saved position; closing it leads back to the shelf and leaves the position as it was.
  const place = async () => {
    const book = await page.request.get(`/api/library/book?title=${encodeURIComponent('三十二公里以后')}`)
    return (await book.json()).data.progress
  }
  // Taken before the book opens: `chapter` and `anchor` must survive the visit, while `readAt`
  // must change.
  const { chapter, anchor, readAt } = await place()
  await shelf.getByRole('button', { name: /^三十二公里以后/ }).click()
  await expect(shelf).toBeHidden()
  await expect(page.locator(`[data-part="${chapter}"] [data-anchor="${anchor}"]`)).toBeInViewport()
  await page.goBack()
  await expect(shelf).toBeVisible()
  // A new time proves that the visit has been saved. Without this wait, the comparison below could
  // pass on the old record.
  await expect.poll(async () => (await place()).readAt).not.toBe(readAt)
  expect(await place()).toMatchObject({ chapter, anchor })
  // The first Back closed the book, and this one closes the shelf, so the card can be pressed
  // again.
  await page.goBack()
  await card.getByRole('button', { name: '逛书馆' }).click()
  await expect(page.getByRole('tab', { name: '书馆' })).toHaveAttribute('aria-selected', 'true')
})

test('a reader looks at the shelves of a section, and browses the books of one shelf', async ({ page }) => {
  await enterLibrary(page)
  await expect(page.getByRole('region', { name: '训练伴读推荐' })).toContainText('右膝')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await page.getByRole('region', { name: '三个区' }).getByRole('button', { name: /书区/ }).click()
  const aisle = page.getByRole('dialog', { name: '书馆' })
  expect(await accessibilityFaultsOn(page)).toEqual([])

  const shelf = aisle.getByRole('region', { name: '马拉松 · 半马' })
  // While a book is open, `getByRole` finds nothing on the shelves behind it.
  const spine = page.locator('[role=dialog] button[aria-label^="三十二公里以后，"]')
  await spine.click()
  await expect(spine).toHaveAttribute('aria-expanded', 'true')
  await expect(page.getByRole('dialog', { name: '三十二公里以后' })).toBeVisible()
  await page.goBack()
  // The book's spine reports whether its book is open, so Back has to reset it.
  await expect(spine).toHaveAttribute('aria-expanded', 'false')

  await shelf.getByRole('button', { name: '随手翻这一层' }).click()
  const pile = page.getByRole('dialog', { name: '随手翻' })
  // The two headings follow the order of the books on this shelf, where the pile starts with the
  // first.
  const [first, second] = ['口袋里的胶', '三十二公里以后'].map((name) => pile.getByRole('heading', { name }))
  await expect(first!).toBeVisible()
  // Remembers the chapter that the pile shows for the first book. Going to the next book and back
  // must show this chapter again, not another one.
  const chapter = await pile.getByRole('region', { name: '随手翻到' }).getByRole('heading').innerText()
  await pile.getByRole('button', { name: '下一本' }).click()
  await expect(second!).toBeVisible()
  await pile.getByRole('button', { name: '上一本' }).click()
  await expect(pile.getByRole('heading', { name: chapter })).toBeVisible()
})

test('Back from a chapter leads to the book’s page, then to the shelves, each as the reader left it and found by screen readers', async ({
  page,
}) => {
  await enterLibrary(page)
  await page.getByRole('region', { name: '三个区' }).getByRole('button', { name: /书区/ }).click()
  const aisle = page.getByRole('dialog', { name: '书馆' })
  const spine = aisle.getByRole('button', { name: /^三十二公里以后，/ })
  // The panel scrolls, not the page, so its own offset is read.
  const scrolled = () => aisle.evaluate((panel) => panel.scrollTop)
  await aisle.evaluate((panel) => panel.scrollBy(0, 150))
  await spine.click()
  await page.getByRole('button', { name: '全部目录' }).click()

  // `getByRole` finds what screen readers find: only the layer on top.
  const layers = page.getByRole('dialog')
  // The same title occurs twice: as a button in the table of contents and as the heading of the
  // opened chapter.
  const chapter = page.getByRole('region', { name: '目录' }).getByRole('button', { name: /减量减的是量/ })
  const text = page.getByRole('heading', { name: '减量减的是量', exact: true })
  await chapter.click()
  await expect(text).toBeVisible()
  // With the chapter open, no dialog may be left for screen readers, although Back brings the
  // book's page up again.
  await expect(layers).toHaveCount(0)
  await page.goBack()
  await expect(chapter).toBeFocused()
  // Forward and Back once more, so the layers have to be rebuilt from the history in both
  // directions.
  await page.goForward()
  await expect(text).toBeVisible()
  await page.goBack()
  await expect(chapter).toBeFocused()
  await expect(layers).toHaveCount(1)
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await page.goBack()
  await expect(spine).toBeFocused()
  // The shelves were scrolled by 150; the limit of 100 leaves room for small shifts but rules out
  // a return to the top.
  expect(await scrolled()).toBeGreaterThan(100)

  await aisle.getByRole('button', { name: '随手翻这一层' }).first().click()
  const pile = page.getByRole('dialog', { name: '随手翻' })
  const drawn = pile.getByRole('region', { name: '随手翻到' }).getByRole('heading')
  await pile.getByRole('button', { name: '下一本' }).click()
  // The second book of the pile; the total after the slash is left open.
  await expect(pile).toContainText('2 / ')
  // Noted before reading, so that after Back the pile must show the same book and the same
  // chapter.
  const title = await drawn.innerText()
  await pile.getByRole('button', { name: '读这章' }).click()
  await expect(layers).toHaveCount(0)
  await page.goBack()
  await expect(pile).toContainText('2 / ')
  await expect(drawn).toHaveText(title)
  // One Back closes the pile, the next closes the shelves, and the library's search is in view
  // again.
  await page.goBack()
  await expect(aisle).toBeVisible()
  await page.goBack()
  await expect(layers).toHaveCount(0)
  await expect(search(page)).toBeVisible()
})

test('the library asks only once what the runner means by a search word', async ({ page }) => {
  await enterLibrary(page)
  await search(page).fill('乳酸阈')
  const question = page.getByRole('region', { name: '帮书馆认识你的说法' })
  await expect(question).toContainText('你说的「乳酸阈」是指「阈值」吗？')
  await question.getByRole('button', { name: '是', exact: true }).click()
  await expect(page.getByText('已记录，谢谢')).toBeVisible()
  // Another word in between makes the question appear afresh, so its absence afterwards is down to
  // the answer given.
  await search(page).fill('慢跑')
  await expect(question).toContainText('慢跑')
  // The space inside the word must not make it count as a new one.
  await search(page).fill('乳酸 阈')
  // Waits for the results first, because a question that hasn't appeared yet would pass as hidden.
  await expect(page.getByRole('list', { name: '搜到的书' })).toContainText('组与组之间')
  await expect(question).toBeHidden()
})
