/*
 * Plays releases of a new web bundle or Android app through the service's sample endpoints and
 * watches when the open page switches to them. Most tests sign in against a fake host, publish a
 * version, pretend that the runner was away, and then read what the app stored or which host calls
 * were recorded. A second group makes the loaded page's files disappear and checks that messages,
 * photos and uploads survive the reload. The order matters throughout: a bundle has to be stored
 * as pending before a longer absence or a new start can say anything about it.
 */
import type { Page } from '@playwright/test'
import type { FakeHost } from '../service/fake-host.ts'
import { sampleId } from '../service/people.ts'
import { fitFile } from './support/activity-files.ts'
import {
  asksToStay,
  callAs,
  dayAgo,
  expect,
  holdBack,
  openAppAs,
  pageElsewhere,
  test,
} from './support/journey.ts'

/**
 * The versions are mere labels. What makes a bundle fail is the data sent along with it, `starts:
 * false` or `isSpoilt: true`.
 */
const NEXT = 'b00000000002'
const BROKEN = 'b00000000003'
const SPOILT = 'b00000000004'
const PICTURE = 'public/icons/strivon-512.png'
const RENEWS_LATER = 'Strivon 已更新，保存或关闭后会自动刷新'

const release = (page: Page, what: 'bundle' | 'android', data: object) =>
  page.request.post(`/api/sample/release-${what}`, { data })
/** Only exists if the page runs the web bundle of this version */
const running = (page: Page, version: string) => page.locator(`meta[name="web-bundle"][content="${version}"]`)
/**
 * Counts the recorded requests to the host to set another bundle. Zero means that the app hasn't
 * asked for a switch, even if a new bundle is already pending.
 */
const switches = (page: Page) =>
  page.evaluate(() => fakeHost.calls.filter(({ to, what }) => to === 'LiveUpdate' && what === 'set').length)
/** What the app has stored about its web bundles */
const known = (page: Page) => page.evaluate(() => JSON.parse(localStorage.getItem('klvr.appWeb.v1') ?? '{}'))
const home = (page: Page) => page.getByRole('tab', { name: '今日开练' })
/**
 * `exact` is needed because names otherwise match as parts of longer ones. `tap` works only in a
 * context with touch.
 */
async function openFromMenu(page: Page, name: string) {
  await page.getByRole('button', { name: 'menu', exact: true }).tap()
  await page.getByRole('menuitem', { name }).tap()
}

/**
 * Agreement comes before sign-in, as the sign-in form is reached through it here. The address
 * names the host only on this first visit; the tests later load '/' without it.
 */
async function openApp(page: Page, kind: FakeHost['kind'] = 'android') {
  await page.goto(`/?fake-host=${kind}`)
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await signIn(page)
  await expect(home(page)).toBeVisible()
}
async function signIn(page: Page) {
  await page.getByLabel('用户名或邮箱').fill('runner')
  await page.getByLabel('密码').fill('strivon-sample')
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: '登录', exact: true }).click()
}

/** The runner leaves the app, and comes back after so many minutes. */
const leaveFor = (page: Page, minutes: number) =>
  page.evaluate((ms) => {
    // The app must hear that it became inactive before the clock moves, and that it is active
    // again afterwards, or no time would seem to have passed between the two. Only `Date.now` is
    // shifted: timers and `new Date()` keep their time. Each call wraps the previous one, so
    // absences of 11 and 45 minutes leave the clock 56 minutes ahead. Loading another page drops
    // the shift.
    fakeHost.raise('appStateChange', { isActive: false })
    const now = Date.now
    Date.now = () => now() + ms
    fakeHost.raise('appStateChange', { isActive: true })
  }, minutes * 60_000)

test('a new web bundle that arrives while a note is being typed waits until the next start', async ({
  page,
}) => {
  await page.setViewportSize({ width: 1100, height: 820 })
  await openApp(page)
  await page.getByRole('button', { name: '训练', exact: true }).click()
  // `nth` counts from zero, so this opens the fourth activity.
  await page.locator('[data-record^="activity-"]').nth(3).getByRole('button', { name: /，/ }).click()
  await page.getByRole('tab', { name: '状态' }).click()
  const note = page.getByPlaceholder('这次还有什么想记的？')
  await note.fill('下坡时左膝有点紧')

  await release(page, 'bundle', { version: NEXT })
  await leaveFor(page, 11)
  // The bundle has to be pending before the longer absence. Otherwise the zero switches expected
  // below would only show that there was nothing to switch to.
  await expect.poll(async () => (await known(page)).pending?.version).toBe(NEXT)
  // The note is still unsaved while another tab is open, so the page mustn't be replaced.
  await page.getByRole('tab', { name: '概述' }).click()
  await leaveFor(page, 45)
  // A count of zero is true from the start, so polling would pass at once. The pause gives an
  // unwanted switch time to happen.
  await page.waitForTimeout(500)
  expect(await switches(page)).toBe(0)
  await page.getByRole('tab', { name: '状态' }).click()
  await expect(note).toHaveValue('下坡时左膝有点紧')

  // Loading the page stands for the next start, which may replace the page although the note was
  // never saved.
  await page.goto('/')
  await expect(running(page, NEXT)).toBeAttached()
  await expect(home(page)).toBeVisible()
  // An empty list shows that the app counted this start as a success and didn't give the bundle
  // up.
  expect((await known(page)).failed).toEqual([])
})

/** A release that replaces all files: only a page that is loaded from now on asks for the new ones. */
async function replaceFiles(page: Page): Promise<() => boolean> {
  // Starts false and never goes back: `||=` keeps the first true value, whatever is requested
  // later.
  let isReloaded = false
  page.on('request', (request) => (isReloaded ||= request.isNavigationRequest()))
  // Files that are already loaded keep working. Only a piece that the old page asks for from now
  // on gets a 404, until a navigation sets the flag and requests go through again.
  await page.route('**/assets/*', (route) => (isReloaded ? route.continue() : route.fulfill({ status: 404 })))
  // Returns a function, because the flag changes after this one has finished. `expect.poll` can
  // call it again and again.
  return () => isReloaded
}

test('after a release, an open page renews itself despite an unsent message, which is still there with its picture', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/groups/501/discussion')
  const message = page.getByRole('textbox', { name: '输入消息' })
  await message.pressSequentially('周日几点集合')
  // Of the two files, only the picture may stay. The other one is refused with a message, so
  // exactly one button to remove an attachment is expected after the reload.
  await page.getByLabel('图片和视频').setInputFiles([PICTURE, 'package.json'])
  await expect(page.getByText('仅支持图片或视频')).toBeVisible()

  const isReloaded = await replaceFiles(page)
  // The settings need a file that the page hasn't loaded yet. Its 404 is what makes the page renew
  // itself.
  await openFromMenu(page, '个人设置')
  await expect.poll(isReloaded).toBe(true)
  await expect(message).toHaveValue('周日几点集合')
  await expect(page.getByRole('button', { name: '移除附件' })).toBeVisible()
  // The first attempt ended in the reload, so the settings are opened again to show that the new
  // page can load them.
  await openFromMenu(page, '个人设置')
  await expect(page.getByRole('dialog', { name: '个人设置' })).toBeVisible()
})

test('after a release, an open page only renews itself once a book has been uploaded', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/library')
  await page.getByRole('button', { name: '上传的书' }).click()
  await page.getByRole('button', { name: '上传书籍' }).click()
  const diary = { name: '日记.txt', mimeType: 'text/plain', buffer: Buffer.from('河边只有风。'.repeat(50)) }
  await page.getByLabel('文件', { exact: true }).setInputFiles(diary)
  // The browser already asks before leaving when a book is merely chosen, before any upload
  // begins.
  expect(await asksToStay(page)).toBe(true)
  // Set up before the click, so that the upload is caught and still under way when the files are
  // replaced and the settings are opened.
  const upload = await holdBack(page, '**/api/library/uploads')
  await page.getByRole('button', { name: '上传', exact: true }).click()
  const isReloaded = await replaceFiles(page)
  await openFromMenu(page, '个人设置')
  // Once this text is visible, the page has noticed the missing file and put the reload off.
  // Checking the flag earlier could pass just because nothing had happened yet.
  await expect(page.getByText(RENEWS_LATER)).toBeVisible()
  expect(isReloaded()).toBe(false)
  upload.goOn()
  await expect.poll(isReloaded).toBe(true)
  // Asks the service itself, since a reload that cut the upload off would also set the flag.
  const { data } = await callAs(page, 'runner', 'GET', '/library/uploads')
  expect(data.mine).toContainEqual(expect.objectContaining({ fileName: diary.name }))
})

test('on a phone whose databases never open, photos and runs still arrive, and the browser only asks until then', async ({
  page,
}) => {
  await page.addInitScript(() => {
    const { open } = IDBFactory.prototype
    IDBFactory.prototype.open = function (...given) {
      // The listeners are added before the caller gets the request, so they run first, and
      // `stopImmediatePropagation` keeps the event from the caller's own. For the app the request
      // neither succeeds nor fails; it just never ends. An init script runs before the page's
      // scripts, so no database is opened the normal way.
      const request = open.apply(this, given)
      for (const end of ['success', 'error'])
        request.addEventListener(end, (event) => event.stopImmediatePropagation())
      return request
    }
  })
  // The test takes the last message of the discussion as the runner's own, which holds only while
  // nobody answers.
  await page.request.post('/api/sample/talk', { data: { answers: false } })
  await openAppAs(page, 'runner', '/#/groups/501/discussion')
  await page.getByLabel('图片和视频').setInputFiles(PICTURE)
  const sending = await holdBack(page, '**/discussion/attachments*')
  await page.getByRole('button', { name: '发送消息' }).tap()
  // Waits until the attachment is really being sent, so that the question to stay is checked
  // during the upload and not before it.
  await sending.begun
  expect(await asksToStay(page)).toBe(true)
  sending.goOn()
  await expect.poll(() => asksToStay(page)).toBe(false)
  const { data } = await callAs(page, 'runner', 'GET', '/team/501/discussion/messages')
  expect(data.items.at(-1).attachments).toHaveLength(1)

  await openFromMenu(page, '运动录入')
  const panel = page.getByRole('dialog', { name: '运动录入' })
  // The offset in the start time fixes the moment of the run, whatever time zone the test machine
  // uses.
  const buffer = Buffer.from(fitFile({ start: new Date(`${dayAgo(4000)}T06:30:00+08:00`), km: 8 }))
  const run = { name: 'lake.fit', mimeType: 'application/octet-stream', buffer }
  await panel.getByLabel('选择文件').setInputFiles(run)
  // The chosen file can't be kept in a database here, so leaving would lose it. The browser has to
  // ask from the choice until the run has landed.
  await expect.poll(() => asksToStay(page)).toBe(true)
  await panel.getByRole('button', { name: '上传 1 个文件' }).click()
  await expect(panel.locator('[data-landed]')).toContainText('1')
  await expect.poll(() => asksToStay(page)).toBe(false)
})

// Each row gives the kind of talk, the address of its page, and the path under which the service
// lists its messages.
for (const [talk, address, messages] of [
  ['team', 'groups/501/discussion', '/team/501/discussion/messages'],
  ['friend', `groups/friends/${sampleId.friend}`, `/direct-messages/${sampleId.friend}`],
])
  test(`after a release, an open page can still send a photo to a ${talk}`, async ({ page }) => {
    await page.request.post('/api/sample/talk', { data: { answers: false } })
    await openAppAs(page, 'runner', `/#/${address}`)
    const media = page.getByLabel('图片和视频')
    // The talk's own files must have arrived before they are replaced, or the page couldn't even
    // show the input. `toBeAttached` is enough, as a file input need not be visible to be given
    // files.
    await expect(media).toBeAttached()
    await replaceFiles(page)
    await media.setInputFiles(PICTURE)
    // A friend gets the photo at once.
    if (talk === 'team') await page.getByRole('button', { name: '发送消息' }).tap()
    const newest = async () => {
      const { data } = await callAs(page, 'runner', 'GET', messages!)
      // The service lists a team's messages under `items` and a friend's under `messages`.
      return (data.items ?? data.messages).at(-1)
    }
    await expect.poll(async () => (await newest()).attachments?.length).toBe(1)
  })

test('a runner who comes back after half an hour, with nothing unfinished, gets the new web bundle', async ({
  page,
}) => {
  await openApp(page, 'ios')
  await release(page, 'bundle', { version: NEXT })
  await leaveFor(page, 11)
  await expect.poll(async () => (await known(page)).pending?.version).toBe(NEXT)
  // With the note unsaved, 45 minutes away changed nothing in the first test. Here nothing is
  // unfinished, so 31 minutes are enough for the switch.
  await leaveFor(page, 31)
  await expect(running(page, NEXT)).toBeAttached()
  await expect(home(page)).toBeVisible()
})

test('the app doesn’t restart with the new web bundle while a link leads a runner who has just signed in to a team', async ({
  page,
}) => {
  // Installed before the first load, so that the page's timers obey the test. `runFor` can then
  // fire three seconds' worth of them without waiting.
  await page.clock.install()
  await page.goto('/?fake-host=android')
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await release(page, 'bundle', { version: NEXT })
  await leaveFor(page, 11)
  await expect.poll(async () => (await known(page)).pending?.version).toBe(NEXT)
  // The link arrives while nobody is signed in, so the app has to remember it through the sign-in
  // and then open the team.
  await page.evaluate(() => fakeHost.raise('appUrlOpen', { url: 'strivon://app/join?teamId=501' }))
  await page.getByRole('button', { name: '已有账号，登录' }).click()
  await signIn(page)
  const team = page.getByRole('tab', { name: /^讨论/ })
  await expect(team).toBeVisible()
  await page.clock.runFor(3000)
  await page.waitForTimeout(500)
  await expect(team).toBeVisible()
  expect(await switches(page)).toBe(0)
})

test('the app gives up a web bundle that doesn’t start, and never runs one with a wrong checksum', async ({
  page,
}) => {
  await openApp(page)
  await release(page, 'bundle', { version: BROKEN, starts: false })
  await leaveFor(page, 11)
  await expect.poll(async () => (await known(page)).pending?.version).toBe(BROKEN)
  // Its first frame stays.
  await page.goto('/', { waitUntil: 'commit' })
  await expect(running(page, BROKEN)).toBeAttached()

  await page.goto('/')
  await expect(home(page)).toBeVisible()
  await expect(running(page, BROKEN)).toHaveCount(0)
  // The whole entry is compared, so this also shows that the broken version is no longer pending.
  expect(await known(page)).toEqual({ failed: [BROKEN] })

  await release(page, 'bundle', { version: SPOILT, isSpoilt: true })
  // Waiting begins before the absence that causes the download, or a quick answer could be missed.
  // It is awaited afterwards, so the checks run once the bundle has been fetched.
  const refused = page.waitForResponse(`**/app-web/${SPOILT}.zip`)
  await leaveFor(page, 11)
  await refused
  await page.goto('/')
  await expect(home(page)).toBeVisible()
  expect(await switches(page)).toBe(0)
  // The spoilt bundle is neither pending nor listed as failed, because it never got as far as a
  // start.
  expect(await known(page)).toEqual({ failed: [BROKEN] })
})

test('an update notice that was read on one device counts as read on all', async ({ page, browser }) => {
  const openUpdates = async (device: Page) => {
    await openAppAs(device, 'runner')
    await device.getByRole('button', { name: /^消息/ }).click()
    await device.getByRole('tab', { name: /^系统/ }).click()
  }
  const update = (device: Page) => device.getByRole('button', { name: /服务已恢复/ })
  await openUpdates(page)
  await expect(update(page)).toContainText('新')
  await update(page).click()
  const notes = page.getByRole('dialog', { name: '服务已恢复' })
  await expect(notes).toContainText('中断期间提示失败的操作')
  await notes.getByRole('button', { name: '知道了' }).click()
  await expect(update(page)).not.toContainText('新')

  const elsewhere = await pageElsewhere(browser, page)
  await openUpdates(elsewhere)
  // Another notice is still new on the second device. So the missing mark on the update comes from
  // having read it, not from a list without marks.
  await expect(elsewhere.getByRole('button', { name: /时间线/ })).toContainText('新')
  await expect(update(elsewhere)).not.toContainText('新')
})

test('a newer Android app is announced once, a required one at every start', async ({ page }) => {
  // Matches both the optional and the required notice, so a count of zero rules out either.
  const notice = page.getByText(/^(发现新版本|需要升级到) 1\.\d+\.0/)
  // The tags are expected as text. If the notes were rendered as HTML, they would vanish and the
  // comparison would fail.
  const releaseNotes = ['<b>地图</b>更清楚', '离线也能看训练', '修复闪退']
  await release(page, 'android', { versionCode: 43, releaseNotes })
  await openApp(page)
  await expect(notice).toHaveText('发现新版本 1.9.0')
  await page.getByRole('button', { name: '查看全部 3 项' }).click()
  const notes = page.getByRole('dialog', { name: '1.9.0 更新内容' })
  await expect(notes.getByRole('listitem')).toHaveText(releaseNotes)
  await notes.getByRole('button', { name: '前往下载' }).click()
  await expect
    .poll(() => page.evaluate(() => fakeHost.calls.filter(({ to }) => to === 'Browser')))
    .toMatchObject([{ options: { url: 'https://strivon.example/downloads/android/' } }])

  // The answer proves that the app has looked for a newer version again. Without it, the absence
  // of the notice could mean that it hadn't looked yet.
  const read = page.waitForResponse('**/downloads/android/latest.json')
  await page.goto('/')
  await read
  await expect(home(page)).toBeVisible()
  await page.waitForTimeout(500)
  expect(await notice.count()).toBe(0)

  // The app was already older than 43, so a minimum of 43 makes the update required. The notice
  // names the newest version, 44, shown as 1.10.0.
  await release(page, 'android', { versionCode: 44, minimumSupportedVersionCode: 43, releaseNotes })
  for (let start = 0; start < 2; start += 1) {
    await page.goto('/')
    await expect(notice).toHaveText('需要升级到 1.10.0 才能继续使用服务')
    // Closing the notice mustn't count as having seen it for good: the second round expects it
    // again.
    await page.locator('[data-sonner-toast]').getByRole('button', { name: '关闭' }).click()
  }
})

test('the link that opened the app is followed only once, even if the page starts again', async ({
  page,
}) => {
  await openApp(page)
  const link = 'strivon://app/oauth/garmin/callback?code=a&state=b'
  // Session storage survives a reload in the same tab, so the host reports the same link at both
  // starts, and the app itself has to know that it was followed.
  await page.evaluate((url) => sessionStorage.setItem('fake-host.launch-url', url), link)
  const answer = page.getByText('佳明授权状态校验失败，请重新绑定')
  await page.goto('/')
  await expect(answer).toBeVisible()
  await page.goto('/')
  await expect(home(page)).toBeVisible()
  // The second start must have asked for the link before the missing message means anything.
  await expect
    .poll(() => page.evaluate(() => fakeHost.calls.some(({ what }) => what === 'getLaunchUrl')))
    .toBe(true)
  await page.waitForTimeout(500)
  expect(await answer.count()).toBe(0)
})
