/*
 * Tests the team's week: publishing sessions, joining and declining, editing at the same time,
 * linking runs, and copying a session. Someone whose screen matters gets a page of their own
 * through `pageElsewhere`, and others act through `callAs`. Pages that stay open learn of such
 * changes only after a while, so checks on them wait as long as `POLLED` allows. `row` finds a
 * session in the list, `opened` its unfolded region.
 */
import type { Locator, Page } from '@playwright/test'
import { sampleId } from '../service/people.ts'
import type { TrainSet } from '../src/lib/api/records.ts'
import { mondayOf, shiftDateKey, todayKey } from '../src/lib/time.ts'
import {
  accessibilityFaultsOn,
  callAs,
  compose,
  expect,
  openAppAs,
  pageElsewhere,
  test,
} from './support/journey.ts'

const WEEK = '/#/groups/501/week'
/**
 * For what somebody else has changed while the page stays open. What the page's own user does
 * should show sooner and is checked without it.
 */
const POLLED = { timeout: 60_000 }
const row = (page: Page, name: string) => page.getByRole('listitem').filter({ hasText: name }).first()
/**
 * Takes a pattern, because the region's name begins with the session's name and goes on after it.
 */
const opened = (page: Page, name: RegExp) => page.getByRole('region', { name })
const notice = (page: Page, text: string) => page.locator('[data-sonner-toast]').filter({ hasText: text })

/**
 * Opens the session from the person's own calendar. The prefix leaves out personal sessions, such
 * as a copy with the same name. Exactly one team session may contain `name`, since a click on
 * several matches fails.
 */
async function openInCalendar(page: Page, name: string) {
  await page.goto('/#/records')
  await page.getByRole('tab', { name: '日历' }).click()
  await page.locator('[data-session^="team-plan"]').filter({ hasText: name }).click()
}
/**
 * Looks only at today's sessions and asks as the captain, whoever uses the page. It throws if none
 * has exactly this name.
 */
async function idOf(page: Page, name: string): Promise<number> {
  const range = `dateFrom=${todayKey()}&dateTo=${todayKey()}`
  const { data } = await callAs(page, 'captain', 'GET', `/team/schedule/query?teamId=501&${range}`)
  return data.teamTrainSets.find((one: TrainSet) => one.details?.name === name).id
}
/**
 * `button` is what the button says at the moment: “加入计划” before joining, “我的训练组：A” as a member of
 * A. The menu is looked up in the whole page, as it isn't inside the session's region.
 */
async function chooseGroup(session: Locator, page: Page, button: string, group: string) {
  await session.getByRole('button', { name: button, exact: true }).click()
  await page.getByRole('menuitemcheckbox', { name: group, exact: true }).click()
}

test.describe('on a day on which the team has no other session', () => {
  test.use({ isUsualDay: true })

  test('members see their own group of a session; somebody who joins can change groups, and their run counts', async ({
    page,
    browser,
  }) => {
    // Triples the time limit: four more pages are opened, and two checks may wait for up to a
    // minute each.
    test.slow()
    await openAppAs(page, 'captain', WEEK)
    await page.getByRole('button', { name: '发布任务', exact: true }).click()
    const form = page.getByRole('dialog', { name: '发布任务' })
    await form.getByLabel('自定义地点').fill('南门')
    await form.getByLabel('名称').fill('南门见')
    await form.getByRole('button', { name: '间歇', exact: true }).click()
    await form.getByRole('button', { name: '分成两组' }).click()
    const groups = form.getByRole('region', { name: '分组' })
    const who = form.getByRole('region', { name: '执行范围' })
    // Found by its count of 0, so this locator is only good until somebody is in the group.
    const first = who.getByRole('button', { name: 'A · 0 人' })
    await first.scrollIntoViewIfNeeded()
    await who.getByRole('button', { name: '何苗', exact: true }).dragTo(first)
    // From here on, B is the chosen group. It is renamed to C1, and the member clicked further
    // down goes into it, while the first one was dragged into A.
    await groups.getByRole('button', { name: 'B', exact: true }).click()
    await groups.getByRole('button', { name: '改名' }).click()
    // Emptied first, so that nothing of the old name is left in the new one.
    await groups.getByLabel('组名').fill('')
    await compose(page, 'C1')
    await page.keyboard.press('Enter')
    await expect(groups.getByRole('button', { name: 'C1', exact: true })).toBeVisible()
    await form.getByRole('button', { name: '设为 6 组' }).click()
    await who.getByRole('button', { name: '孟夏', exact: true }).click()
    await form.getByRole('button', { name: '发布分组课表' }).click()
    await page
      .getByRole('alertdialog', { name: '已发布，分享训练？' })
      .getByRole('button', { name: '暂不' })
      .click()
    await expect(notice(page, '任务已发布')).toBeVisible()
    // One member in A and one in C1 make two.
    await expect(row(page, '南门见')).toContainText('2 人')
    expect(await accessibilityFaultsOn(page)).toEqual([])

    // Each sees the group that the captain chose, once by dragging and once by clicking. `as
    // const` keeps the names as literal types instead of plain strings.
    for (const [person, group] of [
      ['hemiao', 'A'],
      ['mengxia', 'C1'],
    ] as const) {
      const theirs = await pageElsewhere(browser, page)
      await openAppAs(theirs, person, WEEK)
      await expect(
        opened(theirs, /^南门见/).getByRole('button', { name: `我的训练组：${group}` }),
      ).toBeVisible()
    }

    // Somebody who wasn't invited joins, and then changes the group.
    const members = await pageElsewhere(browser, page)
    await openAppAs(members, 'hanxue', WEEK)
    const session = opened(members, /^南门见/)
    await chooseGroup(session, members, '加入计划', 'A')
    // The button's name now contains the group, so finding it also proves that joining A has
    // worked.
    await chooseGroup(session, members, '我的训练组：A', 'C1')
    await expect(session.getByRole('button', { name: '我的训练组：C1' })).toBeVisible()
    await expect(session.getByRole('region', { name: 'C1' })).toContainText('韩雪')
    // This is the captain's page, open all the time. Two invited members and the new one make
    // three; changing from A to C1 must not count her twice.
    await expect(row(page, '南门见')).toContainText('3 人', POLLED)

    // Somebody else who wasn't invited declines without choosing a group.
    const others = await pageElsewhere(browser, page)
    await openAppAs(others, 'suxiaobei', WEEK)
    await opened(others, /^南门见/)
      .getByRole('button', { name: '加入计划' })
      .click()
    await others.getByRole('menuitem', { name: '不参加', exact: true }).click()
    // The menu item and the button that confirms it have the same name, so the second is looked up
    // within the alert.
    await others.getByRole('alertdialog').getByRole('button', { name: '不参加', exact: true }).click()
    await expect(opened(others, /^南门见/)).toContainText('已不参加')

    // Ten past midnight has passed at nearly any time of the day at which the tests run, so the
    // run isn't in the future.
    const run = {
      date: `${todayKey()}T00:10`,
      activityType: 'RUN',
      name: '南门',
      distanceKm: 12,
      durationSeconds: 3900,
    }
    await callAs(members, 'hanxue', 'POST', '/statistic/train/manual', run)
    await members.goto('/#/records')
    await members.getByRole('tab', { name: '日历' }).click()
    await members.getByRole('button', { name: /连到计划「南门见/ }).click()
    // The offer disappears once the run is linked. Only then can the captain's page show it as
    // done.
    await expect(members.getByRole('button', { name: /连到计划「南门见/ })).toBeHidden()
    await expect(opened(page, /^南门见/)).toContainText(/韩雪\s*100%/, POLLED)
  })
})

test('a member who declined joins again from their own calendar, and sees the captain’s changes there', async ({
  page,
  browser,
}) => {
  test.slow()
  const today = todayKey()
  // All three are invited, which is why one of them can come back later although the session isn't
  // open for the team to join.
  const people = [sampleId.liangdong, sampleId.hemiao, sampleId.captain]
  const trainTask = {
    kind: 'SINGLE',
    name: '持续跑',
    targetType: 'DISTANCE',
    targetValue: { targetType: 'DISTANCE', value: 8, unit: 'KM' },
  }
  // The page is opened before the session exists, so the session must appear there without a
  // reload.
  await openAppAs(page, 'liangdong', WEEK)
  await callAs(page, 'captain', 'POST', '/team/schedule/trainset', {
    teamId: 501,
    date: today,
    engagedUsers: people,
    details: {
      activityType: 'RUN',
      name: '江边慢跑',
      openToTeamJoin: false,
      trainTask,
    },
  })
  await expect(opened(page, /^江边慢跑/)).toBeVisible(POLLED)
  await opened(page, /^江边慢跑/)
    .getByRole('button', { name: '退出计划' })
    .click()
  await page.getByRole('alertdialog').getByRole('button', { name: '不参加', exact: true }).click()
  await expect(notice(page, '已标记不参加')).toBeVisible()
  await expect(row(page, '江边慢跑')).not.toContainText('梁栋')

  await openInCalendar(page, '江边慢跑')
  const detail = page.getByRole('dialog', { name: '训练计划详情' })
  await detail.getByRole('button', { name: '重新参加' }).click()
  await expect(detail.getByRole('button', { name: '不参加', exact: true })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  const captains = await pageElsewhere(browser, page)
  await openAppAs(captains, 'captain', WEEK)
  // The captain's new page reads from the service, so this shows that joining again was stored.
  await expect(opened(captains, /^江边慢跑/)).toContainText('梁栋')
  await opened(captains, /^江边慢跑/)
    .getByRole('button', { name: /计划详情/ })
    .click()
  await captains.getByRole('dialog', { name: '训练计划详情' }).getByRole('button', { name: '编辑' }).click()
  // The form is open by now and holds the session as it was. The two changes below must come after
  // this, or there would be nothing to reconcile on saving.
  const form = captains.getByRole('dialog', { name: '编辑任务' })
  // Meanwhile somebody declines: saving neither brings them back nor removes anybody.
  const id = await idOf(page, '江边慢跑')
  await callAs(page, 'hemiao', 'PUT', `/team/trainset/${id}/leave`)
  // An admin edits the session, too. What only she has changed stays; if both changed a field, the captain is asked.
  const details = { activityType: 'RUN', name: '江边慢跑', openToTeamJoin: false, trainTask }
  // Only the place and the description differ from what the captain's form started with. The other
  // fields are sent unchanged, so they can't count as edited.
  const theirs = { ...details, location: '东门', description: '带头灯' }
  await callAs(page, 'admin', 'PUT', `/team/schedule/trainset/${id}`, { date: today, details: theirs })
  // The captain changes the place only. So the place is in conflict, but the description isn't.
  await form.getByLabel('自定义地点').fill('中桥南头')
  await form.getByRole('button', { name: '保存' }).click()
  const question = captains.getByRole('alertdialog', { name: '别处也改过' })
  await expect(question).toContainText('「地点」')
  await question.getByRole('button', { name: '用这里的' }).click()
  await expect(notice(captains, '任务已更新')).toBeVisible()
  await page.reload()
  await openInCalendar(page, '江边慢跑')
  // The captain's place has won, as chosen, and the admin's description has survived.
  await expect(detail).toContainText('中桥南头')
  await expect(detail).toContainText('带头灯')
  // Three were invited, one declined for good, and one declined and came back: two are left.
  await expect(detail.getByRole('region', { name: '参与成员' })).toContainText('2 人')
})

test('a member whose morning run already counted for the session can still decline, and the captain can delete the session', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'liangdong', WEEK)
  const session = opened(page, /^江边夜跑/)
  const trainTask = { kind: 'SINGLE', targetType: 'DISTANCE', targetValue: { value: 8, unit: 'KM' } }
  await callAs(page, 'captain', 'POST', '/team/schedule/trainset', {
    teamId: 501,
    date: todayKey(),
    engagedUsers: [sampleId.liangdong, sampleId.hemiao],
    details: { activityType: 'RUN', name: '江边夜跑', trainTask },
  })
  // Both run 8 km, exactly the session's target, so both reach 100% without linking the run by
  // hand.
  for (const person of ['liangdong', 'hemiao'] as const)
    await callAs(page, person, 'POST', '/statistic/train/manual', {
      date: `${todayKey()}T00:10`,
      activityType: 'RUN',
      name: '晨跑',
      distanceKm: 8,
      durationSeconds: 2900,
    })
  await expect(session).toContainText(/梁栋\s*100%/, POLLED)
  // The service stores that he declines, but its answer gets lost.
  await page.request.post('/api/sample/cut', { data: { path: '/team/trainset/*/leave', times: 1 } })
  // Only one answer is cut off, so if the page asks again, it gets one. It must end up showing
  // that he declined, not an error.
  await session.getByRole('button', { name: '退出计划' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '不参加', exact: true }).click()
  await expect(session).toContainText('已不参加')

  const captains = await pageElsewhere(browser, page)
  await openAppAs(captains, 'captain', WEEK)
  // This comes before the check that the other member is gone, which would also pass while the
  // session is still empty.
  await expect(opened(captains, /^江边夜跑/)).toContainText(/何苗\s*100%/)
  await expect(opened(captains, /^江边夜跑/)).not.toContainText('梁栋')
  await opened(captains, /^江边夜跑/)
    .getByRole('button', { name: /计划详情/ })
    .click()
  await captains.getByRole('button', { name: '删除' }).click()
  await captains.getByRole('alertdialog').getByRole('button', { name: '确认' }).click()
  await expect(row(captains, '江边夜跑')).toBeHidden()
})

test('a captain can show the sessions of chosen members only, load earlier weeks, and is notified when somebody declines', async ({
  page,
}) => {
  test.slow()
  await openAppAs(page, 'captain', WEEK)
  await page.getByRole('button', { name: '日历视角：团队' }).click()
  await page.getByRole('menuitemcheckbox', { name: '自定义' }).click()
  const choice = page.getByRole('dialog', { name: '自定义分组' })
  await choice.getByRole('checkbox', { name: '何苗' }).check()
  await choice.getByRole('button', { name: '应用视角' }).click()
  // Only the chosen member is counted, however many are invited.
  await expect(row(page, '四桥长距离')).toContainText('1 人')

  await page.getByRole('button', { name: '怎么看' }).click()
  await page.getByRole('menuitemcheckbox', { name: '时间线' }).click()
  const thisWeek = page.getByRole('region', { name: '本周任务' })
  await expect(thisWeek).toContainText('四桥长距离')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await page.getByRole('button', { name: '再往前 4 周' }).click()
  // Four more weeks make eight, so the timeline began with four.
  await expect(page.getByText('已加载近 8 周至未来 2 周')).toBeVisible()
  await page.reload()
  // This region belongs to the timeline, so the chosen view has outlasted the reload.
  await expect(thisWeek).toBeVisible()

  const range = `dateFrom=${todayKey()}&dateTo=${shiftDateKey(todayKey(), 14)}`
  const { data } = await callAs(page, 'captain', 'GET', `/team/schedule/query?teamId=501&${range}`)
  // The last session in the answer, whatever the sample data contains. Its name and date are used
  // below instead of fixed ones.
  const next: TrainSet = data.teamTrainSets.at(-1)
  await callAs(page, 'hemiao', 'PUT', `/team/trainset/${next.id}/leave`)
  // The session has been moved since; the notice opens it on its new day.
  const moved = { ...next, date: shiftDateKey(next.date, 1) }
  // The whole session is sent back with only the date changed, one day later.
  await callAs(page, 'captain', 'PUT', `/team/schedule/trainset/${next.id}`, moved)
  await page.goto('/#/home')
  await page.getByRole('button', { name: /^消息/ }).click()
  // The session's name becomes part of a pattern, so characters such as brackets in it would have
  // a special meaning.
  await page
    .getByRole('dialog', { name: '通知' })
    .getByRole('button', { name: new RegExp(`何苗 ?不参加.*${next.details!.name}`) })
    .click()
  await expect(page.getByRole('dialog', { name: '训练计划详情' })).toContainText(next.details!.name!)
  await expect(page).toHaveURL(/groups\/501\/week/)
})

test('a member links their own run to the team’s session, in the team’s week', async ({ page }) => {
  await openAppAs(page, 'liangdong', WEEK)
  // The distance is only in the description and there is no `trainTask`. The run isn't linked by
  // itself then, and the member has something to link.
  await callAs(page, 'captain', 'POST', '/team/schedule/trainset', {
    teamId: 501,
    date: todayKey(),
    engagedUsers: [sampleId.liangdong],
    details: { activityType: 'RUN', name: '江边慢跑', description: '8 公里' },
  })
  const run = { activityType: 'RUN', name: '散步变跑步', distanceKm: 8, durationSeconds: 2900 }
  await callAs(page, 'liangdong', 'POST', '/statistic/train/manual', { ...run, date: `${todayKey()}T00:10` })
  // Session and run were both created behind the page's back; the reload fetches them at once.
  await page.reload()
  await page
    .getByRole('region', { name: '还没连到团队课的训练' })
    .getByRole('button', { name: /散步变跑步/ })
    .click()
  await page
    .getByRole('dialog', { name: '配对到计划' })
    .getByRole('button', { name: /江边慢跑/ })
    .click()
  // His preview within the session shows that the run now counts there.
  await expect(opened(page, /^江边慢跑/).getByRole('button', { name: '梁栋训练预览' })).toBeVisible(POLLED)
})

test('a new session is planned for the week that is shown, and can be copied into the captain’s own calendar', async ({
  page,
}) => {
  await openAppAs(page, 'captain', WEEK)
  await page.getByRole('button', { name: '下一周' }).click()
  await page.getByRole('button', { name: '发布任务', exact: true }).click()
  const form = page.getByRole('dialog', { name: '发布任务' })
  // `Number` drops leading zeros: a key ending in “-03-09” gives “3/9”, the way the form writes
  // it. Adding 7 days to this week's Monday gives the Monday of the week shown.
  const [, month, day] = shiftDateKey(mondayOf(todayKey()), 7).split('-').map(Number)
  await expect(form.getByRole('button', { name: `${month}/${day} 周一` }).first()).toBeVisible()
  await form.getByRole('button', { name: '8 公里', exact: true }).click()
  await form.getByLabel('名称').fill('周一慢跑')
  await form.getByRole('button', { name: /^发布给/ }).click()
  await page
    .getByRole('alertdialog', { name: '已发布，分享训练？' })
    .getByRole('button', { name: '暂不' })
    .click()
  await row(page, '周一慢跑').getByRole('button', { name: /^展开/ }).click()
  await opened(page, /^周一慢跑/)
    .getByRole('button', { name: /计划详情/ })
    .click()
  // Copying alone pastes nothing. The bar for it appears only in the calendar, which the next
  // checks make sure of.
  await page.getByRole('button', { name: '复制', exact: true }).click()

  const bar = page.getByRole('region', { name: '粘贴训练' })
  await expect(page.getByRole('button', { name: '去日历粘贴' })).toBeVisible()
  await expect(bar).toBeHidden()
  await page.getByRole('button', { name: '去日历粘贴' }).click()
  await bar.getByRole('button', { name: '粘贴' }).click()
  await expect(bar).toContainText('已贴到')
  // The prefix shows that the copy is the captain's own session and not the team's one in the same
  // calendar.
  await expect(page.locator('[data-session^="personal-plan"]').filter({ hasText: '周一慢跑' })).toBeVisible()
})

test('on a phone a team’s week opens at today’s session', async ({ page }) => {
  // Set before the app opens, so that it starts with the phone's layout.
  await page.setViewportSize({ width: 390, height: 844 })
  await openAppAs(page, 'captain')
  const session = { teamId: 501, date: todayKey(), details: { name: '桥下见', activityType: 'RUN' } }
  await callAs(page, 'captain', 'POST', '/team/schedule/trainset', session)
  // The session is created while another page is open, so it is already there when the week is
  // first shown.
  await page.goto(WEEK)
  await expect(row(page, '桥下见')).toBeInViewport()
  // The week may scroll to today's session, but not so far that the tabs leave the screen.
  await expect(page.getByRole('tab', { name: '计划' })).toBeInViewport()
})
