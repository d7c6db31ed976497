/*
 * Exports training calendars in each form that the app offers, and compares the results with what
 * the service and the preview say. The helpers lead from the menu through one dialog: openMenu
 * opens it, lookAt fills it in, preview reads its frame, and take saves a file. Further tests stop
 * an export or have it refused, read the subscribed feed with a calendar parser, and post
 * calendars to team 502, where the friend's account reads what arrived. Changes made directly at
 * the service play the part of another device.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import ICAL from 'ical.js'
import readExcelFile from 'read-excel-file/node'
import {
  accessibilityFaultsOn,
  callAs,
  dayAgo,
  expect,
  holdBack,
  openAppAs,
  test,
  trainingOf,
} from './support/journey.ts'

const dialog = (page: Page) => page.getByRole('dialog', { name: '分享 / 导出日历' })

async function openMenu(page: Page, entry: string) {
  await page.getByRole('button', { name: '更多操作' }).tap()
  await page.getByRole('menuitem', { name: entry }).tap()
}

/** Opens the export of the last two months in this layout. */
async function lookAt(page: Page, layout: string) {
  await openMenu(page, '分享 / 导出日历')
  await dialog(page).getByRole('button', { name: '自选…' }).tap()
  // Both ends belong to the range, so from 59 days ago to today makes 60 days.
  await dialog(page).getByLabel('开始日期').fill(dayAgo(59))
  await dialog(page).getByLabel('结束日期').fill(dayAgo(0))
  await dialog(page).getByRole('button', { name: layout, exact: true }).tap()
  await dialog(page).getByLabel('日历名称').fill('两个月')
}
/**
 * The preview is a document of its own in a frame, so it needs a locator of its own.
 */
const preview = (page: Page) => dialog(page).frameLocator('iframe[title]').locator('body')

async function take(page: Page, way: '保存图片' | '导出 Excel' | '导出 HTML') {
  // The wait has to begin before the tap, or a quick download could be over before anybody
  // listens.
  const downloading = page.waitForEvent('download')
  // The picture has its own button in the dialog, while the other two forms are entries of a menu.
  if (way !== '保存图片') {
    await dialog(page).getByRole('button', { name: '分享 / 导出' }).tap()
    await page.getByRole('menuitem', { name: way }).tap()
  } else {
    await dialog(page).getByRole('button', { name: way }).tap()
  }
  const file = await downloading
  // The dialog closes by itself after a successful export, so the next lookAt has to open it
  // again.
  await expect(dialog(page)).toBeHidden()
  return { name: file.suggestedFilename(), path: await file.path() }
}

test('a runner exports two months of training as a table, a page and pictures that match their previews, and finds them again in the library', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner', '/#/calendar')
  // The same 60 days as in lookAt, or the totals couldn't agree.
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(59), dayAgo(0))
  // Only runs count towards the total; a run without a summary adds 0.
  const kilometres = trainResults
    .filter(({ trainResult }) => trainResult.activityType === 'RUN')
    .reduce((sum, { summary }) => sum + (summary?.distance ?? 0), 0)

  await lookAt(page, '原表格')
  // Views and text show one decimal, so a total of 312.46 is looked for as 312.5 公里.
  await expect(preview(page)).toContainText(`${kilometres.toFixed(1)} 公里`)
  const table = await take(page, '导出 Excel')
  expect(table.name).toBe('两个月.xlsx')
  // The second sheet lists the single sessions; the first is skipped.
  const [, sessions] = await readExcelFile(await readFile(table.path))
  // The sessions begin in the fifth row. A 是 in the eighth column selects the rows to count, and
  // the fourth column holds their kilometres.
  const runs = sessions!.data.slice(4).filter((row) => row[7] === '是')
  // Sums of fractions can differ in the last digits, so a difference below 0.000005 is accepted.
  expect(runs.reduce((sum, row) => sum + Number(row[3]), 0)).toBeCloseTo(kilometres, 5)

  await lookAt(page, '原表格')
  await expect(preview(page)).toContainText('两个月')
  // The text must be read before the export, which closes the dialog and the preview with it.
  const seen = await preview(page).innerText()
  const { path } = await take(page, '导出 HTML')
  const saved = await context.newPage()
  // innerText depends on the layout, for instance on what is hidden at a certain width, so the
  // page gets a fixed width before the two are compared.
  await saved.setViewportSize({ width: 1120, height: 800 })
  await saved.setContent(await readFile(path, 'utf8'))
  expect(await saved.locator('body').innerText()).toBe(seen)
  // The saved page must still work outside the app: a run opens a sheet with its laps, and Escape
  // closes it.
  await saved.locator('.run > summary').first().click()
  await expect(saved.locator('.sheet').filter({ visible: true })).toContainText('圈')
  await saved.keyboard.press('Escape')
  await expect(saved.locator('.sheet').filter({ visible: true })).toHaveCount(0)
  await saved.close()

  for (const layout of ['月历', '月度总览']) {
    await lookAt(page, layout)
    await expect(preview(page)).toContainText('两个月')
    // The height is rounded up, since the page may end on a fraction of a pixel while a picture
    // can't.
    const [width, height] = await preview(page).evaluate(({ ownerDocument: { documentElement: root } }) => [
      root.clientWidth,
      Math.ceil(root.getBoundingClientRect().height),
    ])
    // A PNG file holds its width in the four bytes from 16 on and its height in the four from 20
    // on, the highest byte first. A page of 1120 by 800 should give 2240 by 1600.
    const picture = await readFile((await take(page, '保存图片')).path)
    // The picture has twice the resolution of the page.
    expect([picture.readUInt32BE(16), picture.readUInt32BE(20)]).toEqual([2 * width!, 2 * height!])
    expect(picture.length, 'an empty picture is small').toBeGreaterThan(100_000)
  }

  await lookAt(page, '文字')
  // The dot in the pattern doesn't match a line break, so the total has to stand in the second
  // line, right below the name.
  await expect(dialog(page).getByLabel('训练文字（可编辑）')).toHaveValue(
    new RegExp(`^两个月\n.*${kilometres.toFixed(1)} 公里`),
  )
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await page.keyboard.press('Escape')

  await openMenu(page, '我的日历库')
  // The four are the table, the page and the two pictures. The text layout was only looked at and
  // closed, so it isn't in the library.
  await expect(page.getByRole('button', { name: '预览 两个月' })).toHaveCount(4)
  await page.getByRole('button', { name: '预览 两个月' }).nth(2).tap()
  await expect(page.frameLocator('iframe').locator('h1')).toHaveText('两个月')
})

test('an export that is stopped halfway leaves nothing behind', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/calendar')
  const downloads: string[] = []
  page.on('download', (file) => downloads.push(file.suggestedFilename()))
  await openMenu(page, '分享 / 导出日历')
  await dialog(page).getByRole('button', { name: '今年' }).tap()
  await dialog(page).getByRole('button', { name: '原表格' }).tap()
  await expect(preview(page)).toContainText('1月')

  // The upload is held back before the export starts, so that the test can stop it at a known
  // point.
  const upload = await holdBack(page, '**/training-calendar/exports?*')
  await dialog(page).getByRole('button', { name: '保存图片' }).tap()
  await upload.begun
  // The pattern admits 1% to 99%, but neither 0% nor 100%, so the export must really be under way.
  await expect(dialog(page).getByRole('status')).toHaveText(/正在生成 [1-9]\d?%/)
  // Listening starts before the tap, because the request may fail at once.
  const canceled = page.waitForEvent('requestfailed')
  await dialog(page).getByRole('button', { name: '停止' }).tap()
  await canceled
  // The upload is released only after the browser has canceled it, so that it can't succeed before
  // the stop.
  upload.goOn()
  await expect(dialog(page).getByRole('button', { name: '保存图片' })).toBeVisible()

  await page.keyboard.press('Escape')
  await openMenu(page, '我的日历库')
  await expect(page.getByText('暂无已保存的日历')).toBeVisible()
  // The list has been filled since the start of the test, so a download at any moment would be in
  // it.
  expect(downloads).toEqual([])
})

test('if an export is refused, the dialog says why', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/calendar')
  // The refusal holds for one request only, and its path is written without the leading /api.
  const refusal = { path: '/statistic/training-calendar/exports', method: 'post', times: 1 }
  await page.request.post('/api/sample/refuse', { data: { ...refusal, msg: 'calendar-export-too-large' } })
  await openMenu(page, '分享 / 导出日历')
  await dialog(page).getByRole('button', { name: '保存图片' }).tap()
  // A ratio of 1 means that the whole alert must be on the screen without scrolling.
  await expect(dialog(page).getByRole('alert')).toBeInViewport({ ratio: 1 })
  await expect(dialog(page).getByRole('alert')).toHaveText('导出的范围太大了，缩短日期范围再试')
})

test('the phone’s calendar follows the plan, and a replaced link stops working', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/calendar')
  await openMenu(page, '订阅到手机日历')
  const subscription = page.getByRole('dialog', { name: '订阅到手机日历' })
  await subscription.getByRole('button', { name: '生成订阅链接' }).tap()
  const address = (await subscription.getByText('/calendar/').textContent())!.trim()
  // The first replacement turns http into webcal and https into webcals; the second removes the s.
  // Either kind of address thus ends up as webcal.
  await expect(subscription.getByRole('link', { name: '加到日历' })).toHaveAttribute(
    'href',
    address.replace(/^http/, 'webcal').replace('webcals', 'webcal'),
  )

  // Loads the feed anew at each call, as a phone would, and parses it, so that a malformed
  // calendar fails here.
  async function readFeed() {
    const answer = await page.request.get(address)
    const events = new ICAL.Component(ICAL.parse(await answer.text())).getAllSubcomponents('vevent')
    return events.map((event) => new ICAL.Event(event))
  }
  const before = await readFeed()
  // Negative numbers lead into the future: this asks for tomorrow up to the day in two weeks.
  const { soloTrainSets } = await trainingOf(page, 'runner', dayAgo(-1), dayAgo(-14))
  const session = soloTrainSets[0]!
  // The whole session is sent back with just its date changed, to 20 days from now.
  await callAs(page, 'runner', 'PUT', `/schedule/trainset/${session.id}`, { ...session, date: dayAgo(-20) })
  const after = await readFeed()
  // A moved session must keep its identifier, or the phone would show it as a second event.
  // Sorting leaves the order of the feed out of the comparison.
  expect(after.map(({ uid }) => uid).sort()).toEqual(before.map(({ uid }) => uid).sort())
  expect(new Set(after.map(({ uid }) => uid)).size).toBe(after.length)
  const moved = after.filter(({ uid }) => uid.includes(String(session.id)))
  // Exactly one event may belong to the session, and it must be on the new day. Its start has no
  // time of day, as the text is equal to the bare date.
  expect(moved.map(({ startDate }) => startDate.toString())).toEqual([dayAgo(-20)])
  // Marking the session as skipped must take exactly one event out of the feed. As session is the
  // copy from before the move, this request also puts the old date back.
  const details = { ...session.details, planSkipped: true }
  await callAs(page, 'runner', 'PUT', `/schedule/trainset/${session.id}`, { ...session, details })
  expect(await readFeed()).toHaveLength(after.length - 1)

  await subscription.getByRole('button', { name: '更换链接' }).tap()
  await subscription.getByRole('button', { name: '确认更换' }).tap()
  await expect(subscription.getByText(address)).toBeHidden()
  expect((await page.request.get(address)).status()).toBe(404)

  await page.keyboard.press('Escape')
  // The token comes straight from the service, so the dialog must load it again when it opens
  // instead of showing what it knew before.
  const { data } = await callAs(page, 'runner', 'POST', '/schedule/calendar-feed')
  await openMenu(page, '订阅到手机日历')
  await expect(subscription.getByText(data.token)).toBeVisible()
})

test('others see nothing of a run in an exported calendar if it was hidden on another device meanwhile', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/calendar')
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(27), dayAgo(1))
  // The first ten characters of the date are the day, as in 2030-01-31.
  const dayOf = ({ trainResult }: (typeof trainResults)[0]) => trainResult.date.slice(0, 10)
  // The run must be visible to the team, belong to a planned session, have a distance, and be the
  // only one on its day. Otherwise the text of that day could mention another run, and the checks
  // on it would mean nothing.
  const run = trainResults
    .filter(
      (one) =>
        one.trainResult.visibility === 'TEAM' &&
        one.trainResult.correspondingTrainSetId &&
        one.summary?.distance &&
        trainResults.filter((other) => dayOf(other) === dayOf(one)).length === 1,
    )
    .at(-1)!
  await openMenu(page, '分享 / 导出日历')
  await dialog(page).getByRole('button', { name: '自选…' }).tap()
  await dialog(page).getByLabel('开始日期').fill(dayOf(run))
  await dialog(page).getByLabel('结束日期').fill(dayOf(run))
  await dialog(page).getByRole('button', { name: '文字', exact: true }).tap()
  const text = dialog(page).getByLabel('训练文字（可编辑）')
  // The text must already count the plan as done before the run is hidden, so that the open dialog
  // holds outdated words.
  await expect(text).toHaveValue(/计划（已练）/)
  // Goes directly to the service, so the dialog isn't told of the change.
  await callAs(page, 'runner', 'PATCH', `/statistic/train/${run.trainResult.id}/visibility`, {
    visibility: 'PRIVATE',
  })

  // Posts the text, gives this answer to the question that follows, and returns the texts of the
  // team's messages as the friend gets them.
  async function postAndConfirm(answer: string) {
    await dialog(page).getByRole('button', { name: '分享 / 导出' }).tap()
    await page.getByRole('menuitem', { name: '发到「周三夜跑」' }).tap()
    await page.getByRole('button', { name: answer }).tap()
    await expect(dialog(page)).toBeHidden()
    const { data } = await callAs(page, 'friend', 'GET', '/team/502/discussion/messages')
    return data.items.map(({ body }: { body: string }) => body)
  }
  const distance = run.summary!.distance!.toFixed(1)
  const bodies = await postAndConfirm('发出其余训练')
  // A message may have no text, hence the question mark. The plan stays in the post, but as one
  // without a record.
  const posted = bodies.find((body: string) => body?.includes('计划（没有记录）'))
  expect(posted).toBeDefined()
  expect(posted).not.toContain(`${distance} 公里，`)

  // The runner's own words are neither changed nor lost.
  await openMenu(page, '分享 / 导出日历')
  await dialog(page).getByRole('button', { name: '自选…' }).tap()
  await dialog(page).getByLabel('开始日期').fill(dayOf(run))
  await dialog(page).getByLabel('结束日期').fill(dayOf(run))
  // Now the text is the runner's own, so the other answer, 原样发出, must send it word for word.
  await text.fill('这天我练了什么，猜猜看')
  expect(await postAndConfirm('原样发出')).toContain('这天我练了什么，猜猜看')
})

test('a calendar that is too long for one message is posted to a team as several, and each arrives once although one fails at first', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/calendar')
  await openMenu(page, '分享 / 导出日历')
  await dialog(page).getByRole('button', { name: '文字', exact: true }).tap()
  await dialog(page).getByLabel('日历名称').fill('四周')
  const text = dialog(page).getByLabel('训练文字（可编辑）')
  await expect(text).toHaveValue(/^四周/)
  // Three paragraphs of 1200 characters with the title make 3608 characters. They should be split
  // at the blank lines into messages of 1204, 1200 and 1200 characters.
  await text.fill(`四周\n\n${['一', '二', '三'].map((week) => week.repeat(1200)).join('\n\n')}`)
  let posts = 0
  await page.route('**/api/team/502/discussion/messages', (route) => {
    // The counter goes up only for POST, as && stops before it for other methods. Only the second
    // post is aborted; from the third on, all go through.
    const isSecond = route.request().method() === 'POST' && ++posts === 2
    return isSecond ? route.abort() : route.continue()
  })
  // The question may come up at either attempt, so a handler answers it whenever it is in the way
  // of a step.
  await page.addLocatorHandler(page.getByRole('button', { name: '原样发出' }), (confirm) => confirm.tap())
  const post = async () => {
    await dialog(page).getByRole('button', { name: '分享 / 导出' }).tap()
    await page.getByRole('menuitem', { name: '发到「周三夜跑」' }).tap()
  }
  await post()
  await expect(dialog(page).getByRole('alert')).toBeVisible()
  await post()
  await expect(page.getByText('已发到「周三夜跑」')).toBeVisible()
  const { data } = await callAs(page, 'friend', 'GET', '/team/502/discussion/messages')
  const bodies = data.items.map(({ body }: { body: string | null }) => body).slice(-3)
  expect(bodies).toEqual([`四周\n\n${'一'.repeat(1200)}`, '二'.repeat(1200), '三'.repeat(1200)])
})

test('a runner copies a public link to the month’s calendar, and posts the calendar to a team', async ({
  page,
  context,
}) => {
  // Without this permission the test couldn't read the clipboard below.
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await openAppAs(page, 'runner', '/#/calendar')
  await openMenu(page, '分享 / 导出日历')
  await dialog(page).getByRole('button', { name: '本月' }).tap()
  await dialog(page).getByLabel('日历名称').fill('这个月')
  await expect(preview(page)).toContainText('这个月')
  const withPlans = dialog(page).getByRole('switch', { name: '带上计划' })
  await withPlans.uncheck()
  await dialog(page).getByRole('button', { name: '分享 / 导出' }).tap()
  const publish = page.getByRole('menuitem', { name: '复制公开链接' })
  // The page behind the link always shows the plans.
  await expect(publish).toBeDisabled()
  await page.keyboard.press('Escape')
  await withPlans.check()
  await dialog(page).getByRole('button', { name: '分享 / 导出' }).tap()
  await publish.tap()
  await expect(page.getByText('链接已复制')).toBeVisible()
  // The link must end in /s/ and at least 20 letters, digits, underscores or hyphens.
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(/\/s\/[\w-]{20,}$/)

  await dialog(page).getByRole('button', { name: '分享 / 导出' }).tap()
  // Some of the month's runs may be private.
  await page.addLocatorHandler(page.getByRole('button', { name: '发出其余训练' }), (confirm) => confirm.tap())
  await page.getByRole('menuitem', { name: '发到「周三夜跑」' }).tap()
  await expect(page.getByText('已发到「周三夜跑」')).toBeVisible()
  const { data } = await callAs(page, 'friend', 'GET', '/team/502/discussion/messages')
  // Other messages may be in the discussion, too, so one match is enough. The calendar's name is
  // the text of the message, and the calendar itself its only attachment, which belongs to the
  // team.
  expect(data.items).toContainEqual(
    expect.objectContaining({ body: '这个月', attachments: [expect.objectContaining({ teamId: 502 })] }),
  )
})
