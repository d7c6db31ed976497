/*
 * Follows invitations from a captain's page into the browser of somebody without an account. The
 * captain's side is prepared with callAs and the sharing dialogs; the link then comes from the
 * clipboard or from the QR code of a saved poster, and is opened on a page made by pageElsewhere.
 * There register fills in the form, and the tests check that what the stranger had begun goes on
 * afterwards. The captain's page stays open throughout, and the first test returns to it to take
 * the team's invitation back.
 */
import type { Page } from '@playwright/test'
import type { TrainSet } from '../src/lib/api/records.ts'
import {
  accessibilityFaultsOn,
  callAs,
  dayAgo,
  expect,
  openAppAs,
  pageElsewhere,
  test,
} from './support/journey.ts'
import { readQrCode } from './support/scan.ts'

/**
 * Exact matching keeps “注册” from also finding “注册并报名”. It has no effect on regular expressions,
 * which match as they are written.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

/**
 * Returns right after the click without waiting for the account, so callers must next wait for
 * something that only appears once it exists.
 */
async function register(page: Page, name: string, nickname: string) {
  await page.getByLabel('用户名').fill(name)
  await page.getByLabel('密码').fill('a-long-secret')
  await page.getByLabel('昵称').fill(nickname)
  await page.getByLabel('邮箱').fill(`${name}@example.com`)
  await page.getByLabel('性别').selectOption('女')
  await page.getByRole('checkbox').check()
  await button(page, '注册').click()
}

test('a stranger opens the link to a team’s session, registers, copies the session into their own plan, and joins it with the team', async ({
  page,
  browser,
  context,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  const title = '南门间歇'
  const location = '体育场北侧'
  await openAppAs(page, 'captain')
  // For today, the captain plans a copy of another session that has groups.
  const query = new URLSearchParams({ teamId: '501', dateFrom: dayAgo(28), dateTo: dayAgo(-14) })
  // The query reaches from 28 days back to 14 days ahead, as a negative dayAgo lies in the future.
  const { data } = await callAs(page, 'captain', 'GET', `/team/schedule/query?${query}`)
  // Takes the first session with groups, because the stranger has to choose one later. If none had
  // groups, this line would throw.
  const { details } = (data.teamTrainSets as TrainSet[]).find((one) => one.details!.teamPlanGroups)!
  await callAs(page, 'captain', 'POST', '/team/schedule/trainset', {
    teamId: 501,
    date: dayAgo(0),
    // Members can only join if they are invited; strangers can join with the link.
    details: { ...details, name: title, location, openToTeamJoin: false },
  })
  await page.goto('/#/groups/501/week')
  await page.getByRole('listitem').filter({ hasText: title }).getByRole('button').first().click()
  await button(page, /计划详情/).click()
  const detail = page.getByRole('dialog', { name: '训练计划详情' })
  await detail.getByRole('button', { name: '分享', exact: true }).click()
  const sharing = page.getByRole('dialog', { name: '分享训练计划' })
  // The switch for outsiders is on although openToTeamJoin was stored as false: the two
  // permissions are separate.
  await expect(sharing.getByRole('switch', { name: '允许队外凭邀请码入队报名' })).toBeChecked()
  await sharing.getByRole('button', { name: '做成海报' }).click()
  const poster = page.getByRole('dialog', { name: '分享这个活动' })
  await expect(poster).toContainText(title)
  await expect(poster).not.toContainText(location)
  await page.keyboard.press('Escape')
  await sharing.getByRole('button', { name: '复制链接' }).click()
  const link = await page.evaluate(() => navigator.clipboard.readText())

  const stranger = await pageElsewhere(browser, page)
  const answers: string[] = []
  // Listening starts before the page is opened, so that no answer is missed. A body that can't be
  // read any more counts as empty instead of failing the test.
  stranger.on('response', async (answer) => {
    if (answer.url().includes('/share-links/')) answers.push(await answer.text().catch(() => ''))
  })
  await stranger.goto(link)
  await expect(stranger.getByText(`跑步 · ${title}`).first()).toBeVisible()
  await expect(stranger.getByText('江湾跑团 · 团队活动')).toBeVisible()
  await expect(stranger.getByText('已报名 0 人')).toBeHidden()
  expect(await accessibilityFaultsOn(stranger)).toEqual([])
  // Without an account, the answers contain neither the participants' names nor an invite code.
  expect(answers.join()).not.toMatch(/assignments|engagedUsers|inviteCode":"|何苗/)

  // The wish to copy the session is expressed before there is an account. The dialog with the
  // groups must then open by itself after registering.
  await button(stranger, '加入个人计划').click()
  await button(stranger, '注册').click()
  await register(stranger, 'xiaohe', '小禾')
  const groups = stranger.getByRole('dialog', { name: '选择处方' })
  await groups.getByRole('radio', { name: '选择中组' }).check()
  await groups.getByRole('button', { name: '加入个人计划' }).click()
  const editor = stranger.getByRole('dialog', { name: '安排训练' })
  await expect(editor.getByLabel('名称').last()).toHaveValue(title)
  await editor.getByRole('button', { name: '安排训练' }).click()
  await expect(stranger.getByText('训练计划已创建')).toBeVisible()

  await button(stranger, '参加团队计划').click()
  const joining = stranger.getByRole('dialog', { name: '参加团队计划' })
  // Another group than the one chosen for the personal plan, as the two choices don't depend on
  // each other.
  await joining.getByRole('radio', { name: '选择慢组' }).check()
  expect(await accessibilityFaultsOn(stranger)).toEqual([])
  await joining.getByRole('button', { name: '入队并参加' }).click()
  await expect(stranger.getByRole('dialog', { name: '训练计划详情' })).toContainText('小禾')
  await stranger.goto('/#/training')
  await expect(stranger.getByText(title).first()).toBeVisible()

  // Back on the captain's page, the dialog's switch for outsiders is turned off. The same link
  // must go on showing the session, but without the team's part.
  await sharing.getByRole('switch').click()
  const another = await pageElsewhere(browser, page)
  await another.goto(link)
  // Awaited first because the next check also passes on a page that hasn't loaded yet.
  await expect(button(another, '加入个人计划')).toBeVisible()
  await expect(another.getByText('团队活动')).toBeHidden()
})

test('somebody without an account scans the poster of a sign-up, registers and signs up', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'captain', '/#/groups/501/discussion')
  // Two days ahead, so the sign-up is still to come.
  const startAt = `${dayAgo(-2)}T07:00:00+08:00`
  const signup = {
    kind: 'SIGNUP',
    title: '新桥来回',
    startAt,
    placeName: '新桥南头',
    clientRequestId: 'new-bridge',
  }
  // The discussion is already open, so the click below waits until the new message has arrived
  // there.
  await callAs(page, 'captain', 'POST', '/team/501/discussion/messages', signup)
  await button(page, '分享「新桥来回」').click()
  const sharing = page.getByRole('dialog', { name: '分享这个活动' })
  await button(page, '票根').click()
  await sharing.getByLabel('海报备注').fill('带头灯')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  const saving = page.waitForEvent('download')
  await button(page, '保存海报').click()
  const poster = await saving
  expect(poster.suggestedFilename()).toBe('新桥来回.png')
  // The link is read from the saved picture itself, which proves that the code on the poster can
  // be scanned in this style and with a note on it.
  const link = await readQrCode(page, await poster.path())

  const stranger = await pageElsewhere(browser, page)
  await stranger.goto(link)
  await expect(stranger.getByRole('heading', { name: '「江湾跑团」约你一起跑' })).toBeVisible()
  await expect(stranger.getByText('新桥南头')).toBeVisible()
  // Messengers may pass links on to the phone's own browser, which loads the page again.
  await stranger.reload()
  await stranger.getByRole('button', { name: '注册并报名' }).click()
  await register(stranger, 'xiaohe', '小禾')
  // The question about this very sign-up must still come, although the page was reloaded and an
  // account was created in between.
  const asked = stranger.getByRole('dialog', { name: '活动报名' })
  await expect(asked).toContainText('新桥来回')
  await asked.getByRole('button', { name: '加入「江湾跑团」并报名' }).click()
  await expect(stranger.getByRole('region', { name: '报名：新桥来回' })).toContainText('已报 1 人')
})
