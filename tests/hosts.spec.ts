import type { Page } from '@playwright/test'
import type { FakeHost } from '../service/fake-host.ts'
import { expect, test } from './support/journey.ts'

const asked = (page: Page, to: string) =>
  page.evaluate((plugin) => fakeHost.asked.filter((call) => call.to === plugin), to)
const raise = (page: Page, ...event: Parameters<FakeHost['raise']>) =>
  page.evaluate(([name, data]) => fakeHost.raise(name, data), event)
const records = (page: Page) => page.getByRole('tab', { name: '记录' })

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
  await expect(records(page)).toBeVisible()
}

test('the iPhone’s app keeps its runner signed in, and tells of its keyboard', async ({ page }) => {
  await openApp(page, 'ios')
  await page.goto('/')
  await expect(records(page)).toBeVisible()
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage }))).not.toContain('strivon_')

  const keyboard = () =>
    page.evaluate(() => document.documentElement.style.getPropertyValue('--app-keyboard-height'))
  await raise(page, 'keyboardWillShow', { keyboardHeight: 301.4 })
  await expect.poll(keyboard).toBe('301px')
  await raise(page, 'keyboardWillHide')
  await expect.poll(keyboard).toBe('0px')

  await page.getByRole('button', { name: '主页' }).click()
  await page.getByRole('link', { name: '隐私政策' }).click()
  const { origin } = new URL(page.url())
  expect(await asked(page, 'Browser')).toEqual([
    { to: 'Browser', what: 'open', options: { url: `${origin}/privacy-policy`, toolbarColor: '#0f766e' } },
  ])
})

test('the iPhone’s keyboard leaves the sign-in form in sight', async ({ page }) => {
  await openLandingPage(page, 'ios')
  await page.getByLabel('密码').focus()
  await raise(page, 'keyboardWillShow', { keyboardHeight: 336 })
  const button = page.getByRole('button', { name: '登录', exact: true })
  await expect.poll(async () => (await button.boundingBox())!.y).toBeLessThan(844 - 336 - 48)
  expect((await page.getByLabel('用户名或邮箱').boundingBox())!.y).toBeGreaterThan(0)
})

test('Android’s Back leaves what is open, then the view, then the app', async ({ page }) => {
  await openApp(page, 'android')
  const leave = () => raise(page, 'backButton', { canGoBack: false })
  await page.getByRole('button', { name: 'menu' }).click()
  await expect(page.getByRole('menuitem', { name: '退出登录' })).toBeVisible()
  await leave()
  await expect(page.getByRole('menuitem', { name: '退出登录' })).toBeHidden()
  expect(await page.evaluate(() => fakeHost.asked.some(({ what }) => what === 'exitApp'))).toBe(false)
  await leave()
  await expect.poll(() => page.evaluate(() => fakeHost.asked.at(-1)?.what)).toBe('exitApp')
})

test('in the mini-program a link away goes through the host', async ({ page }) => {
  await page.goto('/?klvr_mp=1&klvr_mpsv=2&fake-host=mini-program')
  const mail = page.getByRole('link', { name: '联系我们' })
  const address = await mail.getAttribute('href')
  await mail.click()
  const [call] = await asked(page, 'miniProgram')
  expect(call?.options).toEqual({ url: `/pages/link/index?url=${encodeURIComponent(address!)}` })
  expect(page.url()).not.toContain('klvr_mp')
})
