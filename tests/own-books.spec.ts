/*
 * Takes uploaded books through their life: choosing a file, reading it, sharing it and coming back
 * to it. Both tests enter through `enterOwnBooks` and `upload`, then work in the reader as a
 * runner would. Where the screen does not tell enough, they ask the upload API, for the book's id
 * or the saved reading position. The first test needs a second page for a teammate, who reads the
 * shared copy while the owner withdraws it.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { pdfOfJpegs } from '../src/capture/jpeg-pdf.ts'
import { accessibilityFaultsOn, callAs, expect, openAppAs, pageElsewhere, test } from './support/journey.ts'

const enterOwnBooks = async (page: Page, person: 'runner' | 'ouyang' = 'runner') => {
  await openAppAs(page, person)
  await page.getByRole('tab', { name: '书馆' }).click()
  await page.getByRole('button', { name: '上传的书' }).click()
}
const upload = async (page: Page, name: string, mimeType: string, buffer: Buffer) => {
  await page.getByRole('button', { name: '上传书籍' }).click()
  const file = page.getByLabel('文件', { exact: true })
  // A wrong file is chosen first, and the second choice must replace it. If the form kept the
  // first one, the book would appear under another name.
  await file.setInputFiles({ name: '错拿的.txt', mimeType: 'text/plain', buffer: Buffer.from('不是它') })
  await file.setInputFiles({ name, mimeType, buffer })
  await page.getByRole('button', { name: '上传', exact: true }).click()
}

test('a runner uploads a scanned book, has its text recognised, shares it with a team, and stops sharing it', async ({
  page,
  browser,
}) => {
  test.slow()
  const sheets = [1, 2, 3].map((sheet) => readFileSync(`service/library/own/data/page-${sheet}.jpg`))
  const pdf = Buffer.from(await pdfOfJpegs(sheets).arrayBuffer())
  await enterOwnBooks(page)
  await upload(page, '旧讲义.v2.pdf', 'application/pdf', pdf)
  await page.getByRole('button', { name: /旧讲义\.v2 1 章/ }).click()
  const own = page.getByRole('dialog', { name: '旧讲义.v2' })
  await expect(own).toContainText('3 页为原图显示')
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await own.getByRole('button', { name: '谁能读' }).click()
  await own.getByRole('checkbox', { name: '「江湾跑团」的成员' }).check()
  await own.getByRole('button', { name: '保存' }).click()
  await expect(own).toContainText('分享给 江湾跑团 的成员')

  await own.getByRole('button', { name: '开始读' }).click()
  const book = page.getByRole('article', { name: '旧讲义.v2' })
  await expect(book.getByRole('img', { name: '第 1 页' })).toBeVisible()
  await book.getByRole('button', { name: 'AI 识别文字' }).first().click()
  await expect(book.getByText('来报名的人问得最多的一句')).toBeVisible()
  // The book has three pages and the first was recognised on its own, so two are left for the
  // batch.
  await book.getByRole('button', { name: '批量识别本章 2 页' }).click()
  await expect(book.getByRole('cell', { name: '慢跑四十分钟' })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  const mates = await pageElsewhere(browser, page)
  await enterOwnBooks(mates, 'ouyang')
  await mates.getByRole('button', { name: /旧讲义\.v2.*林越 上传/ }).click()
  await mates.getByRole('button', { name: '开始读' }).click()
  const lent = mates.getByRole('article', { name: '旧讲义.v2' })
  // The teammate sees recognised text without asking for it, so the result belongs to the book and
  // not to one reader.
  await expect(lent.getByText('来报名的人问得最多的一句')).toBeVisible()

  const { data } = await (await page.request.get('/api/library/uploads')).json()
  // An empty list withdraws the book from every team. The id is taken from the first entry of
  // `mine`, so this relies on the runner's new book standing there.
  await callAs(page, 'runner', 'PUT', `/library/uploads/${data.mine[0].id}/teams`, { teamIds: [] })
  // The teammate who is still reading finds the book closed.
  await lent.getByRole('cell', { name: '慢跑四十分钟' }).scrollIntoViewIfNeeded()
  await expect(mates.getByText('这本书打不开了')).toBeVisible()
  await expect(mates.getByText('来报名的人问得最多的一句')).toBeHidden()
})

test('a text of several megabytes reopens where the runner stopped, and a picture named .txt is refused with the reason', async ({
  page,
}) => {
  test.slow()
  // 22 characters, repeated 6 times at 3 bytes each in UTF-8, make 396 bytes a day. The 12,000
  // days below come to about 4.75 MB, not counting their numbers.
  const paragraph = '早上六点，河边只有风，跑起来以后天才慢慢亮。'.repeat(6)
  const diary = Array.from({ length: 12_000 }, (_, day) => `第 ${day} 天 ${paragraph}`).join('\n\n')
  await enterOwnBooks(page)
  await upload(page, '照片.txt', 'text/plain', readFileSync('service/library/own/data/page-1.jpg'))
  await upload(page, '日记.txt', 'text/plain', Buffer.from(diary))
  await expect(page.getByText('里面不是文字，可能是别的文件改了名')).toBeVisible()
  await page.getByRole('button', { name: /日记 1 章/ }).click()
  await page.getByRole('button', { name: '开始读' }).click()
  await expect(page.getByText('第 0 天')).toBeInViewport()

  await page.touchscreen.tap(195, 420)
  const slider = page.getByRole('slider', { name: '拖到第几章' })
  // The slider takes whole parts, so an odd maximum is rounded down: 99 would give 49. The parts
  // need not be equally long, which is why any day from 5000 to 6999 is accepted below.
  const middle = Math.floor(Number(await slider.getAttribute('max')) / 2)
  await slider.fill(String(middle))
  const first = page.locator(`[data-part="${middle}"] [data-anchor="0"]`)
  await expect(first).toBeInViewport()
  await expect(first).toContainText(/第 (5|6)\d{3} 天/)
  const day = /第 \d+ 天/.exec(await first.innerText())![0]
  // The book has 12,000 days, so this holds only if the reader keeps a portion of the text in the
  // document.
  expect(await page.locator('[data-anchor]').count()).toBeLessThan(1000)
  const { data } = await (await page.request.get('/api/library/uploads')).json()
  const progress = async () =>
    (await (await page.request.get(`/api/library/uploads/${data.mine[0].id}`)).json()).data.progress
  // The reload must wait until the service has the new position. Otherwise the page could go away
  // before it is saved, and the book would reopen elsewhere.
  await expect.poll(async () => (await progress())?.percent).toBeGreaterThan(45)
  await page.reload()
  await expect(page.getByText(day)).toBeInViewport({ timeout: 60_000 })
})
