/*
 * Follows a runner between a book, the coach's chat and the desk with the books that the coach may
 * draw on. One test starts at the desk and ends in the book that an answer cites; the other starts
 * in a chapter, asks the coach about it and returns there. Both call openCoach first, which sets
 * up the sample coach before the app opens. Going back in the browser is part of both paths and
 * must restore the view that was left.
 */
import type { Page } from '@playwright/test'
import { accessibilityFaultsOn, expect, openAppAs, test } from './support/journey.ts'

const TITLE = '组与组之间'
const composer = (page: Page) => page.getByRole('textbox', { name: '问Orv教练' })
/**
 * A locator is resolved at each use, so this is the newest turn even after further messages.
 */
const lastTurn = (page: Page) => page.getByRole('article').last()
const desk = (page: Page) => page.getByRole('region', { name: '研读书桌' })

async function openCoach(page: Page) {
  await page.request.post('/api/sample/coach', { data: { pace: 0, mayRead: true } })
  await openAppAs(page, 'runner', '/#/ai')
}

test('the coach answers from two books on the reading desk, and one of them can be opened from his answer', async ({
  page,
}) => {
  test.slow()
  await page.setViewportSize({ width: 1280, height: 800 })
  await openCoach(page)
  // The control is matched by its accessible name or its title. first() keeps the click valid if
  // both match.
  await page.getByRole('button', { name: '发起新对话' }).or(page.getByTitle('发起新对话')).first().click()
  // The 0 in the name also shows that the desk starts out empty.
  await page.getByRole('button', { name: '研读书桌 · 0' }).click()
  await desk(page).getByRole('button', { name: '从书馆 / 上传 / 划线添加' }).click()
  const picker = page.getByRole('dialog', { name: '添加书源到研读书桌' })
  await picker.getByRole('button', { name: `选章：${TITLE}` }).click()
  await picker.getByRole('button', { name: '最后一组定成败' }).click()
  await picker.getByRole('searchbox').fill('最后一圈')
  await picker.getByRole('button', { name: '选择 最后一圈想什么' }).click()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  // The first book is stored, but the service's answer is lost.
  const lost = { path: '/langchain/conversations/*/sources', method: 'POST', times: 1 }
  await page.request.post('/api/sample/cut', { data: lost })
  await picker.getByRole('button', { name: '放上研读书桌（2）' }).click()
  await expect(page.getByText('请恢复连接后重试')).toBeVisible()
  // The same two books are sent again, although one was already stored. The list must then hold
  // two entries, not three.
  await picker.getByRole('button', { name: '放上研读书桌（2）' }).click()
  await expect(picker).toBeHidden()
  await expect(desk(page).getByRole('listitem')).toHaveCount(2)

  await page.getByRole('button', { name: '仅按所选书' }).click()
  await composer(page).fill('间歇最后一组总是垮，怎么办')
  await composer(page).press('Enter')
  const cited = lastTurn(page).getByRole('button', { name: `查看资料：《${TITLE}》，第 2 章 最后一组定成败` })
  await cited.click()
  const source = page.getByRole('dialog')

  // A passage that was highlighted in the source stays highlighted.
  const passage = source.locator('[data-anchor="0"]')
  await passage.selectText()
  await source.getByRole('button', { name: '高亮', exact: true }).click()
  await expect(source.getByRole('button', { name: '已标：' })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  // The source is closed and opened again from the same citation, so the highlight has to outlive
  // the dialog it was made in.
  await page.keyboard.press('Escape')
  await cited.click()
  await expect(source.getByRole('button', { name: '已标：' })).toBeVisible()

  await source.getByRole('button', { name: '读这本书' }).click()
  await expect(page.getByRole('article', { name: TITLE })).toBeVisible()
  // One step back leads from the book to the answer, with the desk still filled.
  await page.goBack()
  await expect(cited).toBeVisible()
  await expect(desk(page).getByRole('listitem')).toHaveCount(2)
})

test('a question about a chapter leads to the coach, and 回书里 leads back to the same chapter', async ({
  page,
}) => {
  await openCoach(page)
  // Only the hash changes, so the app keeps running and isn't loaded anew.
  await page.goto(`/#/home/book/${encodeURIComponent(TITLE)}`)
  // Whichever control comes first in the page takes the focus, and Enter opens the contents from
  // either. That works without a tap to show the toolbars.
  await page
    .getByRole('slider', { name: '拖到第几章' })
    .or(page.getByRole('button', { name: '目录', exact: true }))
    .first()
    .focus()
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: '目录' }).getByRole('button', { name: '最后一组定成败' }).click()
  const chapter = page.getByRole('region', { name: '最后一组定成败' })
  await chapter.getByRole('button', { name: '就本章问教练' }).click()

  await expect(page.getByText(`正在聊：《${TITLE}》最后一组定成败`)).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await page.getByRole('button', { name: '和我最近两周的训练对比差在哪？' }).click()
  await expect(lastTurn(page).getByRole('button', { name: `查看资料：《${TITLE}》` })).toBeVisible()

  await page.getByRole('button', { name: '会话操作' }).click()
  // The name says that one book is in use: asking about the chapter put its book on the desk.
  await page.getByRole('menuitem', { name: '研读书桌 1 本在用' }).click()
  // The switch is named after what a click would do, so its name changes from 停用 to 启用 once the
  // book is off.
  await desk(page)
    .getByRole('switch', { name: `停用 ${TITLE}` })
    .click()
  await expect(desk(page).getByRole('switch', { name: `启用 ${TITLE}` })).toBeVisible()
  await page.goBack()
  await page.getByRole('button', { name: '回书里' }).click()
  // Reaching the book isn't enough; the heading of the chapter the question came from must be on
  // the screen.
  await expect(chapter.getByRole('heading', { level: 2 })).toBeInViewport()
})
