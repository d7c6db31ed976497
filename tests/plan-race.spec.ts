/*
 * Drives the plan page in a browser and checks what it says about the race: the countdown, the
 * paces, the coach's strategy, the record of changed days and the offer of a new plan once the
 * race has moved. Each test signs in through openAppAs and then finds elements by role and
 * accessible name, so a changed label breaks a test just as a changed behaviour does. Settings
 * posted to /api/sample steer the coach and the plan maker, and have to be in place before the
 * press that uses them. Accessibility is checked again in each newly opened state, because a scan
 * covers just what is on screen.
 */
import type { Page } from '@playwright/test'
import { monthDayLabel, shiftDateKey } from '../src/lib/time.ts'
import { accessibilityFaultsOn, expect, openAppAs, test } from './support/journey.ts'

/**
 * A string matches a part of the name, while a regular expression can pin its start or end. More
 * than one match makes the tap fail instead of picking a button.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).tap()
const sheet = (page: Page, name: string | RegExp) => page.getByRole('dialog', { name })
const close = (page: Page) => page.getByRole('dialog').getByRole('button', { name: '关闭' }).tap()

test('the plan shows the days until the race and the paces to run it at; the coach’s race strategy is saved, but isn’t listed as a conversation', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/plan')
  await press(page, /全程马拉松.*还有 \d+ 天/)
  await expect(sheet(page, /^全程马拉松/)).toContainText(/第 \d+ 周 \/ 共 18 周.*3:05:00/)
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await close(page)

  await page.getByRole('tab', { name: '比赛与配速' }).tap()
  await press(page, /^目标成绩/)
  await expect(sheet(page, '分段配速').getByRole('listitem').last()).toContainText('3:05:00 完赛')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await close(page)

  const strategy = page.getByRole('region', { name: 'AI 动态比赛日策略' })
  // The request goes past the page straight to the server, so it has to be awaited before the
  // coach is asked; otherwise the answer could start under the earlier setting.
  const tellCoach = (data: object) => page.request.post('/api/sample/coach', { data })
  await tellCoach({ pace: 0, waitsAfter: '分四段跑' })
  await press(page, '让 Orv 教练分析比赛策略')
  await expect(strategy.getByRole('status')).toBeVisible()
  await expect(strategy).toContainText('分四段跑')
  await press(page, '停止')
  await tellCoach({ waitsAfter: '' })
  // No name is given here, so this step also requires that the stopped strategy leaves a single
  // button in its region.
  await strategy.getByRole('button').tap()
  await expect(strategy).toContainText('刚刚 · 基于已练')
  // The reload drops what the page holds in memory. The goto alone would change just the hash and
  // keep the old document, and the strategy could then still be there without having been saved.
  await page.reload()
  await page.goto('/#/plan')
  await page.getByRole('tab', { name: '比赛与配速' }).tap()
  await expect(strategy).toContainText('分四段跑')
  expect(await accessibilityFaultsOn(page)).toEqual([])

  // The strategy is for the race, so it stays when the next block is made.
  await page.request.post('/api/sample/plans', { data: { pace: 0 } })
  await page.getByRole('tab', { name: '本周课表' }).tap()
  await press(page, /生成下一阶段/)
  await press(page, '继续生成')
  await expect(page.getByText('已排 1–18 周')).toBeVisible()
  await page.getByRole('tab', { name: '比赛与配速' }).tap()
  await expect(strategy).toContainText('分四段跑')

  // Searching the raw text of the answer finds the strategy's title in whichever field it might
  // turn up.
  const listed = await (await page.request.get('/api/langchain/conversations')).text()
  expect(listed).not.toContain('比赛日策略')
})

test('a day whose session was changed is in the list of changes, and opens with the current session', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/plan')
  const changed = page.getByRole('button', { name: /^已调 \d 天$/ })
  const earlier = page.getByRole('button', { name: '上一周' })
  // isVisible in the loop answers at once without waiting, so the page has to be loaded first;
  // otherwise the loop would go back past weeks that just hadn't been drawn yet.
  await expect(earlier).toBeEnabled()
  while (!(await changed.isVisible())) await earlier.tap()
  await changed.tap()
  const record = sheet(page, '调整记录')
  const day = record.getByRole('button', { name: /公里$/ }).first()
  await expect(day.getByRole('deletion')).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await day.tap()
  // The next line asks for a dialog without a name, which would match two if the record were still
  // open.
  await expect(record).toHaveCount(0)
  await expect(page.getByRole('dialog')).toContainText('日历里改的')
})

test('from a plan, a runner can open the beginners’ course, the table of paces and the strength training', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/plan')
  await press(page, '看看')
  const course = sheet(page, '新手训练课')
  await press(page, '下一节：轻松跑')
  await expect(course.getByRole('heading', { name: '轻松跑' })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await close(page)
  await expect(page.getByRole('button', { name: '新手训练课 →' })).toBeVisible()

  await page.getByRole('tab', { name: '比赛与配速' }).tap()
  await press(page, /^有氧基础，4'/)
  // The sheet marks one row as current, and it has to be the row of the pace that was tapped.
  await expect(sheet(page, '配速对照').locator('[aria-current]')).toContainText('有氧基础')
  await close(page)
  await press(page, /^力量 \d+ 次/)
  await expect(sheet(page, '力量')).toContainText('个动作')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await press(page, '整节课 ›')
  await expect(page.getByRole('dialog')).toContainText('力量')
})

test('once the marathon is moved in the calendar, its plan offers a new one for that day, and says so before the next weeks are made', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/calendar')
  const race = page.getByRole('button', { name: /春季马拉松.*还有/ })
  const form = sheet(page, /比赛/)
  // Works from the calendar as well as from the plan, since it first switches to the calendar, and
  // it ends on the plan. Waiting for the form to close keeps the switch from overtaking the save.
  async function moveTo(date: string) {
    await page.getByRole('button', { name: '活日历' }).tap()
    await race.tap()
    await form.getByLabel('比赛日期').fill(date)
    await form.getByRole('button', { name: '保存' }).tap()
    await expect(form).toBeHidden()
    await page.getByRole('button', { name: '周期课表' }).tap()
  }
  const { data } = await (await page.request.get('/api/ai/plan-skeletons')).json()
  const raceDay: string = data[0].raceDate
  const moved = page.getByText(/^这份课表按 .+的比赛排；档案里的全程马拉松在 .+。/)

  await moveTo(shiftDateKey(raceDay, 14))
  await expect(moved).toContainText('起可以重新制定')
  await press(page, /生成下一阶段/)
  const question = page.getByRole('alertdialog', { name: '生成下一阶段？' })
  await expect(question).toContainText(/档案里的全程马拉松.*还没结束/)
  // Cancelling leaves the plan as it was, so the second move is compared with the same race day as
  // the first.
  await question.getByRole('button', { name: '取消' }).tap()

  // Counted from the plan's race day, not from the date set last: the race jumps from 14 days
  // after it to 7 days before it.
  const sooner = shiftDateKey(raceDay, -7)
  await moveTo(sooner)
  await expect(moved).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await press(page, '重新制定')
  await expect(page.getByText(monthDayLabel(sooner))).toBeVisible()
  await expect(page.getByText('3:05:00').first()).toBeVisible()
  // Leaves without a request, so the old plan is still there and the note can disappear once the
  // race is back on its day.
  await press(page, '返回课表')

  await moveTo(raceDay)
  await expect(page.getByRole('button', { name: /全程马拉松.*还有 \d+ 天/ })).toBeVisible()
  await expect(moved).toBeHidden()
})
