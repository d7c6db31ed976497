/*
 * Follows planned sessions through the calendar: proposals that are confirmed, edited or
 * withdrawn, reps that are removed and restored, notes, easier suggestions, and a week replaced by
 * the coach. The tests tap through the page, then read the stored sessions back by request to
 * prove that both agree. Undo is checked by comparing a snapshot from before the change with the
 * state after it. Small locator helpers find days by their date key, and because locators are
 * resolved anew at each use, they stay valid while the calendar redraws.
 */
import type { Page } from '@playwright/test'
import { daysBetween, mondayOf, shiftDateKey, todayKey } from '../src/lib/time.ts'
import {
  accessibilityFaultsOn,
  callAs,
  dayAgo,
  expect,
  openAppAs,
  test,
  trainingOf,
} from './support/journey.ts'

/**
 * A string matches part of a button's name, so it must fit just one button on the page or the tap
 * fails. Tapping needs a browser context with touch.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).tap()
const day = (page: Page, date: string) => page.locator(`[data-day="${date}"]`)
const notice = (page: Page, text: string | RegExp) =>
  page.locator('[data-sonner-toast]').filter({ hasText: text })
/**
 * The number of days is left open, because it changes as sessions are confirmed.
 */
const waiting = (page: Page) => page.getByRole('region', { name: /^待确认 \d+ 天$/ })

/** A closed day may only show an easier session that the coach suggests. */
async function unfold(page: Page, date: string) {
  // A day that is already open has no such button and is left alone. The count doesn't wait, so
  // the day must be on the page before this is called.
  const closed = day(page, date).getByRole('button', { name: /，展开$/ })
  // Tapped on the left, where no other button lies over it
  if (await closed.count()) await closed.tap({ position: { x: 20, y: 20 } })
}
/** The runner's own sessions of the next three weeks, as they are in the calendar */
async function planned(page: Page) {
  const { soloTrainSets } = await trainingOf(page, 'runner', dayAgo(0), dayAgo(-21))
  return soloTrainSets.map(({ id, date, details }) => ({ id, date, name: details!.name!, details }))
}
/**
 * Ids are left out, so a session that is restored under a new id still counts as the same. Sorting
 * makes the order of the answer irrelevant.
 */
const textsOf = (sessions: { date: string; name: string }[]) =>
  sessions.map(({ date, name }) => `${date} ${name}`).sort()

test('in the calendar, a runner confirms a week of a plan and undoes that, confirms one edited session, and withdraws the rest', async ({
  page,
}) => {
  await openAppAs(page, 'weilai')
  await callAs(page, 'weilai', 'POST', '/sample/plans', { pace: 0 })
  const raceDate = shiftDateKey(todayKey(), 70)
  const wanted = { startDate: todayKey(), raceDate, raceProject: '半程马拉松', weeklyTrainableDays: 7 }
  await callAs(page, 'weilai', 'POST', '/ai/plan-skeletons/jobs', wanted)
  await page.goto('/#/plan')
  await press(page, /^放进日历/)
  await press(page, /^去日历确认/)

  // The plan may begin with a day of rest.
  const isProposed = page.getByRole('button', { name: /^待确认/ }).or(page.getByText(/^待确认 ·/))
  const firstDay = page.locator('[data-day]').filter({ has: isProposed }).first()
  // The date is read once and used from here on. The locator for the first proposed day would move
  // to a later day as soon as this one is confirmed.
  const date = (await firstDay.getAttribute('data-day'))!
  await unfold(page, date)
  const proposal = day(page, date)
    .getByRole('button', { name: /^待确认/ })
    .first()
  await expect(proposal).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  // The heading is kept to show that undoing brings back the same waiting days as before.
  const title = (await waiting(page).getByRole('heading').textContent())!
  // The undo must keep a session that was added on another device meanwhile.
  const written = { date, details: { name: '手机上加的', activityType: 'RUN' } }
  // It is put on the very day that is about to be confirmed, where an undo that clears whole days
  // would delete it.
  await callAs(page, 'weilai', 'POST', '/schedule/trainset', written)
  await press(page, /^确认这一周/)
  await page.getByRole('alertdialog').getByRole('button', { name: '确认这一周' }).tap()
  await expect(day(page, date).getByRole('button', { name: /^计划/ }).first()).toBeVisible()
  await expect(proposal).toBeHidden()
  // The undo button is looked up inside this notice, as the region of waiting days has a button of
  // the same name.
  await notice(page, /^已确认 \d+ 节课/)
    .getByRole('button', { name: '撤销' })
    .tap()
  await expect(proposal).toBeVisible()
  await expect(waiting(page).getByRole('heading')).toHaveText(title)
  // If the undo left a confirmed session behind in these days, its name would show up beside the
  // one from the phone.
  const { soloTrainSets } = await trainingOf(page, 'weilai', date, shiftDateKey(date, 7))
  expect(soloTrainSets.map(({ details }) => details!.name)).toEqual(['手机上加的'])

  // One session is edited before it is confirmed.
  await proposal.tap()
  await page.getByRole('dialog').getByRole('button', { name: '编辑' }).tap()
  const form = page.getByRole('dialog', { name: '编辑训练' })
  await form.getByLabel('名称', { exact: true }).last().fill('江边慢跑')
  await form.getByRole('button', { name: '保存' }).tap()
  await expect(form).toBeHidden()
  await expect(proposal).toContainText('江边慢跑')
  // The request arrives, but its answer is lost.
  const lost = { path: '/ai/plan-proposals/*/confirm', method: 'POST', times: 1 }
  // The cut applies to one request, so a repeated one gets its answer. The checks below must each
  // find a single element, so a session confirmed twice would fail them.
  await page.request.post('/api/sample/cut', { data: lost })
  await day(page, date)
    .getByRole('button', { name: /^确认 待确认.*江边慢跑/ })
    .tap()
  await expect(notice(page, '已排入日历')).toBeVisible()
  await expect(day(page, date).getByRole('button', { name: /^计划.*江边慢跑/ })).toBeVisible()

  // If Playwright scrolled up to the button, the header would reappear and cover it.
  await page.evaluate(() => scrollTo(0, 0))
  await waiting(page).getByRole('button', { name: '撤销' }).tap()
  // Withdrawing takes two taps, and the second button names the number of days concerned.
  await waiting(page)
    .getByRole('button', { name: /^确认撤销 \d+ 天$/ })
    .tap()
  await expect(waiting(page)).toBeHidden()
  // The confirmed session is no longer a proposal, so withdrawing the rest must leave it in place.
  await expect(day(page, date)).toContainText('江边慢跑')
})

test('a rep that is removed in the calendar is also removed from the plan, and restoring the session in the plan restores it in the calendar', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  // Date keys are in year-month-day form and sort as text, so the comparison picks days after
  // today. Today's session is left out.
  const { date, name } = (await planned(page)).find(
    (one) => one.date > todayKey() && one.details?.planKeySession && / × /.test(one.name),
  )!
  // From a name such as 6 × 800 米 this takes 6, so the calendar must show 5 × after one rep is
  // removed.
  const count = Number(/(\d+) × /.exec(name)![1])
  // Counting from Monday to Monday gives the number of calendar weeks to page through. On a
  // Wednesday, a session on Thursday gives 0 and one on the following Tuesday gives 7 / 7 = 1,
  // though it is only six days away.
  const weeks = daysBetween(mondayOf(todayKey()), mondayOf(date)) / 7
  await page.getByRole('tab', { name: '课表日历' }).tap()
  for (let week = 0; week < weeks; week += 1) await press(page, '往后七天')
  // Waits until the day is drawn, open or closed, because unfolding checks just once whether it is
  // closed.
  await day(page, date)
    .getByRole('button', { name: /，(展开|收起)$/ })
    .waitFor()
  await unfold(page, date)
  await expect(day(page, date)).toContainText(`${count} × `)
  await day(page, date)
    .getByRole('button', { name: /^计划.* × / })
    .tap()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await press(page, '少一组')
  await expect(notice(page, `改成 ${count - 1} 组了`)).toBeVisible()
  await expect(day(page, date)).toContainText(`${count - 1} × `)

  await press(page, '周期课表')
  // The plan page opens at the current week, so the same number of weeks is paged through again.
  for (let week = 0; week < weeks; week += 1) await press(page, '下一周')
  await expect(day(page, date)).toContainText(`${count - 1} ×`)
  await day(page, date).getByRole('button').first().tap()
  await press(page, '恢复原版')
  await expect(notice(page, '已还原')).toBeVisible()
  // The dialog has to be gone before the next tap, or it could cover the button that leads back to
  // the calendar.
  await expect(page.getByRole('dialog')).toBeHidden()
  await press(page, '活日历')
  // The calendar has been left and opened again, so the day may be closed once more.
  await unfold(page, date)
  await expect(day(page, date)).toContainText(`${count} × `)
})

test('a runner’s note on a planned session is shown beside the coach’s reasons, and doesn’t count as a change of the plan', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  const { date } = (await planned(page)).find((one) => one.date > todayKey() && one.name === '长距离')!
  await page.getByRole('tab', { name: '课表日历' }).tap()
  const weeks = daysBetween(mondayOf(todayKey()), mondayOf(date)) / 7
  for (let week = 0; week < weeks; week += 1) await press(page, '往后七天')
  await day(page, date)
    .getByRole('button', { name: /，(展开|收起)$/ })
    .waitFor()
  await unfold(page, date)
  // This locator is used again after the edit, when it finds the redrawn button.
  const session = day(page, date).getByRole('button', { name: /^计划.*长距离/ })
  await session.tap()
  await press(page, '去日历编辑/删除')
  await page.getByRole('button', { name: '编辑', exact: true }).tap()
  const form = page.getByRole('dialog', { name: '编辑训练' })
  await form.getByLabel('说明').fill('南门集合，带水')
  await form.getByRole('button', { name: '保存' }).tap()
  await expect(form).toBeHidden()

  await session.tap()
  const sheet = page.getByRole('dialog', { name: '长距离' })
  await expect(sheet).toContainText('南门集合，带水')
  await expect(sheet.getByRole('region', { name: '教练的思路' })).not.toContainText('南门集合')
  // A region that doesn't exist counts as hidden. The note was found in the sheet above, so the
  // sheet has its content by now.
  await expect(sheet.getByRole('region', { name: '改动' })).toBeHidden()
})

test('easier sessions are suggested, accepted and undone', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/records')
  // The runner's own names come back, too.
  for (const { id, date, name, details } of await planned(page)) {
    // The other details are sent along unchanged, so that the name is all that differs. An undo
    // that rebuilt sessions from the plan would lose these names.
    const renamed = { date, details: { ...details, name: `和小李跑${name}` } }
    if (details!.planKeySession) await callAs(page, 'runner', 'PUT', `/schedule/trainset/${id}`, renamed)
  }
  // The names were changed by request, so the open page doesn't show them until it is loaded
  // again.
  await page.reload()
  const before = textsOf(await planned(page))
  await page.getByRole('tab', { name: '课表日历' }).tap()
  const bar = page.getByRole('region', { name: '课表自适应微调提醒' })
  const changed = page.getByRole('button', { name: /^微调：/ }).first()
  const generate = bar.getByRole('button', { name: '生成微调建议' })
  // Either the button or a suggestion may come first. Taking the first match keeps the check from
  // failing when both are there.
  await expect(generate.or(changed).first()).toBeVisible()
  // If today's session should be easier, the suggestions are there already.
  if (await generate.isVisible()) await generate.tap()
  // Until the runner decides, the planned session can still be read.
  const date = await page.locator('[data-day]').filter({ has: changed }).first().getAttribute('data-day')
  await unfold(page, date!)
  await expect(day(page, date!).getByRole('button', { name: /^计划/ }).first()).toBeVisible()
  await changed.tap()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await page.getByRole('dialog', { name: '微调建议' }).getByRole('button', { name: /^接受/ }).tap()
  const done = notice(page, '已同步日历与课表')
  await expect(done).toBeVisible()
  await expect(bar).toBeHidden()
  // The sessions are fetched once, without retrying, so the notice above must be awaited first.
  // The same holds for the comparison after the undo.
  expect(textsOf(await planned(page))).not.toEqual(before)
  await done.getByRole('button', { name: '撤销' }).tap()
  await expect(notice(page, '已恢复，课表同步更新')).toBeVisible()
  expect(textsOf(await planned(page))).toEqual(before)
})

test('the coach’s new week replaces the plan’s, the plan page restores it, and once the plan is deleted, only the runner’s own race is left', async ({
  page,
}) => {
  await openAppAs(page, 'veteran')
  const call = (method: string, path: string, data?: unknown) => callAs(page, 'veteran', method, path, data)
  // Starting next Monday gives a full week that lies ahead, whatever day it is today.
  const monday = shiftDateKey(mondayOf(todayKey()), 7)
  const sunday = shiftDateKey(monday, 6)
  // 7 × 5 + 6 = 41 days after the first Monday is the Sunday of the sixth week.
  const raceDate = shiftDateKey(monday, 7 * 5 + 6)
  const wanted = { startDate: monday, raceDate, raceProject: '半程马拉松', weeklyTrainableDays: 7 }
  await call('POST', '/sample/plans', { pace: 0 })
  await call('POST', '/ai/plan-skeletons/jobs', wanted)
  const plans = async () => (await call('GET', '/ai/plan-skeletons')).data as { id: number }[]
  // The plan may be listed some time after the request for it returns, so the list is asked
  // repeatedly.
  await expect.poll(async () => (await plans()).length).toBe(1)
  await call('POST', `/ai/generated-plans/${(await plans())[0]!.id}/apply`)
  // One race falls in the week that the coach will replace, the other on the last day of the plan.
  // Both belong to the runner's profile and must outlive the plan.
  for (const [id, date] of [
    ['tune-up', sunday],
    ['main', raceDate],
  ])
    await call('PUT', `/ai/athlete-profile/races/${id}`, {
      planRace: true,
      targetRaceName: `比赛 ${id}`,
      targetRaceDate: date,
      distanceKm: 10,
    })
  // Reads the first week unless a later end is given. The last check passes the race date to cover
  // the whole plan.
  const week = async (to = sunday) => {
    const { soloTrainSets } = await trainingOf(page, 'veteran', monday, to)
    return soloTrainSets.map(({ date, details }) => `${date} ${details!.name}`).sort()
  }
  const before = await week()

  await page.request.post('/api/sample/coach', { data: { pace: 0, mayRead: true } })
  await page.request.post('/api/sample/coach-conversation', { data: { questions: ['帮我排一周'] } })
  await page.goto('/#/ai')
  await press(page, '重新排')
  await press(page, '应用到课表')
  await page.getByRole('alertdialog').getByRole('button', { name: '应用到课表' }).tap()
  await expect(page.getByRole('article').last()).toContainText('已应用')
  const race = `${sunday} 比赛 tune-up`
  // The race must be the sole entry on its Sunday: the new week may neither remove it nor add a
  // session beside it.
  expect((await week()).filter((text) => text.startsWith(sunday))).toEqual([race])

  await page.goto('/#/plan')
  // One digit is enough, as a week has no more than seven days to change.
  await press(page, /^已调 \d 天$/)
  await press(page, '恢复原版')
  await expect(notice(page, '已还原')).toBeVisible()
  expect(await week()).toEqual(before)

  await page.getByRole('dialog', { name: '调整记录' }).getByRole('button', { name: '关闭' }).tap()
  await press(page, /^切换备战档案/)
  await press(page, /^更多操作：.*半程马拉松/)
  await page.getByRole('menuitem', { name: /^删除/ }).tap()
  await press(page, '确认删除')
  await expect(notice(page, /^已删除/)).toBeVisible()
  // Reading up to the race date would reveal any session of the deleted plan that stayed behind in
  // a later week.
  expect(await week(raceDate)).toEqual([race, `${raceDate} 比赛 main`])
})
