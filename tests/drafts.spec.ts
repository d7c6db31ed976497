/*
 * These tests check that what someone has begun to write in the discussion is kept, and that what
 * is sent is exactly what they wrote. Each starts with openTalk, which also silences the sample
 * people, so that the last message is the test's own. They act on the composer and then ask the
 * service through newest, since an emptied text field alone doesn't tell what was stored.
 */
import type { Page } from '@playwright/test'
import { callAs, compose, expect, holdBack, openAppAs, test } from './support/journey.ts'

const TALK = '/#/groups/501/discussion'
const MESSAGES = '/team/501/discussion/messages'
const line = (page: Page) => page.getByRole('textbox', { name: '输入消息' })
const message = (page: Page, text: string) => page.getByRole('article').filter({ hasText: text })
/**
 * Relies on the list running from oldest to newest. It asks the service on each call, so callers
 * can poll it while a message is still on its way.
 */
const newest = async (page: Page) => (await callAs(page, 'runner', 'GET', MESSAGES)).data.items.at(-1)
/** Taps again if the tab has just moved: the number of unread messages makes the tab 讨论 wider. */
const openTab = (page: Page, name: '计划' | '讨论') =>
  expect(async () => {
    const tab = page.getByRole('tab', { name: new RegExp(`^${name}`) })
    await tab.click()
    // The short timeout gives up a missed tap after a second, so that toPass can soon try again.
    await expect(tab).toHaveAttribute('aria-selected', 'true', { timeout: 1000 })
  }).toPass()

async function openTalk(page: Page) {
  await openAppAs(page, 'runner', TALK)
  await page.request.post('/api/sample/talk', { data: { answers: false } })
}
async function chooseFrom(page: Page, text: string, action: string) {
  await message(page, text).click({ button: 'right' })
  await message(page, text).getByRole('button', { name: action, exact: true }).click()
}

test('a half-written reply with a photo and a mention is still there after a look elsewhere, after a reload and in a second tab, until one of them sends it', async ({
  page,
  context,
}) => {
  await openTalk(page)
  const { data: asked } = await callAs(page, 'captain', 'POST', MESSAGES, {
    kind: 'TEXT',
    body: '这双鞋行吗',
    clientRequestId: 'shoes',
  })
  await chooseFrom(page, '这双鞋行吗', '回复')
  await line(page).pressSequentially('问问@周')
  await page.getByRole('option', { name: '周遥' }).click()
  await page.getByLabel('图片和视频').setInputFiles('public/icons/strivon-512.png')
  const photo = (where: Page) => where.getByRole('listitem').filter({ has: where.getByLabel('移除附件') })
  const isComplete = async (where: Page) => {
    await expect(line(where)).toHaveValue('问问@周遥 ')
    await expect(where.getByText('回复 周遥')).toBeVisible()
    // An img element is there even when its picture fails to load. A natural width of 512 shows
    // that the stored photo could really be read.
    await expect(photo(where).getByRole('presentation')).toHaveJSProperty('naturalWidth', 512)
  }
  await isComplete(page)

  await openTab(page, '计划')
  await openTab(page, '讨论')
  await isComplete(page)
  await page.reload()
  await isComplete(page)

  // A page of the same context shares its storage with the first, which is how the draft can get
  // there.
  const second = await context.newPage()
  await second.goto(TALK)
  await isComplete(second)
  await second.getByRole('button', { name: '发送消息' }).click()
  await expect(line(page)).toHaveValue('')
  await expect(photo(page)).toBeHidden()
  await expect.poll(async () => (await newest(page)).attachments.length).toBe(1)
  expect(await newest(page)).toMatchObject({ body: '问问@周遥', quotedMessage: { id: asked.id } })
  // mentionsMe depends on who asks, so the list is fetched as the captain.
  const { data: forCaptain } = await callAs(page, 'captain', 'GET', MESSAGES)
  expect(forCaptain.items.at(-1).mentionsMe).toBe(true)
})

test('a question that a runner has begun to ask the coach in front of the team never becomes a message to the team, and without a word it ends when they leave', async ({
  page,
}) => {
  await openTalk(page)
  const askCoach = async () => {
    await page.getByRole('button', { name: '更多功能' }).click()
    await page.getByRole('button', { name: '问Orv教练', exact: true }).last().click()
  }
  const isAsking = page.getByText('问Orv教练：回答全队可见')
  await askCoach()
  await page.reload()
  await expect(isAsking).toBeVisible()
  await openTab(page, '计划')
  await openTab(page, '讨论')
  // Waits for the composer, because the hint would also be hidden while the discussion is still
  // being drawn.
  await expect(line(page)).toBeVisible()
  await expect(isAsking).toBeHidden()

  await askCoach()
  await line(page).fill('我该减量吗')
  await openTab(page, '计划')
  await page.reload()
  await openTab(page, '讨论')
  await expect(isAsking).toBeVisible()
  await page.getByRole('button', { name: '发送消息' }).click()
  await expect.poll(async () => (await newest(page)).kind).toBe('AI')
})

test('a word that the keyboard is still composing is sent with the message, and doesn’t come back afterwards', async ({
  page,
}) => {
  await openTalk(page)
  const ways = {
    今天: () => page.getByRole('button', { name: '发送消息' }).click(),
    明天: () => page.keyboard.press('Enter'),
  }
  for (const [day, send] of Object.entries(ways)) {
    await line(page).pressSequentially(day)
    await compose(page, 'run')
    await send()
    await expect(line(page)).toHaveValue('')
    // The composed word must follow the typed one, as in 今天run for the first round.
    await expect.poll(async () => (await newest(page)).body).toBe(`${day}run`)
  }
})

test('a question to the coach is asked once although the service takes a while to say that he may be asked, and a file doesn’t take it to the team', async ({
  page,
}) => {
  await openTalk(page)
  await line(page).fill('@Orv教练 膝盖疼怎么办')
  await page.getByLabel('文件', { exact: true }).setInputFiles('package.json')
  await expect.poll(async () => (await newest(page)).kind).toBe('FILE')
  // The file goes out by itself and without text, so the question stays in the composer.
  expect((await newest(page)).body).toBeNull()

  // This device doesn't know of the runner's consent.
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage)) if (key.includes('aiConsent')) localStorage.removeItem(key)
  })
  // Set up before the reload, so that the request is already held when the page starts. Both
  // presses of Enter and the added words fall into that wait, yet they have to end up as one
  // question.
  const consent = await holdBack(page, '**/api/user/consents')
  await page.reload()
  await line(page).press('Enter')
  await line(page).press('Enter')
  await line(page).pressSequentially('，要停几天')
  consent.goOn()
  await expect(line(page)).toHaveValue('')
  await expect.poll(async () => (await newest(page)).ai?.question).toBe('膝盖疼怎么办，要停几天')
  const { data } = await callAs(page, 'runner', 'GET', MESSAGES)
  expect(data.items.filter(({ ai }: { ai?: object }) => ai)).toHaveLength(1)
})

test('a photo that the phone takes long to store is sent with the words written to it, and one that is removed meanwhile isn’t stored', async ({
  page,
}) => {
  await page.addInitScript(() => {
    // Keeps the original method before it is replaced, so that the slow version can still read the
    // blob after its three seconds.
    const { arrayBuffer } = Blob.prototype
    Blob.prototype.arrayBuffer = async function () {
      await new Promise((resolve) => setTimeout(resolve, 3000))
      document.documentElement.dataset.hasRead = ''
      return arrayBuffer.call(this)
    }
  })
  await openTalk(page)
  await page.getByLabel('图片和视频').setInputFiles('public/icons/strivon-512.png')
  await line(page).fill('看这双鞋')
  await page.getByRole('button', { name: '发送消息' }).click()
  await expect.poll(async () => (await newest(page)).body).toBe('看这双鞋')
  expect((await newest(page)).attachments).toHaveLength(1)

  // Removes the mark left by the first photo; otherwise the wait for it below would end at once,
  // before the second photo has been read.
  await page.evaluate(() => delete document.documentElement.dataset.hasRead)
  await page.getByLabel('图片和视频').setInputFiles('public/icons/strivon-512.png')
  await page.getByRole('button', { name: '移除附件' }).click()
  // Only after the slow read is over could the removed photo still be stored, so counting any
  // earlier would prove nothing.
  await expect(page.locator('html[data-has-read]')).toBeAttached()
  const left = await page.evaluate(async () => {
    const opening = indexedDB.open('strivon-outbox')
    await new Promise((resolve) => (opening.onsuccess = resolve))
    const counting = opening.result.transaction('files').objectStore('files').count()
    await new Promise((resolve) => (counting.onsuccess = resolve))
    return counting.result
  })
  expect(left).toBe(0)
})
