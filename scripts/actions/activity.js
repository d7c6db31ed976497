/** Opening a run, and moving the mouse over its curves */

const EVERYTHING = '/api/schedule/query?dateFrom=2000-01-01&dateTo=2100-01-01'

/** The longest run, or the latest one between 7 and 9 km */
async function chooseRun(request, isLongest) {
  const { data } = await (await request.get(EVERYTHING)).json()
  const runs = data.trainResults.filter(({ trainResult }) => trainResult.activityType === 'RUN')
  // A run without a summary or a distance counts as 0 km, so it is chosen as the longest only if
  // no run has a distance, and never as the middling one.
  const kmOf = ({ summary }) => summary?.distance ?? 0
  const run = isLongest
    ? runs.reduce((longest, run) => (kmOf(run) > kmOf(longest) ? run : longest))
    : runs.findLast((run) => kmOf(run) > 7 && kmOf(run) < 9)
  return run.trainResult
}

/** From now on the service sends at most this many samples of the run. */
async function thin(request, id, count) {
  const path = `/statistic/train/${id}`
  const body = await (await request.get(`/api${path}`)).json()
  const { trainResult } = body.data
  // Rounding up keeps the result at or below `count`: 100 samples with a count of 60 give a step
  // of 2, so 50 stay. If there are fewer samples than `count`, the step is 1 and all stay.
  const every = Math.ceil(trainResult.data.length / count)
  trainResult.data = trainResult.data.filter((_, place) => place % every === 0)
  // The changed body is posted as the answer to this path, which is given here without the `/api`
  // it was read from.
  await request.post('/api/sample/refuse', { data: { method: 'GET', path, status: 200, body } })
}

const rowOf = (page, { id }) => page.locator(`[data-record="activity-${id}"] [data-open]`)
const openRun = (page, run) => rowOf(page, run).click()
async function findRun(page, run) {
  await page.locator('[data-tab=training]:visible').click()
  // The field takes a bare day, so only the first ten characters of the run's date are used.
  await page.getByLabel('跳到某一天').fill(run.date.slice(0, 10))
  await rowOf(page, run).scrollIntoViewIfNeeded()
  await page.waitForLoadState('networkidle')
}
const action = { as: 'veteran', from: '#/home', ready: findRun, go: openRun }

/**
 * Loads the run once and returns to the list, where `openRun` finds the row again. The opening
 * that follows is therefore the second one in the same page.
 */
async function openAndLeave(page, run) {
  await findRun(page, run)
  await openRun(page, run)
  await page.waitForLoadState('networkidle')
  await page.goBack()
  await page.waitForLoadState('networkidle')
}

const curves = (page) => page.locator('[data-block=charts] [role=slider]').first()
async function readCurves(page) {
  const chart = await curves(page).boundingBox()
  // Goes in 101 steps from 10% to 90% of the chart's width, at half its height: step 50 lies at 10
  // + 40 = 50%. The pause of 16 ms is about one frame at 60 Hz.
  for (let at = 0; at <= 100; at += 1) {
    await page.mouse.move(chart.x + (chart.width * (10 + 0.8 * at)) / 100, chart.y + chart.height / 2)
    await page.waitForTimeout(16)
  }
}

const opening = (name, fewest, goal) => ({
  ...action,
  name: `A run of ${name} samples`,
  // The bench calls this before it opens a page, so the page's first request already gets the
  // thinned answer. What it returns is handed to `ready` and `go` as `run`. With `fewest` at 0 the
  // longest run is taken, with all its samples.
  async begin({ request }) {
    const run = await chooseRun(request, !fewest)
    if (fewest) await thin(request, run.id, fewest)
    return run
  },
  goal,
})
const longest = opening('36,000', 0, { wait: 300, total: 250 })

export const actions = [
  opening('60', 60, { wait: 250, total: 150 }),
  opening('3,600', 3600, { wait: 250, total: 150 }),
  longest,
  { ...longest, name: 'The same run, opened again', ready: openAndLeave },
  {
    ...longest,
    name: 'The same run under the mouse',
    viewport: { width: 1280, height: 800 },
    // Stands after the spread, so it replaces the `ready` of `longest`. The run is opened here,
    // and only the mouse's way over the chart is measured.
    async ready(page, run) {
      await findRun(page, run)
      await openRun(page, run)
      await page.waitForLoadState('networkidle')
      await curves(page).scrollIntoViewIfNeeded()
    },
    go: readCurves,
    goal: { longest: 26 },
  },
]
