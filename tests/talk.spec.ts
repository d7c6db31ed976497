/*
 * Tests chats between friends and a team's discussion in a real page. Each test opens the app as
 * one person and lets others act through `callAs`, so their messages reach a page that is already
 * open. The last two tests make the service refuse uploads through `/api/sample/refuse` and end
 * that with `/api/sample/behave`, and the order of refusing, reloading and reconnecting decides
 * what they prove.
 */
import type { Page } from '@playwright/test'
import { sampleId } from '../service/people.ts'
import { todayKey } from '../src/lib/time.ts'
import { callAs, expect, openAppAs, test } from './support/journey.ts'

const chatWith = (page: Page, name: string) => page.getByRole('region', { name: `和${name}的聊天` })

test('a friend’s invitation to run appears in the calendar and leads to the chat; once accepted, the run is in the calendar', async ({
  page,
}) => {
  // The page is open before the invitation exists and isn't reloaded, so the calendar has to fetch
  // it by itself.
  await openAppAs(page, 'runner', '/#/records')
  await callAs(page, 'friend', 'POST', `/direct-messages/${sampleId.runner}`, {
    kind: 'RUN_INVITE',
    clientRequestId: 'invitation',
    inviteAt: `${todayKey()}T23:59:00+08:00`,
    invitePlace: '南门',
  })
  await page.getByRole('tab', { name: '日历' }).click()
  // A locator is looked up again at each use, so `today` still works after the way to the chat and
  // back.
  const today = page.locator(`[data-day="${todayKey()}"]`)
  await today.getByRole('button', { name: /^沈南星 约你 23:59，南门，待确认/ }).click()

  const invitation = chatWith(page, '沈南星').getByRole('region', { name: /^约跑：今天 23:59/ })
  await invitation.getByRole('button', { name: '我去' }).click()
  await expect(invitation).toContainText('已回复：我去')
  await page.getByRole('button', { name: '返回会话列表' }).click()
  // A name given as a string also matches longer names that contain it, hence `exact`.
  await page.getByRole('button', { name: '训练', exact: true }).click()
  // The label now begins with the time. The one for an open invitation began with the friend's
  // name, so this can't match the old state.
  await expect(today.getByRole('button', { name: /^23:59 和 沈南星 约跑/ })).toBeVisible()
})

test('a member can send a session to the team’s discussion, to talk about it', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/groups/501/week')
  await page.getByRole('button', { name: /^展开/ }).first().click()
  await page.getByRole('button', { name: '发到讨论' }).click()
  await page.getByLabel('输入消息').fill('这节谁带队？')
  await page.getByRole('button', { name: '发送消息' }).click()
  const said = page.getByRole('article').filter({ hasText: '这节谁带队？' })
  // The button is looked up within the sent message, which proves that text and session went out
  // together.
  await said.getByRole('button', { name: '查看计划详情' }).click()
  await expect(page.getByRole('dialog', { name: '训练计划详情' })).toBeVisible()
})

test('a notice about a friend’s message leads to the chat', async ({ page }) => {
  await openAppAs(page, 'runner', '/#/home')
  await callAs(page, 'friend', 'POST', `/direct-messages/${sampleId.runner}`, {
    kind: 'TEXT',
    clientRequestId: 'word',
    body: '钥匙在你那儿吗',
  })
  await page.getByRole('button', { name: '消息', exact: true }).click()
  const inbox = page.getByRole('dialog', { name: '通知' })
  await inbox.getByRole('tab', { name: /^好友/ }).click()
  await inbox
    .getByRole('button', { name: /沈南星/ })
    .first()
    .click()
  await expect(chatWith(page, '沈南星')).toContainText('钥匙在你那儿吗')
})

test('an unsent message is there again after a reload, but not for the next person on the device', async ({
  page,
}) => {
  // The captain is a friend of both the runner and the member, so both open the same address. A
  // draft stored by chat alone would turn up for the second person.
  const chat = `/#/groups/friends/${sampleId.captain}`
  await openAppAs(page, 'runner', chat)
  await page.getByLabel('输入消息').fill('等我到家再说')
  await page.reload()
  await expect(page.getByLabel('输入消息')).toHaveValue('等我到家再说')
  // Somebody else at the same device
  await page.goto('about:blank')
  // The blank page has ended the runner's app. Two addresses that differ only after the `#`
  // wouldn't load the page anew.
  await openAppAs(page, 'member', chat)
  await expect(page.getByLabel('输入消息')).toHaveValue('')
})

test('a photo is still sent, and only once, if the page is reloaded while it is being sent', async ({
  page,
}) => {
  await openAppAs(page, 'runner', `/#/groups/friends/${sampleId.captain}`)
  const chat = chatWith(page, '周遥')
  const photos = chat.getByRole('button', { name: '查看图片' })
  await expect(chat.getByLabel('输入消息')).toBeVisible()
  // `count()` doesn't wait, so the chat must be on the screen before the photos in it are counted.
  const before = await photos.count()
  await page.request.post('/api/sample/refuse', {
    data: { path: '/direct-messages/attachments*', status: 503 },
  })
  await page.getByLabel('图片和视频').setInputFiles('public/icons/strivon-512.png')
  await expect(chat.getByRole('status').filter({ hasText: '发送中' })).toBeVisible()
  await page.reload()
  // The service still refuses the upload, so this photo can only come from what the page itself
  // has kept.
  await expect(photos).toHaveCount(before + 1)
  // The file is 512 pixels wide. An image that failed to load would have a width of 0.
  await expect(photos.last().getByRole('presentation')).toHaveJSProperty('naturalWidth', 512)

  await page.request.post('/api/sample/behave')
  // Nobody presses anything here: the page has to try again by itself, which may take a while.
  await expect(chat.getByRole('status').filter({ hasText: '发送中' })).toBeHidden({ timeout: 40_000 })
  // With 3 photos before, there were 4 while it was being sent, and there must still be 4. A fifth
  // would mean that it was sent twice or that the waiting copy stayed.
  await expect(photos).toHaveCount(before + 1)
})

test('if a firewall refuses a message that waited for a network, a notice leads to it, and the runner can send it again', async ({
  page,
  context,
}) => {
  await openAppAs(page, 'runner', '/#/groups/501/discussion')
  await page.getByLabel('图片和视频').setInputFiles('public/icons/strivon-512.png')
  await page.getByLabel('输入消息').fill('这双鞋行吗')
  await context.setOffline(true)
  await page.getByRole('button', { name: '发送消息' }).click()
  const message = page.getByRole('article').filter({ hasText: '这双鞋行吗' })
  await expect(message).toContainText('一小时内有网络会自动发送')
  // The runner leaves the discussion, so that later only the notice can lead back to the message.
  await page.getByRole('tab', { name: '计划' }).click()
  await expect(message).toBeHidden()

  const path = '/team/501/discussion/attachments*'
  // This has to be in place before the network is back, because the message is then sent without
  // further action. Unlike the 503 in the test above, a 403 with HTML makes the page give up and
  // ask the runner.
  await page.request.post('/api/sample/refuse', { data: { path, status: 403, body: '<html>' } })
  await context.setOffline(false)
  const notice = page.getByRole('button', { name: '去看看' })
  await expect(notice).toBeVisible()
  // At the next start, it is there again for a runner who has missed it.
  await page.reload()
  await notice.click()
  await expect(message.getByRole('button', { name: '不发了' })).toBeVisible()
  await page.request.post('/api/sample/behave')
  await message.getByRole('button', { name: '重试' }).click()
  // The photo in the message and the missing button to give up together show that the second
  // attempt succeeded.
  await expect(message.getByRole('button', { name: '查看图片' })).toBeVisible()
  await expect(message.getByRole('button', { name: '不发了' })).toBeHidden()
})
