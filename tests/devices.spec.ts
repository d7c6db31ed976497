/*
 * Tests how watches are bound and unbound, against sample vendors whose permission pages live
 * under `/vendors/`. A binding leaves the app for such a page, and the vendor's answer comes back
 * through an address under `/app/oauth/`, which the app has to check before it reports success.
 * Several tests catch this address on its way to use it elsewhere, change it or use it twice.
 * Others let the binding pass between two places, such as a second tab, the phone's browser or the
 * app's own browser, and check that both ends learn the result.
 */
import type { Page } from '@playwright/test'
import { accessibilityFaultsOn, expect, holdBack, openAppAs, pageElsewhere, test } from './support/journey.ts'

const row = (page: Page, service: string) => page.locator(`[data-device-row="${service}"]`)
const notice = (page: Page, text: string | RegExp) =>
  page.locator('[data-sonner-toast]').filter({ hasText: text })
/**
 * The app's own agreement and the vendor's permission page have a button with the same name, so
 * this serves both. `exact` keeps longer names that contain the word from matching.
 */
const agree = (page: Page) => page.getByRole('button', { name: '同意', exact: true })

async function openDevices(page: Page) {
  await page.getByRole('button', { name: 'menu' }).click()
  await page.getByRole('menuitem', { name: '设备管理' }).click()
}

/** Goes to the page on which the vendor asks for permission. */
async function leaveFor(page: Page, service: string, button: string) {
  await row(page, service).click()
  await page.getByRole('button', { name: button, exact: true }).click()
  await page.waitForURL(/\/vendors\//)
}

test('a new runner binds a watch, and its runs appear in the records', async ({ page }) => {
  await openAppAs(page, 'newcomer', '/#/records')
  await agree(page).click()
  await openDevices(page)
  await expect(row(page, 'coros')).toContainText('未绑定')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await leaveFor(page, 'coros', '用高驰官方授权绑定')
  // Holding back the callback keeps the binding unfinished, so the progress message can be
  // checked. Without it, the final message might replace it too soon.
  const binding = await holdBack(page, '**/coros/oauth/callback', 'answer')
  await agree(page).click()

  await expect(notice(page, /正在绑定高驰并导入训练…已导入 \d+ 条/)).toBeVisible()
  binding.goOn()
  await expect(notice(page, /高驰官方授权已绑定，已导入 \d+ 条活动/)).toBeVisible()
  await expect(page.locator('[data-device-row]').first()).toContainText('已授权全部数据')
  // The vendor's parameters must be gone from the address, so that a reload doesn't hand the same
  // answer in again.
  expect(new URL(page.url()).search).toBe('')
  await page.locator('[data-last-run]').click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await page.goBack()
  await page.getByRole('button', { name: '训练', exact: true }).click()
  await expect(page.locator('[data-record^="activity-"]').first()).toBeVisible()
  // The message has to leave by itself, which takes longer than an expectation waits by default.
  await expect(notice(page, '高驰官方授权已绑定')).toBeHidden({ timeout: 15_000 })
})

test('a sync in the background reports its end, even if the dialog was closed', async ({ page }) => {
  await openAppAs(page, 'newcomer', '/#/records')
  await agree(page).click()
  await openDevices(page)
  await row(page, 'suunto').click()
  // This vendor opens in a new tab, so the wait begins before the click. After the permission,
  // that tab shows the app, and the rest of the test takes place there.
  const opened = page.context().waitForEvent('page')
  await page.getByRole('button', { name: '绑定 Suunto' }).click()
  const vendor = await opened
  await agree(vendor).click()
  await expect(notice(vendor, 'Suunto 已绑定，近期训练正后台同步')).toBeVisible()
  await row(vendor, 'suunto').click()
  await expect(vendor.getByText('后台同步中，几分钟内出现，无需停留此页。')).toBeVisible()
  await vendor.getByRole('dialog').getByRole('button', { name: '关闭' }).click()
  // Moves the sample's clock on by five minutes instead of waiting. The dialog is closed before
  // that, so the message can't depend on it, and the long timeout leaves the app time to ask for
  // the state again.
  await vendor.request.post('/api/sample/clock', { data: { minutes: 5 } })
  await expect(notice(vendor, /Suunto 同步完成，已导入 \d+ 条新活动/)).toBeVisible({ timeout: 15_000 })
})

test('if a runner refuses permission on the vendor’s page, the watch isn’t bound, and the app says why', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  await openDevices(page)
  await leaveFor(page, 'garmin', '绑定佳明')
  await page.getByRole('button', { name: '拒绝' }).click()
  await expect(notice(page, '佳明没有返回授权，请重新绑定并在佳明页面点同意')).toBeVisible()
  await expect(row(page, 'garmin')).toContainText('未绑定')
})

/** Begins a binding, and returns the address with which the vendor would send the runner back. */
async function awaitedAnswer(page: Page): Promise<string> {
  await openAppAs(page, 'runner', '/#/records')
  await openDevices(page)
  await leaveFor(page, 'garmin', '绑定佳明')
  // The wait and the route are both in place before permission is given. The request is seen and
  // then aborted, so its address is known while the answer is still unused.
  const sent = page.waitForRequest(/\/app\/oauth\//)
  await page.route(/\/app\/oauth\//, (route) => route.abort())
  await agree(page).click()
  const address = (await sent).url()
  // The route has to go, or the tests couldn't open the returned address in this page themselves.
  await page.unroute(/\/app\/oauth\//)
  return address
}

test('a vendor’s answer that is opened in another browser changes nothing there', async ({
  page,
  browser,
}) => {
  const answer = await awaitedAnswer(page)
  const elsewhere = await pageElsewhere(browser, page)
  // Another person opens the answer that belongs to the runner's binding. The state doesn't fit
  // this browser, so the veteran's own devices must stay as they were.
  await openAppAs(elsewhere, 'veteran', answer)
  await expect(notice(elsewhere, '佳明授权状态校验失败，请重新绑定')).toContainText('你的绑定没有任何变化')
  await openDevices(elsewhere)
  await expect(row(elsewhere, 'garmin')).toContainText('未绑定')
})

test('a forged answer doesn’t use up the vendor’s real one, which is accepted only once', async ({
  page,
}) => {
  const answer = await awaitedAnswer(page)
  // Replaces the state up to the next `&` and leaves the rest of the answer as it was. The refusal
  // must not spend the binding that is under way, because the real answer is opened right after
  // it.
  await page.goto(answer.replace(/state=[^&]+/, 'state=forged:localhost'))
  await expect(notice(page, '佳明授权状态校验失败，请重新绑定')).toBeVisible()
  await page.goto(answer)
  await expect(notice(page, '佳明绑定成功')).toBeVisible()
  // The same address again: the message now differs from the one for a wrong state, and the watch
  // stays bound.
  await page.goto(answer)
  await expect(notice(page, '这次授权已经处理过了')).toBeVisible()
  await openDevices(page)
  await expect(row(page, 'garmin')).toContainText('已授权全部数据')
})

test('a runner unbinds a watch, and its runs stay', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/records')
  await openDevices(page)
  await row(page, 'coros').click()
  const letGo = page.getByRole('article').getByRole('button', { name: '解绑' })
  await letGo.click()
  const question = page.getByRole('alertdialog', { name: '解绑高驰？' })
  // A proxy answers with nothing, and the watch is still bound.
  await page.route('**/api/coros/session', (route) =>
    route.request().method() === 'DELETE' ? route.fulfill({ body: '' }) : route.continue(),
  )
  await question.getByRole('button', { name: '解绑' }).click()
  await expect(notice(page, '解绑失败')).toBeVisible()
  // From here on the request to unbind reaches the service. That `letGo` can be clicked again
  // shows that the failure left the watch bound in the dialog, too.
  await page.unroute('**/api/coros/session')

  await letGo.click()
  await question.getByRole('button', { name: '解绑' }).click()
  await expect(notice(page, '高驰已解绑')).toBeVisible()
  await page.getByRole('button', { name: '全部设备' }).click()
  await expect(row(page, 'coros')).toContainText('未绑定')
  await page.getByRole('dialog').getByRole('button', { name: '关闭' }).click()
  await expect(page.locator('[data-record^="activity-"]').first()).toBeVisible()
})

test('a watch whose state can’t be read stays in the list, and closing the guide to older runs leads back to the watch', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  // The refusal is set before the dialog opens, since this is when the state is read.
  await page.request.post('/api/sample/refuse', { data: { path: '/coros/session', status: 500 } })
  await openDevices(page)
  await expect(row(page, 'coros')).toContainText('暂时取不到状态')
  await page.request.post('/api/sample/behave')
  await page.getByRole('button', { name: '重试' }).click()
  await expect(row(page, 'coros')).toContainText('已授权全部数据')

  await row(page, 'coros').click()
  await page.getByRole('button', { name: '补绑定前的历史记录' }).click()
  const guide = page.getByRole('dialog', { name: '绑定之前的训练记录怎么补' })
  // The guide may have more than one button with this name, so the last one is taken.
  await guide.getByRole('button', { name: '关闭', exact: true }).last().click()
  await expect(guide).toBeHidden()
  // The heading belongs to the watch's own page: closing the guide must go back one step, not to
  // the list or out of the dialog.
  await expect(page.getByRole('heading', { name: '高驰 COROS' })).toBeVisible()
})

test('a runner in the mini-program binds a watch in the phone’s browser', async ({ page, browser }) => {
  await openAppAs(page, 'runner', '/?klvr_mp=1&klvr_mpsv=2&fake-host=mini-program')
  await openDevices(page)
  await row(page, 'garmin-china').click()
  await page.getByRole('button', { name: '绑定佳明中国' }).click()
  // Reads the addresses from all calls to the fake host, so waiting for a length of 1 also shows
  // that the click made a single call.
  const asked = () =>
    page.evaluate(() => fakeHost.calls.map(({ options }) => (options as { url: string }).url))
  await expect.poll(asked).toHaveLength(1)
  // The host was given a page with the real link in its `url` parameter. The part after `?` is
  // parsed, which also decodes the link.
  const link = new URLSearchParams((await asked())[0]!.split('?')[1]).get('url')!

  const phone = await pageElsewhere(browser, page)
  // Nobody signs in on the phone, so the link alone has to tell the service whose watch is being
  // bound. It works once: the second visit below finds it expired.
  await phone.goto(link)
  await phone.waitForURL(/\/vendors\//)
  await agree(phone).click()
  await expect(phone.getByRole('heading', { name: '佳明中国绑定成功' })).toBeVisible()
  await expect(phone).toHaveURL(/\/bind$/)
  await phone.goto(link)
  await expect(phone.getByText('链接已失效，请回小程序「设备管理」重新获取。')).toBeVisible()

  // Stands for the runner's return to the mini-program. The page has had no word from the phone,
  // so it must read the state again at this event.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect(page.getByText('佳明 ID：')).toBeVisible()
})

test('the iPhone app completes a binding with the answer that its browser hands back', async ({
  page,
  browser,
}) => {
  await page.goto('/?fake-host=ios')
  await agree(page).click()
  await page.getByLabel('用户名或邮箱').fill('runner')
  await page.getByLabel('密码').fill('strivon-sample')
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: '登录', exact: true }).click()
  await openDevices(page)
  await row(page, 'polar').click()
  await page.getByRole('button', { name: '绑定 Polar' }).click()
  // Gives `undefined` until the app has opened its browser, which is why it is polled before the
  // address is used.
  const opened = () =>
    page.evaluate(
      () => fakeHost.calls.find(({ to }) => to === 'Browser')?.options as { url: string } | undefined,
    )
  await expect.poll(opened).toBeTruthy()

  const phone = await pageElsewhere(browser, page)
  await phone.goto((await opened())!.url)
  const sent = phone.waitForRequest(/\/app\/oauth\//)
  await agree(phone).click()
  await expect(phone.getByRole('heading', { name: '正在返回 Strivon App' })).toBeVisible()

  const { pathname, search } = new URL((await sent).url())
  const url = `strivon:/${pathname}${search}`
  await page.evaluate((link) => fakeHost.raise('appUrlOpen', { url: link }), url)
  await expect(notice(page, /^Polar 已绑定/)).toBeVisible()
  // The app has to close the browser that it opened, or the runner would still have it in front of
  // the result.
  expect(await page.evaluate(() => fakeHost.calls.some(({ what }) => what === 'close'))).toBe(true)
})
