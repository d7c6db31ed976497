/*
 * Drives the settings sheets through the browser and checks the results from other viewpoints too:
 * a second device, a teammate's API call, an exported archive or the browser's own storage. Each
 * test signs in with openAppAs, goes to a section with openSettings and looks for controls inside
 * the dialog that sheet finds. Failures and the service's clock are arranged by posts to
 * /api/sample, which have to come before the action they are meant to affect.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { strFromU8, unzipSync } from 'fflate'
import { sampleId } from '../service/people.ts'
import { todayKey } from '../src/lib/time.ts'
import {
  accessibilityFaultsOn,
  callAs,
  dayAgo,
  expect,
  openAppAs,
  pageElsewhere,
  runWithRoute,
  test,
} from './support/journey.ts'

/**
 * Without a name this is the main settings sheet. The match is exact, so a dialog whose name
 * merely contains the words isn't taken for it.
 */
const sheet = (page: Page, name = '个人设置') => page.getByRole('dialog', { name, exact: true })
const notice = (page: Page, text: string) => page.locator('[data-sonner-toast]').filter({ hasText: text })

/**
 * Without a section the main sheet stays in front. The section's button is matched by part of its
 * name, so it may carry further text.
 */
async function openSettings(page: Page, section?: string) {
  await page.getByRole('button', { name: '个人设置', exact: true }).click()
  if (section) await sheet(page).getByRole('button', { name: section }).click()
}
const goBack = (page: Page) => page.getByRole('button', { name: '返回', exact: true }).click()

/** The runner comes back to the device after more than a minute. */
async function comeBack(page: Page) {
  await page.evaluate(() => {
    // The own property on document hides the browser's read-only value. It has to be configurable,
    // or the second call of turn would throw when it defines the property again.
    const turn = (visibility: string) => {
      Object.defineProperty(document, 'visibilityState', { value: visibility, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }
    turn('hidden')
    // The real function is kept aside, because a replacement that called Date.now would call
    // itself forever. The clock jumps while the page counts as hidden, so on its return it finds
    // 70 seconds gone.
    const now = Date.now
    Date.now = () => now() + 70_000
    turn('visible')
  })
}

test('the mascot’s accessory and the satellite maps apply on all devices; font size and theme only where they were chosen', async ({
  page,
  browser,
}) => {
  // The second device is signed in before anything is changed, so whatever it shows later must
  // have reached an app that was already open.
  const tablet = await pageElsewhere(browser, page)
  await tablet.setViewportSize({ width: 1100, height: 820 })
  await openAppAs(page, 'runner')
  await openAppAs(tablet, 'runner')

  await openSettings(page, '宠物')
  await sheet(page, '宠物').getByRole('radio', { name: '驿传绶带' }).check()
  await goBack(page)
  await sheet(page).getByRole('button', { name: '显示' }).click()
  const display = sheet(page, '显示')
  await display.getByRole('switch', { name: '地图显示卫星图' }).click()
  await display.getByRole('button', { name: '特大' }).click()
  await display.getByRole('combobox', { name: '主题模式' }).click()
  await page.getByRole('option', { name: '深色模式' }).click()
  // Reads what the page really renders, not what its controls say: the root's computed font size
  // and whether the dark class is set.
  const look = (device: Page) =>
    device.evaluate(() => [
      getComputedStyle(document.documentElement).fontSize,
      document.documentElement.classList.contains('dark'),
    ])
  expect(await look(page)).toEqual(['19px', true])
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await comeBack(tablet)
  await openSettings(tablet)
  // On this wide screen the map switch and the accessory are looked for in the main sheet itself,
  // without opening a section.
  const all = sheet(tablet)
  await expect(all.getByRole('switch', { name: '地图显示卫星图' })).toBeChecked()
  await expect(all.getByRole('radio', { name: '驿传绶带' })).toBeChecked()
  expect(await look(tablet)).toEqual(['15px', false])
  expect(await accessibilityFaultsOn(tablet)).toEqual([])

  await all.getByRole('button', { name: '关闭' }).click()
  await tablet.getByRole('button', { name: '训练', exact: true }).click()
  await tablet.getByText('卡片', { exact: true }).click()
  const { date } = await runWithRoute(tablet)
  await tablet.getByLabel('跳到某一天').fill(date.slice(0, 10))
  // A checked switch doesn't prove that maps follow it, so a route on a card must also report its
  // satellite picture as ready.
  await expect(tablet.locator('[data-route-satellite-ready]').first()).toBeVisible()
})

test('teammates can’t read what the runner hides, and a switch whose change couldn’t be saved turns back', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  // Reads the runner's status as a teammate would get it. A visible value is a number; hidden
  // stamina comes as null and hidden runs as 0.
  const seen = async () => {
    const { data } = await callAs(page, 'member', 'GET', `/status/users/${sampleId.runner}`)
    return [data.stamina, data.weekRuns]
  }
  expect(await seen()).toEqual([expect.any(Number), expect.any(Number)])

  await openSettings(page, '隐私')
  const privacy = sheet(page, '隐私')
  const stamina = privacy.getByRole('switch', { name: '体力曲线' })
  // Only one PATCH is refused, so the first click fails and the second, on the same switch, is
  // saved.
  const refuse = { path: '/ai/athlete-profile', method: 'PATCH', status: 500, times: 1 }
  await page.request.post('/api/sample/refuse', { data: refuse })
  await stamina.click()
  // The message has to be awaited first: the switch is also checked before the click takes effect,
  // so the next check could otherwise pass too early.
  await expect(notice(page, '保存失败，请重试')).toBeVisible()
  await expect(stamina).toBeChecked()
  await stamina.click()
  await expect(stamina).not.toBeChecked()
  // The switch may look unchecked before the service has answered. Waiting until it can be used
  // again keeps the teammate's request from overtaking the save.
  await expect(stamina).toBeEnabled()
  expect(await seen()).toEqual([null, expect.any(Number)])

  for (const team of ['江湾跑团', '周三夜跑']) {
    const level = privacy.getByRole('group', { name: `${team} 的训练可见性` })
    await level.getByRole('button', { name: '不可见' }).click()
    await expect(level.getByRole('button', { name: '不可见' })).toBeEnabled()
  }
  expect(await seen()).toEqual([null, 0])
  expect(await accessibilityFaultsOn(page)).toEqual([])
})

test('a setting that can’t be read has a retry button instead of its switch', async ({ page }) => {
  await openAppAs(page, 'runner')
  const path = '/user/heart-rate-auto-correction'
  await callAs(page, 'runner', 'PUT', path, { heartRateAutoCorrectionEnabled: false })
  // Prepared after the PUT, which goes to the same path, so that the single failure is left for
  // the sheet's own read.
  await page.request.post('/api/sample/refuse', { data: { path, status: 500, times: 1 } })
  await openSettings(page, '训练')
  const training = sheet(page, '训练')
  await expect(training.getByText('暂时没读到，再试一次')).toBeVisible()
  await expect(training.getByRole('switch')).toHaveCount(0)
  await training.getByRole('button', { name: '重试' }).click()
  // The value was stored as off above, so an unchecked switch agrees with what the retry has read.
  await expect(training.getByRole('switch', { name: '心率自动矫正' })).not.toBeChecked()
})

test('after a change of time zone, the open page shows the new zone’s date at once', async ({ page }) => {
  // Nine in the morning at +08:00 is 01:00 UTC, which is still the evening before on the Pacific
  // coast. The change of zone must therefore move the date back by one day.
  const morning = `${todayKey()}T09:00:00+08:00`
  await page.request.post('/api/sample/clock', { data: { to: morning } })
  // Service and browser get the same moment, and the browser's clock is set before the app loads,
  // so its first look at the time already counts.
  await page.clock.install({ time: new Date(morning) })
  await openAppAs(page, 'runner')
  const today = (daysAgo: number) => {
    // Number drops leading zeros: month 03 and day 05 become “3 月 5 日”, as the page writes them.
    const [, month, day] = dayAgo(daysAgo).split('-').map(Number)
    return page.getByText(`${month} 月 ${day} 日`).first()
  }
  await expect(today(0)).toBeVisible()

  await openSettings(page, '显示')
  await page.getByRole('combobox', { name: '日历时区' }).click()
  await page.getByRole('option', { name: '美国太平洋时间' }).click()
  await expect(page.getByRole('combobox', { name: '日历时区' })).toHaveText('美国太平洋时间')
  // Checked while the sheet is still open, so the page behind it must have changed without waiting
  // for the sheet to close.
  await expect(today(1)).toBeAttached()
  await goBack(page)
  await sheet(page).getByRole('button', { name: '关闭' }).click()
  await expect(today(1)).toBeVisible()
  await expect(today(0)).toBeHidden()
})

test('all data can be exported as one file', async ({ page }) => {
  await openAppAs(page, 'rentian')
  await openSettings(page, '隐私')
  // The wait starts together with the click; started afterwards, it could miss a quick download.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    sheet(page, '隐私').getByRole('button', { name: '导出', exact: true }).click(),
  ])
  expect(download.suggestedFilename()).toMatch(/^Strivon-我的数据-\d{4}-\d\d-\d\d\.zip$/)
  const files = unzipSync(await readFile(await download.path()))
  expect(JSON.parse(strFromU8(files['账号.json']!))).toMatchObject({ id: sampleId.rentian, nickname: '任天' })
  // At least one CSV file must lie in the folder; how many there are depends on the runner's data.
  expect(Object.keys(files)).toContainEqual(expect.stringMatching(/^逐秒数据\/.*\.csv$/))
})

test('a deleted account leaves nothing on the device for the next runner', async ({ page }) => {
  await openAppAs(page, 'member')
  await openSettings(page, '通知')
  // A choice that differs from the 7 days expected at the end, so that a leftover would show up
  // for the next runner.
  await sheet(page, '通知').getByRole('button', { name: '30 天' }).click()
  await goBack(page)
  await sheet(page).getByRole('button', { name: '账号' }).click()
  const account = sheet(page, '账号')
  await account.getByRole('button', { name: '删除', exact: true }).click()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  const confirm = account.getByRole('button', { name: '确认删除' })
  // A space inside the phrase keeps the button disabled, while the spaces around it in the second
  // attempt are accepted.
  await account.getByRole('textbox', { name: /^不可恢复/ }).fill('删除 账号')
  await expect(confirm).toBeDisabled()
  await account.getByRole('textbox', { name: /^不可恢复/ }).fill(' 删除账号 ')
  await confirm.click()
  await expect(page.getByLabel('用户名或邮箱')).toBeVisible()
  await expect(notice(page, '账号已删除')).toBeVisible()
  // Spreading copies the entries of both storages into plain objects, so one string holds all keys
  // and values. It is polled because clearing may still be going on when the login form appears.
  const held = () => page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]))
  await expect.poll(held).not.toMatch(new RegExp(`陈一鸣|member|${sampleId.member}`))

  await page.getByLabel('用户名或邮箱').fill('captain')
  await page.getByLabel('密码').fill('strivon-sample')
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: '登录', exact: true }).click()
  await expect(page.getByRole('heading', { name: /周遥/ })).toBeVisible()
  await openSettings(page, '通知')
  await expect(sheet(page, '通知').getByRole('button', { name: '7 天' })).toHaveAttribute(
    'aria-pressed',
    'true',
  )
})
