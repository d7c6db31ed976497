/*
 * Plans sessions and races by hand and follows them through the list and the calendar: adding,
 * renaming, copying, moving, undoing and deleting. The first three tests run once per screen size,
 * and the later ones use taps alone. Most begin with a new runner, so that exact counts of records
 * hold. Lost or refused answers are arranged through /api/sample before the press they should hit,
 * and callAs plays the part of a second device that changes the same data behind the page's back.
 */
import type { Page } from '@playwright/test'
import { mondayOf, shiftDateKey, todayKey } from '../src/lib/time.ts'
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
 * The desktop has no touch, where a tap would throw, so the tests run for both sizes use clicks.
 * The const assertion keeps each entry a pair of name and settings instead of an array of either.
 */
const SIZES = [
  ['phone', { viewport: { width: 390, height: 844 } }],
  ['desktop', { viewport: { width: 1280, height: 800 }, hasTouch: false }],
] as const

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name })
/**
 * Several notices can be on screen at once, so the text picks the one that is meant.
 */
const notice = (page: Page, text: string | RegExp) =>
  page.locator('[data-sonner-toast]').filter({ hasText: text })

/** Signs in a new runner, whose records contain only what the test adds. */
async function begin(page: Page) {
  await openAppAs(page, 'newcomer', '/#/records')
  await page.getByRole('button', { name: '同意', exact: true }).click()
}
async function add(page: Page, what: '添加计划' | '添加比赛') {
  await page.getByRole('button', { name: '录入', exact: true }).click()
  await page.getByRole('menuitem', { name: what }).click()
}

for (const [size, settings] of SIZES) {
  test.describe(`on a ${size}`, () => {
    // Inside the describe block the settings hold for this size alone and don't leak into the
    // other round of the loop.
    test.use(settings)

    test('intervals can be planned in eight presses, renamed, copied and deleted', async ({ page }) => {
      await begin(page)
      await add(page, '添加计划')
      const form = dialog(page, '安排训练')
      // With the two presses in add before and the one that submits the form after, these five
      // make the eight of the title.
      for (const choice of ['间歇', '设为 6 组', '1000', '慢跑', '1:30']) {
        await form.getByRole('button', { name: choice, exact: true }).first().click()
      }
      expect(await accessibilityFaultsOn(page)).toEqual([])
      await form.getByRole('button', { name: '安排训练' }).click()
      await expect(form).toBeHidden()
      // The six reps and the 1000 metres chosen above come back as one label, and the session
      // lands on today because no date was picked.
      const session = page.locator('[data-today]').getByRole('button', { name: /6×1000m/ })
      await expect(session).toBeVisible()

      // The last input is saved even if Enter follows at once.
      await session.click()
      await page.getByRole('button', { name: '编辑' }).click()
      const change = dialog(page, '编辑训练')
      await change.getByLabel('名称', { exact: true }).last().fill('周四间歇')
      await change.getByLabel('名称', { exact: true }).last().press('Enter')
      await expect(change).toBeHidden()
      const renamed = page.locator('[data-today]').getByRole('button', { name: /周四间歇/ })
      await renamed.click()

      await page.getByRole('button', { name: '复制' }).click()
      // dayAgo counts backwards, so -1 is tomorrow.
      await page.getByLabel('目标日期').fill(dayAgo(-1))
      // A lost answer doesn't lead to a second copy.
      await page.request.post('/api/sample/cut', {
        data: { path: '/schedule/trainset', method: 'POST', times: 1 },
      })
      await page.getByRole('button', { name: '粘贴' }).click()
      // Counts the records with this name on whichever day they are. Two means the original and
      // one copy, so a copy made by a repeated request would show up as a third.
      const copies = page.locator('[data-record^="personal-plan"]').filter({ hasText: '周四间歇' })
      await expect(copies).toHaveCount(2)
      await page.getByRole('button', { name: '撤销' }).click()
      await expect(copies).toHaveCount(1)
      await page.getByRole('button', { name: '关闭' }).first().click()

      await renamed.click()
      await page.getByRole('button', { name: '删除' }).click()
      await page.getByRole('alertdialog').getByRole('button', { name: '确认' }).click()
      // Zero here also shows that the undo left no copy behind on the other day.
      await expect(copies).toHaveCount(0)
    })

    test('a strength session is planned from the library, and Escape asks before discarding it', async ({
      page,
    }) => {
      await begin(page)
      await add(page, '添加计划')
      const form = dialog(page, '安排训练')
      await form.getByRole('button', { name: '力量训练' }).click()
      await expect(form.getByText('先添加动作')).toBeVisible()
      await form.getByRole('button', { name: '添加动作' }).click()
      // The library opens on top of the form, so two dialogs exist at this point and the last one
      // is the library.
      const library = page.getByRole('dialog').last()
      await library.getByRole('searchbox').fill('深蹲')
      await library
        .getByRole('button', { name: /杠铃深蹲/ })
        .first()
        .click()
      await library.getByRole('button', { name: '加入本节' }).click()
      await library.getByRole('button', { name: '返回训练' }).click()
      await expect(form.getByRole('heading', { name: '杠铃深蹲', exact: true })).toBeVisible()

      // The form holds an exercise by now, so closing it would lose something. Choosing to go on
      // has to bring back the same form with the exercise still in it, which the next steps then
      // submit.
      await page.keyboard.press('Escape')
      const question = page.getByRole('alertdialog', { name: '放弃这次修改？' })
      await question.getByRole('button', { name: '继续编辑' }).click()
      await form.getByRole('button', { name: '安排训练' }).click()
      await expect(page.locator('[data-today]')).toContainText('杠铃深蹲')
    })

    test('a new race appears in the list and in the calendar, which shows how many days are left', async ({
      page,
    }) => {
      await begin(page)
      await add(page, '添加比赛')
      const form = dialog(page, '添加比赛')
      await form.getByLabel('比赛名称').fill('西湖半马')
      // Five days ahead, which is the number that the notice and the calendar have to show below.
      await form.getByLabel('比赛日期').fill(dayAgo(-5))
      await form.getByRole('button', { name: '半程马拉松' }).click()
      await form.getByRole('button', { name: '保存' }).click()
      await expect(form).toBeHidden()
      await expect(notice(page, '西湖半马已存好，还有 5 天')).toBeVisible()
      await expect(page.getByText('西湖半马', { exact: true })).toBeVisible()
      await page.getByRole('tab', { name: '日历' }).click()
      const next = page.getByRole('button', { name: /西湖半马.*还有 ?5 ?天/ })
      await expect(next).toBeVisible()

      // A race today comes first until it is run.
      const { data: profile } = await callAs(page, 'newcomer', 'GET', '/ai/athlete-profile')
      const dawn = { goalId: 'dawn', planRace: true, targetRaceDate: todayKey(), raceType: '5 公里' }
      // The profile is written back as a whole, so the races it already has are carried along;
      // sending the new one alone would drop the half marathon that the last step looks for.
      const raceGoals = [...profile.raceGoals, dawn]
      await callAs(page, 'newcomer', 'PUT', '/ai/athlete-profile', { ...profile, raceGoals })
      await page.reload()
      await expect(page.getByRole('button', { name: /5 公里.*就是今天/ })).toBeVisible()
      // A run today over the race's own distance, 5 km in 1500 seconds or 5:00 per km, lets
      // today's race count as run. The half marathon then becomes the next race again.
      const run = { date: `${todayKey()}T07:00`, activityType: 'RUN', distanceKm: 5, durationSeconds: 1500 }
      await callAs(page, 'newcomer', 'POST', '/statistic/train/manual', run)
      await page.reload()
      await expect(next).toBeVisible()
    })
  })
}

test('next week can be planned on a phone, and a session can be moved to another day and back', async ({
  page,
}) => {
  await begin(page)
  await page.getByRole('tab', { name: '日历' }).tap()
  await page.getByRole('button', { name: '往后七天' }).tap()
  // The Monday of next week, whatever today is: seven days ahead always falls into that week. The
  // offsets below run from 0 for Monday to 6 for Sunday.
  const monday = mondayOf(dayAgo(-7))
  const day = (weekday: number) => page.locator(`[data-day="${shiftDateKey(monday, weekday)}"]`)
  const form = dialog(page, '安排训练')
  // The two amounts are on the first and last day of the week, and their sum, 8 + 25 = 33 km, is
  // what the week's total has to show.
  for (const [weekday, amount] of [
    [0, '8 公里'],
    [6, '25 公里'],
  ] as const) {
    await day(weekday)
      .getByRole('button', { name: /添加计划$/ })
      .tap()
    // Without an amount there is nothing to plan, so the button has to stay disabled until one is
    // chosen.
    await expect(form.getByRole('button', { name: '安排训练' })).toBeDisabled()
    await form.getByRole('button', { name: amount, exact: true }).tap()
    await form.getByRole('button', { name: '安排训练' }).tap()
    await expect(form).toBeHidden()
  }
  await expect(page.getByRole('button', { name: '查看 33 公里计划' })).toBeVisible()

  await day(6).getByRole('button', { name: /展开$/ }).tap()
  await day(6).locator('[data-session]').tap()
  const moves = page.getByRole('group', { name: '挪到' }).getByRole('button')
  // Seven days less the one the session is on already.
  await expect(moves).toHaveCount(6)
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await moves.filter({ hasText: '周六' }).tap()
  await expect(notice(page, '挪好了')).toBeVisible()
  await expect(day(5)).toContainText('25 公里')
  // Checking both days tells a move from a copy: the session has to appear on Saturday and be gone
  // from Sunday.
  await expect(day(6)).toContainText('未安排')
  await page.getByRole('button', { name: '撤销', exact: true }).tap()
  await expect(day(6)).toContainText('25 公里')
  await expect(day(5)).toContainText('未安排')

  // If another device has moved the session since then, the undo leaves it there.
  await day(6).locator('[data-session]').tap()
  await moves.filter({ hasText: '周六' }).tap()
  await expect(day(5)).toContainText('25 公里')
  const saturday = shiftDateKey(monday, 5)
  // The same day as start and end limits the answer to Saturday, where the moved session is the
  // only one.
  const [moved] = (await trainingOf(page, 'newcomer', saturday, saturday)).soloTrainSets
  const friday = { ...moved, date: shiftDateKey(monday, 4) }
  // The page isn't told of this change, so its undo still assumes that the session is on Saturday.
  await callAs(page, 'newcomer', 'PUT', `/schedule/trainset/${moved!.id}`, friday)
  await page.getByRole('button', { name: '撤销', exact: true }).tap()
  await expect(notice(page, '撤销不了')).toBeVisible()
  // The server is asked, not the page: the session has to be on Friday still, neither back on
  // Sunday nor doubled.
  expect((await trainingOf(page, 'newcomer', friday.date, friday.date)).soloTrainSets).toHaveLength(1)
})

test('sending a session to the watch works at the second attempt if the first one fails', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  const session = page.locator('[data-record^="personal-plan"]').filter({ hasText: '恢复跑' }).first()
  await session.click()
  // Just one request is refused, so the second press of the same button meets a working server.
  await page.request.post('/api/sample/refuse', {
    data: { path: '/coros/*', method: 'POST', status: 503, times: 1 },
  })
  await page.getByRole('button', { name: '发到高驰' }).click()
  // There may be other sessions on the same day.
  const send = dialog(page, '导入高驰手表')
    .getByRole('listitem')
    .filter({ hasText: '恢复跑' })
    .getByRole('button', { name: '导入', exact: true })
  await send.click()
  await expect(notice(page, /启动导入失败|升级/)).toBeVisible()
  // The locator is looked up again here, so the button has to be back under its old name and
  // enabled after the failure.
  await send.click()
  await expect(dialog(page, '导入高驰手表').getByText('已导入')).toBeVisible()
})
