import type { Page } from '@playwright/test'
import type { FakeHost } from '../service/fake-host.ts'
import { expect, test } from './support/journey.ts'

const asked = (page: Page, to: string) =>
  page.evaluate((plugin) => fakeHost.calls.filter((call) => call.to === plugin), to)
const raise = (page: Page, ...event: Parameters<FakeHost['raise']>) =>
  page.evaluate(([name, data]) => fakeHost.raise(name, data), event)
const exits = async (page: Page) => (await asked(page, 'App')).filter(({ what }) => what === 'exitApp').length
const home = (page: Page) => page.getByRole('tab', { name: '今日开练' })

async function openLandingPage(page: Page, kind: 'ios' | 'android') {
  await page.goto(`/?fake-host=${kind}`)
  await page.getByRole('button', { name: '同意', exact: true }).click()
}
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
  await page.goto('/')
  await expect(home(page)).toBeVisible()
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage }))).not.toContain('strivon_')

  const keyboard = () =>
    page.evaluate(() => document.documentElement.style.getPropertyValue('--app-keyboard-height'))
  await raise(page, 'keyboardWillShow', { keyboardHeight: 301.4 })
  await expect.poll(keyboard).toBe('301px')
  await raise(page, 'keyboardWillHide')
  await expect.poll(keyboard).toBe('0px')

  await page.getByRole('link', { name: '隐私政策' }).click()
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
  await expect.poll(async () => (await button.boundingBox())!.y).toBeLessThan(844 - 336 - 48)
  expect((await page.getByLabel('用户名或邮箱').boundingBox())!.y).toBeGreaterThan(0)
})

test('an invitation that was copied and then tapped is opened, but not offered as well', async ({ page }) => {
  await openApp(page, 'android')
  // The app also looks for a copied link when it starts. That must not find the one below.
  await expect.poll(() => asked(page, 'Clipboard')).not.toEqual([])
  const copy = (text: string) =>
    page.evaluate((string) => fakeHost.answers.Clipboard!.write!({ string }), text)
  const { origin } = new URL(page.url())
  const invitation = `${origin}/app/join?code=ABCD2345`
  await copy(`来江湾跑团 ${invitation}`)
  await raise(page, 'appUrlOpen', { url: invitation })
  await raise(page, 'appStateChange', { isActive: true })
  await expect(page.getByRole('dialog', { name: '用邀请码加入团队' })).toBeVisible()
  const offered = page.getByRole('dialog', { name: '发现分享链接' })
  await expect(offered).toBeHidden()
  await raise(page, 'backButton', { canGoBack: false })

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
    await expect.poll(async () => (await calls('setEnabled')).at(-1)).toBe(true)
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
  const url = `/pages/link/index?url=${encodeURIComponent(address!)}`
  await expect.poll(() => asked(page, 'miniProgram')).toMatchObject([{ options: { url } }])
  expect(page.url()).not.toContain('klvr_mp')
})
