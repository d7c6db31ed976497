/*
 * Passes a distance and a time from the query to `raceEquivalents` as numbers, and refuses when it
 * has no answer.
 */
import { ok, refuse, type Routes } from '../responses.ts'
import { raceEquivalents } from '../profile/race-equivalents.ts'

const routes: Routes = (api) => {
  api.get('/statistic/race-equivalents', (c) => {
    const { distanceM, seconds } = c.req.query()
    const worth = raceEquivalents(Number(distanceM), Number(seconds))
    return worth ? ok(c, worth) : refuse(c, 'invalid-request')
  })
}

export default routes
