/*
 * Browser tests of the injury book: recording, healing, annotating and deleting injuries, and how
 * the book copes with a lost network, a lost answer or a refusal. They reach it from the body tab
 * or from a pain report after a run, and most go through `openBook` and then use `button` for
 * presses inside the dialog. Failures are produced either in the browser, by taking its context
 * offline, or in the sample service, which `behave` returns to normal.
 */
import type { Page } from '@playwright/test'
import { accessibilityFaultsOn, expect, openAppAs, runWithRoute, test } from './support/journey.ts'

const book = (page: Page) => page.getByRole('dialog', { name: '我的伤病' })
/**
 * Exact names matter here: '已恢复' is a button of an injury, while '已恢复 2 条' opens the healed ones.
 */
const button = (page: Page, name: string) => book(page).getByRole('button', { name, exact: true })

/**
 * Accepts the heading or an alert as a sign that the book has loaded, so it also serves the test
 * in which reading fails.
 */
async function openBook(page: Page) {
  await page.getByRole('tab', { name: '身体' }).click()
  await page.getByRole('button', { name: '伤病管理' }).click()
  await expect(
    book(page).getByRole('heading', { name: '当前伤病' }).or(book(page).getByRole('alert')),
  ).toBeVisible()
}

/** Presses the button without a network, reads why it failed, and presses it again with the network back. */
async function pressTwice(page: Page, name: string) {
  // The network comes back after the alert has been read. The second press works on the same form,
  // so a failed attempt must not lose what was entered.
  await page.context().setOffline(true)
  await button(page, name).click()
  await expect(book(page).getByRole('alert')).toContainText('网络不可用')
  await page.context().setOffline(false)
  await button(page, name).click()
}

test('a sore calf is recorded and marked as healed, and a later note doesn’t reopen the injury', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  await openBook(page)
  await button(page, '左小腿').click()
  await expect(book(page)).toContainText('已选：左小腿')
  await book(page).getByLabel('痛感描述').fill('提速发紧')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await pressTwice(page, '保存')

  await expect(book(page).getByRole('heading', { name: '左小腿' })).toBeVisible()
  await expect(book(page)).toContainText('提速发紧')
  await pressTwice(page, '已恢复')
  // Recorded and healed on the same day, the injury counts as 1 day, not 0.
  await expect(book(page)).toContainText('共 1 天')

  await button(page, '备注').click()
  await book(page).getByRole('textbox').fill('其实是下坡才紧')
  await pressTwice(page, '保存')
  await expect(book(page).getByRole('listitem').filter({ hasText: '其实是下坡才紧' })).toBeVisible()
  // The note was saved after the healing, and the injury must still be marked as healed.
  await expect(button(page, '已恢复')).toHaveAttribute('aria-pressed', 'true')
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await button(page, '返回').click()
  await expect(button(page, '左小腿')).toHaveAttribute('aria-pressed', 'false')
  // The calf is one of the two; the sample data already holds another healed injury.
  await button(page, '已恢复 2 条').click()
  await expect(book(page).getByRole('listitem').filter({ hasText: '左小腿' })).toBeVisible()
})

test('a check-in appears in the injury’s history, even if the history was open just before', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  await openBook(page)
  // Locators are looked up anew at each use, so these two serve both before and after the
  // check-in.
  const knee = book(page).getByRole('listitem').filter({ hasText: '右膝' })
  const checkins = book(page).getByRole('listitem').filter({ hasText: '打卡：疼痛 9 分' })
  await knee.click()
  await expect(book(page).getByRole('heading', { name: '经过' })).toBeVisible()
  // A count of 0 would also pass on an unloaded history, so the heading is awaited first. This
  // first visit gives the app an older history that it must not show again later.
  await expect(checkins).toHaveCount(0)
  await button(page, '关闭').click()

  await page.getByRole('button', { name: '状态管理' }).click()
  const checkin = page.getByRole('dialog', { name: '今天身体怎么样' })
  await checkin.getByRole('button', { name: '有伤在身' }).click()
  await checkin.getByRole('slider').fill('9')
  await checkin.getByRole('button', { name: '保存状态' }).click()
  await expect(checkin).toBeHidden()
  await page.getByRole('button', { name: '伤病管理' }).click()
  await knee.click()
  await expect(checkins).toHaveCount(1)
})

test('pain that is reported after a run can be recorded as a private injury, and stays reported if the injury is deleted', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  await page.goto(`/#/records/activity/${(await runWithRoute(page)).id}`)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await page.getByRole('tab', { name: '状态' }).click()
  // Pressed strictly in turn, each press waiting for its button. '保存' stores the report of pain,
  // and '记录' leads on to the injury form.
  for (const answer of ['有疼痛', '左跟腱', '跑不下去', '保存', '记录']) await press(answer)

  const form = page.getByRole('dialog', { name: '伤病记录' })
  // The form translates the reported Achilles tendon into a site of the body map, which bears a
  // different name.
  await expect(form).toContainText('已选：左踝 · 跟腱')
  await form.getByRole('button', { name: '保存' }).click()
  await press('先不公开')
  await expect(book(page).getByRole('heading', { name: '左踝 · 跟腱' })).toBeVisible()
  await button(page, '关闭').click()
  await expect(page.getByText('已记入「左踝 · 跟腱」伤病')).toBeVisible()

  await press('查看')
  await button(page, '删除').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
  await button(page, '关闭').click()
  // The report belongs to the run, so it outlives the injury that was made from it.
  await expect(page.getByText('左跟腱疼痛影响训练')).toBeVisible()
})

test('an injury is recorded only once, even if the service’s answer is lost', async ({ page }) => {
  await openAppAs(page, 'runner')
  await openBook(page)
  await button(page, '左小腿').click()
  // Affects one POST. The button is pressed once below, so the repetition has to come from the
  // app.
  await page.request.post('/api/sample/cut', { data: { path: '/injuries', method: 'POST', times: 1 } })
  await button(page, '保存').click()
  await expect(book(page).getByRole('heading', { name: '左小腿' })).toBeVisible()
  await button(page, '返回').click()
  // The runner starts with 1 current injury, so 1 + 1 = 2; an injury stored twice would give 3.
  await expect(book(page)).toContainText('当前伤病 · 2 处')
})

test('what was typed about an injury is only discarded if the runner confirms it', async ({ page }) => {
  await openAppAs(page, 'runner')
  await openBook(page)
  await button(page, '记一条').click()
  await book(page).getByLabel('痛感描述').fill('提速发紧')
  const question = page.getByRole('alertdialog')
  // Each way out raises the same question. Choosing to go on must keep the form open, or the next
  // button in the list would be missing.
  for (const way of ['返回', '取消', '关闭']) {
    await button(page, way).click()
    await question.getByRole('button', { name: '继续编辑' }).click()
  }
  await expect(book(page).getByLabel('痛感描述')).toHaveValue('提速发紧')
  await button(page, '关闭').click()
  await question.getByRole('button', { name: '放弃' }).click()
  await expect(book(page)).toBeHidden()
})

test('if the injuries can’t be read, the list says so instead of looking empty', async ({ page }) => {
  await openAppAs(page, 'runner')
  await page.request.post('/api/sample/refuse', { data: { path: '/injuries', msg: 'not-authorized' } })
  // The app has already started, so the reload makes it read the injuries again under the refusal.
  await page.reload()
  await openBook(page)
  await expect(book(page).getByRole('alert')).toContainText('读取失败')
  await expect(book(page)).not.toContainText('暂无当前伤病')
  await page.request.post('/api/sample/behave')
  // Retrying must be enough to recover, without another reload.
  await button(page, '重试').click()
  await expect(book(page)).toContainText('当前伤病 · 1 处')
})

test('a site on the body map can be chosen with the keyboard', async ({ page }) => {
  await openAppAs(page, 'runner')
  await openBook(page)
  await button(page, '左膝').focus()
  // Arrow keys move between the sites, including sideways and back up, and Space chooses the one
  // that was reached.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowRight', 'ArrowUp', 'Space'])
    await page.keyboard.press(key)
  await expect(book(page)).toContainText('已选：左小腿')
})
