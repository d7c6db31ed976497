/*
 * Checks what a runner may see of a teammate's training, and how the app finds its way back from
 * one run to another. openReps looks the captain's session up through the service and opens it as
 * the runner. The first test then watches the page for figures and requests that belong to the
 * viewer. The second lets the captain hide his training and asks the service again for each kind
 * of data.
 */
import type { Page } from '@playwright/test'
import { sampleId } from '../service/people.ts'
import type { SharedActivities } from '../src/lib/api/member-training.ts'
import { callAs, dayAgo, expect, openAppAs, pageElsewhere, runWithRoute, test } from './support/journey.ts'

const TEAM = 501
const mates = `/team/${TEAM}/members/${sampleId.captain}`

/** The captain's latest activities that the runner may see, the newest first */
const sharedRuns = async (page: Page): Promise<SharedActivities> =>
  (await callAs(page, 'runner', 'GET', `${mates}/activities?size=60`)).data

/** Opens the captain's latest interval session, as teammates see it. */
async function openReps(page: Page) {
  await openAppAs(page, 'runner')
  const { content } = await sharedRuns(page)
  // The × in the name marks an interval session, as in 6×800. Runs without a name are passed over,
  // and the list starts with the newest, so the latest match is taken.
  const run = content!.find(({ trainResult }) => /×/.test(trainResult.name ?? ''))!
  const { id, name } = run.trainResult
  const address = `/#/home/activity/${id}/team/${TEAM}`
  await page.goto(address)
  await expect(page.getByRole('heading', { level: 1 })).toContainText(name!)
  // The address goes along so that another person can open the very same page.
  return { ...run, address }
}
/**
 * Only one's own runs have this menu: it has to be missing for the runner and present for the
 * captain.
 */
const actions = (page: Page) => page.getByRole('button', { name: '更多操作' })

test('a teammate’s run shows only the teammate’s figures on every tab', async ({ page }) => {
  const ownRequests: string[] = []
  // Listens before the page is opened, so that no early request is missed.
  page.on('request', (request) => {
    // Matches a run's own address only if it ends with the id: train/12 counts, train/12/notes
    // doesn't.
    const isOwn = /\/api\/(statistic\/train\/(\d+$|load-trend)|strength)/.test(request.url())
    // The home page may rightly ask for the viewer's own figures, so only requests made while a
    // run is open are kept.
    if (isOwn && page.url().includes('/activity/')) ownRequests.push(request.url())
  })
  const { summary } = await openReps(page)
  await expect(page.getByText('来自 周遥')).toBeVisible()
  await expect(page.getByText(summary!.distance!.toFixed(2), { exact: true })).toBeVisible()
  await page.locator('[data-block=details]').scrollIntoViewIfNeeded()
  await expect(page.getByRole('heading', { name: '明细' })).toBeVisible()
  for (const own of ['连续打卡', '体能曲线', '填感受', '上传', '暂无照片'])
    await expect(page.getByText(own, { exact: true })).toHaveCount(0)
  await expect(actions(page)).toHaveCount(0)

  await page.getByRole('tab', { name: '统计' }).click()
  await expect(page.getByRole('heading', { name: '供能系统占比' })).toBeVisible()
  await page.getByRole('tab', { name: '间歇训练' }).click()
  await expect(page.getByRole('heading', { name: '逐组明细' })).toBeVisible()
  await page.getByRole('tab', { name: '状态' }).click()
  await expect(page.getByText('没有共享反馈详情')).toBeVisible()
  // Checked after all the tabs were visited, since each of them may load data of its own.
  expect(ownRequests).toEqual([])

  await page.getByRole('button', { name: '查看周遥的主页' }).click()
  await expect(page.getByRole('dialog', { name: '周遥' })).toBeVisible()
})

test('training that a teammate hides disappears from the page and from the service’s answers', async ({
  page,
  browser,
}) => {
  const { trainResult, address } = await openReps(page)
  const his = await pageElsewhere(browser, page)
  await openAppAs(his, 'captain', address)
  // The captain himself sees it like any other of his runs.
  await expect(actions(his)).toBeVisible()
  await his.getByRole('button', { name: '返回上一页' }).click()
  await his.getByRole('button', { name: '个人设置' }).click()
  await his.getByRole('dialog', { name: '个人设置' }).getByRole('button', { name: '隐私' }).click()
  const level = his.getByRole('group', { name: '江湾跑团 的训练可见性' })
  await level.getByRole('button', { name: '不可见' }).click()
  // Waits until the change has reached the service. The runner gets an empty list marked as not
  // shared, not an error.
  await expect.poll(() => sharedRuns(page)).toEqual({ content: [], total: 0, shared: false, level: 'NONE' })

  await page.reload()
  await expect(page.getByText('无法打开该训练，可能已删除或无权限')).toBeVisible()
  await expect(page.getByText(trainResult.name!)).toHaveCount(0)
  // 28 days, counting both the first and today.
  const days = `dateFrom=${dayAgo(27)}&dateTo=${dayAgo(0)}`
  // Hiding the page isn't enough: each address that could still give the training away has to
  // answer without data. The path is passed to expect so that a failure names it.
  for (const path of [
    `/team/${TEAM}/activities/${trainResult.id}`,
    `/team/${TEAM}/activities/${trainResult.id}/notes`,
    `${mates}/load-trend?${days}`,
    `${mates}/stamina-inputs?${days}`,
    `${mates}/best-efforts`,
  ])
    expect(await callAs(page, 'runner', 'GET', path), path).toMatchObject({ data: null })
})

test('closing a run that was opened from another run leads to the list, and Back reopens neither of them', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/home')
  await page.getByRole('button', { name: '训练', exact: true }).last().click()
  await expect(page).toHaveURL(/#\/records$/)
  const { id, name } = await runWithRoute(page)
  await page
    .locator(`[data-record="activity-${id}"]`)
    .getByRole('button', { name: `${name}，` })
    .click()
  await page.getByRole('tab', { name: '状态' }).click()
  // The second entry, since the first may be the run that is already open. The next check makes
  // sure that another run was reached.
  await page.getByRole('region', { name: '最近跑完' }).getByRole('button').nth(1).click()
  await expect(page).not.toHaveURL(new RegExp(`/${id}$`))
  await page.getByRole('button', { name: '返回上一页' }).click()
  await expect(page).toHaveURL(/#\/records$/)
  // After the list, Back has to lead straight to the home page. A run left in the browser's
  // history would show up here.
  await page.goBack()
  await expect(page).toHaveURL(/#\/home$/)
})
