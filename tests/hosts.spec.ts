/*
 * Checks how the app gets along with what surrounds it: a phone app's shell, a mini-program, a
 * messenger's browser, or a phone's keyboard and camera. Where a host is needed, the address of
 * the first visit chooses a fake one, which the page then holds as the global fakeHost. The tests
 * send it events as the phone would, and read the calls it has recorded to see what the app asked
 * for. As the app reacts in its own time, such results are mostly polled.
 */
import type { Locator, Page } from '@playwright/test'
import type { FakeHost } from '../service/fake-host.ts'
import { expect, openAppAs, test } from './support/journey.ts'

/**
 * The function runs inside the page, where fakeHost lives, and can't see this file's variables.
 * That's why the name is passed as an argument.
 */
const asked = (page: Page, to: string) =>
  page.evaluate((plugin) => fakeHost.calls.filter((call) => call.to === plugin), to)
/**
 * Name and data travel to the page as one pair. An event without data, such as keyboardWillHide,
 * arrives with undefined.
 */
const raise = (page: Page, ...event: Parameters<FakeHost['raise']>) =>
  page.evaluate(([name, data]) => fakeHost.raise(name, data), event)
const exits = async (page: Page) => (await asked(page, 'App')).filter(({ what }) => what === 'exitApp').length
const home = (page: Page) => page.getByRole('tab', { name: '今日开练' })

/**
 * The consent has to be given before the form can be used, as each test starts with an empty
 * browser.
 */
async function openLandingPage(page: Page, kind: 'ios' | 'android') {
  await page.goto(`/?fake-host=${kind}`)
  await page.getByRole('button', { name: '同意', exact: true }).click()
}
/**
 * Signs in through the form, on the page that was opened with the fake host. It returns when the
 * home tab is visible, so that events raised afterwards meet an app that has started.
 */
async function openApp(page: Page, kind: 'ios' | 'android') {
  await openLandingPage(page, kind)
  await page.getByLabel('用户名或邮箱').fill('runner')
  await page.getByLabel('密码').fill('strivon-sample')
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: '登录', exact: true }).click()
  await expect(home(page)).toBeVisible()
}

test('in the iPhone app, the runner stays signed in, the page knows the keyboard’s height, and links open in a browser', async ({
  page,
}) => {
  await openApp(page, 'ios')
  // This address no longer names a host, yet fakeHost is used below. The choice of the host has to
  // outlast the navigation, just as the sign-in does.
  await page.goto('/')
  await expect(home(page)).toBeVisible()
  // The copy holds names and values alike, so neither may contain the prefix. The sign-in must
  // have survived by some other store than localStorage.
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage }))).not.toContain('strivon_')

  const keyboard = () =>
    page.evaluate(() => document.documentElement.style.getPropertyValue('--app-keyboard-height'))
  await raise(page, 'keyboardWillShow', { keyboardHeight: 301.4 })
  await expect.poll(keyboard).toBe('301px')
  await raise(page, 'keyboardWillHide')
  // After hiding, the height is set to zero and not removed: a removed property would read as an
  // empty string.
  await expect.poll(keyboard).toBe('0px')

  await page.getByRole('link', { name: '隐私政策' }).click()
  // The link has to reach the host as a full address. Taking the origin from the page keeps the
  // check independent of where the app is served.
  const { origin } = new URL(page.url())
  await expect
    .poll(() => asked(page, 'Browser'))
    .toEqual([
      { to: 'Browser', what: 'open', options: { url: `${origin}/privacy-policy`, toolbarColor: '#0f766e' } },
    ])
})

test('the iPhone’s keyboard doesn’t cover the sign-in form', async ({ page }) => {
  await openLandingPage(page, 'ios')
  await page.getByLabel('密码').focus()
  await raise(page, 'keyboardWillShow', { keyboardHeight: 336 })
  const button = page.getByRole('button', { name: '登录', exact: true })
  // On a screen 844 high the keyboard's upper edge is at 844 − 336 = 508. The button's top has to
  // be above 460, which leaves 48 for its own height.
  await expect.poll(async () => (await button.boundingBox())!.y).toBeLessThan(844 - 336 - 48)
  // Moving the form up too far would push the first field off the top, so that is checked too.
  expect((await page.getByLabel('用户名或邮箱').boundingBox())!.y).toBeGreaterThan(0)
})

test('Safari’s keyboard covers neither the last field of a form nor a comment’s or a message’s field, whether or not it moves the page up', async ({
  page,
}) => {
  const showVisible = (height: number, offsetTop: number) =>
    page.evaluate(
      (visible) => {
        // The browser's values are covered by properties of our own. They must be configurable,
        // because this runs several times, and defining a fixed property again with another value
        // would throw.
        for (const [name, value] of Object.entries(visible))
          Object.defineProperty(visualViewport!, name, { value, configurable: true })
        visualViewport!.dispatchEvent(new Event('resize'))
      },
      { height, offsetTop },
    )
  // Tries both ways in which the keyboard can take room. With a screen of 390 and a keyboard of
  // 200, the visible part is 190 high: the field must first lie between 0 and 190, then, with the
  // page moved up, between 200 and 390.
  async function typeInto(field: Locator, keyboard = 336) {
    const screen = page.viewportSize()!.height
    await field.focus()
    for (const movedUp of [0, keyboard]) {
      await showVisible(screen - keyboard, movedUp)
      const isVisible = async () => {
        const { y, height } = (await field.boundingBox())!
        return y >= movedUp && y + height <= movedUp + screen - keyboard
      }
      await expect.poll(isVisible).toBe(true)
    }
    // Gives the page its full height back, so that the next steps aren't done with a keyboard that
    // seems open.
    await showVisible(screen, 0)
  }
  await openAppAs(page, 'runner')
  await page.getByRole('button', { name: 'menu' }).click()
  await page.getByRole('menuitem', { name: '运动录入' }).click()
  await page.getByRole('tab', { name: '手动录入' }).click()
  await typeInto(page.getByLabel('备注'))
  await page.getByRole('button', { name: '关闭' }).click()
  await page.goto('/#/groups/501/discussion')
  await typeInto(page.getByPlaceholder('输入消息'))

  // On its side the screen is just 390 high. The usual 336 would leave 54 for the page, so the
  // last call uses a lower keyboard.
  await page.setViewportSize({ width: 844, height: 390 })
  await page.goto('/#/library')
  await page.getByRole('button', { name: '书友圈' }).click()
  await page.getByRole('button', { name: /评论/ }).first().click()
  await typeInto(page.getByRole('dialog').getByRole('textbox'), 200)
})

test('on a phone on its side, the camera covers neither the tabs nor a page nor a dialog', async ({
  page,
}) => {
  const CAMERA_PX = 47
  // The browser under test has no camera cut-out, so the insets are written into the style sheets
  // as they are delivered. This must be in place before the app is opened. The pattern needs the
  // fallback 0px; an inset written otherwise would stay as it is.
  await page.route(/\.css/, async (route) => {
    const response = await route.fetch()
    const sheet = await response.text()
    const body = sheet.replace(/env\(safe-area-inset-(left|right), ?0px\)/g, `${CAMERA_PX}px`)
    await route.fulfill({ response, body })
  })
  await page.setViewportSize({ width: 844, height: 390 })
  // A part may reach from 47 to 844 − 47 = 797. Both sides count, since the phone can be turned
  // either way.
  const isCovered = async (part: Locator) => {
    const { x, width } = (await part.boundingBox())!
    return x < CAMERA_PX || x + width > 844 - CAMERA_PX
  }
  await openAppAs(page, 'runner')
  await expect(home(page)).toBeVisible()
  expect(await isCovered(page.getByRole('navigation', { name: '主导航' }))).toBe(false)
  expect(await isCovered(page.getByRole('tablist').first())).toBe(false)
  await page.getByRole('button', { name: '个人设置' }).click()
  const settings = page.getByRole('dialog', { name: '个人设置' })
  await expect(settings).toBeVisible()
  expect(await isCovered(settings.getByRole('heading', { name: '个人设置' }))).toBe(false)
  expect(await isCovered(settings.getByRole('button', { name: '保存' }))).toBe(false)
})

test('an invitation that was copied and then tapped is opened, but not offered as well', async ({ page }) => {
  await openApp(page, 'android')
  // The app also looks for a copied link when it starts. That must not find the one below.
  await expect.poll(() => asked(page, 'Clipboard')).not.toEqual([])
  // Fills the fake clipboard from within the page, by calling the host's own answer to a write.
  const copy = (text: string) =>
    page.evaluate((string) => fakeHost.answers.Clipboard!.write!({ string }), text)
  const { origin } = new URL(page.url())
  const invitation = `${origin}/app/join?code=ABCD2345`
  await copy(`来江湾跑团 ${invitation}`)
  await raise(page, 'appUrlOpen', { url: invitation })
  // Coming to the front is what makes the app look at the clipboard, as the second half of the
  // test shows. Here it finds the invitation that it has just opened.
  await raise(page, 'appStateChange', { isActive: true })
  await expect(page.getByRole('dialog', { name: '用邀请码加入团队' })).toBeVisible()
  const offered = page.getByRole('dialog', { name: '发现分享链接' })
  await expect(offered).toBeHidden()
  // Back closes the dialog for joining, so that it isn't in the way of the next offer.
  await raise(page, 'backButton', { canGoBack: false })

  // A different code must be offered. This proves that the silence above was due to the link being
  // known, not to the clipboard being ignored.
  await copy(`${origin}/app/join?code=EFGH6789`)
  await raise(page, 'appStateChange', { isActive: true })
  await expect(offered).toBeVisible()
})

test('Android’s Back closes what is open, then returns to home, then leaves the app', async ({ page }) => {
  await openApp(page, 'android')
  const leave = () => raise(page, 'backButton', { canGoBack: false })
  await page.getByRole('button', { name: 'menu' }).click()
  await expect(page.getByRole('menuitem', { name: '退出登录' })).toBeVisible()
  await leave()
  await expect(page.getByRole('menuitem', { name: '退出登录' })).toBeHidden()

  await page.getByRole('button', { name: '训练', exact: true }).click()
  // Not the latest run: its page may ask how it felt, and Back would only close the question.
  await page.locator('[data-record^="activity-"]').nth(4).getByRole('button', { name: /，/ }).click()
  const run = page.getByRole('button', { name: '返回上一页' })
  await expect(run).toBeVisible()
  await leave()
  await expect(run).toBeHidden()
  await expect(page.getByRole('tab', { name: '记录' })).toBeVisible()
  await page.getByRole('button', { name: /群组$/ }).click()
  await expect(page.getByRole('tablist', { name: /的页面$/ })).toBeVisible()
  await leave()
  await expect(page.getByRole('tablist', { name: '团队与好友' })).toBeVisible()
  await leave()
  await expect(home(page)).toBeVisible()
  // The four presses so far each closed or left something, so none may have asked the host to
  // exit. The fifth finds home with nothing open and asks once.
  expect(await exits(page)).toBe(0)
  await leave()
  await expect.poll(() => exits(page)).toBe(1)
})

test('Android’s Back leaves the app from the landing page', async ({ page }) => {
  await openLandingPage(page, 'android')
  await expect(page.getByLabel('用户名或邮箱')).toBeVisible()
  await raise(page, 'backButton', { canGoBack: false })
  await expect.poll(() => exits(page)).toBe(1)
})

test('after the records or home are pulled down to refresh them, the spinner stops', async ({ page }) => {
  await openApp(page, 'android')
  const calls = async (what: string) =>
    (await asked(page, 'NativeRefresh')).filter((call) => call.what === what).map(({ options }) => options)
  for (const view of ['训练', '主页']) {
    await page.getByRole('button', { name: view, exact: true }).click()
    // The latest call counts, since a view may switch pulling off and on again. The pull is
    // imitated after the host was told that it's allowed.
    await expect.poll(async () => (await calls('setEnabled')).at(-1)).toBe(true)
    // Calls from the earlier view stay in the record. They are counted and skipped, so that each
    // round judges its own refresh: exactly one new call, and it stops the spinner.
    const before = (await calls('setRefreshing')).length
    await page.evaluate(() => window.dispatchEvent(new Event('klvr:native-refresh')))
    await expect.poll(async () => (await calls('setRefreshing')).slice(before)).toEqual([false])
  }
})

test('in the mini-program, the host opens links that lead out of the app', async ({ page }) => {
  await page.goto('/?klvr_mp=1&klvr_mpsv=2&fake-host=mini-program')
  const mail = page.getByRole('link', { name: '联系我们' })
  const address = await mail.getAttribute('href')
  await mail.click()
  // The address is encoded as a whole, so that its own special characters don't break up the query
  // of the host's page.
  const url = `/pages/link/index?url=${encodeURIComponent(address!)}`
  await expect.poll(() => asked(page, 'miniProgram')).toMatchObject([{ options: { url } }])
  // The parameters that named the host are gone from the address after the start. The prefix
  // covers both of them.
  expect(page.url()).not.toContain('klvr_mp')
})

test('in the messenger’s own browser, a quote is shown as a picture, which a long press saves', async ({
  page,
}) => {
  // Set before the app's scripts can read it. The real value stays in front, and the messenger's
  // mark is added at the end.
  await page.addInitScript(() =>
    Object.defineProperty(navigator, 'userAgent', { value: `${navigator.userAgent} MicroMessenger/8.0.49` }),
  )
  await openAppAs(page, 'runner')
  await page.getByRole('tab', { name: '书馆' }).click()
  await page.getByRole('button', { name: '书友圈' }).click()
  await page.getByRole('button', { name: '转发' }).first().click()
  const make = page.getByRole('button', { name: '做成图片' })
  await make.click()
  const preview = page.getByRole('dialog', { name: '书摘图片预览' })
  const picture = preview.getByRole('img', { name: '生成的书摘分享图片' })
  // An image reports a width of 0 until it has loaded, so this waits for the finished picture and
  // checks its size at once.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1200)
  await preview.getByRole('button', { name: '关闭图片预览' }).click()
  await expect(make).toBeEnabled()
  // In this browser the runner saves the picture by a long press, so the app mustn't claim to have
  // done it.
  await expect(page.getByText('图片已保存')).toBeHidden()
})
