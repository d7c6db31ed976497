/** Opening a run */

const EVERYTHING = '/api/schedule/query?dateFrom=2000-01-01&dateTo=2100-01-01'

/** Of all runs the longest, or the latest of the usual length */
async function chooseRun(request, isLongest) {
  const { data } = await (await request.get(EVERYTHING)).json()
  const runs = data.trainResults.filter(({ trainResult }) => trainResult.activityType === 'RUN')
  // Runs without a summary or distance count as 0 km, so they are neither the longest nor of usual
  // length.
  const kmOf = ({ summary }) => summary?.distance ?? 0
  // `findLast` takes the last one listed between 7 and 9 km, which is the latest as long as the
  // service lists runs by date.
  const run = isLongest
    ? runs.reduce((longest, run) => (kmOf(run) > kmOf(longest) ? run : longest))
    : runs.findLast((run) => kmOf(run) > 7 && kmOf(run) < 9)
  return run.trainResult.id
}

/** From now on the service tells only so many of its samples. */
async function thin(request, id, count) {
  const path = `/statistic/train/${id}`
  const body = await (await request.get(`/api${path}`)).json()
  const { trainResult } = body.data
  // Rounded up, so that no more than `count` remain: 36,000 samples for 60 keep every 600th, while
  // 100 samples keep every second, which makes 50.
  const every = Math.ceil(trainResult.data.length / count)
  trainResult.data = trainResult.data.filter((_, place) => place % every === 0)
  await request.post('/api/sample/refuse', { data: { method: 'GET', path, status: 200, body } })
}

/**
 * Without `fewest`, the longest run opens with all its samples. `go` expects the id that `begin`
 * returns.
 */
const opening = (name, fewest) => ({
  name,
  as: 'veteran',
  from: '#/records',
  async begin({ request }) {
    const id = await chooseRun(request, !fewest)
    if (fewest) await thin(request, id, fewest)
    return id
  },
  go: (page, id) => page.evaluate((hash) => (location.hash = hash), `#/records/activity/${id}`),
})

export const ways = [opening('Opening a run of 36,000 samples'), opening('Opening a run of 60 samples', 60)]
