import { expect, type Page } from '@playwright/test'
import {
  accessibilityFaultsOn,
  callAs,
  openAppAs,
  pageElsewhere,
  runWithRoute,
  test,
} from './support/journey.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })

/** The token of the link that `make` creates */
async function tokenOf(page: Page, make: () => Promise<unknown>): Promise<string> {
  const [answer] = await Promise.all([
    page.waitForResponse((response) => /\/shares\//.test(response.url()) && response.ok()),
    make(),
  ])
  return (await answer.json()).data.shareToken
}

test('a run is saved as a picture, and its public page only shows what the runner has chosen', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'runner')
  const run = await runWithRoute(page)
  await page.goto(`/#/records/activity/${run.id}`)
  await button(page, '更多操作').tap()
  const token = await tokenOf(page, () => page.getByRole('menuitem', { name: '分享' }).tap())
  const dialog = page.getByRole('dialog', { name: '分享训练' })
  await expect(dialog.getByText(run.name!).first()).toBeVisible()

  await dialog.getByRole('tab', { name: /内容/ }).tap()
  await button(page, '轨迹').tap()
  await dialog.getByRole('textbox', { name: '一句话' }).fill('<b>风很大</b>')
  const saved = page.waitForEvent('download')
  await button(page, '保存图片').tap()
  expect((await saved).suggestedFilename()).toMatch(/^strivon-run-\d{8}\.png$/)
  await dialog.getByRole('tab', { name: /样式/ }).tap()
  await button(page, '简洁卡片').tap()
  await expect(dialog.getByText('<b>风很大</b>')).toBeVisible()
  const card = page.waitForEvent('download')
  await button(page, '保存图片').tap()
  await card
  expect(await accessibilityFaultsOn(page)).toEqual([])

  const stranger = await pageElsewhere(browser, page)
  await stranger.goto(`/s/${token}`)
  await expect(stranger.getByText('<b>风很大</b>')).toBeVisible()
  await expect(stranger.getByText('配速')).toBeVisible()
  await expect(stranger.getByText('林越')).toHaveCount(0)
  await expect(stranger.locator('polyline')).toHaveCount(0)
  expect(await accessibilityFaultsOn(stranger)).toEqual([])

  await callAs(page, 'runner', 'DELETE', `/shares/activity/${run.id}`)
  await stranger.reload()
  await expect(stranger.getByText('链接无效或已关闭')).toBeVisible()
  await button(stranger, '返回首页').click()
  await expect(stranger).toHaveURL(/\/$/)
})

test('anybody with the link can read a conversation until the link is closed', async ({
  page,
  browser,
  context,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await openAppAs(page, 'runner', '/#/ai')
  await page.getByRole('article').first().waitFor()
  await button(page, '会话操作').tap()
  const token = await tokenOf(page, () => page.getByRole('menuitem', { name: '复制分享链接' }).tap())
  await expect(page.getByText('已复制链接')).toBeVisible()
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(new RegExp(`/s/${token}$`))

  const stranger = await pageElsewhere(browser, page)
  await stranger.goto(`/s/${token}`)
  await expect(stranger.getByRole('article').first()).toBeVisible()
  await expect(stranger.getByRole('textbox')).toHaveCount(0)

  await button(page, '会话操作').tap()
  await page.getByRole('menuitem', { name: '关闭分享' }).tap()
  await expect(page.getByText('已关闭分享')).toBeVisible()
  await stranger.reload()
  await expect(stranger.getByText('链接无效或已关闭')).toBeVisible()
})

test('if the service fails, the visitor isn’t told that the link is closed, and can try again', async ({
  page,
}) => {
  await page.route('**/api/share-links/**', (route) => route.fulfill({ status: 500, body: '' }))
  await page.goto('/s/some-token')
  await expect(page.getByText('加载失败')).toBeVisible()
  await expect(page.getByText('链接无效或已关闭')).toHaveCount(0)
  await page.unroute('**/api/share-links/**')
  await button(page, '重试').click()
  await expect(page.getByText('链接无效或已关闭')).toBeVisible()
})

test('the coach gives a run a name', async ({ page }) => {
  await openAppAs(page, 'runner')
  await page.goto(`/#/records/activity/${(await runWithRoute(page)).id}`)
  await button(page, '更多操作').tap()
  await page.getByRole('menuitem', { name: 'AI 起名' }).tap()
  await expect(page.getByText(/^已起名：/)).toBeVisible()
  await expect(page.getByRole('heading', { level: 1 })).toContainText('公里')
})

test('a personal best is saved as a poster', async ({ page }) => {
  await openAppAs(page, 'runner')
  await page.getByRole('tab', { name: '数据' }).tap()
  await button(page, 'PB 时刻').tap()
  const moment = page.getByRole('dialog', { name: / PB$/ })
  await moment.getByRole('button', { name: '分享海报' }).tap()
  const poster = page.getByRole('dialog', { name: 'PB 海报' })
  await expect(poster.getByText('突破记录')).toBeVisible()
  await poster.getByRole('button', { name: '松墨红日' }).tap()
  await expect(poster.getByText('跑出新')).toBeVisible()
  const saved = page.waitForEvent('download')
  await poster.getByRole('button', { name: '保存海报' }).tap()
  expect((await saved).suggestedFilename()).toMatch(/^Strivon-PB-.+-\d{4}-\d\d-\d\d\.png$/)
  await expect(poster).toBeHidden()
  await expect(moment).toBeVisible()
})

test('the menu opens a copied link, and refuses a pasted link to another site', async ({ page, context }) => {
  await openAppAs(page, 'runner')
  await button(page, 'menu').tap()
  await page.getByRole('menuitem', { name: '打开复制的分享链接' }).tap()
  const paste = page.getByRole('dialog', { name: '打开分享链接' })
  await paste.getByRole('textbox').fill('看看 https://elsewhere.example/s/abc')
  await paste.getByRole('button', { name: '打开链接' }).tap()
  await expect(page.getByText('请粘贴有效的 Strivon 分享或邀请链接')).toBeVisible()
  await paste.getByRole('button', { name: '关闭' }).tap()

  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.evaluate(() => navigator.clipboard.writeText(`我的训练 ${location.origin}/s/gone`))
  await button(page, 'menu').tap()
  await page.getByRole('menuitem', { name: '打开复制的分享链接' }).tap()
  await page.getByRole('dialog', { name: '发现分享链接' }).getByRole('button', { name: '打开' }).tap()
  await expect(page.getByText('链接无效或已关闭')).toBeVisible()
})
