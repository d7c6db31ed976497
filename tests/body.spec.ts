/*
 * Follows a runner's check-in and injuries from the form to the places that show them. Most steps
 * go through press and notice, which find a button by its exact name and a toast by its text. Two
 * tests cut the network in the middle, to see that a failed save neither loses answers nor shows a
 * switch as on, and then repeat the same step online.
 */
import type { Page } from '@playwright/test'
import { accessibilityFaultsOn, expect, openAppAs, test } from './support/journey.ts'

/**
 * Several toasts may be on the page at once, so the text picks the right one.
 */
const notice = (page: Page, text: string) => page.locator('[data-sonner-toast]').filter({ hasText: text })
/**
 * Without exact, a short name such as 累 would match every button whose name contains it, and the
 * click would fail if there were several.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

test('a check-in takes four presses', async ({ page }) => {
  await openAppAs(page, 'runner')
  await page.getByRole('tab', { name: '身体' }).click()
  await press(page, '状态管理')
  await press(page, '很好')
  await press(page, '保存状态')
  await expect(notice(page, '记下了')).toBeVisible()
  await expect(page.getByRole('tabpanel')).toContainText('刚刚打卡 很好')
})

test('a runner who checks in as injured is asked where it hurts, and saves the check-in and the injury together', async ({
  page,
}) => {
  await openAppAs(page, 'veteran')
  await press(page, '状态管理')
  await press(page, '有伤在身')
  await press(page, '右膝')
  await press(page, '停练')
  await press(page, '保存状态')
  // An injury that was entered today counts as day 1, not day 0. The check-in and the injury
  // appear after a single press on save.
  await expect(page.getByRole('button', { name: /^停练.*右膝.*第 1 天/ })).toBeVisible()
  await expect(page.getByRole('region', { name: '身体状态' })).toContainText('刚刚打卡 有伤在身')
})

test('a check-in that fails without a network keeps every answer', async ({ page, context }) => {
  await openAppAs(page, 'runner')
  await page.getByRole('tab', { name: '身体' }).click()
  await expect(page.getByRole('img', { name: /^体力 \d+ ± \d+ \/ 100，把握区间/ })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await press(page, '状态管理')
  const form = page.getByRole('dialog', { name: '今天身体怎么样' })
  await press(page, '累')
  await press(page, '昨晚没睡好')
  await form.getByRole('slider').fill('4')
  await press(page, '加重')
  await form.getByRole('textbox').fill('加班到两点')
  expect(await accessibilityFaultsOn(page)).toEqual([])

  // The network goes only now, when the form is filled in, so that saving is the step that fails.
  await context.setOffline(true)
  await press(page, '保存状态')
  await expect(notice(page, '网络不可用')).toBeVisible()
  // Closing a form with unsaved answers asks first. 继续编辑 must lead back to the same form with its
  // text intact.
  await form.getByRole('button', { name: '关闭' }).click()
  await press(page, '继续编辑')
  await expect(form.getByRole('textbox')).toHaveValue('加班到两点')

  await context.setOffline(false)
  await press(page, '保存状态')
  await expect(form).toBeHidden()
  await expect(page.getByRole('tabpanel')).toContainText('刚刚打卡 累')
  // The 4 from the slider and the chosen trend arrive together as 疼痛 4 分 · 加重.
  await expect(page.getByRole('region', { name: '伤势' })).toContainText('疼痛 4 分 · 加重')
  const { data } = await (await page.request.get('/api/status/me')).json()
  // The note joins the reason that was picked with the text that was typed, in this order, with a
  // full-width semicolon between them.
  expect(data.checkin.note).toBe('昨晚没睡好；加班到两点')
})

test('a runner can share injuries with another team, and stop sharing them with it', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner')
  await page.getByRole('tab', { name: '身体' }).click()
  // Only the end of the name is compared, because the text of this button changes with the
  // audience that it lists.
  const audience = page.getByRole('button', { name: /谁能看到$/ })
  await expect(audience).toContainText('每一晚的数、伤病详情：江湾跑团')
  await audience.click()
  const panel = page.getByRole('dialog', { name: '谁能看到我的身体状况' })
  const team = panel.getByRole('switch', { name: '周三夜跑看伤病详情' })
  await expect(team).not.toBeChecked()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await context.setOffline(true)
  await team.click()
  await expect(notice(page, '网络不可用')).toBeVisible()
  // After a failed request the switch must be off again, or the runner would believe that the team
  // sees the injuries.
  await expect(team).not.toBeChecked()
  await context.setOffline(false)
  await team.click()
  await expect(team).toBeChecked()
  await page.keyboard.press('Escape')
  await expect(audience).toContainText('伤病详情：江湾跑团、周三夜跑')

  // The locator of the switch still works after the panel was closed and opened again, since it is
  // looked up at each use.
  await audience.click()
  await team.click()
  await expect(team).not.toBeChecked()
  await page.keyboard.press('Escape')
  // Both kinds of data are named together again with one team, exactly as at the start of the
  // test.
  await expect(audience).toContainText('每一晚的数、伤病详情：江湾跑团')
})

test('on a phone, today’s injury in the calendar leads to the runner’s condition, and from there to a run', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/records')
  await page.getByRole('tab', { name: '日历' }).click()
  await page.locator('[data-today]').getByRole('button', { name: /右膝/ }).click()
  const status = page.getByRole('dialog', { name: '身体状况' })
  // Opening a run from the dialog must also close the dialog, or it would lie over the run.
  await status.getByRole('region', { name: '最近跑完' }).getByRole('listitem').first().click()
  await expect(status).toBeHidden()
  await expect(page.getByRole('button', { name: '返回' })).toBeVisible()
})
