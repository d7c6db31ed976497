/*
 * Logs strength sessions under bad conditions: a reload, no network, a lost answer and a closed
 * app. A log that couldn't be delivered waits in the list that unsent finds, and the tests check
 * both that list and what the service has stored, through records or trainingOf. The order
 * matters: the network or the service is disturbed just before saving and restored afterwards, so
 * that sending again is left to the app.
 */
import type { Page } from '@playwright/test'
import type { StrengthRecord } from '../src/lib/api/strength.ts'
import { accessibilityFaultsOn, dayAgo, expect, openAppAs, test, trainingOf } from './support/journey.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const form = (page: Page) => page.getByRole('dialog', { name: '记力量与体能' })
const unsent = (page: Page) => page.getByRole('list', { name: '待上传的力量记录' })
const notice = (page: Page, text: string) => page.locator('[data-sonner-toast]').filter({ hasText: text })

/**
 * The heading shows that the tab's content is there, so callers can tap at once.
 */
async function openStrength(page: Page) {
  await page.getByRole('tab', { name: '力量' }).tap()
  await expect(page.getByRole('heading', { name: /^已排/ })).toBeVisible()
}
/**
 * Presses the plus button of one field; what names both the set and the quantity, as in “第 1 组
 * 重量”.
 */
async function more(page: Page, what: string, times = 1) {
  for (let press = 0; press < times; press++) await button(page, `${what} 增加`).tap()
}
/**
 * Asks the service directly, bypassing the page, so it shows what is stored and not what the page
 * believes.
 */
const records = async (page: Page): Promise<StrengthRecord[]> =>
  (await (await page.request.get('/api/strength/records')).json()).data

async function fillInSession(page: Page) {
  await form(page).getByRole('button', { name: /^7 / }).tap()
  await form(page).getByRole('button', { name: '45分' }).tap()
}

test('a planned strength session can be logged set by set, despite a reload and without a network', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  await openStrength(page)
  await button(page, '排一节').tap()
  await page.getByRole('searchbox', { name: '搜索动作' }).fill('深蹲')
  await button(page, '加入 杠铃深蹲').tap()
  // The search still filters for squats and would hide the next exercise, so it is emptied first.
  await page.getByRole('searchbox', { name: '搜索动作' }).fill('')
  await button(page, '加入 平板支撑').tap()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await button(page, '编辑本节 (2)').tap()
  await button(page, '应用到日历').tap()

  const session = page.locator('[data-plan-status]').filter({ hasText: '杠铃深蹲' }).first()
  await expect(session).toHaveAttribute('data-plan-status', 'today')
  await session.getByRole('button', { name: /^记录/ }).tap()
  await more(page, '第 1 组 重量', 5)
  await more(page, '第 1 组 次数')
  await button(page, '再加一组').tap()
  // A new set takes over the values of the one before. Five presses on the first set and one more
  // here lead to the 22.5 kg expected after the reload.
  await more(page, '第 2 组 重量')
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await page.reload()
  await expect(form(page).getByRole('button', { name: /^02/ })).toContainText('22.5 × 10')
  await button(page, '再加一组').tap()
  // Copied from the second set with 10 repetitions and reduced by one, this becomes the “22.5 kg ·
  // 9 次” looked for at the end.
  await button(page, '第 3 组 次数 减少').tap()
  await button(page, '下一个动作：平板支撑').tap()
  await more(page, '第 1 组 时长')

  await context.setOffline(true)
  await button(page, '填写整节课').tap()
  await fillInSession(page)
  await button(page, '保存记录').tap()
  await expect(notice(page, '恢复后会自动保存')).toBeVisible()
  await expect(form(page)).toBeHidden()
  // Three sets of squats and one of planks.
  await expect(unsent(page)).toContainText('4 组')
  // Nothing is tapped after this: the waiting log has to go out on its own.
  await context.setOffline(false)
  await expect(notice(page, '已保存')).toBeVisible()
  await expect(unsent(page)).toBeHidden()

  await openStrength(page)
  await expect(session).toHaveAttribute('data-plan-status', 'done')
  await button(page, /^力量 · 杠铃深蹲等 2 个动作 .* 4 组/).tap()
  const sets = page.locator('section').filter({ hasText: '实际完成的逐组记录' }).last()
  await sets.getByText('杠铃深蹲').first().tap()
  await expect(sets).toContainText('22.5 kg · 9 次')
  const today = await trainingOf(page, 'runner', dayAgo(0), dayAgo(0))
  // A single result shows that the repeated attempts didn't store the session twice.
  expect(today.trainResults).toHaveLength(1)
  expect(today.soloTrainSets.map(({ completionPercentage }) => completionPercentage)).toContain(100)
})

test('a strength log that is corrected after a lost answer is stored as a second one, and the runner is told', async ({
  page,
}) => {
  await openAppAs(page, 'newcomer', '/#/records')
  await page.getByRole('button', { name: '同意', exact: true }).tap()
  await openStrength(page)
  await button(page, '记一次').tap()
  await form(page).getByLabel('动作名称').fill('硬拉')
  await more(page, '第 1 组 重量', 2)
  await more(page, '第 1 组 次数')
  await form(page).getByLabel('课名').fill('下肢力量')
  await fillInSession(page)
  // The log reaches the service, but the answer is lost. With the status request refused as well,
  // the app can't find out that the log was stored, and keeps it as unsent.
  await page.request.post('/api/sample/cut', { data: { path: '/strength/log', times: 1 } })
  await page.request.post('/api/sample/refuse', { data: { path: '/strength/draft-status', status: 503 } })
  await button(page, '保存记录').tap()
  await expect(form(page)).toBeHidden()
  expect(await records(page)).toHaveLength(1)

  await unsent(page)
    .getByRole('button', { name: /^下肢力量/ })
    .tap()
  await more(page, '第 1 组 重量')
  // Ends the disturbances only after the log has been corrected, so the app learns about the first
  // copy when the second is already different.
  await page.request.post('/api/sample/behave')
  await button(page, '保存记录').tap()
  await expect(form(page)).toBeHidden()
  await expect(unsent(page)).toBeHidden()
  await expect(page.getByText('改之前的那条也存上了')).toBeVisible()
  const weights = (await records(page)).map(({ exercises }) => exercises[0]!.sets[0]!.weightKg)
  // Without a comparator, sort compares the numbers as text, which gives the right order for these
  // two values.
  expect(weights.sort()).toEqual([12.5, 15])
})

test('a strength log that couldn’t be sent before the app was closed is sent once, at the next start', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  await openStrength(page)
  await page.locator('[data-plan-status="missed"]').getByRole('button', { name: /^记录/ }).first().tap()
  await more(page, '第 1 组 次数')
  await context.setOffline(true)
  await fillInSession(page)
  await button(page, '保存记录').tap()
  // The planned session has more exercises than were done.
  for (let undone = 3; undone; undone--) {
    // Runs for 3, 2 and 1. Each deletion still leaves an exercise with an empty set, so the alert
    // stays until the third one is gone.
    await expect(form(page).getByRole('alert')).toHaveText('每组至少填一项完成量')
    await button(page, '删除动作').tap()
  }
  await button(page, '保存记录').tap()
  await expect(unsent(page)).toContainText('1 组')
  // Closed while offline, so the log can only survive in the storage of the browser context, which
  // the new tabs share.
  await page.close()

  // With a network again, two tabs are opened, and only one of them sends the log.
  await context.setOffline(false)
  const again = await context.newPage()
  const beside = await context.newPage()
  await Promise.all([again.goto('/'), beside.goto('/#/records')])
  // Sending happens in the background after the start, so the records are polled. The count of one
  // button below then shows that the second tab hasn't sent it too.
  await expect.poll(() => records(again)).toContainEqual(expect.objectContaining({ totalSets: 1 }))
  await expect(form(again)).toBeHidden()
  await openStrength(beside)
  await expect(beside.getByRole('button', { name: / 力量 · 1 组/ })).toHaveCount(1)
  await expect(unsent(beside)).toBeHidden()
})
