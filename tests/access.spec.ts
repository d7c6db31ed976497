/*
 * Drives the account settings in a browser: password, e-mail address, QQ binding and keys for
 * scripts. The tests sign in as the sample runner, open a dialog through the menu, and act on it
 * by its visible labels. Routes under `/api/sample` play the outside world: they hand over mailed
 * codes, cut off answers and speak in the QQ group. Several tests go through a failure first and
 * then check that the same panel can still finish the job.
 */
import { request, type Page } from '@playwright/test'
import { SAMPLE_PASSWORD, sampleId } from '../service/people.ts'
import {
  accessibilityFaultsOn,
  callAs,
  dayAgo,
  expect,
  openAppAs,
  pageElsewhere,
  test,
} from './support/journey.ts'

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })
const notice = (page: Page, text: string) => page.locator('[data-sonner-toast]').filter({ hasText: text })
/**
 * Goes through `page.request`, which shares the page's cookies, so the code is looked up in the
 * same session. A code must have been requested for the address before.
 */
const codeTo = async (page: Page, address: string) =>
  (await (await page.request.get(`/api/sample/code?to=${address}`)).json()).data as string

async function openMenu(page: Page, entry: string) {
  await page.getByRole('button', { name: 'menu', exact: true }).click()
  await page.getByRole('menuitem', { name: entry }).click()
}
/**
 * Returns the panel whether or not the password was accepted, so a test can pass a wrong one and
 * look at the message. The security dialog must be open already.
 */
async function unlock(page: Page, password = SAMPLE_PASSWORD) {
  const panel = dialog(page, '安全设置')
  await panel.getByLabel('当前密码').fill(password)
  await panel.getByRole('button', { name: '验证', exact: true }).click()
  return panel
}

test('a new password signs out the other devices, but not this one', async ({ page, browser }) => {
  // The tablet needs a session of its own: the test expects it to be signed out while `page` stays
  // signed in.
  const tablet = await pageElsewhere(browser, page)
  await openAppAs(page, 'runner')
  await openAppAs(tablet, 'runner')
  await openMenu(page, '安全设置')
  const panel = await unlock(page, 'not-my-password')
  await expect(panel.getByText('密码不正确')).toBeVisible()
  await unlock(page)

  // Labels match by substring unless `exact` is set, and 新密码 is also part of 确认新密码.
  const [first, second] = [panel.getByLabel('新密码', { exact: true }), panel.getByLabel('确认新密码')]
  await first.fill('a-better-secret')
  await second.fill('a-bitter-secret')
  await second.press('Enter')
  await expect(panel.getByText('两次密码不一致')).toBeVisible()
  // Checked at this point so that the form is examined with its error message showing.
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await second.fill('a-better-secret')
  await second.press('Enter')
  await expect(panel.getByText('密码已更新（当前登录状态不受影响）')).toBeVisible()

  // The reload brings up the sign-in form, which shows that the old session has ended. Signing in
  // then proves that the new password works.
  await tablet.reload()
  await tablet.getByLabel('用户名或邮箱').fill('runner')
  await tablet.getByLabel('密码').fill('a-better-secret')
  await tablet.getByRole('checkbox').check()
  await tablet.getByRole('button', { name: '登录', exact: true }).click()
  await expect(tablet.getByRole('heading', { name: /林越/ })).toBeVisible()

  await page.keyboard.press('Escape')
  // Both the accepted and the mistyped password end in "secret", so one search finds either of
  // them in the browser's storage.
  const held = await page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]))
  expect(held).not.toContain('secret')
  await page.reload()
  await expect(page.getByRole('heading', { name: /林越/ })).toBeVisible()
})

test('a mailed code is still accepted after a wrong digit, and after closing the panel', async ({ page }) => {
  await openAppAs(page, 'runner')
  await openMenu(page, '安全设置')
  let panel = await unlock(page)
  const address = 'lin@strivon.example'
  await panel.getByLabel('更改邮箱').fill(address)
  await panel.getByLabel('更改邮箱').press('Enter')
  // Waiting for this notice makes sure that the code has been sent before `codeTo` looks it up.
  await expect(notice(page, '已发送至新邮箱')).toBeVisible()
  const code = await codeTo(page, address)
  await page.keyboard.press('Escape')

  await openMenu(page, '安全设置')
  // Closing the panel locks it again, so the password is needed a second time.
  panel = await unlock(page)
  await panel.getByLabel('更改邮箱').fill(address)
  // The countdown is still running for this address, so the code from before must do; no second
  // one can be requested yet.
  await expect(panel.getByRole('button', { name: /^\d+s 后重发$/ })).toBeDisabled()
  const cells = panel.getByLabel('输入新邮箱收到的 6 位验证码')
  // Raises the last digit by one, with 9 becoming 0: 123459 turns into 123450. The result is
  // always wrong but still has six digits.
  await cells.fill(code.replace(/\d$/, (digit) => String((Number(digit) + 1) % 10)))
  await cells.press('Enter')
  await expect(panel.getByText('验证码错误')).toBeVisible()
  // Only the last digit is replaced. This works only if the five others are still there after the
  // error.
  await cells.press('Backspace')
  await cells.pressSequentially(code.slice(-1))
  await cells.press('Enter')
  await expect(panel.getByText(address)).toBeVisible()

  await panel.getByLabel('QQ 号', { exact: true }).fill('1234567')
  await panel.getByLabel('QQ 号', { exact: true }).press('Enter')
  // The label contains the address made from the QQ number, so finding the field also checks that
  // address.
  const mailbox = panel.getByLabel('输入 1234567@qq.com 收到的 6 位验证码')
  await expect(mailbox).toBeVisible()
  await mailbox.fill(await codeTo(page, '1234567@qq.com'))
  await panel.getByRole('button', { name: '验证并绑定' }).click()
  await expect(panel.getByText('QQ 邮箱已验证')).toBeVisible()
  await panel.getByRole('button', { name: '解绑' }).click()
  await page.getByRole('button', { name: '确认解绑' }).click()
  await expect(panel.getByText('未绑定')).toBeVisible()
})

test('if answers get lost, the mailed code is still accepted, and the new address is shown', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  await openMenu(page, '安全设置')
  const panel = await unlock(page)
  // Asks the sample service to cut off the next POST to this path, once. The attempt after that
  // goes through.
  const loseAnswer = (path: string) =>
    page.request.post('/api/sample/cut', { data: { path, method: 'POST', times: 1 } })
  const address = 'lin@strivon.example'
  const field = panel.getByLabel('更改邮箱')
  const cells = panel.getByLabel('输入新邮箱收到的 6 位验证码')

  await loseAnswer('/user/email/change-code')
  await field.fill(address)
  await field.press('Enter')
  await expect(panel.getByRole('alert')).toBeVisible()
  // The first request ended in an alert, so the runner simply asks again with the same address.
  await field.press('Enter')
  await cells.fill(await codeTo(page, address))
  // This time the answer to the change itself is lost. The page must still report success and show
  // the new address, without another attempt by the runner.
  await loseAnswer('/user/email/change')
  await cells.press('Enter')
  await expect(notice(page, '邮箱已更新')).toBeVisible()
  await expect(panel.getByText(address)).toBeVisible()
})

test('with a key that is shown only once, a script can read the runner’s activities until the key is revoked', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  await openMenu(page, '个人设置')
  await page.getByRole('button', { name: '账号' }).click()
  await page.getByRole('button', { name: /机器人接入密钥/ }).click()
  const panel = dialog(page, 'Bot API keys（Beta）')
  await panel.getByPlaceholder('名称，如：每日播报').fill('每日播报')
  // The answer gets lost, so nobody has seen that key. It is in the list and can be revoked.
  await page.request.post('/api/sample/cut', { data: { path: '/public-api/keys', method: 'POST', times: 1 } })
  await panel.getByRole('button', { name: '创建 key' }).click()
  await expect(panel.getByRole('alert')).toContainText('请撤销后重建')
  await panel.getByRole('button', { name: '撤销 key' }).click()
  await page.getByRole('button', { name: '撤销', exact: true }).click()
  // No key may be active now, otherwise the count of one below wouldn't prove that the second key
  // was created.
  await expect(panel.getByText(/^有效/)).toBeHidden()
  await panel.getByRole('button', { name: '创建 key' }).click()
  // The plain key has to be read here, as it is no longer shown once the dialog has been closed
  // and reopened.
  const key = await panel.getByLabel('请立即复制明文 key').inputValue()
  await expect(panel.getByText(/^有效/)).toHaveCount(1)
  await panel.getByRole('button', { name: '请求示例' }).click()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  const example = await panel.getByText(/^curl/).innerText()
  // Header name and address are taken from the example on the page, so the test fails if the
  // instructions given to runners don't work.
  const [, header, address] = /-H "([\w-]+): <你的 key>" \\\n {2}"(.+)\?/.exec(example)!
  const world = (await page.context().cookies()).find(({ name }) => name === 'sample-world')!.value
  // A new request context doesn't have the page's cookies. The script therefore gets the sample
  // world in a header and has nothing but the key to identify the runner.
  const script = await request.newContext({
    extraHTTPHeaders: { 'X-Sample-World': world, [header!]: key },
  })
  // A function, because the same request is made again after the key is revoked.
  const read = () => script.get(`${address}?dateFrom=${dayAgo(30)}&dateTo=${dayAgo(0)}`)
  expect((await (await read()).json()).data).toContainEqual(
    expect.objectContaining({ userId: sampleId.runner, activityType: 'RUN' }),
  )

  // As long as the key isn't copied, the app asks before it closes the dialog or creates another key.
  await page.keyboard.press('Escape')
  // Escape has only brought up the question. `last` picks the button of that question if the page
  // has others with the same name.
  await page.getByRole('button', { name: '返回', exact: true }).last().click()
  await panel.getByPlaceholder('名称，如：每日播报').fill('周报')
  await panel.getByRole('button', { name: '创建 key' }).click()
  await page.getByRole('button', { name: '返回', exact: true }).last().click()
  await panel.getByRole('button', { name: '复制 key' }).click()
  await expect(notice(page, 'key 已复制')).toBeVisible()
  // Now that the key is copied, Escape closes the dialog without asking.
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: /机器人接入密钥/ }).click()
  await expect(panel.getByText(/^有效/)).toBeVisible()
  await expect(panel.getByLabel('请立即复制明文 key')).toBeHidden()

  await panel.getByRole('button', { name: '撤销 key' }).click()
  await page.getByRole('button', { name: '撤销', exact: true }).click()
  await expect(panel.getByText(/^有效/)).toBeHidden()
  // The request that succeeded before is refused now, so revoking affects the key itself and not
  // just the list.
  expect((await read()).status()).toBe(401)
})

test('the runner confirms which QQ account is bound to the team’s bot', async ({ page }) => {
  await openAppAs(page, 'runner')
  await openMenu(page, '个人设置')
  await page.getByRole('button', { name: '账号' }).click()
  const bot = page.getByTestId('qq-bot-personal-binding')
  // Posts the words shown on the page to the group in the name of the given QQ number, then
  // refreshes. The words are read anew on each call, because 重新生成 replaces them.
  const say = async (qqNumber: string) => {
    const words = await bot.locator('code').innerText()
    await page.request.post('/api/sample/qq-group', { data: { words, qqNumber } })
    await bot.getByRole('button', { name: '刷新' }).click()
  }
  await bot.getByRole('button', { name: '生成绑定码' }).click()
  await say('99887766')
  // Only the first and last two digits are shown, enough to tell one's own account from another.
  await expect(bot.getByText('待确认：QQ 99***66 · 团队 江湾跑团')).toBeVisible()
  await expect(bot.locator('code')).toBeHidden()

  // The first account was somebody else's.
  await bot.getByRole('button', { name: '重新生成' }).click()
  await say('28374615')
  await expect(bot.getByText(/28\*\*\*15/)).toBeVisible()
  await bot.getByRole('button', { name: '确认绑定' }).click()
  // The confirmation has a button of the same name, so the search is limited to the alert dialog.
  await page.getByRole('alertdialog').getByRole('button', { name: '确认绑定' }).click()
  await expect(bot.getByText('已绑定 QQ 28***15')).toBeVisible()
  // Asks the service as well, so that the binding isn't just something the page displays.
  expect(await callAs(page, 'runner', 'GET', '/user/qq-bot')).toMatchObject({ data: { status: 'BOUND' } })
  expect(await accessibilityFaultsOn(page)).toEqual([])
})
