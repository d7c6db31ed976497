/*
 * Tests the conversation with the coach against a sample service whose speed, pauses and failures
 * are set over `/api/sample/…`. Many tests share one pattern: `openCoach` with `LONG_ANSWER` makes
 * the coach stop in the middle of an answer, the test then does something at that moment, such as
 * stopping, reloading, going offline or asking more, and `goOn` lets the answer finish. The order
 * matters, because after `goOn` nothing keeps the answer unfinished any longer. The helpers read
 * the page through its turns, its waiting questions and its composer.
 */
import type { Page } from '@playwright/test'
import type { SampleName } from '../service/people.ts'
import {
  accessibilityFaultsOn,
  callAs,
  compose,
  expect,
  holdBack,
  openAppAs,
  test,
} from './support/journey.ts'

const SCREENS = { phone: { width: 390, height: 844 }, wide: { width: 1280, height: 800 } }

/** `pace`: 0 answers at once, 1 at the speed of speech, 2 half as fast */
async function openCoach(page: Page, { person = 'runner' as SampleName, pace = 0, waitsAfter = '' } = {}) {
  await page.request.post('/api/sample/coach', { data: { pace, waitsAfter, mayRead: true } })
  await openAppAs(page, person, '/#/ai')
}
/** Until `goOn`, the coach waits in the middle of the answer to this question. */
const LONG_ANSWER = { question: '两组之间歇多久', waitsAfter: '两三分钟', end: '别站着' }
const goOn = (page: Page) => page.request.post('/api/sample/coach', { data: { waitsAfter: '' } })
async function askForLongAnswer(page: Page) {
  await ask(page, LONG_ANSWER.question)
  // A turn holds the question as well as its answer. The question is checked first, so that
  // `waitsAfter` is looked for in the new turn and not in an older one with the same words. When
  // both are there, the answer has begun and is being held, provided that the coach was opened
  // with this pause.
  await expect(lastTurn(page)).toContainText(LONG_ANSWER.question)
  await expect(lastTurn(page)).toContainText(LONG_ANSWER.waitsAfter)
}
const composer = (page: Page) => page.getByRole('textbox', { name: '问Orv教练' })
async function ask(page: Page, question: string) {
  await composer(page).fill(question)
  await composer(page).press('Enter')
}
/**
 * Fills in the form that is on the screen and doesn't navigate, so what the previous person left
 * in the browser stays there.
 */
async function signIn(page: Page, person: SampleName) {
  await page.getByLabel('用户名或邮箱').fill(person)
  await page.getByLabel('密码').fill('strivon-sample')
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: '登录', exact: true }).click()
}
/**
 * A locator is looked up anew at each use, so this means the newest turn at that moment. After
 * `ask`, check for the new question first, or an expectation may be met by the turn before it.
 */
const lastTurn = (page: Page) => page.getByRole('article').last()
const queue = (page: Page) => page.getByRole('list', { name: '待发队列' }).getByRole('listitem')

// Registers one test for each entry of `SCREENS`, with the screen's name in the title to keep the
// titles distinct.
for (const [screen, viewport] of Object.entries(SCREENS)) {
  test(`on a ${screen} screen, a question is answered, and the book that the answer is based on can be opened`, async ({
    page,
  }) => {
    await page.setViewportSize(viewport)
    await openCoach(page)
    await ask(page, '间歇配速定得对吗')
    await expect(lastTurn(page)).toContainText('间歇配速定得对吗')
    const source = lastTurn(page).getByRole('button', { name: /组与组之间/ })
    await expect(source).toBeInViewport()
    await expect(composer(page)).toHaveValue('')
    expect(await accessibilityFaultsOn(page)).toEqual([])

    await source.click()
    const passage = page.getByRole('dialog')
    await expect(passage).toContainText('最后一组定成败')
    // Going back must close the passage and nothing more: the turn with its source has to be on
    // the screen afterwards.
    await page.goBack()
    await expect(passage).toBeHidden()
    await expect(source).toBeVisible()
  })
}

test('an answer can be stopped halfway and continued', async ({ page }) => {
  await openCoach(page, LONG_ANSWER)
  await askForLongAnswer(page)
  await page.getByRole('button', { name: '停止当前 AI 操作' }).click()
  await expect(lastTurn(page)).toContainText('已停止')
  // The pause is lifted after the stop. The other way round, the answer could end before the
  // button is clicked.
  await goOn(page)
  await lastTurn(page).getByRole('button', { name: '继续回答' }).click()
  await expect(lastTurn(page)).toContainText('别站着')
  await expect(lastTurn(page)).not.toContainText('已停止')
  await expect(page.getByRole('button', { name: '停止当前 AI 操作' })).toBeHidden()
  await expect(lastTurn(page).getByRole('button', { name: '复制回复' })).toBeVisible()
})

test('if the network fails during an answer, the answer is completed later, and a question asked meanwhile is sent', async ({
  page,
  context,
}) => {
  await openCoach(page, LONG_ANSWER)
  // Being offline doesn't break a connection that is already open.
  await page.request.post('/api/sample/cut', { data: { path: '*/chat-stream', after: 60 } })
  // The wait begins before the question is asked, so that a quick failure isn't missed. The filter
  // keeps other failing requests from counting as the broken answer.
  const isBroken = page.waitForEvent('requestfailed', (request) => request.url().endsWith('/chat-stream'))
  await ask(page, LONG_ANSWER.question)
  await isBroken
  await context.setOffline(true)
  // `page.request` doesn't go through the page's network, so it works while the page is offline.
  // The cut is lifted now, before the page reconnects and asks for the rest.
  await page.request.post('/api/sample/behave')
  await ask(page, '跑前吃什么')
  await expect(queue(page)).toHaveText(/跑前吃什么/)
  await context.setOffline(false)
  await goOn(page)
  // The interrupted answer must be completed in its own turn, with the question that waited after
  // it: second last and last.
  await expect(page.getByRole('article').nth(-2)).toContainText('别站着')
  await expect(lastTurn(page)).toContainText('跑前吃什么')
  await expect(queue(page)).toHaveCount(0)
  // One occurrence shows that the answer was picked up again without the question being asked a
  // second time.
  await expect(page.getByText(LONG_ANSWER.question)).toHaveCount(1)
})

test('a question whose answer failed is asked again, unless another device has asked something since', async ({
  page,
}) => {
  await openCoach(page)
  // One entry stands for one failed answer: the first retry below succeeds although nothing is
  // reset. That's why `fail` is called again before the second question.
  const fail = () => page.request.post('/api/sample/coach', { data: { failures: ['agent-loop-failed'] } })
  const retry = page.getByRole('button', { name: '重试这一条' })
  await fail()
  await ask(page, '组间歇多久')
  await retry.click()
  await expect(lastTurn(page)).toContainText('别站着')
  await expect(retry).toBeHidden()

  await fail()
  await ask(page, '跑前吃什么')
  await expect(retry).toBeVisible()
  // The conversation of this page is the latest one.
  const { data } = await callAs(page, 'runner', 'GET', '/langchain/conversations')
  // The list may come as a page with `content` or as a plain array.
  const [{ id, title }] = data.content ?? data
  const message = { id: 'elsewhere', role: 'USER', content: '怎么热身' }
  // This question goes to the service without the page knowing, so the page still offers a retry
  // for a question that is no longer the last one. The call is awaited before the retry, or the
  // retry might arrive first and be accepted.
  const asked = callAs(page, 'runner', 'POST', `/langchain/conversations/${id}/chat-stream`, {
    id,
    title,
    message,
  })
  // An answer of the coach is no JSON.
  await asked.catch(() => null)
  await retry.click()
  await expect(page.getByText('后面又问过别的，没有重试')).toBeVisible()
  await expect(page.getByText('怎么热身').first()).toBeVisible()
})

test('a page that is reloaded in the middle of an answer waits for the rest', async ({ page }) => {
  await openCoach(page, LONG_ANSWER)
  await askForLongAnswer(page)
  await page.reload()
  // The waiting line shows that the page was reloaded while the answer was still open. It has to
  // be checked before `goOn`, after which the answer takes its place.
  await expect(lastTurn(page)).toContainText('教练在看你的问题')
  await goOn(page)
  await expect(lastTurn(page)).toContainText(LONG_ANSWER.end)
  await expect(lastTurn(page).getByRole('button', { name: '复制回复' })).toBeVisible()
})

test('questions from two tabs at once are answered in both tabs', async ({ page, context }) => {
  await openCoach(page, LONG_ANSWER)
  const other = await context.newPage()
  await other.goto('/#/ai')
  // The held answer belongs to the other tab, and the second question comes from this one. Each
  // tab therefore has to show a turn that it didn't start itself or had to wait for.
  await askForLongAnswer(other)
  await ask(page, '跑前吃什么')
  await expect(page.getByText('跑前吃什么')).toBeVisible()
  await goOn(page)
  for (const tab of [page, other]) {
    await expect(lastTurn(tab)).toContainText('跑前吃什么')
    await expect(lastTurn(tab).getByRole('button', { name: '复制回复' })).toBeVisible()
  }
})

test('questions wait while the coach answers another, and can be taken back', async ({ page }) => {
  await openCoach(page, LONG_ANSWER)
  // Questions that are asked before the conversation has loaded are sent, too.
  const conversations = await holdBack(page, '**/langchain/conversations**')
  await page.reload()
  for (const question of [LONG_ANSWER.question, '跑前吃什么', '下雨怎么跑', '鞋子什么时候换'])
    await ask(page, question)
  // Four questions were typed while the list of conversations was held back. Now the first is sent
  // and held in its answer, which leaves 4 - 1 = 3 in the queue, and the reload below must not
  // lose them.
  conversations.goOn()
  await expect(queue(page)).toHaveCount(3)
  await expect(lastTurn(page)).toContainText(LONG_ANSWER.waitsAfter)
  await page.reload()
  await expect(queue(page)).toHaveCount(3)
  await composer(page).fill('我刚想到')
  await page.getByRole('button', { name: '改：下雨怎么跑' }).click()
  // A question that is taken back goes in front of the draft, with a blank line between them, so
  // neither text is lost. The queue is down from three to two.
  await expect(composer(page)).toHaveValue('下雨怎么跑\n\n我刚想到')
  await goOn(page)
  await page.getByRole('button', { name: '现在发：鞋子什么时候换' }).click()
  await expect(queue(page)).toHaveCount(0)
  // The question about shoes was sent ahead of its turn, so the one about food, which had waited
  // longer, ends up last. The composer keeps its text throughout.
  await expect(lastTurn(page)).toContainText('跑前吃什么')
  await expect(composer(page)).toHaveValue('下雨怎么跑\n\n我刚想到')
})

test('a second conversation can begin while the coach is still answering in the first', async ({ page }) => {
  // The test switches through the list of conversations beside the chat, so it needs the wide
  // layout.
  await page.setViewportSize(SCREENS.wide)
  await openCoach(page, LONG_ANSWER)
  const conversations = page.getByRole('navigation', { name: '对话' })
  await askForLongAnswer(page)
  await conversations.getByRole('button', { name: '新建' }).click()
  await expect(page.getByRole('heading', { name: '直接聊' })).toBeVisible()
  await ask(page, '跑前吃什么')
  // A single turn shows that the held answer of the first conversation didn't move into the new
  // one. The second answer is then completed while the first is still waiting.
  await expect(page.getByRole('article')).toHaveCount(1)
  await expect(lastTurn(page).getByRole('button', { name: '复制回复' })).toBeVisible()
  await expect(conversations.getByRole('button', { name: /跑前吃什么/ })).toHaveAttribute('aria-current')
  await conversations.getByRole('button', { name: /上次间歇/ }).click()
  await expect(lastTurn(page)).toContainText(LONG_ANSWER.question)
  await goOn(page)
  await expect(lastTurn(page)).toContainText(LONG_ANSWER.end)
})

test('the next person on the same device sees nothing of a runner’s conversation', async ({ page }) => {
  // The slow pace makes it likely that an answer is still running and a question still waiting at
  // the reload, so there is something on the device that could show up for the next person.
  await openCoach(page, { pace: 2 })
  for (const question of ['组间歇多久', '跑前吃什么']) await ask(page, question)
  await composer(page).fill('左膝又疼了')
  // The session ends on the service alone. The browser keeps its storage, as on a device that is
  // handed on.
  await page.request.post('/api/sample/expire-sessions', { data: { person: 'runner' } })
  await page.reload()

  await signIn(page, 'newcomer')
  // If the app has noticed the end of the session before the reload, it opens at home.
  await page.goto('/#/ai')
  await expect(page.getByRole('heading', { name: '直接聊' })).toBeVisible()
  await expect(composer(page)).toHaveValue('')
  await expect(page.locator('body')).not.toContainText(/组间歇|跑前|左膝/)

  await page.request.post('/api/sample/expire-sessions', { data: { person: 'newcomer' } })
  await page.reload()
  await signIn(page, 'runner')
  await page.goto('/#/ai')
  // The draft must have been kept for the runner while the newcomer saw an empty composer, so
  // hiding it can't be done by deleting it.
  await expect(composer(page)).toHaveValue('左膝又疼了')
  // The second question is still waiting, or has been sent in the meantime.
  const kept = queue(page).or(page.getByRole('article'))
  // Either place will do, and both may match for a moment. `first()` is needed because an
  // expectation on a locator with several matches fails.
  await expect(kept.filter({ hasText: '跑前吃什么' }).first()).toBeVisible()
})

test('no question is sent before the runner has agreed to the use of AI', async ({ page }) => {
  await openCoach(page, { person: 'newcomer' })
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await ask(page, '组间歇多久')
  const consent = page.getByRole('dialog', { name: '使用 AI 功能前，需要你单独同意' })
  await consent.getByRole('button', { name: '暂不使用' }).click()
  // A refusal puts the question back into the composer. The Enter further down relies on this, as
  // nothing is typed again.
  await expect(composer(page)).toHaveValue('组间歇多久')
  await expect(page.getByRole('article')).toHaveCount(0)
  // This Enter belongs to the input method.
  await composer(page).dispatchEvent('keydown', { key: 'Enter', keyCode: 229 })
  await expect(consent).toBeHidden()
  await composer(page).press('Enter')
  await consent.getByRole('button', { name: '同意并继续' }).click()
  await expect(lastTurn(page)).toContainText('两三分钟')
})

test('conversations can be renamed and deleted, and one that is deleted elsewhere disappears here', async ({
  page,
}) => {
  await openCoach(page)
  const title = page.getByRole('button', { name: /^选择对话/ })
  const choose = async (action: string) => {
    await page.getByRole('button', { name: '会话操作' }).click()
    await page.getByRole('menuitem', { name: action }).click()
  }
  await expect(title).toContainText('上次间歇')
  await choose('编辑标题')
  const field = page.getByRole('textbox', { name: '标题' })
  await expect(field).toBeFocused()
  await field.fill('膝盖和')
  // The title gets its last part through `compose` instead of `fill`, so the rename is also tested
  // with composed text. The two parts must come out joined, as `膝盖和VO2`.
  await compose(page, 'VO2')
  await field.press('Enter')
  await expect(title).toContainText('膝盖和VO2')

  await title.click()
  const others = page.getByRole('dialog', { name: '切换对话' })
  await expect(others).toBeVisible()
  await page.goBack()
  await expect(others).toBeHidden()
  await title.click()
  await others.getByRole('button', { name: /这场比赛/ }).click()
  await expect(lastTurn(page)).toContainText('赛后怎么恢复')
  await choose('删除对话')
  await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
  // With the chosen conversation deleted, the app has to move on to one that is left, here the
  // renamed one.
  await expect(title).toContainText('膝盖和VO2')

  const conversations = '/api/langchain/conversations'
  const { data } = await (await page.request.get(conversations)).json()
  const { data: csrf } = await (await page.request.get('/api/auth/csrf')).json()
  // `page.request` shares the page's cookies but not what its scripts add, so a request that
  // changes something needs the CSRF token set by hand.
  const headers = { 'X-CSRF-TOKEN': csrf.token }
  // The first entry has to be the conversation on the screen, since the title is expected to
  // change after the reload.
  expect(await page.request.delete(`${conversations}/${data[0].id}`, { headers })).toBeOK()
  await page.reload()
  await expect(title).toContainText('轻松跑')
})

test('if a question needs the training profile, the app asks for the profile, but can also send the question without it', async ({
  page,
}) => {
  await openCoach(page, { person: 'newcomer' })
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await ask(page, '第一次半马怎么准备')
  await page.getByRole('button', { name: '同意并继续' }).click()
  const question = page.getByRole('dialog', { name: '补全训练档案' })
  await question.getByRole('button', { name: '去补全' }).click()
  const profile = page.getByRole('dialog', { name: '训练档案', exact: true })
  await profile.getByRole('button', { name: '关闭' }).click()
  // Closing the profile without filling it in must give the question back, so that Enter can send
  // it again.
  await expect(composer(page)).toHaveValue('第一次半马怎么准备')

  await composer(page).press('Enter')
  await question.getByRole('button', { name: '暂时继续' }).click()
  await expect(lastTurn(page).getByRole('button', { name: '复制回复' })).toBeVisible()
  await ask(page, '要不要报 10k 比赛')
  // No dialog is answered this time: having gone on without the profile once, the runner must get
  // the next question through directly.
  await expect(lastTurn(page)).toContainText('要不要报 10k 比赛')
})
