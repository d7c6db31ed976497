/*
 * Plays journeys about where to run: cutting a segment from a past run, being stopped by a privacy
 * zone, and having the coach pick or recognise places. The segment tests rely on one lookup that
 * picks the source run by date and name, so a test that looks the run up itself gets the same one
 * the form selects. Setup such as the zone and the clock goes through requests, while what is
 * being tested goes through the page.
 */
import type { Page } from '@playwright/test'
import {
  accessibilityFaultsOn,
  callAs,
  dayAgo,
  expect,
  openAppAs,
  pageElsewhere,
  test,
  trainingOf,
} from './support/journey.ts'

/** The runner's latest long run that isn't private */
async function runToCut(page: Page) {
  // The list is taken to be in ascending order, so reversing it makes find return the newest
  // match. A distance over 6 leaves room for the stretches cut here, which end at 3 at the latest.
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(60), dayAgo(1))
  const run = trainResults
    .reverse()
    .find(
      ({ trainResult, summary }) =>
        trainResult.activityType === 'RUN' &&
        trainResult.visibility !== 'PRIVATE' &&
        summary!.distance! > 6 &&
        trainResult.name === '长距离',
    )!
  // The first ten characters are the calendar day, as in 2025-03-09, which is how the option in
  // the form begins.
  return { day: run.trainResult.date.slice(0, 10), run }
}

/**
 * Leaves the dialog open and unsubmitted, so that the caller can still set the stretch.
 */
async function fillIn(page: Page, name: string) {
  const { day } = await runToCut(page)
  await page.getByRole('button', { name: '创建赛段', exact: true }).click()
  const form = page.getByRole('dialog', { name: '创建赛段' })
  await form.getByLabel('赛段名称').fill(name)
  await form.getByRole('combobox', { name: '来源训练' }).click()
  await page.getByRole('option', { name: `${day} · 长距离` }).click()
  return form
}

test('a segment is made out of a run, and a teammate sees the runner on the segment’s board', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'runner', '/#/segments')
  const form = await fillIn(page, '桥下一公里半')
  await form.getByRole('button', { name: '2 公里', exact: true }).click()
  // The typed end replaces the 2 km preset. With the end at 1.5, the form must report 1.50 km, so
  // the stretch starts at 0.
  await form.getByLabel('终点里程').fill('1.5')
  await form.getByLabel('终点里程').press('Tab')
  await expect(form.getByText('已选 1.50 公里')).toBeVisible()
  await form.getByRole('combobox', { name: '代表团队' }).click()
  await page.getByRole('option', { name: '江湾跑团' }).click()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await form.getByRole('button', { name: '创建并参加' }).click()
  await expect(page.getByRole('dialog', { name: '桥下一公里半' })).toBeVisible()

  // The captain gets a separate page, because the runner's page is needed again with its dialog
  // still open.
  const elsewhere = await pageElsewhere(browser, page)
  await openAppAs(elsewhere, 'captain', '/#/groups/501/segments')
  await elsewhere.getByRole('button', { name: /^#?\S+ 桥下一公里半/ }).click()
  const board = elsewhere.getByRole('dialog', { name: '桥下一公里半' })
  await expect(board.getByText('林越', { exact: false }).first()).toBeVisible()

  // If the runner chooses the same stretch again, they are offered the existing segment.
  await page.getByRole('dialog', { name: '桥下一公里半' }).getByRole('button', { name: '关闭' }).click()
  // The name differs but the stretch is the same, so the match can't come from the name.
  const again = await fillIn(page, '我的一公里半')
  await again.getByLabel('终点里程').fill('1.5')
  await again.getByLabel('终点里程').press('Tab')
  await again.getByRole('button', { name: '创建并参加' }).click()
  await again.getByRole('button', { name: '加入「桥下一公里半」' }).click()
  await expect(page.getByRole('dialog', { name: '桥下一公里半' })).toBeVisible()
})

test('a segment can’t start in a privacy zone: the form says why, and keeps what was typed', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/segments')
  const { run } = await runToCut(page)
  // The zone surrounds the start of the run.
  await callAs(page, 'runner', 'POST', '/segments/privacy-zones', {
    ...(await startOf(page, run.trainResult.id)),
    radiusMeters: 500,
    label: '家',
  })
  // The distances are left as the form proposes them, so the stretch begins where the zone lies.
  const form = await fillIn(page, '家门口')
  await form.getByRole('button', { name: '创建并参加' }).click()
  await expect(form.getByRole('alert')).toHaveText('起终点在隐私区内，不可公开')
  await expect(form.getByLabel('赛段名称')).toHaveValue('家门口')

  // Outside the zone, the segment can be made.
  await form.getByLabel('终点里程').fill('3')
  await form.getByLabel('终点里程').press('Tab')
  // The end was moved to 3 first, so the start never passes it. The stretch from 1.2 to 3 relies
  // on the run being more than 500 m from its start by then.
  await form.getByLabel('起点里程').fill('1.2')
  await form.getByLabel('起点里程').press('Tab')
  await form.getByRole('button', { name: '创建并参加' }).click()
  await expect(page.getByRole('dialog', { name: '家门口' })).toBeVisible()
})

/**
 * Skips leading samples that have no position yet. If no sample has one, reading the latitude
 * throws.
 */
async function startOf(page: Page, trainResultId: number) {
  const { data } = await (await page.request.get(`/api/statistic/train/${trainResultId}`)).json()
  const first = data.trainResult.data.find((sample: { positionLatitude?: number }) => sample.positionLatitude)
  return { latitude: first.positionLatitude, longitude: first.positionLongitude }
}

test('for intervals, the coach suggests the stadium', async ({ page }) => {
  await openAppAs(page, 'runner', '/')
  // The next planned session with reps
  const { soloTrainSets } = await trainingOf(page, 'runner', dayAgo(0), dayAgo(-21))
  const session = soloTrainSets.find(({ details }) => /^\d+ × \d+ 米/.test(details?.name ?? ''))!
  // The service and the browser are both set to seven o'clock on the session's day, or they would
  // disagree about which session is today's. The reload makes the app start with that time.
  await page.request.post('/api/sample/clock', { data: { to: `${session.date}T07:00:00+08:00` } })
  await page.clock.setFixedTime(`${session.date}T07:00:00+08:00`)
  await page.reload()
  await page.getByRole('button', { name: '挑个地方' }).click()
  const place = page.getByRole('region', { name: '在哪跑' })
  await expect(place.getByText('市体育场', { exact: false }).first()).toBeVisible()
  await expect(page.getByRole('button', { name: '再挑一次' })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
})

test('the details of a place at the end of the list are scrolled into view', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/home')
  await page.getByRole('tab', { name: '路线' }).click()
  await page.getByRole('button', { name: 'Orv教练识别场地' }).click()
  const last = page.locator('[data-spot]').last()
  // The name is read before the tap, because the region that opens is found by it. A ratio of 1
  // demands that the whole region is visible.
  const name = await last.locator('.truncate').first().innerText()
  await last.getByRole('button').click()
  await expect(page.getByRole('region', { name, exact: true })).toBeInViewport({ ratio: 1 })
})
