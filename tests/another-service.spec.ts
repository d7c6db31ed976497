/*
 * Puts three sample people through the app after the sample service has been told to answer
 * otherwise. Each test begins with arriveElsewhere, so that the app already loads with such
 * answers, then lets lookAt walk through a list of addresses, and ends with some work in the app
 * itself, such as noting a run, planning a session or uploading a book. A view passes if its
 * expected text appears and no failure text does.
 */
import type { Page } from '@playwright/test'
import { callAs, expect, openAppAs, test } from './support/journey.ts'
import type { SampleName } from '../service/people.ts'

/** Texts that a view shows if something couldn't be loaded */
const MISSING = /失败|没加载出来|没能显示|暂时无法/

/** Addresses, each with a text that the loaded view shows */
type Views = Readonly<Record<string, string>>

/**
 * Visits the addresses in the order in which they are written: 'groups/501/week' becomes
 * /#/groups/501/week. The address is also the message of both expectations, so a failure names its
 * view.
 */
async function lookAt(page: Page, views: Views) {
  for (const [address, words] of Object.entries(views)) {
    await page.goto(`/#/${address}`)
    await expect(page.getByText(words).first(), address).toBeVisible()
    // This check would pass at once on a page that is still empty, so it has to come after the
    // wait for the expected text.
    await expect(page.locator('body'), address).not.toContainText(MISSING)
  }
}
async function arriveElsewhere(page: Page, person: SampleName) {
  // The service must be switched before the app opens, or the first views would load with the
  // usual answers.
  await page.request.post('/api/sample/speak', { data: { otherwise: true } })
  await openAppAs(page, person)
}

test('even if the service formats its answers differently, a runner’s views are complete, and the coach can add a run', async ({
  page,
}) => {
  await arriveElsewhere(page, 'runner')
  await lookAt(page, {
    home: '体力',
    calendar: '完成训练',
    plan: '本周课表',
    statistics: '最近 12 周',
    strength: '过去 8 周',
    'groups/501/week': '长距离',
    'groups/501/members': '全部 24',
    'groups/friends': '我的好友',
  })
  await page.getByRole('button', { name: /^消息/ }).click()
  await expect(page.getByRole('dialog', { name: '通知' }).locator('[data-notice]').first()).toBeVisible()
  await expect(page.getByRole('dialog', { name: '通知' })).not.toContainText(MISSING)
  await page.keyboard.press('Escape')

  await page.request.post('/api/sample/coach', { data: { pace: 0, mayRead: true } })
  await page.goto('/#/ai')
  await page.getByRole('textbox', { name: '问Orv教练' }).fill('补记：昨天慢跑 8 公里')
  await page.keyboard.press('Enter')
  // The locator is evaluated anew at each use, so the click waits until the newest article has the
  // button.
  const answer = page.getByRole('article').last()
  await answer.getByRole('button', { name: '记入训练记录' }).click()
  await expect(answer).toContainText('手表记录同步后将自动替换')
})

test('if the service sends its answers in other forms, a new runner sees what to do in empty views, and can plan a session', async ({
  page,
}) => {
  await arriveElsewhere(page, 'newcomer')
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await lookAt(page, {
    home: '去绑定',
    calendar: '未安排',
    plan: '准备什么比赛？',
    strength: '暂无力量排课',
    'groups/find': '申请加入',
    'groups/friends': '暂无好友',
    ai: '还没有训练记录',
    records: '暂无训练记录',
  })
  await page.getByRole('button', { name: '录入', exact: true }).click()
  await page.getByRole('menuitem', { name: '添加计划' }).click()
  const form = page.getByRole('dialog', { name: '安排训练' })
  // The names are compared exactly, as '1000' would otherwise match any button whose name contains
  // it. The choices add up to the session that is expected below: 6 repetitions of 1000 m, shown
  // as 6×1000m.
  for (const choice of ['间歇', '设为 6 组', '1000'])
    await form.getByRole('button', { name: choice, exact: true }).first().click()
  await form.getByRole('button', { name: '安排训练' }).click()
  await expect(page.locator('[data-today]').getByRole('button', { name: /6×1000m/ })).toBeVisible()
})

test('training groups, sign-ups, status cards, books and thoughts are shown even if the service omits their empty lists', async ({
  page,
}) => {
  await arriveElsewhere(page, 'captain')
  const ofTeam = (path: string, data: object) => callAs(page, 'captain', 'POST', `/team/501/${path}`, data)
  await ofTeam('training-groups', { name: '晨跑组' })
  // 86,400,000 ms are 24 hours, so the sign-up starts tomorrow and is still open when the captain
  // joins it.
  const startAt = new Date(Date.now() + 86_400_000).toISOString()
  await ofTeam('discussion/messages', { kind: 'SIGNUP', title: '早上见', startAt })
  await ofTeam('discussion/messages', { kind: 'STATUS' })
  // The group was created with nothing but a name, so it must appear with a count of 0 although it
  // has no members.
  await lookAt(page, { 'groups/501/members': '晨跑组 0', 'groups/501/discussion': '无伤痛' })
  const signup = page.getByRole('article').filter({ hasText: '早上见' })
  // By key, because the discussion may still be scrolling
  await signup.getByRole('button', { name: '我去' }).press('Enter')
  await expect(signup).toContainText('1 人')

  const book = { name: '旧讲义.txt', mimeType: 'text/plain', buffer: Buffer.from('第一章\n慢跑四十分钟。') }
  await page.goto('/#/library')
  const tabs = page.getByRole('group', { name: '书馆' })
  await tabs.getByRole('button', { name: '上传的书' }).click()
  await page.getByRole('button', { name: '上传书籍' }).click()
  await page.getByLabel('文件', { exact: true }).setInputFiles(book)
  await page.getByRole('button', { name: '上传', exact: true }).click()
  // The keys are the names of the tabs. The uploaded book is expected under its file name without
  // the ending: 旧讲义.txt as 旧讲义.
  for (const [tab, words] of Object.entries({
    上传的书: '旧讲义',
    书友圈: '差三秒以内，去吃面',
    我的书架: '书架',
  })) {
    await tabs.getByRole('button', { name: tab }).click()
    await expect(page.getByText(words).first()).toBeVisible()
    await expect(page.locator('body')).not.toContainText(MISSING)
  }
})
