/*
 * Tests the page around the app: its offline cache, the first frame before the scripts run, the
 * read-only view for reviewers, support for old web views, the content security policy, script
 * loading, and addresses. Several tests change the browser before the page loads, by holding
 * scripts back, deleting functions or listening for violations, so the order of set-up and
 * navigation matters in them. The sign-in field often serves as the sign that the signed-out page
 * has come up.
 */
import type { Page } from '@playwright/test'
import { sampleId } from '../service/people.ts'
import { mondayOf } from '../src/lib/time.ts'
import { dayAgo, expect, holdBack, openAppAs, runWithRoute, test, trainingOf } from './support/journey.ts'

const signInField = (page: Page) => page.getByLabel('用户名或邮箱')

test.describe('the service worker', () => {
  test.use({ serviceWorkers: 'allow' })

  /** The first visit, until everything is cached that the page needs without a network */
  async function visit(page: Page) {
    await page.goto('/')
    await page.evaluate(async () => {
      await navigator.serviceWorker.register('/service-worker.js')
      await navigator.serviceWorker.ready
    })
    // `ready` only promises an active worker, not that it controls this page. Until it does, the
    // page's requests pass it by and the cache checks would prove nothing.
    await expect.poll(() => page.evaluate(() => navigator.serviceWorker.controller?.state)).toBe('activated')
  }
  const keptIn = (page: Page, cache: string) =>
    page.evaluate(async (name) => {
      // The origin is cut off below, so that the lists hold plain paths and do not depend on the
      // host the tests run against.
      const requests = await (await caches.open(name)).keys()
      return requests.map(({ url }) => url.replace(location.origin, ''))
    }, cache)

  test('opens the page without a network after one visit', async ({ page, context }) => {
    await visit(page)
    await context.setOffline(true)
    await page.reload()
    await expect(signInField(page)).toBeVisible()
  })

  test('never caches the service’s answers or addresses with sign-in codes', async ({ page, context }) => {
    // This tab shows an API answer before any worker is registered, so the check also covers a
    // document that the new worker finds already open.
    const privateFile = await context.newPage()
    await privateFile.goto('/api/events/config?before')
    await visit(page)
    // With a `state`, the page would open the native app a moment later, and interrupt the next step.
    await page.goto('/app/oauth/garmin/callback?code=secret')
    await page.waitForURL('/')
    // Opening a file directly caches nothing.
    const file = await context.newPage()
    await file.goto('/api/events/config')
    await file.goto('/service-worker.js')
    await page.goto('/privacy-policy')
    await page.evaluate(() => fetch('/api/events/config'))
    await expect.poll(() => keptIn(page, 'klvr-app-shell')).toEqual(['/', '/privacy-policy'])
    // The poll above looks into one cache by its name. This goes through all caches of the origin,
    // so an address kept elsewhere would show up, too.
    const everything = await page.evaluate(async () => {
      const names = await caches.keys()
      const kept = await Promise.all(names.map(async (name) => (await caches.open(name)).keys()))
      return kept.flat().map(({ url }) => url)
    })
    expect(everything.filter((url) => /\/api\/|secret/.test(url))).toEqual([])
  })

  test('caches at most 160 font files, and no page in place of one that is missing', async ({ page }) => {
    await visit(page)
    await page.evaluate(async () => {
      const worker = await (await fetch('/service-worker.js')).text()
      // The path is read from the worker's own source, so the test asks for a font that the build
      // really has.
      const font = /assets\/fonts\/[^"]+/.exec(worker)![0]
      // Each query string makes a separate cache entry. 170 requests are ten more than the cache
      // may keep, so the limit has to take effect.
      await Promise.all(Array.from({ length: 170 }, (_, slice) => fetch(`/${font}?slice=${slice}`)))
      // The host answers this with the page.
      await fetch('/fonts/v1/missing.woff2')
    })
    await expect.poll(async () => (await keptIn(page, 'klvr-fonts')).length).toBe(160)
    expect(await keptIn(page, 'klvr-fonts')).not.toContain('/fonts/v1/missing.woff2')
  })
})

test.describe('before the scripts have loaded', () => {
  const holdProgram = (page: Page) => holdBack(page, '**/assets/*.js')

  test('a visitor can already fill in the sign-in form, and is signed in with it', async ({ page }) => {
    const program = await holdProgram(page)
    // `commit` returns as soon as the answer arrives. Waiting for the load event would hang,
    // because the scripts that it waits for are being held back.
    await page.goto('/', { waitUntil: 'commit' })
    await expect(page.getByRole('heading', { name: /练得怎么样/ })).toBeVisible()
    await signInField(page).fill('runner')
    await page.getByLabel('密码').fill('strivon-sample')
    await page.getByRole('checkbox').check()
    // The button is pressed while no script can handle it. The form's values and the press must
    // both last until `goOn` lets the scripts in.
    await page.getByRole('button', { name: '登录', exact: true }).click()
    program.goOn()
    await expect(page.getByRole('tab', { name: '今日开练' })).toBeVisible()
    await expect(page.locator('#first-frame')).toHaveCount(0)
  })

  test('a runner sees the first frame of the app, never the landing page', async ({ page }) => {
    // The first opening runs with its scripts, so that the reload below starts as a known runner
    // and not as a visitor.
    await openAppAs(page, 'runner')
    await expect(page.getByRole('tab', { name: '今日开练' })).toBeVisible()
    const program = await holdProgram(page)
    await page.reload({ waitUntil: 'commit' })
    const training = page.getByRole('button', { name: '训练' })
    await expect(training).toBeVisible()
    await expect(page.getByRole('tab', { name: '今日开练' })).toBeVisible()
    await expect(signInField(page)).toHaveCount(0)
    await training.click()
    program.goOn()
    await expect(page.getByRole('tab', { name: '记录' })).toBeVisible()

    await page.getByRole('tab', { name: '课表日历' }).click()
    await expect(page).toHaveURL(/#\/calendar$/)
    // The scripts are held back anew for the second reload. This time the address is the
    // calendar's, so the first frame must show that view and not home.
    const again = await holdProgram(page)
    await page.reload({ waitUntil: 'commit' })
    await expect(page.getByRole('heading', { name: '本周训练安排' })).toBeVisible()
    await page.getByRole('tab', { name: '统计' }).click()
    again.goOn()
    await expect(page.getByRole('tab', { name: '统计' })).toHaveAttribute('aria-selected', 'true')
  })

  test('what a runner already types to the coach is added to their saved draft', async ({ page }) => {
    await openAppAs(page, 'runner', '/#/ai')
    const composer = page.getByRole('textbox', { name: '问Orv教练' })
    await composer.fill('昨天没睡好')
    const program = await holdProgram(page)
    await page.reload({ waitUntil: 'commit' })
    // The saved draft is not in the field yet. What is typed now must be appended to it on a new
    // line, not replace it or be replaced.
    await expect(composer).toHaveValue('')
    await composer.fill('今天怎么练')
    program.goOn()
    await expect(page.getByRole('article').last()).toBeVisible()
    await expect(composer).toHaveValue('昨天没睡好\n今天怎么练')
  })
})

test.describe('a review', () => {
  const daysBefore = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()
  // Local storage belongs to the origin, so some page of the site has to be open before the
  // context can be written. `/?review` comes last, because it must find the context there.
  async function review(page: Page, focus: object, hideMap = true) {
    await openAppAs(page, 'runner', '/privacy-policy')
    const context = { label: '第 3 组 · 春季马拉松', recordsCutoff: daysBefore(10), hideMap, focus }
    await page.evaluate((text) => localStorage.setItem('klvr.review.context', text), JSON.stringify(context))
    await page.goto('/?review')
  }

  for (const hideMap of [false, true])
    test(`opens at the run under review, ${hideMap ? 'without' : 'with'} a map`, async ({ page }) => {
      await openAppAs(page, 'runner', '/privacy-policy')
      const { trainResults } = await trainingOf(page, 'runner', dayAgo(30), dayAgo(20))
      // The run must have a route. Without one there would be no map to expect, and its absence
      // would say nothing about `hideMap`.
      const { id } = trainResults.find(({ summary }) => summary?.routePolyline)!.trainResult
      await review(page, { kind: 'activity', trainResultId: String(id) }, hideMap)
      await expect(page.locator('[data-activity-header]')).toBeVisible()
      // The title must name something of the run: one that starts with 训练 is turned down by the
      // lookahead.
      await expect(page).toHaveTitle(/^(?!训练).+ · Strivon$/)
      const maps = page.getByRole('application', { name: /地图/ })
      // Waiting for the heart rate comes before counting the maps. A count of 0 would otherwise
      // pass at once, while the view is still empty.
      await expect(page.getByText('平均心率').first()).toBeVisible()
      await expect(maps).toHaveCount(hideMap ? 0 : 1)

      await page.getByRole('tab', { name: /间歇训练|分段/ }).click()
      await page.getByRole('button', { name: /设备原始分段/ }).click()
      await expect(page.getByRole('region', { name: /设备原始分段/ })).toBeVisible()
      // The maps are counted again, because the other tab could bring one back or drop it.
      await expect(maps).toHaveCount(hideMap ? 0 : 1)
    })

  test('opens at the weeks under review', async ({ page }) => {
    const [from, to] = [dayAgo(50), dayAgo(44)]
    await review(page, { kind: 'range', from, to })
    const banner = page.getByText(/^评审只读 · 第 3 组/)
    await expect(banner).toBeVisible()
    // Content that is cut off or overflows has a scroll size larger than its client size, in width
    // or in height.
    const isWhole = (text: Element) =>
      text.scrollWidth <= text.clientWidth && text.scrollHeight <= text.clientHeight
    expect(await banner.evaluate(isWhole)).toBe(true)
    const week = page.locator(`[data-week-key="${mondayOf(from)}"]`)
    await expect(week).toBeInViewport()
    // Being in the viewport is fulfilled by a mere edge of the week. This also demands that it
    // starts within the top 300 pixels, and polls because the page may still be scrolling.
    await expect.poll(async () => (await week.boundingBox())!.y).toBeLessThan(300)
  })

  test('shows the app read-only, and sends no changes', async ({ page }) => {
    await page.setViewportSize({ width: 390, height: 844 })
    const written: string[] = []
    // The listener is attached before the page opens, so that requests at the start count as well.
    // Reading is allowed, and so are sign-in and events: a POST to `/api/events/…` passes, but one
    // to `/api/statistic/…` is written down.
    page.on('request', (request) => {
      const { pathname } = new URL(request.url())
      const mayPass = request.method() === 'GET' || /^\/api\/(login|events)\//.test(pathname)
      if (pathname.startsWith('/api/') && !mayPass) written.push(`${request.method()} ${pathname}`)
    })
    await review(page, { kind: 'range', from: dayAgo(50), to: dayAgo(44) })
    await expect(page.getByText(/^评审只读 · 第 3 组/)).toBeVisible()
    const bar = page.locator('[data-bottom-bar]')
    // A list of texts must match the buttons in number and order, so a third button would fail
    // here.
    await expect(bar.getByRole('button')).toHaveText(['主页', '训练'])

    await page.getByRole('tab', { name: '统计' }).click()
    await expect(page.getByText('最近 12 周')).toBeVisible()
    await expect(page.getByRole('button', { name: '问Orv' })).toHaveCount(0)
    await page.getByRole('tab', { name: '赛段' }).click()
    await expect(page.getByRole('button', { name: /^查看.+详情$/ })).toBeDisabled()
    await expect(page.getByRole('button', { name: /新建|隐私|周报/ })).toHaveCount(0)
    await bar.getByRole('button', { name: '主页' }).click()
    await expect(page.getByRole('tab', { name: '今日开练' })).toBeVisible()
    // Reviewers have no calendar, so the week leads to the records.
    await page.getByRole('button', { name: /^本周，/ }).click()
    await expect(page.getByRole('tab', { name: '记录' })).toHaveAttribute('aria-selected', 'true')
    // A change sent by the last step could still be on its way, so the list is judged only after
    // the network has gone quiet.
    await page.waitForLoadState('networkidle')
    expect(written).toEqual([])
  })
})

test('an old web view gets the functions and styles that it lacks, and a current one keeps its own', async ({
  page,
  context,
}) => {
  const seen = () =>
    page.evaluate(() => ({
      own: [Object.hasOwn({ a: 1 }, 'a'), Object.hasOwn({}, 'toString')],
      items: [-1, 1.9, 3, -4, 'x' as unknown as number].map((position) => ['a', 'b', 'c'].at(position)),
      isNative: /native code/.test(String(Array.prototype.at)),
      legacySheets: document.querySelectorAll('link[href$="-legacy-v1.css"]').length,
    }))
  // For `at` on a, b, c: -1 counts from the end and gives c, 1.9 is cut to 1 and gives b, 3 and -4
  // lie outside, and 'x' becomes 0 and gives a. An own `a` counts for `hasOwn`, the inherited
  // `toString` does not.
  const same = { own: [true, false], items: ['c', 'b', undefined, undefined, 'a'] }
  await page.goto('/')
  expect(await seen()).toMatchObject({ ...same, isNative: true, legacySheets: 0 })

  // The init script runs before the page's own scripts on the next load. The functions are
  // therefore already gone when the page looks for them, which is why a reload follows.
  await context.addInitScript(() => {
    for (const [holder, name] of [
      [Object, 'hasOwn'],
      [Array.prototype, 'at'],
      [window, 'CSSLayerBlockRule'],
    ] as const)
      Reflect.deleteProperty(holder, name)
  })
  await page.reload()
  await expect(signInField(page)).toBeVisible()
  const old = await seen()
  expect(old).toMatchObject({ ...same, isNative: false })
  // The title font's stylesheet is loaded later, and needs no variant.
  const html = await (await page.request.get('/')).text()
  // Each stylesheet that the HTML names under `/assets/` must have got its legacy variant, no more
  // and no fewer.
  expect(old.legacySheets).toBe(html.match(/<link rel="stylesheet"[^>]* href="\/assets\//g)!.length)
})

test('the sign-in field looks the same with the stylesheets for old web views, which have no cascade layers', async ({
  page,
}) => {
  await page.goto('/')
  const look = () =>
    signInField(page).evaluate((field) => {
      const { height, color, borderBottomColor, fontSize, paddingLeft } = getComputedStyle(field)
      return { height, color, borderBottomColor, fontSize, paddingLeft }
    })
  // Waits until the real page has replaced the first frame.
  await page.waitForLoadState('networkidle')
  const intended = await look()
  await page.evaluate(async () => {
    for (const main of document.querySelectorAll<HTMLLinkElement>(
      'link[rel="stylesheet"][href^="/assets/"]',
    )) {
      const legacy = document.createElement('link')
      legacy.rel = 'stylesheet'
      legacy.href = main.href.replace('.css', '-legacy-v1.css')
      // The original is removed only after its variant has loaded or failed. Resolving on an error
      // matters, because the loop would otherwise wait forever at a sheet without a variant.
      await new Promise((resolve) => {
        legacy.addEventListener('load', resolve)
        // A stylesheet without layers has no `-legacy` variant.
        legacy.addEventListener('error', resolve)
        document.head.append(legacy)
      })
      main.remove()
    }
  })
  await expect.poll(look).toEqual(intended)
})

test('nothing that belongs to the page is blocked, but pictures from other sites and inserted scripts are', async ({
  page,
  context,
}) => {
  const refused: string[] = []
  // The list lives in the test and not in the page, so it outlasts navigations. The listener is an
  // init script, so it also hears violations during the first load.
  await context.exposeFunction('tellRefusal', (what: string) => refused.push(what))
  await context.addInitScript(() =>
    addEventListener('securitypolicyviolation', ({ effectiveDirective, blockedURI }) =>
      (window as unknown as { tellRefusal: (what: string) => void }).tellRefusal(
        `${effectiveDirective} ${blockedURI}`,
      ),
    ),
  )
  await page.goto('/')
  await signInField(page).fill('runner')
  await page.getByLabel('密码').fill('strivon-sample')
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: '登录', exact: true }).click()
  await page.getByRole('tab', { name: '数据' }).click()
  await page.getByRole('button', { name: '训练', exact: true }).click()
  const run = await runWithRoute(page)
  await page.locator(`[data-record="activity-${run.id}"]`).getByRole('button', { name: /，/ }).click()
  await expect(page.locator('[data-activity-header]')).toBeVisible()
  await expect(page.locator('canvas').first()).toBeVisible()
  await page.waitForLoadState('networkidle')
  // The list must be empty here. The comparison further down is exact, so anything refused earlier
  // would spoil it.
  expect(refused).toEqual([])

  await page.evaluate(() => {
    const script = document.createElement('script')
    // Three things are inserted that the policy must stop: an inline script, an `onerror` handler
    // on an image that is meant to fail, and a picture from another host. Either piece of code
    // would set `hasRun` if it ran.
    script.textContent = 'window.hasRun = true'
    const words = document.createElement('p')
    words.innerHTML =
      '<img src="/none" onerror="window.hasRun = true"><img src="https://elsewhere.example/?told">'
    document.body.append(script, words)
  })
  await expect
    .poll(() => refused.sort())
    .toEqual(['img-src https://elsewhere.example/?told', 'script-src-attr inline', 'script-src-elem inline'])
  expect(await page.evaluate(() => 'hasRun' in window)).toBe(false)
})

test('the browser compiles scripts while they load, except those that load before the first paint', async ({
  page,
}) => {
  await openAppAs(page, 'runner')
  const html = await (await page.request.get('/')).text()
  // The match keeps only the path, and `?? []` lets `flatMap` drop resources that are not scripts
  // under `/assets/`.
  const urls = await page.evaluate(() =>
    performance.getEntriesByType('resource').flatMap(({ name }) => /\/assets\/[^/]+\.js$/.exec(name) ?? []),
  )
  const isEarly = async (url: string) =>
    (await (await page.request.get(url)).text()).startsWith('//# allFunctionsCalledOnLoad\n')
  const early = await Promise.all([...new Set(urls)].map(async (url) => [url, await isEarly(url)]))
  // This makes sure that the list is not empty and holds a script of home, because the next
  // comparison would pass with no scripts at all.
  expect(early).toContainEqual([expect.stringContaining('/home-'), true])
  // A script must begin with the marker exactly if the HTML does not name it. One that the HTML
  // names is expected to have `false`, any other `true`.
  expect(early).toEqual(early.map(([url]) => [url, !html.includes(String(url))]))
})

test('the app sets no other sizes at its start than the style sheet, because that would restyle the whole page', async ({
  page,
}) => {
  await page.goto('/')
  await expect(page.locator('#first-frame')).toHaveCount(0)
  const { set, styled } = await page.evaluate(() => {
    const root = document.documentElement
    // The names are collected before the `style` attribute goes, because afterwards the element
    // lists none. The second reading then gives what the style sheet alone says.
    const names = [...root.style].filter((name) => name.startsWith('--app-'))
    const sizes = () => names.map((name) => [name, getComputedStyle(root).getPropertyValue(name)])
    const set = sizes()
    root.removeAttribute('style')
    return { set, styled: sizes() }
  })
  // Without this, two empty lists would be equal and the test would pass although the app set
  // nothing.
  expect(set).toContainEqual(['--app-visual-viewport-height', '844px'])
  expect(styled).toEqual(set)
})

test('a typed address leads to its view, even if a dialog or a chat is open', async ({ page }) => {
  // Changing the hash does not reload the document, so an open dialog or chat disappears only if
  // the app closes it.
  const type = (address: string) => page.evaluate((hash) => void (location.hash = hash), address)
  await openAppAs(page, 'runner', '/#/records')
  await page.getByRole('button', { name: 'menu' }).click()
  await page.getByRole('menuitem', { name: '训练档案' }).click()
  const profile = page.getByRole('dialog', { name: '训练档案' })
  await expect(profile).toBeVisible()
  await type('#/statistics')
  await expect(page.getByRole('tab', { name: '统计' })).toHaveAttribute('aria-selected', 'true')
  await expect(profile).toBeHidden()

  await type(`#/groups/friends/${sampleId.captain}`)
  const line = page.getByRole('textbox', { name: '输入消息' })
  await expect(line).toBeVisible()
  await type('#/home')
  await expect(line).toBeHidden()
  // Closing the chat must not alter the address that was just typed. Back then has to lead to the
  // chat's own address and open it again.
  await expect(page).toHaveURL(/#\/home$/)
  await page.goBack()
  await expect(line).toBeVisible()
})

test('the legal pages open at their own addresses, and without a questionnaire the survey’s address opens the landing page', async ({
  page,
}) => {
  await page.goto('/user-agreement')
  await expect(page.getByRole('heading', { name: '服务协议' })).toBeVisible()
  await page.goto('/privacy-policy')
  await expect(page.getByRole('heading', { name: '隐私政策' })).toBeVisible()
  await page.goto('/survey/')
  // This build has no questionnaire.
  await expect(signInField(page)).toBeVisible()
})
