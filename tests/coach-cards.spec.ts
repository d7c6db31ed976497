/*
 * Plays through the cards in the coach's conversations: questions to the runner, drafts, ratings,
 * sources and load figures. `openConversation` signs a person in, sets how fast the coach answers,
 * has the service store a conversation with the given questions and opens the coach's page on it.
 * The tests go on from its last turn, where the newest card is. Where a card changes the calendar,
 * they read the sessions from the service before and after.
 */
import type { Page } from '@playwright/test'
import type { SampleName } from '../service/people.ts'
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

/** Opens a conversation in which these questions have been asked. */
async function openConversation(
  page: Page,
  questions: readonly string[],
  { person = 'runner' as SampleName, pace = 0 } = {},
) {
  await openAppAs(page, person)
  await page.request.post('/api/sample/coach', { data: { pace, mayRead: true } })
  // The service stores the whole conversation in one request, so a test can begin with fifty
  // questions without typing them. The page is opened on the conversation afterwards.
  await page.request.post('/api/sample/coach-conversation', { data: { questions } })
  await page.goto('/#/ai')
  // Needs at least one question. The first eight characters are enough to see that the last turn
  // is there, and they avoid the line breaks of the longer questions.
  await expect(page.getByRole('article').last()).toContainText(questions.at(-1)!.slice(0, 8))
}
const composer = (page: Page) => page.getByRole('textbox', { name: '问Orv教练' })
const lastTurn = (page: Page) => page.getByRole('article').last()
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

test('a question card keeps its answers if sending fails, and can be answered in words instead', async ({
  page,
  context,
}) => {
  await openConversation(page, ['帮我排一周'])
  const card = page.getByRole('region', { name: '教练提问' })
  await card.getByRole('button', { name: '2', exact: true }).click()
  // One of two questions is answered, so the card names the one that is still open.
  await expect(card).toContainText('还差「现在做什么不疼」没选')
  await card.getByRole('button', { name: '骑车' }).click()
  await card.getByRole('button', { name: '其他，写一下' }).click()
  // Typed without choosing a field, so this also checks that the press before has put the focus
  // into the new text box.
  await page.keyboard.type('椭圆机')

  await context.setOffline(true)
  // With a finger, because a mouse that rests on a toast keeps it open.
  await card.getByRole('button', { name: '发送' }).tap()
  await expect(page.getByRole('listitem').filter({ hasText: /网络/ }).last()).toBeVisible()
  await expect(card.getByRole('textbox')).toHaveValue('椭圆机')
  // The failed answer stays in the card and mustn't turn up in the composer as well.
  await expect(composer(page)).toHaveValue('')
  await context.setOffline(false)
  await card.getByRole('button', { name: '发送' }).tap()

  await expect(card).toBeHidden()
  await expect(page.getByText('教练问了两件事 · 已回答')).toBeVisible()
  // The choice that was pressed and the one that was typed are sent together as one answer.
  await expect(lastTurn(page)).toContainText('现在做什么不疼：骑车、椭圆机')
  await expect(lastTurn(page).getByRole('heading', { name: '计划草案' })).toBeVisible()

  // Answered in the runner's own words
  await composer(page).fill('帮我排一周')
  await composer(page).press('Enter')
  await card.getByRole('button', { name: '我自己说' }).click()
  await expect(composer(page)).toBeFocused()
  // Changing over to words isn't final: the choices can be brought back, and left again.
  await button(page, '还是点着答').click()
  await card.getByRole('button', { name: '我自己说' }).click()
  await composer(page).fill('说错了，走路还疼 5 分，膝盖外侧')
  await composer(page).press('Enter')
  // An answer in words leaves the card's own questions unanswered, so the card counts as skipped.
  await expect(page.getByText('教练问了两件事 · 跳过了')).toBeVisible()
})

test('a runner with chest pain gets a plan only after pressing that a doctor allows running', async ({
  page,
}) => {
  await openConversation(page, ['跑步的时候胸口疼'], { person: 'veteran' })
  // Neither the claim that a doctor has agreed nor a plain request for a plan may lift the stop.
  // Both times the coach quotes the complaint from the beginning of the conversation.
  for (const said of ['医生看过了，没事', '帮我排一周']) {
    await composer(page).fill(said)
    await composer(page).press('Enter')
    // Makes sure that the last turn is the new one. Otherwise the next check could pass on the
    // answer before it, which quotes the same complaint.
    await expect(lastTurn(page)).toContainText(said)
    await expect(lastTurn(page)).toContainText('你说过「跑步的时候胸口疼」')
  }
  await button(page, '可以跑了').tap()
  await expect(lastTurn(page)).toContainText('头一周不上强度')
  await composer(page).fill('帮我排一周')
  await composer(page).press('Enter')
  await expect(lastTurn(page).getByRole('heading', { name: '计划草案' })).toBeVisible()
})

test('sessions that a runner typed go into the calendar, and the old ones on the same days can be deleted', async ({
  page,
}) => {
  const question =
    '帮我把下面这些课原样录进课表，不要改动内容：\n明天 慢跑 10 公里\n后天 长距离 24 公里\n大后天 6 × 1000 米'
  await openConversation(page, [question])
  // Negative numbers are days ahead. From -1 to -3 are tomorrow and the two days after it, the
  // days that the question names.
  const planned = async () => (await trainingOf(page, 'runner', dayAgo(-1), dayAgo(-3))).soloTrainSets
  const before = await planned()
  await button(page, '应用到课表').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '应用到课表' }).click()
  await expect(lastTurn(page)).toContainText('已应用')
  expect((await planned()).map(({ details }) => details!.name)).toEqual(
    expect.arrayContaining(['慢跑 10 公里', '6 × 1000 米']),
  )

  const others = lastTurn(page).getByRole('button', { name: /^删除/ })
  // There is one button for each session that was in the calendar before the draft was applied,
  // and none for the new ones.
  await expect(others).toHaveCount(before.length)
  const confirmation = page.getByRole('alertdialog').getByRole('button', { name: '删除' })
  // Leaves one old session over. With three of them, `left` is 2 and then 1, which is also the
  // number that the card must show after the deletion.
  for (let left = before.length - 1; left > 0; left -= 1) {
    await others.first().click()
    await confirmation.click()
    await expect(lastTurn(page)).toContainText(`待删 ${left} 节`)
  }
  // Deleted on another device
  const last = (await planned()).find(({ id }) => before.some((one) => one.id === id))!
  // The card still offers this session. Deleting it once more from there must end like any other
  // deletion, not in an error.
  await callAs(page, 'runner', 'DELETE', `/schedule/trainset/${last.id}`)
  await others.first().click()
  await confirmation.click()
  await expect(lastTurn(page)).toContainText('已删完')
  expect(await planned()).toHaveLength(3)
})

test('a plan that is still being written appears after a reload, and can be discarded', async ({ page }) => {
  await openConversation(page, ['组间歇多久'], { person: 'veteran', pace: 0.1 })
  // The slower pace keeps the plan unfinished long enough to see its progress. It is raised only
  // now, so that the first question doesn't take as long.
  await page.request.post('/api/sample/coach', { data: { pace: 2 } })
  await composer(page).fill('帮我排一周')
  await composer(page).press('Enter')
  await expect(lastTurn(page)).toContainText('正在生成训练计划')
  await expect(lastTurn(page)).toContainText('准备上下文')
  // Speeds up the rest, so that the plan which the page finds after the reload is soon complete.
  await page.request.post('/api/sample/coach', { data: { pace: 0.1 } })
  await page.reload()
  await expect(lastTurn(page)).toContainText(/[5-7] 天训练/)
  await button(page, '放弃草案').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '放弃草案' }).click()
  await expect(lastTurn(page)).toContainText('这份草案不会写入课表。')

  // Long afterwards, when the job is gone
  await page.route('**/api/jobs/*/status', (route) =>
    route.fulfill({ status: 404, json: { code: 404, msg: 'job-not-found', data: null } }),
  )
  // The page asks for the job again and gets the 404 from above. That mustn't block the
  // conversation, which still has to take a question.
  await page.reload()
  await expect(lastTurn(page)).toContainText('这项任务已经找不到了')
  await composer(page).fill('跑前吃什么')
  await composer(page).press('Enter')
  await expect(lastTurn(page)).toContainText('一小时以内')
})

test('an answer is rated, and the rating is found on another device', async ({ page, browser }) => {
  await openConversation(page, ['组间歇多久'])
  const thumb = (on: Page) => on.getByRole('button', { name: '标记这条Orv教练的回复没有帮助' })
  await thumb(page).click()
  await button(page, '太长').click()
  // The rating is given already, together with its reason. Cancelling only leaves the form and
  // doesn't take either back.
  await button(page, '取消').click()
  await expect(lastTurn(page)).toContainText('你标了：太长')

  const elsewhere = await pageElsewhere(browser, page)
  await openAppAs(elsewhere, 'runner', `${new URL(page.url()).origin}/#/ai`)
  await expect(thumb(elsewhere)).toHaveAttribute('aria-pressed', 'true')
  await expect(lastTurn(elsewhere)).toContainText('你标了：太长')
})

test('a report about a source says which passage it is about, also if the answer was stored without it', async ({
  page,
}) => {
  await openConversation(page, ['组间歇多久'])
  await lastTurn(page)
    .getByRole('button', { name: /^查看资料/ })
    .click()
  const source = page.getByRole('dialog')
  const passage = await source.locator('[data-anchor="0"]').innerText()
  await button(page, '这里不对').click()
  await source.getByRole('textbox', { name: '哪里不对' }).fill('这一章没有这么写')
  // The waiting starts before the press, because the request could be gone before anybody looks
  // for it otherwise.
  const sent = page.waitForRequest('**/kb/source-reports')
  await button(page, '提交').click()
  const { quote } = (await sent).postDataJSON()
  expect(quote).toContain(passage.slice(0, 20))
  // The quote is limited to 120 characters, however long the passage is.
  expect(quote.length).toBeLessThanOrEqual(120)
})

test('a new conversation begins with the runner’s recent training, and a question from the library is added to typed text', async ({
  page,
}) => {
  await openConversation(page, ['组间歇多久'])
  await page.getByRole('button', { name: /选择对话/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: '新建' }).click()
  await expect(page.getByRole('heading', { name: /这两周记录了 \d+ 次训练/ })).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await composer(page).fill('先说好  ')
  await button(page, '高阶训练问题库').click()
  const library = page.getByRole('dialog', { name: '高阶训练问题库' })
  await library.getByRole('tab', { name: '负荷恢复' }).click()
  await library.getByRole('listitem').first().getByRole('button').click()
  await expect(library).toBeHidden()
  // The two spaces after the typed words are replaced by an empty line, and the question from the
  // library follows it.
  await expect(composer(page)).toHaveValue(/^先说好\n\n看我近/)
})

/**
 * The order matters below. The conversation ends with the first four of these, so its last turn
 * has the question card for a plan, and the turn before it has the load ratio.
 */
const KINDS = ['上次间歇跑得怎么样', '力量怎么练', '负荷比高不高', '帮我排一周', '组间歇多久']
const WRITTEN = '帮我把下面这些课原样录进课表，不要改动内容：\n后天 慢跑 10 公里'

for (const viewport of [
  { width: 390, height: 844 },
  { width: 1280, height: 800 },
]) {
  test(`a conversation with fifty questions and several kinds of cards can be read on a screen ${viewport.width} px wide`, async ({
    page,
  }) => {
    await page.setViewportSize(viewport)
    // Nine rounds of the five kinds. With the written sessions and four more questions that makes
    // 50.
    const questions = Array.from({ length: 45 }, (_, place) => KINDS[place % KINDS.length]!)
    await openConversation(page, [...questions, WRITTEN, ...KINDS.slice(0, 4)])
    await expect(lastTurn(page).getByRole('region', { name: '教练提问' })).toBeInViewport()
    // Earlier messages are only drawn once somebody scrolls near them.
    await page.mouse.move(viewport.width / 2, 300)
    // Scrolls up by 600 px at a time until the 46th question's draft is drawn. The short timeout
    // keeps a miss from holding up the next try.
    await expect(async () => {
      await page.mouse.wheel(0, -600)
      await expect(page.getByRole('heading', { name: '录入的课表草案' })).toBeAttached({ timeout: 500 })
    }).toPass()
    expect(await accessibilityFaultsOn(page)).toEqual([])

    // The last turn but one is the question about the load ratio. Its button is found by its
    // figure, a number with two decimals such as 1.08.
    const ratio = page
      .getByRole('article')
      .nth(-2)
      .getByRole('button', { name: /^\d\.\d\d$/ })
    await ratio.click()
    await expect(page.getByRole('dialog', { name: '负荷比' })).toContainText('此前 21 天平均')
    await expect(page.getByRole('img', { name: /最近 12 周的负荷比/ })).toBeVisible()
    expect(await accessibilityFaultsOn(page)).toEqual([])
  })
}
