/*
 * Walks the team features through a real browser: joining by request, by code and by invitation,
 * role changes, handing over and leaving, then failed loads, a narrow screen and switching teams.
 * The pages are driven through accessible roles and Chinese labels, so a changed label breaks the
 * steps that use it. Where only one side's screen matters, the other person acts through callAs,
 * without a page of their own. Requests to /api/sample make chosen calls fail and have to come
 * before the step that meets the failure.
 */
import type { Page } from '@playwright/test'
import {
  accessibilityFaultsOn,
  callAs,
  expect,
  holdBack,
  openAppAs,
  pageElsewhere,
  test,
} from './support/journey.ts'

/**
 * A string name matches as a part of the dialog's accessible name. The locator is looked up anew
 * at each use, so it can be built before the dialog opens and survives a reload.
 */
const dialog = (page: Page, name: string | RegExp) => page.getByRole('dialog', { name })
/**
 * Looks only inside the toasts of sonner, so the same words elsewhere on the page don't count.
 */
const notice = (page: Page, text: string) => page.locator('[data-sonner-toast]').filter({ hasText: text })
/**
 * The button carries the name of the open team, so its presence proves which team is shown.
 * Clicking it also starts a switch to another team.
 */
const openedTeam = (page: Page, name: string) => page.getByRole('button', { name: `当前团队：${name}` })
/**
 * Answers the question of an alert dialog. The search stays inside it because the dialog beneath
 * can have a button with the same name, as with 转让 below.
 */
const sure = (page: Page, name: string) =>
  page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click()

/**
 * The entry is looked for in the whole page, not inside the button. The second click waits until
 * the menu has opened, so no separate wait is needed.
 */
async function chooseIn(page: Page, menu: string, entry: string) {
  await page.getByRole('button', { name: menu, exact: true }).click()
  await page.getByRole('menuitem', { name: entry, exact: true }).click()
}

test('a runner joins a team, becomes its admin and then its captain, and the founder can leave', async ({
  page,
  browser,
}) => {
  // Triples the timeout, since two people take turns here through many steps.
  test.slow()
  // The captain gets a page of his own, so both stay signed in and each screen can be checked
  // after the other one acts.
  const founders = await pageElsewhere(browser, page)
  await openAppAs(page, 'stranger', '/#/groups')
  await page.getByRole('searchbox', { name: /搜索名称/ }).fill('半马')
  await page.getByRole('button', { name: '搜索', exact: true }).click()
  await page.getByRole('button', { name: '申请加入' }).click()
  await dialog(page, '申请加入「江湾跑团」').getByLabel('进群介绍').fill('在柏林跑，年底回来')
  await page.getByRole('button', { name: '提交申请' }).click()
  // The request has to be in before the captain's page opens and looks for it.
  await expect(page.getByRole('button', { name: '已申请' })).toBeDisabled()

  await openAppAs(founders, 'captain', '/#/groups/501/members')
  await founders.getByRole('button', { name: /条加入申请待处理/ }).click()
  // Found by the introduction typed above, so other requests in the list don't matter.
  const request = dialog(founders, '团队申请').getByRole('listitem').filter({ hasText: '在柏林跑' })
  await request.getByRole('button', { name: '同意' }).click()
  await expect(request).toBeHidden()
  await founders.keyboard.press('Escape')

  // The team opens for the new member without a reload.
  await expect(openedTeam(page, '江湾跑团')).toBeVisible({ timeout: 30_000 })
  await page.getByRole('tab', { name: '成员', exact: true }).click()
  await expect(page.getByText('顾平（我）')).toBeVisible()
  // A plain member has no 邀请 button. The same check is turned round after the promotion below. The
  // name checked just before shows that the tab has loaded, without which a missing button would
  // prove little.
  await expect(page.getByRole('button', { name: '邀请', exact: true })).toBeHidden()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await chooseIn(founders, '管理工具', '权限与成员管理')
  await founders.getByRole('checkbox', { name: '顾平' }).check()
  // The role applies to the ticked members, so the box has to be ticked first.
  await chooseIn(founders, '设为…', '管理员')
  await sure(founders, '确认')
  await expect(founders.getByRole('listitem').filter({ hasText: '顾平' })).toContainText('管理员')
  expect(await accessibilityFaultsOn(founders)).toEqual([])
  await founders.getByRole('button', { name: '完成', exact: true }).click()
  // The member's page loads the new role afresh. The test doesn't expect it to arrive without a
  // reload.
  await page.reload()
  await expect(page.getByRole('button', { name: '邀请', exact: true })).toBeVisible()

  await founders.getByRole('button', { name: '团队资料' }).click()
  const place = dialog(founders, '团队资料与设置')
  await chooseIn(founders, '团队设置', '转让群主')
  await founders.getByRole('radio', { name: /顾平/ }).check()
  await founders.getByRole('button', { name: '转让', exact: true }).click()
  await sure(founders, '转让')
  // The dialog opened before the transfer now shows the founder as an admin. He leaves only after
  // this, so the team already has its new captain.
  await expect(place.getByText('管理员 · 团队资料')).toBeVisible()
  await expect(dialog(founders, '转让群主')).toBeHidden()
  expect(await accessibilityFaultsOn(founders)).toEqual([])
  await chooseIn(founders, '团队设置', '退出团队')
  await sure(founders, '退出团队')
  await expect(notice(founders, '已退出团队')).toBeVisible()
  await expect(founders.getByText('暂未加入团队')).toBeVisible()

  await chooseIn(founders, 'menu', '个人设置')
  await founders.getByRole('button', { name: /删除账号/ }).click()
  await founders.getByRole('region', { name: '删除账号' }).getByRole('button', { name: '删除' }).click()
  // The account is deleted only after the phrase itself has been typed, on top of the two presses
  // before.
  await founders.getByPlaceholder('删除账号').fill('删除账号')
  await founders.getByRole('button', { name: '确认删除' }).click()
  await expect(founders.getByLabel('用户名或邮箱')).toBeVisible()
})

test('somebody without an account opens an invitation, registers and joins the team', async ({ page }) => {
  await page.goto('/')
  // The captain creates the code by a request alone, so the page goes on as that of a visitor who
  // isn't signed in.
  const { data } = await callAs(page, 'captain', 'POST', '/team/501/invite-code')
  await page.goto(`/app/join?code=${data.code}`)
  await expect(page.getByRole('heading', { name: '「江湾跑团」邀请你加入' })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await page.getByRole('button', { name: '注册并加入' }).click()
  await page.getByLabel('用户名').fill('xiaohe')
  await page.getByLabel('密码').fill('a-long-secret')
  await page.getByLabel('昵称').fill('小禾')
  await page.getByLabel('邮箱').fill('xiaohe@example.com')
  await page.getByLabel('性别').selectOption('女')
  // Has no name because the form has a single checkbox. A second one would make this step fail, as
  // Playwright refuses an ambiguous locator.
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: '注册', exact: true }).click()

  const joining = dialog(page, '用邀请码加入团队')
  await expect(joining).toContainText('江湾跑团')
  // After a reload, the app still asks whether to join.
  await page.reload()
  await expect(joining).toContainText('江湾跑团')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await joining.getByRole('button', { name: '加入团队' }).click()
  await expect(openedTeam(page, '江湾跑团')).toBeVisible()
  await page.getByRole('tab', { name: '成员', exact: true }).click()
  await expect(page.getByText('小禾（我）')).toBeVisible()
  await page.reload()
  await expect(page.getByText('小禾（我）')).toBeVisible()
  // Once accepted, the invitation mustn't be offered again after a reload. The name is awaited
  // first, since a page that is still loading would pass this check too.
  await expect(joining).toBeHidden()
})

test('an invitation is still there after the terms were declined, and another account can accept it', async ({
  page,
}) => {
  await page.goto('/')
  const { data } = await callAs(page, 'captain', 'POST', '/team/501/invite-code')
  // Has to be in place before the sign-in that meets it. It applies once, so a consent given later
  // isn't turned down as well.
  const terms = { path: '/user/consents', method: 'POST', msg: 'consent-version-outdated', times: 1 }
  await page.request.post('/api/sample/refuse', { data: terms })
  await page.goto(`/app/join?code=${data.code}`)
  await page.getByRole('button', { name: '已有账号，登录' }).click()
  // Ticks the box on every call, because the form is opened anew for the second person.
  const signIn = async (name: string) => {
    await page.getByLabel('用户名或邮箱').fill(name)
    await page.getByLabel('密码').fill('strivon-sample')
    await page.getByRole('checkbox').check()
    await page.getByRole('button', { name: '登录', exact: true }).click()
  }
  await signIn('newcomer')
  await page.getByRole('button', { name: '不同意并退出登录' }).click()
  await expect(page.getByRole('heading', { name: '「江湾跑团」邀请你加入' })).toBeVisible()
  // The invitation has to outlast both the sign-out and the loss of everything the page held in
  // memory.
  await page.reload()
  await page.getByRole('button', { name: '已有账号，登录' }).click()
  await signIn('stranger')
  await expect(dialog(page, '用邀请码加入团队')).toContainText('江湾跑团')
})

test('a runner can accept an invitation to a team on the teams page, unless it was withdrawn', async ({
  page,
}) => {
  await openAppAs(page, 'stranger')
  // The invitee has to be the person signed in on this page, whose list is read below. Each team's
  // invitation is sent by a different person.
  const invite = (captain: 'captain' | 'friend', teamId: number) =>
    callAs(page, captain, 'POST', `/team/${teamId}/invitations`, { content: [{ invitee: 1008 }] })
  await invite('captain', 501)
  await invite('friend', 502)
  // Fetches the id needed for withdrawing. Taking the first entry relies on the invitation just
  // sent coming first in that list.
  const { data } = await callAs(page, 'friend', 'GET', '/team/502/invitations')
  await page.goto('/app/join?teamId=501')
  await expect(notice(page, '已打开团队入口，请确认邀请')).toBeVisible()
  const invitation = (team: string) => page.getByRole('listitem').filter({ hasText: `邀请你加入「${team}」` })
  await expect(invitation('周三夜跑')).toBeVisible()
  // Withdrawn only after the page has shown it, so 接受 is pressed on an invitation that no longer
  // stands. The entry then has to go, and the other invitation has to remain usable.
  await callAs(page, 'friend', 'PATCH', `/team/invitation/${data.content[0].id}/withdraw`)
  await invitation('周三夜跑').getByRole('button', { name: '接受' }).click()
  await expect(invitation('周三夜跑')).toBeHidden()
  await invitation('江湾跑团').getByRole('button', { name: '接受' }).click()
  await expect(openedTeam(page, '江湾跑团')).toBeVisible()
})

test('members and settings that fail to load aren’t shown as empty, and can only be saved once they are there', async ({
  page,
}) => {
  await openAppAs(page, 'captain')
  // Without a number of times, the refusal lasts until behave is called, so repeated attempts by
  // the app fail too.
  const refuse = (path: string) => page.request.post('/api/sample/refuse', { data: { path, status: 503 } })
  const behave = () => page.request.post('/api/sample/behave')
  await refuse('/team/501/*')
  await page.getByRole('navigation').getByRole('button', { name: '群组' }).filter({ visible: true }).click()
  await page.getByRole('tab', { name: '成员', exact: true }).click()
  await expect(page.getByText('加载成员失败')).toBeVisible()
  // A failed load mustn't pass for a team without members, neither by a count of 0 nor by the text
  // for an empty list.
  await expect(page.getByText(/全部 0|暂无成员/)).toBeHidden()
  await chooseIn(page, '管理工具', '团队申请')
  const requests = dialog(page, '团队申请')
  await expect(requests.getByText('加载失败', { exact: true })).toBeVisible()
  // As long as the stored settings are unknown, saving could replace them with blanks.
  await expect(requests.getByRole('button', { name: '保存' })).toBeHidden()
  await behave()
  // More than one part of the dialog can offer 重试. The last one loads the settings checked next.
  await requests.getByRole('button', { name: '重试' }).last().click()
  const pitch = requests.getByLabel('招新宣传')
  // Waits for the stored text, or a late answer could replace what is typed below.
  await expect(pitch).toHaveValue(/二十来个人/)

  // Saving one field leaves the others as they were.
  const stored = async () => (await callAs(page, 'captain', 'GET', '/team/501/recruitment')).data
  const before = await stored()
  // If there were no tags to begin with, a save that wiped them would go unnoticed.
  expect(before.tags).not.toEqual([])
  await pitch.fill('周三晚上绕湖')
  await requests.getByRole('button', { name: '保存', exact: true }).click()
  // Polls because the click returns before the save has reached the service.
  await expect.poll(stored).toEqual({ ...before, pitch: '周三晚上绕湖' })
})

test('with the largest font size, a member’s name stays visible, and the team search and the segments fit a phone 360 px wide', async ({
  page,
}) => {
  await page.setViewportSize({ width: 360, height: 740 })
  // Runs before the page's own scripts, so the very first rendering already uses the large font.
  // It therefore has to be registered before the app is opened.
  await page.addInitScript(() => localStorage.setItem('klvr.display.fontScale', 'larger'))
  await openAppAs(page, 'runner', '/#/groups/501/members')
  const own = page.getByRole('button', { name: '看林越的训练和身体状况' })
  await expect(own).toContainText('减量练')
  // A name squeezed to almost nothing still counts as visible, so its width is measured.
  expect((await own.getByText('林越', { exact: true }).boundingBox())!.width).toBeGreaterThan(30)
  // Each address comes with an element that shows the page has its content, so the width isn't
  // measured too early.
  for (const [address, last] of [
    ['/#/groups/find', page.getByRole('button', { name: '搜索', exact: true })],
    [
      '/#/segments',
      page
        .getByRole('list', { name: /条赛段$/ })
        .getByRole('button')
        .first(),
    ],
  ] as const) {
    await page.goto(address)
    await last.scrollIntoViewIfNeeded()
    // Anything that sticks out sideways raises this number: a row ending at 380 px would give 380
    // instead of 360.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)
  }
})

test('after switching teams, nothing of the previous team is shown', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/groups/501/members')
  await expect(page.getByText('陈一鸣（两分钟）')).toBeVisible()
  await expect(page.getByRole('button', { name: /陈一鸣（两分钟）体力/ })).toBeVisible()
  // Holds the answers about the other team back until goOn is called, which stretches the moment
  // between the two teams long enough to look at it.
  const otherTeam = await holdBack(page, '**/api/team/502/**')
  await openedTeam(page, '江湾跑团').click()
  await page.getByRole('button', { name: /周三夜跑/ }).click()
  await expect(openedTeam(page, '周三夜跑')).toBeVisible()
  // Counts once, without retrying. A check that retries would pass even if the old names stayed
  // for a moment and then went.
  expect(await page.getByText(/陈一鸣|体力/).count()).toBe(0)
  otherTeam.goOn()
  await expect(page.getByText('老程').first()).toBeVisible()
  expect(page.url()).toContain('#/groups/502/overview')
})
