/*
 * Makes the load trend look out of date on demand. One route stores a number of days in the world;
 * the other wraps the trend's own route, lets the answer be made and then rewrites it. It must be
 * registered before the route it wraps, or it won't run.
 */
import type { LoadTrend } from '../../src/lib/api/schedule.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { ok, type Routes } from '../answers.ts'
import { worldPart } from '../world.ts'

const summingUp = worldPart('load-trend', () => ({ daysBehind: 0 }))

/**
 * Another switch under /api/sample/:
 *
 *   POST stale-load-trend  {days: 3}   the last three days are still being summed up; 0 ends it
 */
const routes: Routes = (api) => {
  api.post('/sample/stale-load-trend', async (c) => {
    const { days } = await c.req.json()
    summingUp(c.get('world')).daysBehind = days
    return ok(c)
  })

  api.get('/statistic/train/load-trend', async (c, next) => {
    await next()
    const { daysBehind } = summingUp(c.get('world'))
    if (!daysBehind || !c.res.ok) return
    const { data: trend }: { data: LoadTrend } = await c.res.json()
    // With 3 days behind, a trend computed through 10 May now says 7 May.
    const computedThrough = shiftDateKey(trend.computedThrough!, -daysBehind)
    c.res = ok(c, { ...trend, stale: true, computedThrough })
  })
}

export default routes
