/*
 * Takes visitors and runners through signing in, registering, resetting a password, agreeing to
 * the terms and signing out, also when the network or the service fails. Tests about the forms
 * fill them in, while the others sign in through the sample endpoint and then load the page.
 * `sample` also makes the service refuse requests, and `storedHere` turns everything the page has
 * stored into one text that can be searched for leftovers. The state of the service has to be set
 * before the load or reload that should meet it.
 */
import type { Page } from '@playwright/test'
import { accessibilityFaultsOn, expect, holdBack, test } from './support/journey.ts'

const password = 'strivon-sample'
/**
 * Serves as the sign that a runner is signed in, since the heading is expected only inside the
 * app.
 */
const greeting = (page: Page) => page.getByRole('heading', { name: /好/ })
const notices = (page: Page) => page.locator('[data-sonner-toast]')

async function signIn(page: Page, name = 'runner', secret = password) {
  await page.getByLabel('用户名或邮箱').fill(name)
  await page.getByLabel('密码').fill(secret)
  // `check` does nothing if the box is already ticked, so this can be called again after a failed
  // attempt.
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: '登录', exact: true }).click()
}
async function signOut(page: Page) {
  await page.getByRole('button', { name: 'menu' }).click()
  await page.getByRole('menuitem', { name: '退出登录' }).click()
}
/**
 * `page.request` shares its cookies with the page, so a sign-in through this endpoint also holds
 * for the next page load.
 */
const sample = (page: Page, action: string, data: object = {}) =>
  page.request.post(`/api/sample/${action}`, { data })

/** The contents of the page's local and session storage and of its databases */
const storedHere = (page: Page) =>
  page.evaluate(async () => {
    // Spreading copies the stored entries into plain objects, which `JSON.stringify` can write
    // out.
    const stored: unknown[] = [{ ...localStorage }, { ...sessionStorage }]
    for (const { name } of await indexedDB.databases()) {
      // Without a version number, the database opens at the version it has, so reading doesn't
      // upgrade it.
      const opening = indexedDB.open(name!)
      await new Promise((resolve) => opening.addEventListener('success', resolve))
      for (const store of opening.result.objectStoreNames) {
        const reading = opening.result.transaction(store).objectStore(store).getAll()
        await new Promise((resolve) => reading.addEventListener('success', resolve))
        stored.push(reading.result)
      }
      // An open connection would hold up the deletion of the database, which signing out may need.
      opening.result.close()
    }
    return JSON.stringify(stored)
  })

test('a runner signs in, stays signed in, and signs out', async ({ page }) => {
  await page.goto('/#/home')
  await page.getByLabel('用户名或邮箱').fill('runner')
  await page.getByLabel('密码').fill('not-it')
  // The box isn't ticked yet, so the form asks for agreement first and says nothing about the
  // wrong password.
  await page.getByRole('button', { name: '登录', exact: true }).click()
  await expect(page.getByText('请先阅读并勾选同意《服务协议》和《隐私政策》')).toBeVisible()
  await signIn(page, 'runner', 'not-it')
  await expect(page.getByText('账号或密码不正确')).toBeVisible()
  await signIn(page)
  await expect(greeting(page)).toContainText('林越')

  await page.reload()
  await expect(greeting(page)).toContainText('林越')
  await signOut(page)
  await expect(page.getByLabel('用户名或邮箱')).toBeVisible()
  await page.reload()
  await expect(page.getByLabel('用户名或邮箱')).toBeVisible()
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage }))).not.toContain(password)
})

test('a visitor registers and is in the app at once', async ({ page }) => {
  await page.goto('/#/home')
  await page.getByRole('button', { name: '注册并连接手表' }).click()
  const form = page.getByRole('form', { name: '创建账户' })
  await expect(form.getByLabel('用户名')).toBeInViewport()
  await page.getByLabel('用户名').fill('xiaohe')
  await page.getByLabel('密码').fill('a-long-secret')
  await page.getByLabel('昵称').fill('小禾')
  // A reload in the middle of the form keeps the nickname but not the password, which therefore
  // has to be typed again below.
  await page.reload()
  await expect(page.getByLabel('昵称')).toHaveValue('小禾')
  await expect(page.getByLabel('密码')).toHaveValue('')
  expect(await storedHere(page)).not.toContain('a-long-secret')
  await page.getByLabel('密码').fill('a-long-secret')
  await page.getByLabel('邮箱').fill('xiaohe@example.com')
  await page.getByLabel('性别').selectOption('女')
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: '注册', exact: true }).click()
  await expect(greeting(page)).toContainText('小禾')
})

test('a forgotten password is replaced with the code from the mail', async ({ page }) => {
  await page.goto('/#/home')
  await page.getByRole('button', { name: '忘记密码?' }).click()
  await page.getByLabel('注册邮箱').fill('runner@strivon.example')
  await page.getByRole('button', { name: '发送验证码' }).click()
  await expect(page.getByText('验证码已发至邮箱')).toBeVisible()
  await expect(page.getByRole('button', { name: /s 后重发/ })).toBeDisabled()
  // Reads the code from the sample service, which takes the place of the mailbox.
  const answer = await page.request.get('/api/sample/code?to=runner@strivon.example')
  const { data: code } = await answer.json()
  await page.getByLabel('邮箱验证码').fill(code)
  await page.getByLabel('新密码').fill('another-secret')
  await page.getByRole('button', { name: '重置密码' }).click()
  await expect(page.getByText('密码已重置，请登录')).toBeVisible()
  await expect(page.getByRole('button', { name: '登录', exact: true })).toBeVisible()
  await signIn(page, 'runner', 'another-secret')
  await expect(greeting(page)).toContainText('林越')
})

test('signing out in one tab also signs out the other, and removes what both have stored about the runner', async ({
  page,
  context,
}) => {
  await sample(page, 'sign-in', { person: 'runner' })
  await page.goto('/#/home')
  await expect(greeting(page)).toBeVisible()
  // A page in the same context shares cookies, local storage and databases with the first, but has
  // its own session storage.
  const other = await context.newPage()
  await other.goto('/#/home')
  await expect(greeting(other)).toBeVisible()

  // A display setting belongs to the device and not to the runner, so it is the one entry here
  // that must outlive the sign-out.
  await page.evaluate(() => localStorage.setItem('klvr.display.fontScale', 'large'))
  await page.getByRole('button', { name: 'menu' }).click()
  await page.getByRole('menuitem', { name: '运动录入' }).click()
  const panel = page.getByRole('dialog', { name: '运动录入' })
  const buffer = Buffer.from('<TrainingCenterDatabase/>')
  await panel.getByLabel('选择文件').setInputFiles({ name: 'lake.tcx', mimeType: 'text/xml', buffer })
  await panel.getByRole('tab', { name: '手动录入' }).click()
  await panel.getByLabel('标题').fill('跑步机')
  await other.goto('/#/groups/501/discussion')
  await other.getByRole('textbox', { name: '输入消息' }).fill('周三我晚到')
  const entered = ['lake.tcx', '跑步机', 'seenPersonalBests', '林越', '周三我晚到', 'team-workspace']
  // Every word must be found first, or its absence after the sign-out would prove nothing. Polling
  // allows for entries that are stored with a delay. The message typed in the other tab is found
  // from this one, so it lies in storage that both share.
  for (const word of entered) await expect.poll(() => storedHere(page)).toContain(word)

  await signOut(other)
  await expect(page.getByLabel('用户名或邮箱')).toBeVisible()
  // The sign-out happened in the other tab, yet this page has to clear its entries too, including
  // its own session storage.
  for (const word of entered) await expect.poll(() => storedHere(page)).not.toContain(word)
  expect(await storedHere(page)).toContain('fontScale')
})

test('a sign-out without a network is finished at the next start', async ({ page, context }) => {
  await sample(page, 'sign-in', { person: 'runner' })
  await page.goto('/#/home')
  await expect(greeting(page)).toBeVisible()
  await context.setOffline(true)
  await expect(page.getByText('当前网络不可用，已暂停自动刷新')).toBeVisible()
  await signOut(page)
  await expect(page.getByLabel('用户名或邮箱')).toBeVisible()
  // Fails if anything covers the text.
  await page.getByText('当前网络不可用，已暂停自动刷新').click({ trial: true })
  await context.setOffline(false)
  // The page could only forget the runner locally while offline. The reload is the next start, at
  // which the service has to be told.
  await page.reload()
  await expect(page.getByLabel('用户名或邮箱')).toBeVisible()
  // Asks the service directly, because the sign-in form would also appear if only the page had
  // forgotten the session. It is polled, as the sign-out is finished some time after the reload.
  await expect.poll(async () => (await page.request.get('/api/auth/session')).text()).toContain('"code":401')
})

/** Each begins a trouble, and returns what ends it. */
const TROUBLES: Record<string, (page: Page) => Promise<() => unknown>> = {
  'answers late': async (page) => (await holdBack(page, '**/api/auth/session')).goOn,
  async 'is unavailable'(page) {
    // No number of times is given, so the refusal is ended by `behave` and not by a count.
    await sample(page, 'refuse', { path: '/auth/session', status: 503 })
    return () => sample(page, 'behave')
  },
}
for (const [trouble, begin] of Object.entries(TROUBLES)) {
  test(`if the service ${trouble} at the start, a signed-in runner reads that they are still signed in, and gets in once it works`, async ({
    page,
  }) => {
    await sample(page, 'sign-in', { person: 'runner' })
    await page.goto('/#/home')
    await expect(greeting(page)).toBeVisible()
    // Begins only after a normal start, so the runner is known to be signed in and the reload is
    // what meets the trouble.
    const end = await begin(page)
    await page.reload()
    const note = page.getByText('你还登录着，只是暂时连不上。网络恢复后会自动进入。')
    await expect(note).toBeVisible()
    // There is no further reload: the page has to notice by itself that the service works again.
    await end()
    await expect(greeting(page)).toBeVisible()
    await expect(note).toBeHidden()
  })
}

test('a sign-in that expires during several requests leads to a single notice', async ({ page }) => {
  await sample(page, 'sign-in', { person: 'runner' })
  await page.goto('/#/home')
  await expect(greeting(page)).toBeVisible()
  // The pattern covers several requests of the start, and each of them may report the expired
  // sign-in.
  await sample(page, 'refuse', { path: '/user/*', status: 401, msg: 'auth-expired' })
  await page.reload()
  await expect(page.getByLabel('用户名或邮箱')).toBeVisible()
  await expect(notices(page).filter({ hasText: '登录已过期，请重新登录' })).toHaveCount(1)
})

test('nobody can use the app before agreeing to the current terms', async ({ page }) => {
  await sample(page, 'sign-in', { person: 'newcomer' })
  await page.goto('/#/home')
  const terms = page.getByRole('dialog', { name: '服务协议和隐私政策有更新' })
  // Escape closes an ordinary dialog, but this one has to stay until the runner decides.
  await page.keyboard.press('Escape')
  await expect(terms).toBeVisible()
  // Refuses one consent as outdated. The runner has to load the terms again, and the second
  // consent goes through.
  await sample(page, 'refuse', { path: '/user/consents', msg: 'consent-version-outdated', times: 1 })
  await terms.getByRole('button', { name: '同意', exact: true }).click()
  await expect(terms.getByText(/你看到的还是旧的/)).toBeVisible()
  await terms.getByRole('button', { name: '重新载入' }).click()
  await terms.getByRole('button', { name: '同意', exact: true }).click()
  await expect(terms).toBeHidden()
  // After a reload the terms must stay away, which shows that the consent was kept and not just
  // the dialog closed.
  await page.reload()
  await expect(greeting(page)).toBeVisible()
  await expect(terms).toBeHidden()
})

test('a runner who declines the current terms is signed out', async ({ page }) => {
  await sample(page, 'sign-in', { person: 'newcomer' })
  await page.goto('/#/home')
  await page.getByRole('button', { name: '不同意并退出登录' }).click()
  await expect(page.getByLabel('用户名或邮箱')).toBeVisible()
})

test('if the app’s code doesn’t load, the page offers to try again', async ({ page }) => {
  const pieces = '**/assets/landing*.js'
  await page.route(pieces, (route) => route.abort())
  await page.goto('/#/home')
  const retry = page.getByRole('button', { name: '重试' })
  await expect(retry).toBeVisible()
  // The block is lifted before the retry, so the same page can fetch the piece that failed.
  await page.unroute(pieces)
  await retry.click()
  await expect(page.getByLabel('用户名或邮箱')).toBeVisible()
})

for (const colorScheme of ['light', 'dark'] as const) {
  test(`sign-in, registration, home and the menu are accessible in the ${colorScheme} theme`, async ({
    page,
  }) => {
    await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' })
    await page.goto('/#/home')
    await expect(page.getByLabel('用户名或邮箱')).toBeVisible()
    expect(await accessibilityFaultsOn(page)).toEqual([])
    await page.getByRole('button', { name: '注册', exact: true }).click()
    expect(await accessibilityFaultsOn(page)).toEqual([])
    await page.getByRole('button', { name: '返回登录' }).click()
    await page.getByRole('button', { name: '忘记密码?' }).click()
    expect(await accessibilityFaultsOn(page)).toEqual([])

    await sample(page, 'sign-in', { person: 'runner' })
    // The sign-in above went past the page, which still shows a form. Only a reload makes it
    // notice the session.
    await page.reload()
    await expect(greeting(page)).toBeVisible()
    // Rows that are replaced during the check would be reported without their texts.
    await page.waitForLoadState('networkidle')
    expect(await accessibilityFaultsOn(page)).toEqual([])
    await page.getByRole('button', { name: 'menu' }).click()
    await expect(page.getByRole('menuitem', { name: '退出登录' })).toBeVisible()
    expect(await accessibilityFaultsOn(page)).toEqual([])
  })
}
