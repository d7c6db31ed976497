/*
 * Covers what leaves the app as a picture or a link, and what a visitor sees who opens that link.
 * The tests make a share on the runner's page, take its token with tokenOf and open /s/ with it on
 * a separate page from pageElsewhere, where closing a share only shows after a reload. Other tests
 * replace the service's answers with page.route, to bring extreme texts onto the posters or to let
 * the service fail; such routes must be in place before the page asks.
 */
import { expect, type Page } from '@playwright/test'
import {
  accessibilityFaultsOn,
  callAs,
  openAppAs,
  pageElsewhere,
  runWithRoute,
  test,
} from './support/journey.ts'

/**
 * Names match in part here, so the text passed may be only a piece of the button's label.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })

/** The token of the link that `make` creates */
async function tokenOf(page: Page, make: () => Promise<unknown>): Promise<string> {
  // The wait is set up before make runs, so a quick answer isn't missed. Answers with an error
  // status are passed over, as they carry no token.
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
  // This tap takes the route out of the share, which is why the public page may not contain a
  // polyline later.
  await button(page, '轨迹').tap()
  // The tags must come out as plain characters in the card and on the public page. If they were
  // rendered as markup, the searches for the literal text would find nothing.
  await dialog.getByRole('textbox', { name: '一句话' }).fill('<b>风很大</b>')
  // The promise is created before the tap and awaited after it, so that the download can't start
  // unnoticed.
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
  // Finding the caption first shows that the page has loaded; the counts of zero below would also
  // hold for an empty page.
  await expect(stranger.getByText('<b>风很大</b>')).toBeVisible()
  await expect(stranger.getByText('配速')).toBeVisible()
  await expect(stranger.getByText('林越')).toHaveCount(0)
  await expect(stranger.locator('polyline')).toHaveCount(0)
  expect(await accessibilityFaultsOn(stranger)).toEqual([])

  // The share is closed behind the visitor's back, so the page has to be reloaded to ask for it
  // again.
  await callAs(page, 'runner', 'DELETE', `/shares/activity/${run.id}`)
  await stranger.reload()
  await expect(stranger.getByText('链接无效或已关闭')).toBeVisible()
  await button(stranger, '返回首页').click()
  await expect(stranger).toHaveURL(/\/$/)
})

test('no poster of a run cuts off or covers anything, however long its texts and figures are', async ({
  page,
}) => {
  // The figures are chosen to be wide: 43,533 seconds are 12 × 3600 + 5 × 60 + 33, shown as
  // 12:05:33, and 725 seconds per kilometre are 12:05.
  const long = {
    name: '滨江绿道南段折返长距离带配速越跑越快收尾冲刺',
    fields: ['distance', 'duration', 'pace', 'heartRate', 'elevation', 'cadence', 'route'],
    distanceKm: 100.25,
    durationSeconds: 43_533,
    paceSecondsPerKm: 725,
    avgBpm: 157,
    elevationGainMeters: 5230,
    avgCadence: 178,
    caption: '最后五公里风太大，队友一路把我带回来，晚上想吃火锅，明天休息，后天再去跑一次同样的路线',
    ownerName: '小满在路上Alexander',
  }
  /** The second poster has no distance, so that a time of many hours becomes its largest figure. */
  const runs = [long, { ...long, fields: long.fields.slice(1) }]
  // The real answer is fetched and only its snapshot is overwritten, by the next entry of runs.
  // Once the list is empty, shift gives undefined, which Object.assign ignores, so later answers
  // pass through unchanged.
  await page.route('**/api/shares/activity/*', async (route) => {
    const answer = await (await route.fetch()).json()
    Object.assign(answer.data.snapshot, runs.shift())
    await route.fulfill({ json: answer })
  })
  await openAppAs(page, 'runner')
  await page.goto(`/#/records/activity/${(await runWithRoute(page)).id}`)
  await button(page, '更多操作').tap()
  await page.getByRole('menuitem', { name: '分享' }).tap()
  const poster = page.locator('[data-activity-poster]')

  /** Texts and QR codes that lie over each other or beyond the paper's edge, with the poster at its full size */
  const faults = () =>
    poster.evaluate((sheet) => {
      // A ticket is smaller than the poster it lies on, so its own edges count; other styles use
      // the whole poster.
      const paper = (sheet.querySelector('.ticket') ?? sheet).getBoundingClientRect()
      // Converts the limits below to the size on screen. A poster shown 300 pixels wide has a
      // scale of 0.5, so a margin of 8 becomes 4 pixels.
      const scale = sheet.getBoundingClientRect().width / 600
      // Keeps only elements that hold text of their own, nodeType 3 being a text node, and the QR
      // codes. Mere containers would seem to collide with everything inside them.
      const parts = [...sheet.querySelectorAll('*')]
        .filter(
          (part) =>
            part.matches('svg[role=img]') ||
            [...part.childNodes].some(({ nodeType, textContent }) => nodeType === 3 && textContent?.trim()),
        )
        .map((part) => ({ part, text: part.textContent?.trim() || 'QR', box: part.getBoundingClientRect() }))
      // Parts must keep a distance of 8 from the right and the bottom edge, not just stay on the
      // paper.
      const isOut = ({ box }: (typeof parts)[0]) =>
        box.right > paper.right - 8 * scale || box.bottom > paper.bottom - 8 * scale
      // Two boxes collide only if they overlap by more than 4 across and more than 12 down. Text
      // nested in another text is no collision; as the parts are in document order, the outer one
      // always comes first, so asking in one direction is enough.
      const lieOver = ({ part, box }: (typeof parts)[0], other: (typeof parts)[0]) =>
        !part.contains(other.part) &&
        Math.min(box.right, other.box.right) - Math.max(box.left, other.box.left) > 4 * scale &&
        // Lines of large figures are higher than their digits.
        Math.min(box.bottom, other.box.bottom) - Math.max(box.top, other.box.top) > 12 * scale
      // Each fault is a readable line, so a failed comparison with the empty list names the texts
      // concerned.
      return [
        ...parts.filter(isOut).map(({ text }) => `beyond the edge: ${text}`),
        ...parts.flatMap((one, index) =>
          parts
            .slice(index + 1)
            .filter((other) => lieOver(one, other))
            .map(({ text }) => `${one.text} / ${text}`),
        ),
      ]
    })
  // Waits for the expected figure before going through the styles; otherwise the poster from
  // before the changed answer might be measured.
  async function lookAtAll(hero: string) {
    await expect(poster).toContainText(hero)
    for (const style of ['松绿封面', '票根', '撕页日历', '和纸', '青海波', '御守']) {
      await button(page, style).tap()
      expect(await faults(), `${style} ${hero}`).toEqual([])
    }
  }
  await lookAtAll('100.25')
  await page.getByRole('tab', { name: /内容/ }).tap()
  // Without the distance, the running time of 12:05:33 takes its place as the large figure, and
  // all styles are measured again.
  await button(page, '距离').tap()
  await expect(poster).not.toContainText('100.25')
  await page.getByRole('tab', { name: /样式/ }).tap()
  await lookAtAll('12:05:33')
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
  // The copied link must end in the very token that the service gave out, with nothing after it.
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(new RegExp(`/s/${token}$`))

  const stranger = await pageElsewhere(browser, page)
  await stranger.goto(`/s/${token}`)
  await expect(stranger.getByRole('article').first()).toBeVisible()
  // A visitor can read the conversation but has no field to write in.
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
  // From here on the service answers for itself. It doesn't know this token, so now the message
  // about a closed link is the right one.
  await page.unroute('**/api/share-links/**')
  await button(page, '重试').click()
  await expect(page.getByText('链接无效或已关闭')).toBeVisible()
})

test('the coach gives a run a name', async ({ page }) => {
  await openAppAs(page, 'runner')
  await page.goto(`/#/records/activity/${(await runWithRoute(page)).id}`)
  await button(page, '更多操作').tap()
  await page.getByRole('menuitem', { name: 'AI 起名' }).tap()
  // The wording of the name isn't fixed, so only the message's beginning and the unit in the
  // heading are checked.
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
  // Saving closes the poster alone; the dialog it was opened from must still be there.
  await expect(poster).toBeHidden()
  await expect(moment).toBeVisible()
})

test('the menu opens a copied link, and refuses a pasted link to another site', async ({ page, context }) => {
  await openAppAs(page, 'runner')
  await button(page, 'menu').tap()
  // The clipboard permission hasn't been granted yet, so the menu falls back to a field for
  // pasting.
  await page.getByRole('menuitem', { name: '打开复制的分享链接' }).tap()
  const paste = page.getByRole('dialog', { name: '打开分享链接' })
  await paste.getByRole('textbox').fill('看看 https://elsewhere.example/s/abc')
  await paste.getByRole('button', { name: '打开链接' }).tap()
  await expect(page.getByText('请粘贴有效的 Strivon 分享或邀请链接')).toBeVisible()
  await paste.getByRole('button', { name: '关闭' }).tap()
  await button(page, 'menu').tap()
  await page.getByRole('menuitem', { name: '打开复制的分享链接' }).tap()
  // The refused text must not come back when the dialog is opened again.
  await expect(paste.getByRole('textbox')).toHaveValue('')
  await paste.getByRole('button', { name: '关闭' }).tap()

  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  // The origin is read inside the page, so the link belongs to the app's own site. Its token leads
  // nowhere, and the message about an invalid link proves that it was opened.
  await page.evaluate(() => navigator.clipboard.writeText(`我的训练 ${location.origin}/s/gone`))
  await button(page, 'menu').tap()
  await page.getByRole('menuitem', { name: '打开复制的分享链接' }).tap()
  await page.getByRole('dialog', { name: '发现分享链接' }).getByRole('button', { name: '打开' }).tap()
  await expect(page.getByText('链接无效或已关闭')).toBeVisible()
})
