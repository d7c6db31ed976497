/*
 * Browser tests of what happens to a notice once it has reached a runner: how the bell counts it,
 * how long it waits for an answer and where a press on it leads. The tests prepare their state
 * through `/api/sample/...` requests and through `callAs`, which acts as another person, and then
 * use the app as the one who receives the notice. Where a result must hold outside the page, they
 * read it on a second page or from the service's schedule query. The locators at the top take the
 * page as an argument because some tests drive two pages at once.
 */
import type { Page } from '@playwright/test'
import { sampleId } from '../service/people.ts'
import {
  aMomentLater,
  callAs,
  dayAgo,
  expect,
  openAppAs,
  pageElsewhere,
  passFirstChecks,
  test,
} from './support/journey.ts'

/**
 * Matches just the start of the accessible name, so whatever follows it may change.
 */
const bell = (page: Page) => page.getByRole('button', { name: /^消息/ })
const inbox = (page: Page) => page.getByRole('dialog', { name: '通知' })
/**
 * Waits for a tab inside the panel, so that callers can use the panel's content straight away.
 */
const openInbox = async (page: Page) => {
  await bell(page).click()
  await expect(inbox(page).getByRole('tab', { name: '全部' })).toBeVisible()
}
/**
 * The notice is spread after `person`, so a `person` inside the notice would win.
 */
const tell = (page: Page, person: string, notice: object) =>
  page.request.post('/api/sample/notify', { data: { person, ...notice } })

test('a runner can still accept an old invitation to a team after marking over a hundred newer notices as read', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'stranger')
  // Sent before the clock request and the other notices, which makes the invitation the oldest of
  // what this test creates.
  await callAs(page, 'captain', 'POST', '/team/501/invitations', {
    content: [{ invitee: sampleId.stranger }],
  })
  await page.request.post('/api/sample/clock', { data: { days: 24 } })
  // With the invitation this makes 110 + 1 = 111 unread entries, enough for the '99+' below. Each
  // summary holds its own number, so no two notices are alike.
  const newer = Array.from({ length: 110 }, (_, count) => ({ summary: `${count}` }))
  // The requests run side by side, so the order among these notices is open; nothing below depends
  // on it.
  await Promise.all(
    newer.map((content) =>
      tell(page, 'stranger', { type: 'SEGMENT_WEEKLY', title: '这周你的赛段', content }),
    ),
  )
  await page.reload()
  await expect(bell(page)).toContainText('99+')
  await openInbox(page)
  await inbox(page).getByRole('button', { name: '全部已读' }).click()

  // On another device, too, only the invitation still counts as unread.
  const elsewhere = await pageElsewhere(browser, page)
  await openAppAs(elsewhere, 'stranger')
  // `toHaveText` compares the whole text, so a count such as 11 or 111 would not pass as '1'.
  await expect(bell(elsewhere)).toHaveText('1')

  const asking = inbox(page).getByRole('region', { name: '要你回应' })
  await expect(asking).toContainText('「江湾跑团」入队邀请 · 群主 周遥')
  // Scrolling loads the list page by page, up to its end.
  await inbox(page).getByRole('tab', { name: '我的' }).click()
  // One scroll to the last loaded row isn't enough for 110 notices. The short timeout lets a round
  // fail after half a second, and `toPass` then scrolls again from the new last row. Counting by
  // type keeps the invitation out of the number.
  await expect(async () => {
    await inbox(page).locator('[data-notice=SEGMENT_WEEKLY]').last().scrollIntoViewIfNeeded()
    await expect(inbox(page).locator('[data-notice=SEGMENT_WEEKLY]')).toHaveCount(110, { timeout: 500 })
  }).toPass()
  // Goes back to the tab under which the region with the invitation was read before.
  await inbox(page).getByRole('tab', { name: '全部' }).click()
  await asking.getByRole('button', { name: '接受' }).click()
  await expect(inbox(page)).toBeHidden()
  await expect(page.getByRole('button', { name: /江湾跑团/ }).first()).toBeVisible()
  // The second page isn't reloaded, so its bell has to follow an answer that was given on the
  // first page.
  await expect(bell(elsewhere)).toHaveText('')
})

test('a session that the captain changes also changes in a member’s open calendar, and the notice leads to it', async ({
  page,
}) => {
  const session = { teamId: 501, by: 'captain', members: ['member'], date: dayAgo(0) }
  // `more` is spread last. The first call returns the new session's id, and the second passes that
  // id back with another name, which changes the session instead of adding one.
  const plan = async (more: object) =>
    (await (await page.request.post('/api/sample/team-session', { data: { ...session, ...more } })).json())
      .data
  const { id } = await plan({ name: '绿道慢跑' })
  await openAppAs(page, 'member', '/#/records/calendar')
  await expect(page.getByRole('main')).toContainText('绿道慢跑')
  // Nothing reloads the page after this, so the open calendar must pick up the new name by itself.
  await plan({ id, name: '两桥往返' })
  await expect(page.getByRole('main')).toContainText('两桥往返')

  await openInbox(page)
  // The notice has to name both versions: the planned session and what has replaced it.
  const changed = inbox(page).getByRole('button', {
    name: /周遥临时调整了「绿道慢跑」，实际课表为「两桥往返」/,
  })
  await changed.click()
  await expect(page.getByRole('dialog', { name: '训练计划详情' })).toContainText('两桥往返')
  await expect(inbox(page)).toBeHidden()
})

test('a runner joins a session from its invitation, and is told of another run on that day; a session with groups or in the past opens instead', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  const variants = ['快组', '慢组'].map((name) => ({ id: name, name, details: { activityType: 'RUN' } }))
  // Creates a session with the captain as its sole participant, then sends the runner a notice
  // that carries the new session's id. The id is returned so that the test can find the session
  // again at the end.
  const invite = async (name: string, date: string, more = {}) => {
    const details = { name, activityType: 'RUN', ...more }
    const session = { teamId: 501, date, details, engagedUsers: [sampleId.captain] }
    const { data } = await callAs(page, 'captain', 'POST', '/team/schedule/trainset', session)
    const content = { teamId: 501, trainSetId: data.id }
    await tell(page, 'runner', { type: 'TRAIN', title: '训练套装邀请', content })
    return data.id
  }
  // The inbox lists the newest first, so these four are answered in reverse order: this one, a
  // week in the past, comes last. Negative arguments of `dayAgo` lie in the future.
  const past = await invite('上周的课', dayAgo(7))
  await invite('分组间歇', dayAgo(-2), { teamPlanGroups: { variants, assignments: {} } })
  await invite('绿道慢跑', dayAgo(-1))
  // Shares its day with the session before it. Whichever of the two is joined second therefore
  // meets another run on that day.
  await invite('两桥往返', dayAgo(-1))

  const invitations = inbox(page).getByRole('region', { name: '要你回应' }).locator('[data-notice=TRAIN]')
  // Takes the count before the press, because an accepted invitation leaves the list.
  const acceptNewest = async () => {
    const count = await invitations.count()
    await invitations.first().getByRole('button', { name: '加入训练' }).click()
    return count
  }
  const detail = page.getByRole('dialog', { name: '训练计划详情' })
  await openInbox(page)
  // `count()` reads the number at once without waiting, so the list has to be there first.
  await expect(invitations.first()).toBeVisible()
  const count = await acceptNewest()
  // Waiting for the shorter list also ensures that the next `first()` is a different invitation.
  await expect(invitations).toHaveCount(count - 1)
  await acceptNewest()
  await expect(page.getByText('成功加入训练。那天你还有')).toBeVisible()

  // This session has groups, so the same button opens its details instead of joining at once.
  await acceptNewest()
  await expect(detail).toContainText('分组间歇')
  await detail.getByRole('button', { name: '加入计划' }).click()
  await page.getByRole('menuitemcheckbox', { name: '快组' }).click()
  await expect(detail.getByRole('button', { name: '我的训练组：快组' })).toBeVisible()
  await page.keyboard.press('Escape')

  // The invitation waited until a group was chosen.
  await openInbox(page)
  // Two sessions were joined directly and one through its group: count - 3. The past session is
  // now the newest invitation.
  await expect(invitations).toHaveCount(count - 3)
  await acceptNewest()
  await expect(detail).toContainText('上周的课')
  // Both ends of the range are the same day. Other sessions may lie on it, hence the search by id.
  const week = `teamId=501&dateFrom=${dayAgo(7)}&dateTo=${dayAgo(7)}`
  const { data } = await callAs(page, 'captain', 'GET', `/team/schedule/query?${week}`)
  const { engagedUsers } = data.teamTrainSets.find(({ id }: { id: number }) => id === past)
  // Still just the captain: pressing the button on a past session has not added the runner.
  expect(engagedUsers).toEqual([sampleId.captain])
})

test('an invitation to a session goes away if the runner has left the team since', async ({ page }) => {
  await openAppAs(page, 'member')
  const details = { name: '江边慢跑', activityType: 'RUN' }
  const session = { teamId: 501, date: dayAgo(-1), details, engagedUsers: [sampleId.captain] }
  const { data } = await callAs(page, 'captain', 'POST', '/team/schedule/trainset', session)
  const content = { teamId: 501, trainSetId: data.id }
  await tell(page, 'member', { type: 'TRAIN', title: '训练套装邀请', content })
  // Must follow the notice, so that the invitation dates from a time when the runner still
  // belonged to the team.
  await callAs(page, 'captain', 'DELETE', '/team/501/member', { userIds: [sampleId.member] })
  await openInbox(page)
  const invitation = inbox(page).getByRole('region', { name: '要你回应' }).locator('[data-notice=TRAIN]')
  await invitation.getByRole('button', { name: '加入训练' }).click()
  await expect(page.getByText('你不在这个团队里')).toBeVisible()
  // An invitation that can no longer be accepted must not stay in the list after the refusal.
  await expect(invitation).toHaveCount(0)
})

test('an injury that a notice has opened closes once it is deleted', async ({ page }) => {
  await openAppAs(page, 'runner')
  const { data } = await callAs(page, 'runner', 'GET', '/injuries')
  // Needs at least one injury in the runner's sample data. `text` is also the name under which the
  // notice's button is found below.
  const content = { injuryId: data[0].id, text: '周遥 看了你的伤病记录' }
  await tell(page, 'runner', { type: 'TEAM_INJURY', title: '伤病记录', content })
  await openInbox(page)
  await inbox(page).getByRole('button', { name: content.text }).click()
  // Identified by a heading inside it. The question that follows has the role `alertdialog`, which
  // this locator doesn't match.
  const injury = page.getByRole('dialog').filter({ has: page.getByRole('heading', { name: '经过' }) })
  await injury.getByRole('button', { name: '删除' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
  await expect(injury).toBeHidden()
  // Deleting closes the layer of the injury, while the inbox beneath it stays open.
  await expect(inbox(page)).toBeVisible()
})

test('the phone shows notifications of new messages and mentions, and a tap on a mention leads to the discussion', async ({
  page,
}) => {
  // Installed before the page loads, so that the app's timers run on the controlled clock from the
  // start.
  await page.clock.install()
  await page.goto('/?fake-host=android')
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await page.getByLabel('用户名或邮箱').fill('runner')
  await page.getByLabel('密码').fill('strivon-sample')
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: '登录', exact: true }).click()
  await page.getByRole('button', { name: 'menu' }).click()
  await page.getByRole('menuitem', { name: '个人设置' }).click()
  await page.getByRole('button', { name: /^通知/ }).click()
  const reminders = page.getByRole('switch', { name: '手机提醒' })
  await reminders.click()
  await expect(reminders).toBeChecked()
  await page.getByRole('button', { name: '关闭' }).click()

  type Scheduled = { title: string; body: string; extra: object }
  // One call may carry several notifications, hence `flatMap`. The list grows from the page's load
  // on, so later checks see the earlier entries too.
  const scheduled = () =>
    page.evaluate(() =>
      fakeHost.calls
        .filter(({ what }) => what === 'schedule')
        .flatMap(({ options }) => (options as { notifications: Scheduled[] }).notifications),
    )
  await passFirstChecks(page)
  // Nothing has been scheduled by the first checks, so whatever appears later comes from the
  // message and the mention sent below.
  expect(await scheduled()).toEqual([])
  await page.request.post('/api/sample/direct-message', {
    data: { from: 'friend', to: 'runner', text: '明早跑吗' },
  })
  const text = '高明 在讨论区 @了你：周日谁带水'
  await tell(page, 'runner', {
    type: 'TEAM_MENTION',
    title: '讨论区有人提到你',
    content: { teamId: 501, messageId: 7, text },
  })
  // For an array, `toMatchObject` demands the same length and order, but lets each entry have
  // further fields.
  await expect
    .poll(() => aMomentLater(page, scheduled))
    .toMatchObject([
      { title: '沈南星', body: '明早跑吗', extra: { kind: 'direct-message', userId: sampleId.friend } },
      { title: '讨论区有人提到你', body: text, extra: { kind: 'team-mention', teamId: 501, messageId: 7 } },
    ])
  // Index 1 is the mention, as the order just checked shows. The whole object is handed back as
  // the tapped one, so its `extra` tells the app where to go.
  const notification = (await scheduled())[1]
  await page.evaluate(
    (tapped) => fakeHost.raise('localNotificationActionPerformed', { notification: tapped }),
    notification,
  )
  await expect(page.getByRole('tab', { name: /^讨论/ })).toHaveAttribute('aria-selected', 'true')
  // After another 31 seconds of page time the number is still 2: neither event is announced a
  // second time.
  await page.clock.runFor(31_000)
  expect(await scheduled()).toHaveLength(2)
})

/**
 * Each key completes a test title, and each function leaves the page in a different way right
 * after the runner has declined.
 */
const WAYS_TO_GO: Record<string, (page: Page) => Promise<unknown>> = {
  'reloads the page': (page) => page.reload(),
  'closes the app': (page) => page.close({ runBeforeUnload: true }),
  async 'signs out, and somebody else signs in'(page) {
    // Closes the inbox first, so that the menu button behind it can be reached. The session must
    // then lose the runner, although the friend is the one signed in by the end.
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: 'menu' }).click()
    await page.getByRole('menuitem', { name: '退出登录' }).click()
    await expect(page.getByRole('button', { name: '登录' }).first()).toBeVisible()
    await openAppAs(page, 'friend')
  },
}
for (const [way, go] of Object.entries(WAYS_TO_GO))
  test(`a runner who declines a team’s session is removed from it, and nobody else is, even if the runner ${way} right away`, async ({
    page,
    browser,
  }) => {
    const date = dayAgo(-1)
    const session = { teamId: 501, by: 'captain', members: ['runner', 'member'], date, name: '绿道慢跑' }
    await page.request.post('/api/sample/team-session', { data: session })
    const elsewhere = await pageElsewhere(browser, page)
    await openAppAs(elsewhere, 'captain')
    // Asks through the captain's page, which survives whatever `go` does to the runner's. The
    // session is found by its name.
    const comers = async () => {
      const day = `teamId=501&dateFrom=${date}&dateTo=${date}`
      const answer = await elsewhere.request.get(`/api/team/schedule/query?${day}`)
      const { teamTrainSets } = (await answer.json()).data
      return teamTrainSets.find((one: { details: { name: string } }) => one.details.name === session.name)
        .engagedUsers
    }
    // The journey's own page stays open, because the next journey begins in it.
    const app = await page.context().newPage()
    await openAppAs(app, 'runner')
    // The time for an undo doesn't run out, so only leaving can tell the service.
    await app.clock.setFixedTime(Date.now())
    await openInbox(app)
    await inbox(app).getByRole('button', { name: '不参加' }).first().click()
    await expect(app.getByText('这节课已不参加')).toBeVisible()
    // While the undo is still on offer, the service keeps both participants.
    expect(await comers()).toEqual([sampleId.runner, sampleId.member])
    await go(app)
    // The service may hear of it after `go` has resolved, hence the poll. The exact list also
    // shows that the other member stays.
    await expect.poll(comers).toEqual([sampleId.member])
  })

test('a runner who can’t leave a team’s session yet reads so, and leaves it with a later attempt', async ({
  page,
}) => {
  const session = { teamId: 501, by: 'captain', members: ['runner'], date: dayAgo(-1), name: '绿道慢跑' }
  await page.request.post('/api/sample/team-session', { data: session })
  // The `*` stands in the place of the session's id. Set before the app opens, so that the first
  // attempt already fails.
  await page.request.post('/api/sample/refuse', { data: { path: '/team/trainset/*/leave', status: 500 } })
  await openAppAs(page, 'runner')
  await openInbox(page)
  const decline = inbox(page).getByRole('button', { name: '不参加' })
  await decline.click()
  await expect(page.getByText('还没退出这节课，稍后自动再试')).toBeVisible()
  // The invitation stays visible but can't be pressed again while the runner's answer is pending.
  await expect(decline).toBeDisabled()
  await page.request.post('/api/sample/behave')
  // Nobody presses anything after the service has recovered, so a repeated attempt by the app must
  // have succeeded.
  await expect(decline).toBeHidden()
})
