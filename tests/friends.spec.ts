/*
 * Plays out friendships and chats in a real browser, often from both ends. One person uses the
 * test's own page, while the other acts in a second page from `pageElsewhere` or through direct
 * calls with `callAs`. What one does is then checked by what the other sees or by what the server
 * returns. Posts to `/api/sample/…` change how the sample server behaves, so they have to come
 * before the step they are meant to affect. Elements are found by their Chinese labels, so a
 * changed wording on screen breaks these tests.
 */
import type { Locator, Page } from '@playwright/test'
import { sampleId } from '../service/people.ts'
import {
  accessibilityFaultsOn,
  callAs,
  expect,
  openAppAs,
  pageElsewhere,
  runWithRoute,
  test,
} from './support/journey.ts'

/**
 * The region carries the name of the other person, so one conversation has a different name on
 * each side. The locator is looked up again at each use, so it can be made before the chat opens
 * and outlives a reload.
 */
const chatWith = (page: Page, name: string) => page.getByRole('region', { name: `和${name}的聊天` })
/**
 * `fill` replaces whatever the field held. This returns after the click without waiting for
 * delivery, so callers check for 未读, an offline notice or the server's list themselves.
 */
const write = async (page: Page, words: string) => {
  await page.getByLabel('输入消息').fill(words)
  await page.getByRole('button', { name: '发送' }).click()
}
const friends = '/#/groups/friends'
/**
 * The address differs from `friends` only after the `#`, so going from one to the other with
 * `goto` doesn't load the app anew.
 */
const chat = (person: keyof typeof sampleId) => `${friends}/${sampleId[person]}`

test('two runners become friends after a search and a request, and a message is marked as read once its recipient opens the chat', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'baiye', friends)
  const elsewhere = await pageElsewhere(browser, page)
  await openAppAs(elsewhere, 'stranger', friends)

  await page.getByLabel('搜用户名或昵称').fill('顾')
  await page.getByRole('listitem').filter({ hasText: '顾平' }).getByRole('button', { name: '加好友' }).click()
  await expect(page.getByText('已发好友申请')).toBeVisible()
  await expect(page.getByRole('button', { name: '已申请' })).toBeDisabled()

  const asking = elsewhere.getByRole('listitem').filter({ hasText: '白野' })
  // This page was open before the request was made and isn't reloaded, so the request has to turn
  // up by itself, within 30 seconds.
  await expect(asking).toContainText('申请加好友', { timeout: 30_000 })
  await asking.getByRole('button', { name: '同意' }).click()
  await elsewhere
    .getByRole('listitem')
    .filter({ hasText: '白野' })
    .getByRole('button', { name: '发消息' })
    .click()
  await write(elsewhere, '你好，周日一起跑吗')
  const said = chatWith(elsewhere, '白野')
  // This must be checked before the recipient opens the chat below, because opening it turns 未读
  // into 已读.
  await expect(said).toContainText('未读')

  await page.goto(chat('stranger'))
  await expect(chatWith(page, '顾平')).toContainText('周日一起跑吗')
  await expect(said).toContainText('已读')
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await page.getByRole('button', { name: '返回会话列表' }).click()
  await expect(page.getByRole('listitem').filter({ hasText: '顾平' })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
})

test('friends open a shared run, answer an invitation to run, and play and transcribe a voice message', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'runner', chat('friend'))
  const elsewhere = await pageElsewhere(browser, page)
  await openAppAs(elsewhere, 'friend', chat('runner'))
  // Each chat is named after the person at the other end: `mine` is the runner's view, `theirs`
  // the friend's view of the same conversation.
  const [mine, theirs] = [chatWith(page, '沈南星'), chatWith(elsewhere, '林越')]

  await page.getByRole('button', { name: /分享训练、约跑$/ }).click()
  await page.getByRole('button', { name: '训练 / 计划' }).click()
  const { name } = await runWithRoute(page)
  const runs = page.getByRole('dialog', { name: '分享训练' }).getByRole('listitem')
  // `hasText` also matches longer names that contain this one, so the first of possibly several
  // runs is taken.
  await runs.filter({ hasText: name! }).first().getByRole('button').click()
  await theirs
    .getByRole('button', { name: `查看训练：${name}` })
    .last()
    .click()
  const run = elsewhere.getByRole('dialog', { name: '训练详情' })
  await expect(run.getByText('配速').first()).toBeVisible()
  await run.getByRole('button', { name: '返回聊天' }).click()

  await elsewhere.getByRole('button', { name: /分享训练、约跑$/ }).click()
  await elsewhere.getByRole('button', { name: '约跑' }).click()
  const form = elsewhere.getByRole('dialog', { name: '约林越跑步' })
  await form.getByRole('button', { name: '后天' }).click()
  await form.getByLabel('在哪').fill('中桥南头')
  await form.getByRole('button', { name: '发出约跑' }).click()
  // The test picks only the day and the place, so 06:30 is the time the form offers by itself. The
  // pattern has no end mark, so the label may go on after the place.
  const invite = mine.getByRole('region', { name: /^约跑：后天 06:30 · 中桥南头/ })
  await invite.getByRole('button', { name: '我去' }).click()
  await expect(theirs).toContainText('对方：我去')

  // The voice message is put in by the sample server instead of being recorded. `voice: 30`
  // becomes the 30″ in the button's label, and `text` is what the transcription has to show.
  await page.request.post('/api/sample/direct-message', {
    data: { from: 'friend', to: 'runner', text: '带件外套', voice: 30 },
  })
  const voice = mine.getByRole('button', { name: /^播放语音 30″/ })
  await voice.click()
  await expect(mine.getByRole('button', { name: '停止播放语音' })).toBeVisible()
  // The looser pattern fits both 播放语音 and 停止播放语音, whereas `voice` fits only a button that offers
  // to play.
  await mine.getByRole('button', { name: /语音/ }).last().click({ button: 'right' })
  await page.getByRole('toolbar', { name: '消息操作' }).getByRole('button', { name: '转文字' }).click()
  await expect(mine).toContainText('带件外套')
})

test('a runner can write in a chat whose messages can’t be loaded', async ({ page }) => {
  await page.request.post('/api/sample/talk', { data: { answers: false } })
  // Only GET is refused, so writing still works while loading fails. No `times` is given here, and
  // the refusal is lifted by `behave` further down.
  const unread = { path: `/direct-messages/${sampleId.friend}*`, method: 'GET', status: 500 }
  await page.request.post('/api/sample/refuse', { data: unread })
  await openAppAs(page, 'runner', chat('friend'))
  const said = chatWith(page, '沈南星')
  await expect(said.getByRole('alert')).toContainText('加载失败')
  await write(page, '我先出门了')
  await expect(said).toContainText('未读')
  // A message that was sent successfully must not hide the fact that the earlier ones are still
  // missing.
  await expect(said.getByRole('alert')).toContainText('加载失败')
  await page.request.post('/api/sample/behave')
  await expect(said).toContainText('绿道 慢的')
  // The message is already on screen when the loaded list brings it too, so the two have to be
  // merged into one.
  await expect(said.getByText('我先出门了')).toHaveCount(1)
})

test.describe('on a touch screen', () => {
  test.use({ isMobile: true })

  test('a long press that ends over 撤回 doesn’t recall the message', async ({ page }) => {
    await page.request.post('/api/sample/talk', { data: { answers: false } })
    await openAppAs(page, 'runner', chat('friend'))
    // The finger will land at the height of the message but below the middle of the 撤回 button, so
    // the bubble has to be wide enough to reach there.
    await write(page, '周三夜跑在南门集合，天黑得早，穿亮一点')
    const said = chatWith(page, '沈南星')
    await expect(said).toContainText('未读')
    const message = said.getByText('周三夜跑在南门集合')
    const recall = page.getByRole('toolbar', { name: '消息操作' }).getByRole('button', { name: '撤回' })
    // Gives the centre in viewport coordinates: a box at x 40, y 300 that is 200 wide and 60 high
    // gives (140, 330). The target has to be visible, or there is no box.
    const middleOf = async (target: Locator) => {
      const { x, y, width, height } = (await target.boundingBox())!
      return { x: x + width / 2, y: y + height / 2 }
    }
    // The first tap opens the toolbar just to measure where 撤回 appears across the screen. The
    // second closes it, so that the long press has to open it again.
    await message.tap()
    const { x } = await middleOf(recall)
    await message.tap()
    await expect(recall).toBeHidden()

    // `tap` presses and lifts in one go. A DevTools session can send the two separately, which
    // works only in Chromium.
    const finger = await page.context().newCDPSession(page)
    const { y } = await middleOf(message)
    await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] })
    const pressed = () => page.evaluate(([x, y]) => document.elementFromPoint(x!, y!)?.textContent, [x, y])
    // The finger stays down until the toolbar has opened beneath it. The whole text must equal 撤回,
    // so neither the message nor the full toolbar would do.
    await expect.poll(pressed).toBe('撤回')
    await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    await expect(said.getByText('你撤回了一条消息')).toHaveCount(0)
    // This tap also shows that the toolbar stayed open when the finger was lifted, and that a
    // deliberate tap does recall the message.
    await recall.tap()
    await expect(said).toContainText('你撤回了一条消息')
  })
})

test('messages that were written offline, or whose answer was lost, arrive once and in order; the next person on the device doesn’t see them', async ({
  page,
  context,
}) => {
  await page.request.post('/api/sample/talk', { data: { answers: false } })
  await openAppAs(page, 'runner', chat('friend'))
  const said = chatWith(page, '沈南星')
  await expect(said).toContainText('绿道 慢的')
  await context.setOffline(true)
  await write(page, '第一句')
  await write(page, '第二句')
  await expect(said).toContainText('一小时内有网络会自动发送')
  await context.setOffline(false)
  // The notice has to go away without a click, once both waiting messages have been sent.
  await expect(said).not.toContainText('一小时内有网络会自动发送')

  // With `times: 1` only the first POST is cut, so a repeated attempt gets through. If that
  // attempt were stored as a new message, 第三句 would appear twice in the lists below.
  const lost = { path: `/direct-messages/${sampleId.friend}`, method: 'POST', times: 1 }
  await page.request.post('/api/sample/cut', { data: lost })
  await write(page, '第三句')
  await expect(said).toContainText('未读')
  // Reads the conversation from the server as the friend and keeps only this test's sentences, so
  // that the sample messages don't disturb the exact comparison of order and number.
  const heard = async () => {
    const { data } = await callAs(page, 'friend', 'GET', `/direct-messages/${sampleId.runner}`)
    const words = (data.messages as { body: string }[]).map(({ body }) => body)
    return words.filter((body) => /^第.句$/.test(body))
  }
  await expect.poll(heard).toEqual(['第一句', '第二句', '第三句'])
  await expect(said.getByText(/^第.句$/)).toHaveText(['第一句', '第二句', '第三句'])

  // The next person who signs in on this device sees neither messages nor unsent text.
  await page.getByLabel('输入消息').fill('还没发出去的话')
  // The captain opens the same chat address on the same page, where anything left behind would
  // show. The reload then clears what was held in memory, leaving only what the device has stored.
  await openAppAs(page, 'captain', chat('friend'))
  await page.reload()
  await expect(page.getByRole('main')).not.toContainText('第一句')
  await expect(page.getByText('还没发出去的话')).toHaveCount(0)
})

test('a remark about a part of a run shows the run and the runner’s words before it is sent, and opens the run afterwards', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner', chat('friend'))
  const { id, name } = await runWithRoute(page)
  const shared = { kind: 'ACTIVITY', trainResultId: id, clientRequestId: 'one' }
  await callAs(page, 'runner', 'POST', `/direct-messages/${sampleId.friend}`, shared)
  const said = chatWith(page, '沈南星')
  await said
    .getByRole('button', { name: `查看训练：${name}` })
    .last()
    .tap()
  const run = page.getByRole('dialog', { name: '训练详情' })
  await run.getByRole('button', { name: '圈一段说两句' }).tap()
  await run.getByLabel('想说的话').fill('这里开始刮风')
  // Going offline first keeps the remark unsent long enough to look at its contents.
  await context.setOffline(true)
  await run.getByRole('button', { name: '发送' }).tap()
  // Narrowed to one message, because the run shared above shows the same name in the same chat.
  const remark = said.locator('[data-message-id]').filter({ hasText: '这里开始刮风' })
  await expect(remark).toContainText(`「${name}`)
  await expect(remark).toContainText(/第 .+ 公里/)
  await expect(remark).toContainText('一小时内有网络会自动发送')
  const card = remark.getByRole('region', { name: /^你圈选训练片段/ })
  // This tap comes while the remark is unsent and must open nothing. The check waits until 未读 has
  // appeared, and then the same tap must open the run.
  await card.tap()
  await context.setOffline(false)
  await expect(remark).toContainText('未读')
  await expect(run).toBeHidden()
  await card.tap()
  await expect(run.getByText('配速').first()).toBeVisible()
})

test('a message that waited offline for over an hour is only sent if the runner confirms it', async ({
  page,
  context,
}) => {
  await page.request.post('/api/sample/talk', { data: { answers: false } })
  await openAppAs(page, 'runner', chat('friend'))
  const said = chatWith(page, '沈南星')
  // Returns the last two messages the server holds, oldest first.
  const heard = async () => {
    const { data } = await callAs(page, 'friend', 'GET', `/direct-messages/${sampleId.runner}`)
    return (data.messages as { body: string }[]).map(({ body }) => body).slice(-2)
  }
  const lost = { path: `/direct-messages/${sampleId.friend}`, method: 'POST', times: 1 }
  await page.request.post('/api/sample/cut', { data: lost })
  await write(page, '到家了')
  // The message reached the server although the app got no answer to it, so it must not be among
  // those asked about later.
  await expect.poll(heard).toContain('到家了')

  await context.setOffline(true)
  await write(page, '今晚七点，一起跑吗？')
  // Moves the page's clock 7,200,000 ms ahead, past the one-hour limit. It has to happen after the
  // message is written and before the network returns, or the message would go out unasked.
  await page.clock.install({ time: Date.now() + 2 * 3_600_000 })
  await context.setOffline(false)
  // Only the message that didn't arrive is asked about.
  await expect(said.getByText('当时没发出去，还要发吗？')).toHaveCount(1)
  // A toast would cover the message's buttons.
  await expect(page.getByText('发送失败，点击重发')).toHaveCount(0)
  expect(await heard()).not.toContain('今晚七点，一起跑吗？')
  await said.getByRole('button', { name: '点击重发' }).click()
  await expect.poll(heard).toEqual(['到家了', '今晚七点，一起跑吗？'])
})

test('a friend’s training is visible only while they share it, and a blocked friend can’t write any more', async ({
  page,
}) => {
  await openAppAs(page, 'runner', friends)
  const row = page.getByRole('listitem').filter({ hasText: '程远山' })
  await row.getByRole('button', { name: /程远山/ }).click()
  const profile = page.getByRole('dialog', { name: '程远山' })
  await expect(profile.getByRole('heading', { name: '最快成绩' })).toBeVisible()
  await callAs(page, 'veteran', 'PUT', '/friends/settings', { friendsCanSeeTraining: false })
  // The setting was changed by the other person, so the page is loaded again before the profile is
  // opened.
  await page.reload()
  await row.getByRole('button', { name: /程远山/ }).click()
  await expect(profile).toContainText('对方未开启「好友可看我的训练」')

  await profile.getByRole('button', { name: '好友管理' }).click()
  await page.getByRole('button', { name: '屏蔽此人' }).click()
  // Names match in part, so without the dialog 屏蔽 would also fit the 屏蔽此人 button.
  await page.getByRole('alertdialog').getByRole('button', { name: '屏蔽' }).click()
  // Waits until the block has taken effect, or the message below might still get through.
  await expect(row).toHaveCount(0)
  const sent = { kind: 'TEXT', body: '在吗', clientRequestId: 'one' }
  const answer = await callAs(page, 'veteran', 'POST', `/direct-messages/${sampleId.runner}`, sent)
  expect(answer.msg).toBe('chat-unavailable')
})

test('a blocked friend’s messages also disappear from the team’s discussion, until the friend is unblocked', async ({
  page,
}) => {
  await openAppAs(page, 'runner', '/#/groups/501/discussion')
  // Accepting makes 何苗 a friend, whose entry in the friends list is needed for blocking later.
  await callAs(page, 'runner', 'POST', `/friends/${sampleId.hemiao}/accept`)
  const said = { kind: 'TEXT', body: '我周三到', clientRequestId: 'one' }
  await callAs(page, 'hemiao', 'POST', '/team/501/discussion/messages', said)
  const words = page.getByRole('region', { name: '团队讨论' }).getByText('我周三到', { exact: true })
  await expect(words).toBeVisible()

  await page.goto(friends)
  await page.getByRole('listitem').filter({ hasText: '何苗' }).getByRole('button', { name: /何苗/ }).click()
  await page.getByRole('button', { name: '好友管理' }).click()
  await page.getByRole('button', { name: '屏蔽此人' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: '屏蔽' }).click()
  await expect(page.getByText('已屏蔽何苗')).toBeVisible()
  await page.goto('/#/groups/501/discussion')
  // The discussion has to be loaded first, because a count of zero would also pass on an empty
  // page.
  await expect(page.getByRole('article').first()).toBeVisible()
  await expect(words).toHaveCount(0)

  await page.goto(friends)
  await page.getByRole('button', { name: '好友设置' }).click()
  await page.getByRole('button', { name: '解除屏蔽' }).click()
  await expect(page.getByText('没有屏蔽任何人。')).toBeVisible()
  await page.keyboard.press('Escape')
  await page.goto('/#/groups/501/discussion')
  await expect(words).toBeVisible()
})

test('a message that comes while the runner reads further up counts as read only once it is seen', async ({
  page,
}) => {
  await openAppAs(page, 'runner', chat('captain'))
  const said = chatWith(page, '周遥')
  await expect(said).toContainText('我骑车来')
  // The wheel acts on whatever is under the mouse, so the pointer is first placed over the chat.
  await said.getByText('我骑车来').hover()
  await page.mouse.wheel(0, -1500)
  // `wheel` doesn't wait for the scrolling to finish. This button shows that the runner has left
  // the newest message.
  await expect(page.getByRole('button', { name: '回到最新消息' })).toBeVisible()
  await callAs(page, 'captain', 'POST', `/direct-messages/${sampleId.runner}`, {
    kind: 'TEXT',
    body: '周日六点半',
    clientRequestId: 'one',
  })
  const toNewest = page.getByRole('button', { name: '1 条新消息' })
  await expect(toNewest).toBeVisible()
  // Asks as the sender, so that the check isn't itself a visit by the recipient. The newest
  // message is last, and its `readAt` is null until it has been read.
  const readAt = async () => {
    const { data } = await callAs(page, 'captain', 'GET', `/direct-messages/${sampleId.runner}`)
    return data.messages.at(-1).readAt
  }
  // The app checks for new messages twice more.
  await page.waitForResponse(/since=/)
  await page.waitForResponse(/since=/)
  // Fetching the message in the background must not count as reading it.
  expect(await readAt()).toBeNull()
  await toNewest.click()
  await expect.poll(readAt).not.toBeNull()
})
