/*
 * Exports a plan in the ways the menu offers and inspects the resulting files instead of trusting
 * the messages on the page. One helper taps the menu entry, and a second wraps it to catch the
 * download and return its name and bytes. The bytes are then opened as a PDF, a calendar, a PNG or
 * a web page. Stopping an export halfway and the sample week for runners without a plan are
 * covered, too.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import ICAL from 'ical.js'
import { PDFDocument, PDFRawStream } from 'pdf-lib'
import { accessibilityFaultsOn, expect, openAppAs, test } from './support/journey.ts'

async function choose(page: Page, way: string) {
  await page.getByRole('button', { name: '分享与导出' }).tap()
  await page.getByRole('menuitem', { name: way }).tap()
}

async function take(page: Page, way: string) {
  // The wait begins before the tap, because a quick download could otherwise start unnoticed.
  // Asking for the path later waits until the file is complete.
  const downloading = page.waitForEvent('download')
  await choose(page, way)
  const file = await downloading
  return { name: file.suggestedFilename(), bytes: await readFile(await file.path()) }
}

test('a runner prints a plan of two blocks with a page for each week, and saves it for the phone’s calendar', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/plan')
  await page.request.post('/api/sample/plans', { data: { pace: 0 } })
  await page.getByRole('button', { name: /生成下一阶段/ }).tap()
  await page.getByRole('button', { name: '继续生成' }).tap()
  await expect(page.getByText('已排 1–18 周')).toBeVisible()

  const printed = await take(page, '下载打印版')
  await expect(page.getByText('课表 PDF 已下载')).toBeVisible()
  expect(printed.name).toMatch(/^全程马拉松-\d{4}-\d\d-\d\d-训练月历\.pdf$/)
  // By default, pdf-lib tolerates objects it can't parse. With this option, a damaged file fails
  // here.
  const pdf = await PDFDocument.load(printed.bytes, { throwOnInvalidObject: true })
  // A cover and eighteen weeks
  expect(pdf.getPageCount()).toBe(19)
  // Streams of up to 1000 bytes are dropped, so that small ones don't set the minimum. The
  // smallest that remains must still be larger than 100,000 bytes.
  const pictures = pdf.context
    .enumerateIndirectObjects()
    .flatMap(([, object]) => (object instanceof PDFRawStream ? [object.getContentsSize()] : []))
    .filter((size) => size > 1000)
  // The picture of an empty sheet is much smaller.
  expect(Math.min(...pictures)).toBeGreaterThan(100_000)

  const saved = await take(page, '下载课表文件')
  expect(saved.name).toMatch(/^课表-.*-全程马拉松\.ics$/)
  const calendar = new ICAL.Component(ICAL.parse(saved.bytes.toString()))
  expect(calendar.getFirstPropertyValue('x-wr-calname')).toBe('全程马拉松')
  const days = calendar.getAllSubcomponents('vevent').map((event) => new ICAL.Event(event))
  // Eighteen weeks have 126 days, so more than 90 entries leaves room for days without one.
  expect(days.length).toBeGreaterThan(90)
  expect(days[0]!.summary).toMatch(/[\d.]+km/)
})

test('a runner exports a plan as a picture and as a web page, and opens the dialog for subscribing to it', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/plan')
  const picture = await take(page, '分享课表')
  await expect(page.getByText('图片已下载')).toBeVisible()
  expect(picture.name).toMatch(/-课表\.png$/)
  // A PNG has 8 bytes of signature, then 4 for the length and 4 for the type of its first chunk.
  // The width follows at byte 16 as a big-endian number.
  expect(picture.bytes.readUInt32BE(16)).toBe(2240)

  const { name, bytes } = await take(page, '导出训练日历')
  await expect(page.getByText('已导出并存至日历库')).toBeVisible()
  expect(name).toMatch(/-训练日历\.html$/)
  const opened = await page.context().newPage()
  // The page is filled from the file's text alone, so the heading can't come from the app.
  await opened.setContent(bytes.toString())
  await expect(opened.getByRole('heading', { level: 1 })).toHaveText(/^全程马拉松 · .*比赛 · 课表$/)
  await opened.close()

  // This entry opens a dialog and downloads nothing, so waiting for a file would time out.
  await choose(page, '订阅到手机日历')
  await expect(page.getByRole('dialog', { name: '订阅到手机日历' })).toBeVisible()
})

test('while a plan’s print version is made, the runner sees the progress and can stop it', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/plan')
  const downloads: string[] = []
  page.on('download', (file) => downloads.push(file.suggestedFilename()))
  const device = await page.context().newCDPSession(page)
  // A processor slowed six times keeps the export running long enough to be stopped. This protocol
  // session works in Chromium only.
  await device.send('Emulation.setCPUThrottlingRate', { rate: 6 })
  await choose(page, '下载打印版')
  // Matches 1 to 99 percent, so the stop happens after some progress and before the end.
  const stop = page.getByRole('button', { name: /^停止生成，已完成 [1-9]\d?%$/ })
  await expect(stop).toBeVisible()
  await stop.tap()
  await expect(stop).toBeHidden()
  await device.send('Emulation.setCPUThrottlingRate', { rate: 1 })

  // A second export gives a print version that wasn't really stopped time to arrive. The list must
  // then hold the calendar file alone.
  await take(page, '下载课表文件')
  expect(downloads).toEqual([expect.stringMatching(/\.ics$/)])
})

test('a runner without a plan can look at a sample week', async ({ page }) => {
  await openAppAs(page, 'weilai', '/#/plan')
  await page.getByText('查看课表示例').tap()
  await expect(page.getByRole('figure', { name: '课表示例' })).toContainText('确认后排入日历')
  expect(await accessibilityFaultsOn(page)).toEqual([])
})
