/*
 * These tests drive a team's discussion in the browser, often from two sides at once: one page
 * belongs to one person, and a page elsewhere shows what reaches another. What is under test is
 * done and read in the interface, while preparation goes straight to the service through callAs,
 * which takes the name of the person to act as. Messages are stored by the service for team 501,
 * so most tests silence the sample people early; otherwise unread counts and the last message
 * would depend on them. The helpers take a page as their argument, so the same ones serve both
 * sides.
 */
import type { Browser, Page } from '@playwright/test'
import { sampleId } from '../service/people.ts'
import { callAs, dayAgo, expect, openAppAs, pageElsewhere, test, trainingOf } from './support/journey.ts'

const TALK = '/#/groups/501/discussion'
const MESSAGES = '/team/501/discussion/messages'
const room = (page: Page) => page.getByRole('region', { name: '团队讨论' })
const line = (page: Page) => room(page).getByRole('textbox', { name: '输入消息' })
/**
 * A string fits any part of an article and ignores case. A text that occurs in several messages
 * therefore gives several matches, and Playwright refuses to click on more than one, so such
 * callers narrow the result with last().
 */
const message = (page: Page, text: string | RegExp) =>
  room(page).getByRole('article').filter({ hasText: text })
/**
 * Enter sends whatever is waiting in the composer, so a photo or a run chosen beforehand goes out
 * in the same message as the text. fill replaces the text that was there instead of adding to it.
 */
async function write(page: Page, text: string) {
  await line(page).fill(text)
  await line(page).press('Enter')
}
/** Keeps the sample people from writing in between. */
const silence = (page: Page) => page.request.post('/api/sample/talk', { data: { answers: false } })
/** Opens the discussion for the runner, and for the captain on another page, which it returns. */
async function openForBoth(page: Page, browser: Browser): Promise<Page> {
  await openAppAs(page, 'runner', TALK)
  await silence(page)
  const elsewhere = await pageElsewhere(browser, page)
  await openAppAs(elsewhere, 'captain', TALK)
  return elsewhere
}
/**
 * Asks the service and not the page, so 0 means that the reading position has arrived there. That
 * happens a moment after a message is seen, which is why callers poll for 0, but read a count that
 * must not have dropped just once.
 */
const unread = async (page: Page, person: 'runner' | 'member') => {
  const { data } = await callAs(page, person, 'GET', '/team/discussion/unread-summary')
  return data.countsByTeamId[501]
}
/** As if the runner switched to another tab, or back to this one */
const turn = (page: Page, state: 'hidden' | 'visible') =>
  page.evaluate((visibility) => {
    // An own property on document hides the getter that it inherits. It has to be configurable, or
    // the second call of turn would throw when it defines the property again.
    Object.defineProperty(document, 'visibilityState', { value: visibility, configurable: true })
    Object.defineProperty(document, 'hidden', { value: visibility === 'hidden', configurable: true })
    // Defining the properties fires no event by itself. Listeners read the state when they are
    // called, so this has to come after both values are set.
    document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
  }, state)
/** Longer than new messages take to be loaded */
const LOOK_MS = 7000

/**
 * Held in memory, so that setInputFiles can pass it on under a name and type given by the test,
 * without a file on disk.
 */
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
)

test('teammates send each other texts, a photo, a run and a segment', async ({ page, browser }) => {
  const elsewhere = await openForBoth(page, browser)

  await write(elsewhere, '周三照旧')
  await expect(message(page, '周三照旧')).toBeVisible()

  const photo = { name: 'shoes.png', mimeType: 'image/png', buffer: PICTURE }
  await room(page).getByLabel('图片和视频').setInputFiles(photo)
  await write(page, '新鞋到了')
  const arrived = message(elsewhere, '新鞋到了')
  await arrived.getByRole('button', { name: '查看图片' }).click()
  await expect(elsewhere.getByRole('dialog', { name: '媒体预览' }).getByRole('img')).toBeVisible()
  await elsewhere.keyboard.press('Escape')
  // The click goes to the words and not to the middle of the article, where the picture may be, so
  // the menu is that of the message.
  await arrived.getByText('新鞋到了').click({ button: 'right' })
  await arrived.getByText('回复', { exact: true }).click()
  await room(elsewhere).getByRole('button', { name: '表情', exact: true }).click()
  await room(elsewhere)
    .getByRole('button', { name: /^发送 .+ 表情$/ })
    .first()
    .click()
  // The sticker went out with a single click after 回复 was chosen, without any text. It still has
  // to take the quoted message along, and this button in the runner's page is the proof.
  await expect(room(page).getByRole('button', { name: '引用 林越 新鞋到了' })).toBeVisible()

  await room(page).getByRole('button', { name: '更多功能' }).click()
  await room(page).getByRole('button', { name: '训练 / 计划' }).click()
  const picker = page.getByRole('dialog', { name: '关联训练内容' })
  const runs = picker.getByRole('button', { name: '选择活动' })
  // The list also goes on after its first page if it was left in between.
  for (const kind of ['活动', '计划', '活动']) {
    await picker.getByText(kind, { exact: true }).click()
    // Waits for an entry before the next switch, so that each list is left only after it has begun
    // to fill. The pattern fits the entries of both kinds.
    await expect(picker.getByRole('button', { name: /^选择/ }).first()).toBeVisible()
  }
  // Reaching the last loaded entry is what brings in the next page. The count is polled because
  // those entries come later, and runs is looked up anew each time.
  await runs.last().scrollIntoViewIfNeeded()
  await expect.poll(() => runs.count()).toBeGreaterThan(30)
  await runs.first().click()
  await write(page, '看看这趟')
  await message(elsewhere, '看看这趟').getByRole('button', { name: '查看活动详情' }).click()
  await expect(elsewhere).toHaveURL(/activity\/\d+/)
  await elsewhere.goBack()
  await expect(message(elsewhere, '看看这趟')).toBeVisible()

  await room(page).getByRole('button', { name: '更多功能' }).click()
  await room(page).getByRole('button', { name: '赛段' }).click()
  await page
    .getByRole('dialog', { name: '发一个赛段' })
    .getByRole('button', { name: /^环湖一圈/ })
    .click()
  const segment = message(elsewhere, '环湖一圈')
  // The rank and the number of people depend on the sample data, so the pattern only asks for two
  // numbers.
  await expect(segment).toContainText(/林越最好成绩 · 第 \d+ \/ \d+ 名/)
  await segment.getByRole('button', { name: '赛段：环湖一圈' }).click()
  await expect(elsewhere.getByRole('dialog', { name: '环湖一圈' })).toBeVisible()
})

test.describe('on a touch screen', () => {
  test.use({ isMobile: true })

  test('on a phone on its side with large letters, what can be sent is all in reach', async ({ page }) => {
    await page.setViewportSize({ width: 640, height: 360 })
    // An init script runs before the page's own scripts, so the app finds the large letters at its
    // first start. Set after openAppAs, the value would come too late for that.
    await page.addInitScript(() => localStorage.setItem('klvr.display.fontScale', 'larger'))
    await openAppAs(page, 'runner', TALK)
    const button = (name: string) => room(page).getByRole('button', { name, exact: true })
    await button('更多功能').tap()
    // With a ratio of 1 the whole button has to be on the screen. Without it, a button of which
    // only an edge shows would pass.
    await expect(button('图片')).toBeInViewport({ ratio: 1 })
    await button('活动报名').scrollIntoViewIfNeeded()
    await expect(button('活动报名')).toBeInViewport({ ratio: 1 })
    await button('表情').tap()
    await expect(button('我的表情')).toBeInViewport({ ratio: 1 })
  })

  test('holding a photo only opens its menu, and a photo on the screen closes when its message is deleted', async ({
    page,
    browser,
  }) => {
    const elsewhere = await openForBoth(page, browser)
    const photo = { name: 'shoes.png', mimeType: 'image/png', buffer: PICTURE }
    await room(elsewhere).getByLabel('图片和视频').setInputFiles(photo)
    await write(elsewhere, '新鞋到了')
    const sent = message(page, '新鞋到了')
    // Read while the message still exists, because the request that deletes it at the end needs
    // the id.
    const id = await sent.getAttribute('data-message-id')
    const tile = sent.getByRole('button', { name: '查看图片' })
    const viewer = page.getByRole('dialog', { name: '媒体预览' })
    // First a short tap, to show that it does open the viewer. The viewer has to be gone again
    // before the finger is held on the same photo.
    await tile.tap()
    await viewer.getByRole('button', { name: '关闭' }).tap()
    await expect(viewer).toHaveCount(0)

    // The box is measured from the corner of the viewport, as are the touch points below. A tile
    // at 16, 300 is thus held at 36, 320, which is inside it as long as it is more than 20 pixels
    // wide and high.
    const { x, y } = (await tile.boundingBox())!
    // tap puts the finger down and lifts it at once. Holding it needs separate events, which are
    // sent through the DevTools protocol, so this test runs in Chromium only.
    const finger = await page.context().newCDPSession(page)
    const touchPoints = [{ x: x + 20, y: y + 20 }]
    await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints })
    const menu = page.getByRole('toolbar', { name: '消息操作' })
    await expect(menu).toBeVisible()
    // The finger is lifted only after the menu has appeared, so the menu must open during the
    // hold. An end event carries no touch points, as no finger is left on the screen.
    await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    // If lifting the finger had also opened the photo, the viewer would lie over the menu and keep
    // this tap from landing.
    await menu.getByRole('button', { name: '回应 👍' }).tap()
    await expect(sent).toContainText('👍')

    const authorsViewer = elsewhere.getByRole('dialog', { name: '媒体预览' })
    await message(elsewhere, '新鞋到了').getByRole('button', { name: '查看图片' }).click()
    await expect(authorsViewer).toBeVisible()
    await tile.tap()
    await expect(viewer).toBeVisible()
    // Deleted through the service and not in either page, so both viewers, the author's own
    // included, have to learn of it from there. Both were seen open before, otherwise the counts
    // of 0 would prove nothing.
    await callAs(page, 'captain', 'DELETE', `${MESSAGES}/${id}`)
    await expect(viewer).toHaveCount(0)
    await expect(authorsViewer).toHaveCount(0)
  })
})

test('a remark about a part of a teammate’s run shows the run and the words before it is sent', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner', TALK)
  await silence(page)
  const own = `kind=ACTIVITY&memberId=${sampleId.captain}`
  const { data } = await callAs(page, 'captain', 'GET', `/team/501/discussion/references?${own}`)
  // Takes the first activity with a distance; those where it is missing or 0 are passed over.
  const run = data.items.find(({ distanceKm }: { distanceKm?: number }) => distanceKm)
  const reference = { kind: 'ACTIVITY', id: run.id }
  await callAs(page, 'captain', 'POST', MESSAGES, { body: '后半程顺风', reference })
  await message(page, '后半程顺风').getByText('后半程顺风').click({ button: 'right' })
  await page.getByText('圈一段', { exact: true }).tap()
  await page.getByLabel('想说的话').fill('这里真快')
  // Offline, the remark stays on this device, so what its card shows about the run can't come from
  // the service's answer to it.
  await context.setOffline(true)
  await page.getByRole('dialog').getByRole('button', { name: '发送' }).tap()
  const remark = message(page, '这里真快')
  const whose = remark.getByRole('button', { name: /圈选训练片段/ })
  await expect(whose).toContainText(`你圈了 周遥 的「${run.title}`)
  const unsent = await whose.textContent()
  await context.setOffline(false)
  // Once this note is gone, the message is no longer waiting. Without this step the next line
  // could compare the unsent card with itself and pass at once.
  await expect(remark).not.toContainText('一小时内有网络会自动发送')
  await expect(whose).toHaveText(unsent!)
})

test('a screen reader announces new messages by others, also repeated ones, but not the runner’s own', async ({
  page,
}) => {
  await openAppAs(page, 'runner', TALK)
  await silence(page)
  // Waits until the earlier messages are there before listening, so that loading them isn't taken
  // for news.
  await expect(message(page, /./).last()).toBeVisible()
  const heard = await room(page)
    .locator('.sr-only[role=status]')
    .evaluateHandle((region) => {
      const words: string[] = []
      // Watches both for nodes that are replaced and for text that changes in place. When the
      // region is emptied, nothing is recorded, so clearing it between two announcements adds no
      // entry. The array lives on in the page, and each jsonValue call reads its present content.
      new MutationObserver(() => region.textContent && words.push(region.textContent)).observe(region, {
        childList: true,
        characterData: true,
        subtree: true,
      })
      return words
    })
  const say = (body: string) => callAs(page, 'captain', 'POST', MESSAGES, { body })
  await say('几点集合')
  await expect.poll(() => heard.jsonValue()).toEqual(['周遥：几点集合'])
  await write(page, '六点')
  await say('几点集合')
  // The list has to match exactly: the same words twice, and no entry for 六点 between them. A
  // region that kept its old text for the repeated message would leave only one entry.
  await expect.poll(() => heard.jsonValue()).toEqual(['周遥：几点集合', '周遥：几点集合'])
})

test('a runner asks the coach about a run in the discussion, and finds his answer again beside the run', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/home')
  await silence(page)
  await page.request.post('/api/sample/coach', { data: { pace: 0 } })
  const own = `kind=ACTIVITY&memberId=${sampleId.captain}`
  const { data } = await callAs(page, 'captain', 'GET', `/team/501/discussion/references?${own}`)
  const run = data.items.find(({ distanceKm }: { distanceKm?: number }) => distanceKm)
  const reference = { kind: 'ACTIVITY', id: run.id }
  await callAs(page, 'captain', 'POST', MESSAGES, { body: '腿是昨天的', reference })

  await page.goto(TALK)
  await message(page, '腿是昨天的').getByRole('button', { name: '查看活动详情' }).click()
  await page.getByRole('button', { name: '问Orv教练' }).click()
  const coach = page.getByRole('dialog', { name: '问Orv教练' })
  await coach.getByRole('button', { name: '这次练得怎么样' }).click()
  const answer = coach.getByRole('article').filter({ hasText: /周遥.*跑了 [\d.]+ 公里/ })
  await expect(answer).toBeVisible()
  // Closed first, so that the answer seen at the end belongs to the conversation opened again from
  // the charts. No question is asked there, so it must be the earlier answer.
  await coach.getByRole('button', { name: '关闭' }).click()
  await page.locator('[data-block=charts]').scrollIntoViewIfNeeded()
  await page.getByRole('button', { name: /从这里问/ }).click()
  await expect(answer).toBeVisible()
})

test('a runner who returns to the discussion starts at the first unread message, and messages count as read only once they are seen', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/home')
  await silence(page)
  const say = (body: string) => callAs(page, 'captain', 'POST', MESSAGES, { body })
  const { data } = await say('从这里开始')
  // Puts the reading position just before the captain's message, so that this one is the first
  // unread and all older ones count as read.
  await callAs(page, 'runner', 'PUT', '/team/501/discussion/read', { lastReadMessageId: data.id - 1 })
  // Sent one after the other to keep their order. The texts run from 0 to 59, which makes 60, and
  // with 从这里开始 there are 61 unread messages, the number expected on the button below.
  for (let count = 0; count < 60; count += 1) await say(`${count} 公里`)

  await page.goto(TALK)
  await expect(room(page).getByText('以下为新消息')).toBeInViewport()
  await expect(message(page, '从这里开始')).toBeInViewport()
  await expect(message(page, '59 公里')).not.toBeInViewport()
  await expect(page.getByRole('button', { name: /61 条未读 · AI 总结/ })).toBeVisible()

  await room(page)
    .getByRole('button', { name: /回到最新|条新消息/ })
    .click()
  await expect(message(page, '59 公里')).toBeInViewport()
  await expect.poll(() => unread(page, 'runner')).toBe(0)

  // Behind another tab nothing counts as read, although the discussion is scrolled to its end.
  await turn(page, 'hidden')
  await say('谁的水壶')
  // That nothing happens can only be shown by waiting the whole time. Polling for 1 would pass at
  // once, before the page had a chance to report the message as read.
  await page.waitForTimeout(LOOK_MS)
  expect(await unread(page, 'runner')).toBe(1)
  await turn(page, 'visible')
  await expect(message(page, '谁的水壶')).toBeInViewport()
  await expect(room(page).getByText('以下为新消息')).toBeInViewport()
  await expect.poll(() => unread(page, 'runner')).toBe(0)
})

test('cards that load late don’t push the first unread message away, and those below the screen stay unread until the runner gets there', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/home')
  await silence(page)
  await page.request.post('/api/sample/coach', { data: { pace: 0 } })
  const { data } = await callAs(page, 'captain', 'POST', MESSAGES, { body: '从这里开始' })
  await callAs(page, 'runner', 'PUT', '/team/501/discussion/read', { lastReadMessageId: data.id - 1 })
  const question = { kind: 'AI', question: '这周跑量怎么安排' }
  // Two kinds of cards take turns, and the question occurs twice, so it has to be looked up with
  // last().
  for (const card of [question, { kind: 'STATUS' }, question, { kind: 'STATUS' }])
    await callAs(page, 'captain', 'POST', MESSAGES, card)

  await page.goto(TALK)
  // The last question's card has its content now, so the cards have had their chance to grow
  // before the position is checked.
  await expect(message(page, '这周跑量怎么安排').last()).toContainText('Orv教练')
  await callAs(page, 'captain', 'POST', MESSAGES, { body: '还有人吗' })
  const toNewest = room(page).getByRole('button', { name: '条新消息' })
  await expect(toNewest).toBeVisible()
  await expect(message(page, '从这里开始')).toBeInViewport()
  // One text, four cards and 还有人吗 make six. The first of them still counts, although it is on the
  // screen.
  expect(await unread(page, 'runner')).toBe(6)
  await toNewest.click()
  await expect.poll(() => unread(page, 'runner')).toBe(0)
})

test('messages arrive once despite a failing network, and others never see one that was deleted before they looked', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'runner', TALK)
  await silence(page)
  const elsewhere = await pageElsewhere(browser, page)
  // The member stays on the home page until the wrong message is deleted, and so hasn't opened the
  // discussion while it was there.
  await openAppAs(elsewhere, 'member', '/#/home')
  await expect(line(page)).toBeVisible()

  await page.context().setOffline(true)
  await write(page, '到桥头了')
  await expect(message(page, '到桥头了')).toContainText('一小时内有网络会自动发送')
  await page.context().setOffline(false)
  await expect(message(page, '到桥头了').getByRole('status')).toBeHidden()

  // The message is stored, but the service's answer is lost.
  await page.request.post('/api/sample/cut', { data: { path: MESSAGES, method: 'POST', times: 1 } })
  await write(page, '我先热身')
  // The first attempt was cut off, so this waits longer to leave time for another. That the other
  // attempt doesn't store a second copy shows later, when the member finds the message exactly
  // once.
  await expect(message(page, '我先热身').getByRole('status')).toBeHidden({ timeout: 30_000 })

  await write(page, '写错了')
  const wrong = message(page, '写错了')
  // Deleting starts only after the message has been sent, so it is a stored message that is
  // deleted and not one still waiting on the device.
  await expect(wrong.getByRole('status')).toBeHidden()
  await wrong.click({ button: 'right' })
  await wrong.getByRole('button', { name: '删除' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
  await expect(message(page, '已删除').last()).toBeVisible()

  await elsewhere.goto(TALK)
  await expect(message(elsewhere, '到桥头了')).toHaveCount(1)
  await expect(message(elsewhere, '我先热身')).toHaveCount(1)
  // A page that hasn't loaded yet would pass this too. The two counts of 1 before it make sure
  // that the messages are there.
  await expect(message(elsewhere, '写错了')).toHaveCount(0)
})

test('a runner asks the coach in the discussion, and teammates can read his answer', async ({
  page,
  browser,
}) => {
  const elsewhere = await openForBoth(page, browser)
  await page.request.post('/api/sample/coach', { data: { pace: 0.1 } })
  await write(page, '@Orv教练 同样的配速，心率降了吗')
  const asked = message(elsewhere, '同样的配速，心率降了吗')
  await expect(asked).toBeVisible()
  await expect(asked.getByText('正在想…')).toBeHidden()
  await expect(asked.getByRole('button', { name: '追问' })).toBeVisible()
  await expect(asked.getByRole('slider', { name: '训练图表' })).toBeVisible()
})

test('a runner notes a run from the coach’s draft in the discussion; teammates read and load only his words', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'runner', TALK)
  await silence(page)
  await page.request.post('/api/sample/coach', { data: { pace: 0 } })
  const elsewhere = await pageElsewhere(browser, page)
  const loaded: string[] = []
  // Listens before the app is opened, so that requests made while it starts are recorded as well.
  elsewhere.on('request', (request) => loaded.push(request.url()))
  await openAppAs(elsewhere, 'captain', TALK)
  await write(page, '@Orv教练 补记：昨天慢跑 8 公里')
  const draft = (on: Page) => on.getByRole('group', { name: /^补记训练/ })
  await draft(page).getByRole('button', { name: '编辑' }).click()
  await draft(page).getByLabel('距离（公里）').fill('8.5')

  // What was corrected here is also corrected in his own conversation.
  await message(page, '补记：昨天慢跑').getByRole('button', { name: '到Orv教练页接着聊' }).click()
  await expect(draft(page)).toContainText('8.5 公里')
  await draft(page).getByRole('button', { name: '记入训练记录' }).click()
  await expect(draft(page)).toContainText('已记入')
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(1), dayAgo(1))
  // Other training may be recorded on the same day, so the distance only has to be among the
  // results. It is 8.5, the corrected value, and not the 8 from the message.
  expect(trainResults.map(({ summary }) => summary?.distance)).toContain(8.5)
  await page.goBack()
  await expect(draft(page)).toContainText('已记入')

  const asked = message(elsewhere, '补记：昨天慢跑')
  await expect(asked).toContainText('草稿写好了')
  await expect(asked.getByRole('button', { name: '追问' })).toBeVisible()
  await expect(draft(elsewhere)).toHaveCount(0)
  // Filtering the addresses, instead of checking for a match, makes a failure list the requests
  // that shouldn't have been made.
  expect(loaded.filter((address) => /ai-turn|ChatAiTurn|MessageList/.test(address))).toEqual([])
})

test('the captain posts a sign-up with three groups, and a member and a stranger who has the link each join one', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'captain', TALK)
  await silence(page)
  await room(page).getByRole('button', { name: '更多功能' }).click()
  await room(page).getByRole('button', { name: '活动报名' }).click()
  const form = page.getByRole('dialog', { name: '发起活动报名' })
  await form.getByLabel('标题').fill('新桥来回')
  await form.getByLabel('地点').fill('新桥南头')
  await form.getByText('分配速组').click()
  await form.getByLabel('快组的配速').fill('4:40')
  await form.getByRole('button', { name: '发到群里' }).click()
  await page.getByRole('button', { name: '以后再说' }).click()
  const card = (on: Page) => room(on).getByRole('region', { name: '报名：新桥来回' })
  await expect(card(page)).toContainText('还没人报')

  const elsewhere = await pageElsewhere(browser, page)
  await openAppAs(elsewhere, 'member', TALK)
  await card(elsewhere).getByRole('button', { name: /中组/ }).click()
  await card(elsewhere).getByRole('button', { name: '我去 · 中组' }).click()
  await expect(card(elsewhere)).toContainText('1 人 · 有你')
  await expect(card(page)).toContainText('已报 1 人')

  const { data: invitation } = await callAs(page, 'captain', 'POST', '/team/501/invite-code')
  // The sign-up is the last article because the sample people are silent and joining adds no
  // message. Its id becomes part of the link for the stranger.
  const id = await room(page).getByRole('article').last().getAttribute('data-message-id')
  const outside = await pageElsewhere(browser, page)
  await openAppAs(outside, 'stranger', `/app/t/501/signup/${id}?code=${invitation.code}`)
  const link = outside.getByRole('dialog', { name: '活动报名' })
  await link.getByRole('button', { name: /快组/ }).click()
  // One button does two things for someone outside the team: it joins the team and signs up. With
  // the member from before, that makes the 2 below.
  await link.getByRole('button', { name: '加入「江湾跑团」并报名 · 快组' }).click()
  await expect(card(outside)).toContainText('已报 2 人')
})

test('a member who joined a session is told when the captain moves it, and when the captain cancels it', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'captain', TALK)
  await silence(page)
  const date = dayAgo(0)
  const trainTask = {
    kind: 'SINGLE',
    name: '持续跑',
    targetType: 'DISTANCE',
    targetValue: { targetType: 'DISTANCE', value: 8, unit: 'KM' },
  }
  const details = { activityType: 'RUN', name: '早起慢跑', slot: 'AM', location: '西门', trainTask }
  const session = { teamId: 501, date, engagedUsers: [sampleId.member], details }
  const { id: teamTrainSetId } = (await callAs(page, 'captain', 'POST', '/team/schedule/trainset', session))
    .data
  await callAs(page, 'captain', 'POST', MESSAGES, { kind: 'SIGNUP', teamTrainSetId })

  const elsewhere = await pageElsewhere(browser, page)
  await openAppAs(elsewhere, 'member', TALK)
  // The pattern leaves room before the name, because the time of day stands there and changes from
  // morning to afternoon while this locator is in use.
  const card = room(elsewhere).getByRole('region', { name: /^报名：.*早起慢跑/ })
  // The member is among the engagedUsers of the session, but that doesn't count as having signed
  // up.
  await expect(card).toContainText('还没人报')
  await card.getByRole('button', { name: '我去' }).click()
  await expect(card).toContainText('已报 1 人')

  await page.goto('/#/groups/501/week')
  const inWeek = page.getByRole('region', { name: /^早起慢跑/ })
  await inWeek.getByRole('button', { name: /计划详情/ }).click()
  const detail = page.getByRole('dialog', { name: '训练计划详情' })
  await detail.getByRole('button', { name: '编辑' }).click()
  const form = page.getByRole('dialog', { name: '编辑任务' })
  await form.getByLabel('自定义地点').fill('东门')
  await form.getByRole('button', { name: /上午/ }).click()
  await page.getByRole('dialog', { name: '几点' }).getByRole('button', { name: '下午，不定点' }).click()
  await form.getByRole('button', { name: '保存' }).click()
  await expect(card).toContainText('东门')
  await expect(card).toContainText('下午 早起慢跑')
  // The member's answer has to outlast the change of place and time; nobody presses the button
  // again.
  await expect(card.getByRole('button', { name: '我去' })).toHaveAttribute('aria-pressed', 'true')

  await inWeek.getByRole('button', { name: /计划详情/ }).click()
  await detail.getByRole('button', { name: '删除' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确认' }).click()
  await expect(card).toContainText('已取消')
  await expect(card.getByRole('button')).toHaveCount(0)
  await elsewhere.getByRole('button', { name: '消息', exact: true }).click()
  const inbox = elsewhere.getByRole('dialog', { name: '通知' })
  await expect(inbox).toContainText(/早起慢跑改到 .* 下午 · 东门/)
  // The cancellation names the afternoon, the time after the move, and not the morning for which
  // the session was first planned.
  await expect(inbox).toContainText(/下午 早起慢跑取消了/)
})
