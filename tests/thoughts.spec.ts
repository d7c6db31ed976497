/*
 * Follows thoughts on passages of a book from one person to another. The first test takes one
 * thought through its whole life: selected text, audience, a teammate's comment, a reply and
 * deletion, with the service's feeds showing who receives it. The second turns a quote into a
 * picture and follows the address in its QR code in a stranger's browser, through sign-in, to the
 * passage itself.
 */
import type { ThoughtFeedPage } from '../src/lib/api/thoughts.ts'
import { accessibilityFaultsOn, callAs, expect, openAppAs, pageElsewhere, test } from './support/journey.ts'

const TITLE = '组与组之间'
/**
 * The title is encoded so that its characters can't be taken for parts of the address, such as a
 * slash.
 */
const bookAt = (title: string) => `/#/home/book/${encodeURIComponent(title)}`

test('a runner shares a thought on a passage, answers a teammate’s comment, and deletes the thought', async ({
  page,
}) => {
  await openAppAs(page, 'runner', bookAt(TITLE))
  const passage = page.locator('[data-part="0"] [data-anchor="1"]')
  // Three clicks select the whole paragraph, and the selection brings up the toolbar used next.
  await passage.click({ clickCount: 3 })
  await page.getByRole('toolbar', { name: '选中文字' }).getByRole('button', { name: '分享' }).click()
  const sheet = page.getByRole('dialog', { name: '分享这一段' })
  await sheet.getByRole('textbox', { name: '说两句' }).fill('周三试试')
  await sheet.getByRole('button', { name: '发出去' }).click()
  // Without an audience nothing is sent. The sheet stays open, so choosing a team is enough for
  // the second attempt.
  await expect(sheet.getByRole('alert')).toHaveText('请选择跑团、好友或勾选全站公开')
  await sheet.getByRole('button', { name: '江湾跑团' }).click()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await sheet.getByRole('button', { name: '发出去' }).click()
  await expect(page.getByText('已发到江湾跑团')).toBeVisible()
  await page.getByRole('button', { name: '想法 1：林越' }).click()
  const thought = page.getByRole('dialog', { name: '想法', exact: true })
  const remove = thought.getByRole('button', { name: '删除', exact: true })
  // The first press only asks. Going back is a no.
  for (const _ of ['once', 'again']) {
    // The second round shows that going back withdrew the question: had it stayed open, the next
    // press on 删除 would delete the thought.
    await page.getByRole('dialog', { name: '这一段的想法' }).getByRole('button', { name: '回复' }).click()
    await remove.click()
    await thought.getByRole('button', { name: '回到这一段的想法' }).click()
  }

  const feedOf = async (person: 'captain' | 'friend') =>
    ((await callAs(page, person, 'GET', '/library/thoughts')).data as ThoughtFeedPage).items
  // Takes the newest entry to be first in the feed. The check below fails if it is another
  // thought, before a comment is put on the wrong one.
  const [seen] = await feedOf('captain')
  expect(seen).toMatchObject({ body: '周三试试', via: '江湾跑团' })
  // The thought went to one team only, so it mustn't turn up in the feed of somebody it wasn't
  // shared with.
  expect((await feedOf('friend')).map(({ body }) => body)).not.toContain('周三试试')
  await callAs(page, 'captain', 'POST', `/library/thoughts/${seen!.id}/comments`, { body: '第一组慢两秒' })

  // Leaves the book, so the thought has to be reached again from the message about the comment.
  await page.goto('/')
  await page
    .getByRole('button', { name: /消息|通知/ })
    .first()
    .click()
  await page.getByText('回了你的想法：第一组慢两秒').click()
  const comments = thought.getByRole('list', { name: '评论' })
  await expect(comments).toContainText('第一组慢两秒')
  await comments.getByRole('button', { name: '回复' }).click()
  await thought.getByRole('textbox', { name: '写评论' }).fill('收到')
  await thought.getByRole('button', { name: '发送消息' }).click()
  await expect(comments).toContainText('回复 周遥')
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await remove.click()
  await thought.getByRole('button', { name: '确认删除' }).click()
  await expect(page.getByText('已删除', { exact: true })).toBeVisible()
  await expect(thought).toBeHidden()
  // Asks the service again, because a closed dialog alone doesn't show that the thought is gone
  // for others.
  expect((await feedOf('captain')).map(({ body }) => body)).not.toContain('周三试试')
})

test('a quote is saved as a picture, and its QR code leads a stranger to the passage in the book', async ({
  page,
  browser,
}) => {
  await openAppAs(page, 'runner')
  await page.getByRole('tab', { name: '书馆' }).click()
  await page.getByRole('button', { name: '书友圈' }).click()
  const quoted = page
    .getByRole('list', { name: '想法' })
    .getByRole('listitem')
    .filter({ hasText: '差三秒以内，去吃面' })
  await quoted.getByRole('button', { name: '转发' }).click()
  const sheet = page.getByRole('dialog', { name: '分享这一段' })
  await sheet.getByRole('switch', { name: '全站公开' }).click()
  await sheet.getByRole('button', { name: '发出去' }).click()
  await expect(sheet.getByRole('button', { name: '去看看' })).toBeVisible()
  await sheet.getByRole('radio', { name: '竖排' }).click()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  // Starts listening before the click and is awaited after it. Otherwise the download could begin
  // before anybody listens.
  const saved = page.waitForEvent('download')
  await sheet.getByRole('button', { name: '做成图片' }).click()
  expect((await saved).suggestedFilename()).toBe('strivon-library.png')
  // The label of the picture holds the address after a fixed prefix, so the test needn't read the
  // QR code itself.
  const code = await sheet.getByRole('img', { name: '二维码：' }).getAttribute('aria-label')

  const stranger = await pageElsewhere(browser, page)
  // Keeps only the path, which is then opened on the server under test, whatever host the code
  // names.
  await stranger.goto(new URL(code!.replace('二维码：', '')).pathname)
  await expect(stranger.getByText('“差三秒以内，去吃面”')).toBeVisible()
  expect(await accessibilityFaultsOn(stranger)).toEqual([])
  await stranger.getByRole('button', { name: /^打开 Strivon/ }).click()
  await expect(stranger).toHaveURL(/\/$/)
  // No address is given here. The passage has to come from what the app remembered when the button
  // was pressed, even across the sign-in.
  await openAppAs(stranger, 'stranger')
  await expect(stranger.getByRole('article', { name: TITLE })).toBeVisible()
  // It isn't enough that the book opens: the page has to have scrolled to the quoted passage.
  await expect(stranger.locator('[data-anchor]').filter({ hasText: '差三秒以内，去吃面' })).toBeInViewport()
})
