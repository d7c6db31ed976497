/*
 * Drives the coach's conversation in a browser and checks what is drawn in his answers: which
 * picture a question gets, how a chart is stepped and replayed, and when a picture offers further
 * questions. The helpers prepare the sample coach and its conversation over HTTP first and open
 * the conversation page afterwards. One test signs in and types its question itself, because it
 * has to hold the reply at a chosen point and measure the layout there.
 */
import type { Page } from '@playwright/test'
import { accessibilityFaultsOn, dayAgo, expect, openAppAs, test } from './support/journey.ts'

// The coach's charts tell their story with animations.
test.use({ contextOptions: { reducedMotion: 'no-preference' } })

/** Opens a conversation in which this question was just asked. */
async function openAnswer(page: Page, question: string, pace = 0) {
  await openConversation(page, [question], pace)
  const answer = page.getByRole('article').first()
  // The question and its reply share one article. The returned locator is looked up again on each
  // use, so it keeps meaning the first turn even after a later question adds a second article.
  await expect(answer).toContainText(question)
  return answer
}

async function openConversation(page: Page, questions: string[], pace = 0) {
  await openAppAs(page, 'veteran')
  // These requests share cookies with the page, so they belong to the session that was just
  // opened. Both are awaited before the page moves to the conversation.
  await page.request.post('/api/sample/coach', { data: { pace, mayRead: true } })
  await page.request.post('/api/sample/coach-conversation', { data: { questions } })
  await page.goto('/#/ai')
}

/**
 * Each key is both the question that is asked and the text that finds its article again, so no key
 * may also appear in another turn: the locator would then match two articles and fail.
 */
const PICTURES = {
  最近是不是练多了: 'load_safety',
  赛前怎么减量: 'form_forecast',
  今天恢复得怎么样: 'readiness',
  最近缺什么课: 'training_portrait',
  现在能跑多快: 'capability_curve',
  '这场比赛跑得怎么样、从哪公里开始掉': 'race_debrief',
  上次间歇跑得怎么样: 'session_anatomy',
  和同一条路的上次比快了还是慢了: 'ghost_race',
  爬坡和下坡能力怎么样: 'climbing',
  有氧耐力有没有进步: 'aerobic_decoupling',
  团课里和队友比练得怎么样: 'team_session',
  '今年跑了多少、年度总结': 'year_review',
  'VDOT 是什么': 'race_equivalents',
  超量恢复是什么: 'supercompensation',
  有氧和无氧有什么区别: 'energy_systems',
  阈值是什么: 'lactate_curve',
  心率区间怎么看: 'intensity_zones',
}

test('each question gets the picture that answers it', async ({ page }) => {
  const errors: string[] = []
  // Listening starts before the app opens, so errors thrown while it loads count too.
  page.on('pageerror', ({ message }) => errors.push(message))
  await openConversation(page, Object.keys(PICTURES))
  // Goes from the newest question back to the oldest, so the page is scrolled upwards from the end
  // of the conversation.
  for (const [question, picture] of Object.entries(PICTURES).reverse()) {
    // On 1 January there is no year to look back on yet.
    if (picture === 'year_review' && dayAgo(0).endsWith('-01-01')) continue
    const answer = page.getByRole('article').filter({ hasText: question })
    const drawn = answer.locator(`[data-visual=${picture}]`)
    // A picture is only drawn once it is in view, and the conversation moves while pictures load.
    await expect(async () => {
      // The short limits let a failed attempt end quickly, so the next one scrolls again instead
      // of waiting on a picture that has moved out of view.
      await answer.scrollIntoViewIfNeeded({ timeout: 1000 })
      await expect(drawn.getByRole('heading').first()).toBeVisible({ timeout: 1000 })
    }).toPass()
  }
  expect(await accessibilityFaultsOn(page)).toEqual([])
  expect(errors).toEqual([])
})

test('a chart tells its story, stops at the beat that the runner chooses, and opens in full screen', async ({
  page,
}) => {
  const answer = await openAnswer(page, '同样的配速，心率降了吗')
  const conclusion = answer.locator('[data-chain-role=conclusion]')
  // The conclusion shows an ellipsis until the story reaches it, which proves here that the chart
  // is still playing.
  await expect(conclusion).toContainText('…')

  await answer.getByRole('button', { name: /^第 2 拍/ }).click()
  // Groups can be nested, and every ancestor of the label matches as well. Ancestors come first in
  // document order, so the last match is the innermost group.
  const lineNamed = (text: string) =>
    answer.locator('g', { has: page.getByText(text, { exact: true }) }).last()
  await expect(lineNamed('前五周')).toHaveCSS('opacity', '1')
  await expect(lineNamed('近五周')).toHaveCSS('opacity', '0')

  await answer.getByRole('button', { name: '重播' }).click()
  await expect(conclusion).toContainText('…')
  await answer.getByRole('button', { name: /^第 4 拍/ }).click()
  await expect(answer.getByRole('heading', { name: '同样的配速' })).toBeVisible()
  await expect(conclusion).not.toContainText('…')
  // Only requires that the line has begun to appear, so a fade that is still running passes.
  await expect(lineNamed('近五周')).not.toHaveCSS('opacity', '0')

  const chart = answer.getByRole('slider', { name: '训练图表' })
  await chart.press('Home')
  // Home moves the slider to its lowest value. A text such as "配速 5:30/公里，平均心率 150 次/分" matches.
  await expect(chart).toHaveAttribute('aria-valuetext', /配速 \d:\d\d\/公里，平均心率 \d+ 次\/分/)
  expect(await accessibilityFaultsOn(page)).toEqual([])

  await answer.getByRole('button', { name: '放大训练图表' }).click()
  const large = page.getByRole('dialog', { name: '训练图表' })
  await expect(large.getByRole('slider', { name: '开始时刻' })).toBeVisible()
  // The enlarged chart has to close with the browser's back button, without leaving the
  // conversation.
  await page.goBack()
  await expect(large).toBeHidden()
})

test('a chart is drawn as soon as the coach’s text refers to it, and what he says after it never moves', async ({
  page,
}) => {
  const tellCoach = (data: object) => page.request.post('/api/sample/coach', { data })
  await openAppAs(page, 'veteran', '/#/ai')
  // The stopping point is set before the question is sent, so the reply can't run past the chart's
  // reference.
  await tellCoach({ pace: 0, mayRead: true, waitsAfter: '(training-chart-easy-heart-rate)' })
  await page.getByRole('textbox', { name: '问Orv教练' }).fill('同样的配速，心率降了吗')
  await page.getByRole('button', { name: '发送消息' }).click()
  const answer = page.getByRole('article').last()
  const words = answer.locator('[data-answer]')
  await expect(words.getByRole('slider', { name: '训练图表' })).toBeVisible()
  // With the reply held at the chart, this height is where the text after it has to begin.
  const { height } = (await words.boundingBox())!

  await tellCoach({ waitsAfter: '' })
  await expect(answer.getByRole('button', { name: '复制回复' })).toBeVisible()
  const startOfNext = () =>
    words.evaluate((element) => {
      // Climbs from the conclusion to its paragraph and takes the block that follows. Subtracting
      // the container's top makes the result independent of scrolling: tops of 620 and 200 give
      // 420.
      const next = element.querySelector('[data-chain-role]')!.closest('p')!.nextElementSibling!
      return next.getBoundingClientRect().top - element.getBoundingClientRect().top
    })
  expect(await startOfNext()).toBeCloseTo(height)
  await words.getByRole('button', { name: /^第 4 拍/ }).click()
  await expect(words.getByRole('list', { name: '图表结论' })).toBeVisible()
  // Showing the conclusions must not push the text down: if the height was 420 before, the next
  // block still starts at 420.
  expect(await startOfNext()).toBeCloseTo(height)
})

test('a picture that the coach draws with code appears in his answer, and can be enlarged', async ({
  page,
}) => {
  const answer = await openAnswer(page, '我一般几点跑步', 0.5)
  await expect(answer.getByRole('img', { name: /^一天 24 小时/ }).locator('svg')).toBeVisible()
  await answer.getByRole('button', { name: '放大查看' }).click()
  const large = page.getByRole('dialog')
  await expect(large.locator('svg text').last()).toHaveText(/点$/)
  await large.getByRole('button', { name: '关闭大图' }).click()
  await expect(large).toBeHidden()
})

test('a picture can be replayed, and offers questions to the coach only while it is in his latest answer', async ({
  page,
}) => {
  const answer = await openAnswer(page, '是不是练多了、比赛前该怎么减量')
  const picture = answer.getByRole('figure')
  await picture.getByRole('button', { name: '重播动画' }).click()
  // The replay has to be seen running first, since the count of zero below would also hold before
  // it began.
  await expect(picture.locator('[data-entrance=plays]')).toBeAttached()
  await expect(picture.locator('[data-entrance]')).toHaveCount(0)

  const asks = picture.getByRole('button', { name: /Orv教练/ })
  // Asking from the picture adds a second turn, so this answer is no longer the latest and its
  // buttons must go.
  await asks.first().click()
  await expect(page.getByRole('article')).toHaveCount(2)
  await expect(asks).toHaveCount(0)
  await expect(picture).toContainText('仅保留当时方案供查看')
})
