/*
 * Tests the team's overview and the pages that open from it: injuries, a teammate's training, runs
 * done together and the coach. `look` and `dialog` find a member's button and the page it opens.
 * Other people change data through `callAs` or on a page from `pageElsewhere`, and the tests then
 * check what the viewer sees, what the service has stored, and in one case which requests the page
 * has sent.
 */
import type { Page } from '@playwright/test'
import { sampleId } from '../service/people.ts'
import type { SharedActivities } from '../src/lib/api/member-training.ts'
import {
  accessibilityFaultsOn,
  callAs,
  dayAgo,
  expect,
  openAppAs,
  pageElsewhere,
  test,
} from './support/journey.ts'

const TEAM = 501
const overview = `/#/groups/${TEAM}/overview`
/**
 * Dialogs open on top of each other here, so each is found by its exact name.
 */
const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })
/**
 * The same member can be listed in several places of the overview; the first button will do.
 */
const look = (page: Page, name: string) =>
  page.getByRole('button', { name: `看${name}的身体状况与训练` }).first()

test('a captain sees at once who is injured, and can write to the member about the injury', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'captain', overview)
  const care = page.getByRole('region', { name: '需要关注' })
  await expect(care.getByRole('listitem').filter({ hasText: '右膝' })).toContainText('减量练')
  await expect(page.getByRole('region', { name: '一周没见' })).toContainText('罗一')
  // Both regions must be visible without scrolling, which `toBeVisible` wouldn't check.
  for (const atOnce of [care, page.getByRole('region', { name: '本周团队课' })])
    await expect(atOnce).toBeInViewport()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await look(page, '林越').click()
  const member = dialog(page, '林越')
  await member.getByRole('button', { name: /右膝/ }).click()
  const injury = dialog(page, '伤势经过')
  await injury.getByRole('button', { name: '回复' }).click()
  await injury.getByRole('textbox').fill('周日跟慢组，疼了就停。')
  // The pattern also fits the button that opened the text box, so `last()` takes the one further
  // down.
  await injury
    .getByRole('button', { name: /^(发送|回复)$/ })
    .last()
    .click()
  await expect(injury.getByText('周日跟慢组，疼了就停。')).toBeVisible()

  // The injured runner looks from a browser session of her own. This proves that the reply was
  // stored and reaches her, and isn't just shown on the captain's page.
  const hers = await pageElsewhere(browser, page)
  await openAppAs(hers, 'runner')
  const { data: injuries } = await callAs(hers, 'runner', 'GET', '/injuries')
  const { data: record } = await callAs(hers, 'runner', 'GET', `/injuries/${injuries[0].id}`)
  expect(JSON.stringify(record.events)).toContain('周日跟慢组')
})

test('a teammate’s page shows what the teammate shares, and doesn’t read the viewer’s own records', async ({
  page,
}) => {
  await openAppAs(page, 'member', `/#/groups/${TEAM}/members`)
  // The swim lies so far back that the filter has to search older records, and its sport and
  // distance tell it from the rest.
  const swum = { date: `${dayAgo(200)}T07:00`, activityType: 'SWIM', distanceKm: 2 }
  await callAs(page, 'captain', 'POST', '/statistic/train/manual', swum)
  const ownRequests: string[] = []
  // These paths belong to the viewer's own data. `/api/injuries` matches, but
  // `/api/team/501/members/…` doesn't, because the group must follow `/api/` directly.
  const isOwn = /\/api\/(schedule\/query|statistic\/train\/(load|half|stamina|\d)|status\/me|injuries)/
  await page.getByRole('button', { name: '看周遥的训练和身体状况' }).waitFor()
  await page.waitForLoadState('networkidle')
  // Listening starts only when the network is quiet, since the app may read the viewer's own
  // records while it starts. Any earlier, those requests would be counted against the teammate's
  // page.
  page.on('request', (request) => isOwn.test(request.url()) && ownRequests.push(request.url()))

  await page.getByRole('button', { name: '看周遥的训练和身体状况' }).click()
  const his = dialog(page, '周遥')
  for (const title of ['近 12 周', '体能与体力曲线', '最快成绩'])
    await expect(his.getByRole('heading', { name: title })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await his.getByRole('tab', { name: '训练动态' }).click()
  const path = `/team/${TEAM}/members/${sampleId.captain}/activities?size=1`
  // The service is asked, as the same viewer, for one shared activity, so the test knows the id of
  // a run that the list must contain.
  const shared: SharedActivities = (await callAs(page, 'member', 'GET', path)).data
  const { id } = shared.content![0]!.trainResult
  await his.locator(`[data-run="${id}"]`).getByRole('button').first().click()
  await expect(page.getByText('来自 周遥')).toBeVisible()
  await page.getByRole('button', { name: '返回上一页' }).click()
  // Going back must lead to the teammate's list again, not to the team's page below it.
  await expect(his.locator(`[data-run="${id}"]`)).toBeVisible()

  await his.getByRole('button', { name: '筛选记录' }).click()
  await his.getByLabel('活动类型').click()
  await page.getByRole('option', { name: '游泳' }).click()
  await his.getByRole('button', { name: '应用筛选' }).click()
  // With an array, the list must have exactly these two entries in this order, so a run that
  // slipped through the filter would fail the test. The year is derived from the date: in March,
  // 200 days ago was last year.
  await expect(his.getByRole('listitem')).toHaveText([
    new RegExp(`${dayAgo(200).slice(0, 4)} 年`),
    /2\.00 公里/,
  ])
  // Checked last, so that it covers the charts, the opened run and the filter, too.
  expect(ownRequests).toEqual([])
})

test('what a runner stops sharing disappears from the captain’s open pages', async ({ page }) => {
  test.slow()
  await openAppAs(page, 'captain', overview)
  await look(page, '林越').click()
  const member = dialog(page, '林越')
  // The training must be visible first. Otherwise its absence later would prove nothing.
  await expect(member.getByRole('heading', { name: '近 12 周' })).toBeVisible()
  // Three separate settings are turned off: training for this team, health for this team, and the
  // member's status.
  await callAs(page, 'runner', 'PUT', `/user/team-sharing/${TEAM}`, { level: 'NONE' })
  await callAs(page, 'runner', 'PUT', `/team/${TEAM}/health-sharing?shared=false`)
  await callAs(page, 'runner', 'PUT', '/user/member-status-sharing', { memberStatusShared: false })

  // The captain's page isn't reloaded, so it needs time until it asks the service again.
  const soon = { timeout: 60_000 }
  await expect(member.getByText('该成员未向本团队展示训练动态')).toBeVisible(soon)
  await expect(member.getByRole('heading', { name: '近 12 周' })).toBeHidden()
  await expect(member.getByText('右膝')).toBeHidden(soon)
  await member.getByRole('button', { name: '关闭' }).click()
  // The region must be there before the button is expected to be gone, because a page that is
  // still loading has no such button either.
  await expect(page.getByRole('region', { name: '需要关注' })).toBeVisible()
  await expect(look(page, '林越')).toBeHidden()
})

test('the routes of runners who ran together are on one map, and the page of such a run lists the other runners', async ({
  page,
}) => {
  await openAppAs(page, 'runner', overview)
  const together = page.getByRole('region', { name: '一起跑' })
  const run = together.getByRole('button', { name: /，\d+ 人$/ }).first()
  await run.click()
  const crew = together.getByRole('button', { name: /^查看.+这次的训练$/ })
  const people = await crew.count()
  // If three runners are listed, the label must contain “，3 人”. The comma keeps 13 from passing as
  // 3.
  expect(await run.getAttribute('aria-label')).toContain(`，${people} 人`)

  await together.getByRole('button', { name: '叠图看' }).click()
  const overlay = page.getByRole('dialog')
  await expect(overlay.getByRole('application', { name: /轨迹地图/ })).toBeVisible()
  // The table beside the map has one row for each runner, including the one who is looking.
  await expect(overlay.getByRole('rowheader')).toHaveCount(people)
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await overlay.getByRole('button', { name: '关闭' }).click()

  await crew.first().click()
  await page.locator('[data-block=together]').scrollIntoViewIfNeeded()
  // Runners who only did the same session have a list of their own.
  const group = page.getByRole('region').filter({ has: page.getByText('本条') })
  // The filter also finds regions around the list, so `last()` takes the innermost. The runner
  // whose page this is isn't listed: of three people, two remain.
  await expect(group.last().getByRole('button', { name: /^查看.+这次的训练$/ })).toHaveCount(people - 1)
})

test.describe('on a day on which 周遥 is among the first in the ranking', () => {
  test.use({ isUsualDay: true })

  test('the coach says how often a teammate ran this week, and the runner can stop following that teammate', async ({
    page,
  }) => {
    await page.request.post('/api/sample/coach', { data: { pace: 0 } })
    await openAppAs(page, 'runner', overview)
    await page
      .getByRole('button', { name: /^查看.*周遥|周遥/ })
      .first()
      .click()
    const his = dialog(page, '周遥')
    await his.getByRole('button', { name: '取消订阅该成员动态' }).click()
    // Without `exact`, this would also match the button just pressed, whose name contains this
    // one.
    await expect(his.getByRole('button', { name: '订阅该成员动态', exact: true })).toBeVisible()
    // The button could change without anything being stored, so the service is asked as well.
    const following = await page.request.get(`/api/subscription/${sampleId.captain}/status`)
    expect(await following.json()).toMatchObject({ data: false })

    await his.getByRole('button', { name: '问Orv教练' }).click()
    const coach = dialog(page, '问Orv教练')
    await coach.getByRole('button', { name: '最近练得怎么样' }).click()
    await expect(coach.getByRole('article').last()).toContainText(/周遥这周跑了 \d+ 次/)
    await page.keyboard.press('Escape')
    // Escape may close only the dialog on top; the teammate's page below it stays open.
    await expect(coach).toBeHidden()
    await expect(his).toBeVisible()
  })
})
