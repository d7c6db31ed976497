/*
 * Checks how the coach's panels and its floating button share the page with runs, plans and
 * records, and what becomes of conversations and typed text as the runner moves between pages. The
 * tests start with `openApp`, which sets up the sample coach before it opens the app as the
 * runner. They find a question and its answer as one `article`, and wait for the copy button in
 * the last one before they count turns or compare texts. The tests at the end allow motion and
 * look at the running animations instead.
 */
import type { Page } from '@playwright/test'
import {
  accessibilityFaultsOn,
  dayAgo,
  expect,
  holdBack,
  openAppAs,
  runWithRoute,
  test,
  trainingOf,
} from './support/journey.ts'

const WIDE = { width: 1280, height: 800 }

/**
 * The coach is set up first, so the settings hold by the time a question is asked. `waitsAfter`
 * lets a test keep an answer unfinished: the test about the closed panel passes '。' and posts
 * another value later to let the answer end.
 */
async function openApp(page: Page, address = '/', waitsAfter = '') {
  await page.request.post('/api/sample/coach', { data: { pace: 0, waitsAfter, mayRead: true } })
  await openAppAs(page, 'runner', address)
}
/**
 * Without `exact`, a name would also match longer names that contain it.
 */
const coach = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const panel = (page: Page) => page.getByRole('dialog', { name: '训练助手' })
/**
 * The panel that opens beside a run or a planned session has another name than the one behind the
 * floating button, so a test can tell which of the two is open.
 */
const docked = (page: Page) => page.getByRole('dialog', { name: '问Orv教练' })
const composer = (page: Page) => page.getByRole('textbox', { name: '问Orv教练' })
const lastTurn = (page: Page) => page.getByRole('article').last()

/** Opens the latest run whose reps can be compared with earlier ones. */
async function openComparedRun(page: Page) {
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(40), dayAgo(1))
  for (const { trainResult } of trainResults.reverse()) {
    const answer = await page.request.get(`/api/segments/rep-compare?trainResultId=${trainResult.id}`)
    // An answer without data counts like one without pairs: `data?.pairs.length` is undefined
    // then, and the next run is tried.
    if (!(await answer.json()).data?.pairs.length) continue
    await page.goto(`/#/records/activity/${trainResult.id}`)
    await page.locator('[data-block=charts]').scrollIntoViewIfNeeded()
    await page.getByText(/组里 \d+ 组更快/).click()
    return
  }
}

test('on a phone, two questions about a run go into one conversation, the first while the page still loads, and typed text stays', async ({
  page,
}) => {
  // Has to be in place before the app opens, so that the request for friends is held from the
  // first load on. The first question is asked in that state, and `goOn` releases the request
  // before the second.
  const { goOn } = await holdBack(page, '**/api/friends')
  await openApp(page)
  await openComparedRun(page)
  const ask = page.getByRole('main').getByText('问Orv教练')
  await ask.click()
  await expect(lastTurn(page).getByRole('button', { name: '复制回复' })).toBeVisible()
  await expect(docked(page)).toContainText(/我 · .*\d+月\d+日/)
  expect(await accessibilityFaultsOn(page)).toEqual([])

  // Counted once the first answer is complete. A question and its answer share one article, so the
  // second question must bring exactly one more.
  const turns = await page.getByRole('article').count()
  goOn()
  await composer(page).fill('另外，膝盖')
  // Going back closes the panel but doesn't leave the run, whose link to the coach is clicked
  // again right afterwards.
  await page.goBack()
  await expect(docked(page)).toBeHidden()
  await ask.click()
  await expect(page.getByRole('article')).toHaveCount(turns + 1)
  await expect(lastTurn(page).getByRole('button', { name: '复制回复' })).toBeVisible()
  await expect(composer(page)).toHaveValue('另外，膝盖')
})

test('the coach’s panel covers nothing of the run beside it, and the run leads back to what was asked about it', async ({
  page,
}) => {
  await page.setViewportSize({ width: 1024, height: 768 })
  await openApp(page, '/#/records')
  // The assistant's closed panel stays in the page, but mustn't take the Escape of the open one.
  await coach(page, '打开训练助手').click()
  await coach(page, '收起Orv教练').click()
  const run = await runWithRoute(page)
  await page.locator(`[data-record="activity-${run.id}"]`).click()
  await coach(page, '问Orv教练').click()
  await expect(composer(page)).toBeFocused()
  expect(await accessibilityFaultsOn(page)).toEqual([])

  /** What can't be reached because it lies beyond the page's edge or under the panel */
  const lost = () =>
    page.evaluate(() => {
      // The panel's left edge is the limit for what lies beside it. It is read anew on each call,
      // because the layout may still be moving.
      const edge = document.querySelector('[data-ai-context-panel]')!.getBoundingClientRect().left
      const isLost = (element: Element) => {
        const { right, width } = element.getBoundingClientRect()
        // With the edge at 640, a button that ends at 641 passes and one that ends at 642 is lost.
        // Elements without width aren't shown, and what lies in a sideways scrolling box can be
        // scrolled into reach.
        return width > 0 && right > edge + 1 && !element.closest('.overflow-x-auto')
      }
      return [...document.querySelectorAll('main :is(button, .figure, h2)')]
        .filter(isLost)
        .map(({ outerHTML }) => outerHTML.slice(0, 80))
    })
  // The name of the third tab depends on the run.
  for (const tab of ['统计', /间歇训练|分段/, '状态', '概述']) {
    await page.getByRole('tab', { name: tab }).click()
    // Polled, because the content of a tab may take a moment to settle. A failure lists the first
    // 80 characters of the markup of each lost element.
    await expect.poll(lost).toEqual([])
  }

  await coach(page, '这次练得怎么样').click()
  await expect(lastTurn(page).locator('[data-message-id]').last()).toContainText('公里')
  await expect(lastTurn(page).getByRole('button', { name: '复制回复' })).toBeVisible()
  // Kept to prove later that the same conversation comes back, first through the link in the run
  // and then on the coach's page.
  const words = await lastTurn(page).locator('[data-message-id]').allTextContents()
  // Escape has to come from inside the panel. Closing it must then return the focus to the button
  // that opened it.
  await composer(page).focus()
  await page.keyboard.press('Escape')
  await expect(docked(page)).toBeHidden()
  await expect(coach(page, '问Orv教练')).toBeFocused()
  await page.getByRole('button', { name: /从这里问/ }).click()
  await expect(lastTurn(page).locator('[data-message-id]')).toHaveText(words)

  await composer(page).fill('那明天')
  await coach(page, '去Orv教练页').click()
  await expect(docked(page)).toBeHidden()
  await expect(composer(page)).toHaveValue('那明天')
  await expect(lastTurn(page).locator('[data-message-id]')).toHaveText(words)
  // The coach's page has the whole width, and the typed text has moved there: the panel is empty.
  await expect(page.getByRole('navigation', { name: '对话' })).toBeInViewport({ ratio: 1 })
  await page.goBack()
  await coach(page, '问Orv教练').click()
  await expect(composer(page)).toHaveValue('')
})

test('two questions about planned sessions go into one conversation beside the plan', async ({ page }) => {
  await page.setViewportSize(WIDE)
  await openApp(page, '/#/plan')
  const ask = async () => {
    await page.locator('[data-day]').getByRole('button').first().click()
    // This name has spaces around "Orv", unlike the button on a run, and `coach` matches names
    // exactly.
    await coach(page, '问 Orv 教练').click()
  }
  await ask()
  await expect(lastTurn(page).getByRole('button', { name: '复制回复' })).toBeVisible()
  const turns = await page.getByRole('article').count()
  // The second round starts with the panel still open, so this also shows that the plan can be
  // used beside it.
  await ask()
  await expect(page.getByRole('article')).toHaveCount(turns + 1)
  // The planned session hasn't been run yet.
  await expect(page.getByRole('button', { name: /这堂课练得怎么样/ })).toHaveCount(0)
  await page.getByRole('button', { name: '主页', exact: true }).click()
  await expect(docked(page)).toBeHidden()
})

test('pasting a plan for the coach keeps the text that was already typed', async ({ page }) => {
  await openApp(page, '/#/ai')
  await composer(page).fill('另外，膝盖')
  // Only the hash changes, so the app isn't loaded anew between typing and pasting.
  await page.goto('/#/calendar')
  await coach(page, '更多操作').click()
  await page.getByRole('menuitem', { name: '粘贴录入' }).click()
  // The typed words come first, then white space, then the request. It ends with a line break, so
  // that the sessions can be pasted right below it.
  await expect(composer(page)).toHaveValue(/^另外，膝盖\s+帮我把下面这些课原样录进课表，不要改动内容：\n$/)
})

test('an answer that arrives while the panel is closed can be read later, also on the coach’s page', async ({
  page,
}) => {
  // Keeps the answer from ending until the test has closed the panel and moved to another page.
  await openApp(page, '/', '。')
  await coach(page, '打开训练助手').click()
  await expect(panel(page)).toBeVisible()
  expect(await accessibilityFaultsOn(page)).toEqual([])
  await coach(page, '今天怎么练？').click()
  await expect(lastTurn(page)).toContainText('今天适合练什么')
  await coach(page, '收起Orv教练').click()
  await expect(coach(page, '训练助手正在回答')).toBeVisible()
  // The closed panel's button shows that the coach is thinking.
  await expect(coach(page, '训练助手正在回答').locator('[data-mood=think]')).toBeVisible()
  await page.getByRole('button', { name: '训练', exact: true }).click()
  // Lets the answer end while the panel is closed. The button's name then changes from "is
  // answering" to "has answered", and the next click finds it by the new name.
  await page.request.post('/api/sample/coach', { data: { waitsAfter: '' } })
  await coach(page, '训练助手已回复').click()
  await expect(lastTurn(page).getByRole('button', { name: '复制回复' })).toBeVisible()
  const words = await lastTurn(page).locator('[data-message-id]').allTextContents()
  await composer(page).fill('那明天')

  await coach(page, '去Orv教练页').click()
  await expect(panel(page)).toBeHidden()
  await expect(lastTurn(page).locator('[data-message-id]')).toHaveText(words)
  await expect(composer(page)).toHaveValue('那明天')

  const turns = await page.getByRole('article').count()
  // A suggested question is sent at once. It must neither replace the typed text nor send it
  // along.
  await page.getByRole('list', { name: '可以接着问' }).getByRole('button').first().click()
  await expect(page.getByRole('article')).toHaveCount(turns + 1)
  await expect(composer(page)).toHaveValue('那明天')
})

for (const viewport of [{ width: 390, height: 844 }, WIDE]) {
  test(`the coach’s button covers no figures or buttons in the records on a screen ${viewport.width} px wide`, async ({
    page,
  }) => {
    await page.setViewportSize(viewport)
    await openApp(page, '/#/records')
    await expect(coach(page, '打开训练助手')).toBeInViewport()
    /** Figures that the button covers, and other buttons whose middle it covers */
    const covered = () =>
      page.evaluate(() => {
        const bird = document.querySelector('[data-coach-bubble]')!
        // The drawing is measured rather than the button around it, which may be larger than what
        // is seen.
        const { left, top, bottom } = bird.querySelector('svg')!.getBoundingClientRect()
        const isHidden = (figure: Element) => {
          // Measure the text, because the box of a heading is as wide as the page.
          const words = document.createRange()
          words.selectNodeContents(figure)
          const box = words.getBoundingClientRect()
          // The margins allow a slight overlap. With a drawing from 700 to 772 whose left edge is
          // at 300, a text from 705 to 720 that ends at 330 is covered, but one that ends at 320
          // isn't.
          return box.right > left + 20 && box.bottom > top + 8 && box.top < bottom - 16
        }
        const isTaken = (button: Element) => {
          const box = button.getBoundingClientRect()
          // For a point outside the viewport `elementFromPoint` gives null, and `contains(null)`
          // is false, so buttons that are scrolled away don't count.
          return bird.contains(
            document.elementFromPoint((box.left + box.right) / 2, (box.top + box.bottom) / 2),
          )
        }
        return [
          ...[...document.querySelectorAll('main .figure')].filter(isHidden),
          ...[...document.querySelectorAll('main :is(button, a)')].filter(isTaken),
        ].map(({ outerHTML }) => outerHTML.slice(0, 80))
      })
    // The distances add up: the checks are made at 0, 350 and 1050 px, and then at the end of the
    // page, as far as it can scroll.
    for (const distance of [0, 350, 700, 100_000]) {
      await page.mouse.wheel(0, distance)
      await expect.poll(covered).toEqual([])
    }
  })
}

test('the coach’s button stays where the runner drags it, and Escape closes one layer at a time', async ({
  page,
}) => {
  await page.setViewportSize(WIDE)
  await openApp(page)
  const bird = coach(page, '打开训练助手')
  await bird.hover()
  await page.mouse.down()
  // Several steps make the browser send moves along the way, as a real drag does, and not one
  // jump.
  await page.mouse.move(600, 380, { steps: 5 })
  await page.mouse.up()
  // Letting go after a drag mustn't count as a press, which would open the panel.
  await expect(panel(page)).toBeHidden()
  const place = async () => {
    const { x, y } = (await bird.boundingBox())!
    return { x: Math.round(x), y: Math.round(y) }
  }
  const put = await place()
  // The left edge may lie between 504 and 624, so the button can settle a little away from the
  // pointer.
  expect(Math.abs(put.x + 36 - 600)).toBeLessThan(60)
  await page.reload()
  await expect.poll(place).toEqual(put)

  await bird.click()
  await coach(page, '训练助手设置').click()
  // The settings lie above the panel, so the first Escape takes only them away. The second closes
  // the panel and gives the focus back to the button.
  await page.keyboard.press('Escape')
  await expect(panel(page)).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(panel(page)).toBeHidden()
  await expect(bird).toBeFocused()
})

test.describe('with animations', () => {
  // If the page were asked to reduce motion, it might not animate anything, and both tests would
  // pass without having checked much.
  test.use({ contextOptions: { reducedMotion: 'no-preference' } })

  /** The animated mascot is only loaded once the runner has pressed something. */
  async function wakeCoach(page: Page) {
    await openApp(page, '/#/calendar')
    await expect(coach(page, '打开训练助手')).toBeInViewport()
    await page.getByRole('heading', { name: '本周训练安排' }).click()
    const bird = page.locator('[data-coach-bubble] [data-coach-pipo]')
    await expect(bird).toBeAttached()
    return bird
  }

  test('an idle page isn’t redrawn all the time', async ({ page }) => {
    await wakeCoach(page)
    const moving = () =>
      page.evaluate(() => document.getAnimations().filter(({ playState }) => playState === 'running').length)
    // Animations that run once may still be going after the press, so the count gets time to fall.
    // An endless one would keep it above 0.
    await expect.poll(moving).toBe(0)
  })

  test('parts of the coach that a mood hides aren’t animated', async ({ page }) => {
    const bird = await wakeCoach(page)
    const hiddenAndMoving = await bird.evaluate(async (pipo: HTMLElement) => {
      const found: string[] = []
      const look = async (mood: string, place = '') => {
        pipo.dataset.mood = mood
        pipo.classList.remove('is-still', 'looks-in', 'is-on-line')
        if (place) pipo.classList.add(place)
        // Three frames give the new mood time to take effect and its animations time to start.
        for (let frame = 0; frame < 3; frame += 1) await new Promise(requestAnimationFrame)
        for (const { effect } of document.getAnimations()) {
          const { target } = effect as KeyframeEffect
          // `contains` is false for a missing target, so the styles are only read for parts of the
          // mascot. The text that is kept names the mood, the place and the part.
          if (pipo.contains(target) && getComputedStyle(target!).display === 'none')
            found.push(`${mood} ${place}: ${target!.getAttribute('class')}`)
        }
      }
      for (const mood of ['talk', 'think', 'happy', 'sleep', 'preen', 'fly', 'hover'])
        for (const place of ['', 'looks-in', 'is-on-line']) {
          // Going back to idle gives the 21 combinations of seven moods and three places the same
          // starting point, so that nothing carries over from the one before.
          await look('idle')
          await look(mood, place)
        }
      // This state is set through an attribute of its own, so the loop above doesn't reach it.
      pipo.dataset.sustainedHover = ''
      await look('fly')
      return found
    })
    expect(hiddenAndMoving).toEqual([])
  })
})
