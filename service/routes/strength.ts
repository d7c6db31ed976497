/*
 * Answers a runner's strength records and their summary, and takes in new logs. Each route passes
 * the caller's own id on, so a request can't name another runner. Draft ids tie logging to
 * draft-status, as both look them up with loggedActivityId.
 */
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { todayOf } from '../people.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import {
  hasStrengthTraining,
  isStrengthLog,
  loggedActivityId,
  saveStrengthLog,
  strengthRecords,
} from '../strength/logs.ts'
import { strengthSummary } from '../strength/summary.ts'

const MAX_DAYS = 366
/**
 * Missing, zero or non-numeric days become 28, because 0 and NaN are falsy. Others are rounded
 * down and kept within 1 to 366: 7.9 gives 7, -3 gives 1.
 */
const daysOf = (c: ServiceContext) =>
  Math.min(MAX_DAYS, Math.max(1, Math.floor(Number(c.req.query('days'))) || 28))

/** Strength sessions, set by set. Runners only read and write their own. */
const routes: Routes = (api) => {
  api.get('/strength/records', (c) => ok(c, strengthRecords(c.get('world'), userIdOf(c), daysOf(c))))
  api.get('/strength/summary', (c) => {
    const [world, userId, days] = [c.get('world'), userIdOf(c), daysOf(c)]
    const hasTrained = hasStrengthTraining(world, userId, days)
    return ok(c, strengthSummary(strengthRecords(world, userId, days), days, hasTrained))
  })
  api.get('/strength/draft-status', (c) => {
    const trainResultId = loggedActivityId(c.get('world'), userIdOf(c), c.req.query('draftId'))
    return ok(c, { recorded: trainResultId !== null, trainResultId })
  })

  api.post('/strength/log', async (c) => {
    const log: unknown = await c.req.json()
    const world = c.get('world')
    const userId = userIdOf(c)
    if (!isStrengthLog(log, todayOf(world, userId))) return refuse(c, 'invalid-request')
    // If the draft already has an activity, its id is answered and nothing is saved again.
    const stored = loggedActivityId(world, userId, log.draftId)
    return ok(c, {
      trainResultId: stored ?? saveStrengthLog(world, userId, log),
      alreadyThere: stored !== null,
    })
  })
}

export default routes
