/*
 * Reads and changes the caller's profile, its race goals and the personal bests that anchor its
 * paces. Changes to the profile can move the threshold, on which activities and plan paces depend,
 * so such routes end in `thresholdChanged`. Race goals are also stored through `storeRace` or
 * `storeRaces`, which get the world and not just the profile.
 */
import { isRecord } from '../../src/lib/checks.ts'
import { isDateKey } from '../../src/lib/time.ts'
import { asRecordList } from '../../src/training/races/race-goals.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { todayOf } from '../people.ts'
import { storeRace, storeRaces } from '../plans/races.ts'
import { updatePlanPaces } from '../plans/repacing.ts'
import { profileOf, saveProfile, storeProfile } from '../profile/athlete-profile.ts'
import { orvPowerTable } from '../profile/orv-power.ts'
import { anchorPromptOf, dismissedAnchorPrompts } from '../profile/pace-anchor.ts'
import { parseTypedPace } from '../profile/pace-reading.ts'
import { profileFault } from '../profile/rules.ts'
import { applyThreshold, thresholdOf } from '../profile/threshold.ts'
import { derivedProfile } from '../profile/derived-profile.ts'
import { userIdOf } from '../sign-in-sessions.ts'

const routes: Routes = (api) => {
  const answer = (c: ServiceContext) => ok(c, derivedProfile(c.get('world'), userIdOf(c)))

  // Called after the profile is saved, since both steps read the world's current state.
  function thresholdChanged(c: ServiceContext) {
    applyThreshold(c.get('world'), userIdOf(c), true)
    updatePlanPaces(c.get('world'), userIdOf(c))
  }

  api.get('/ai/athlete-profile', answer)
  api.put('/ai/athlete-profile', async (c) => {
    const body = await c.req.json()
    if (!isRecord(body)) return refuse(c, 'invalid-request')
    const world = c.get('world')
    // Checked before anything is stored, so a faulty profile changes neither races nor profile.
    const fault = profileFault(body, todayOf(world, userIdOf(c)))
    if (fault) return refuse(c, fault)
    const raceGoals = asRecordList(body.raceGoals)
    // Read before saving, to be compared afterwards: an edit that leaves the threshold as it was
    // doesn't touch the plan's paces.
    const threshold = thresholdOf(world, userIdOf(c))
    storeRaces(world, userIdOf(c), raceGoals)
    saveProfile(world, userIdOf(c), { ...body, raceGoals })
    if (thresholdOf(world, userIdOf(c)) !== threshold) thresholdChanged(c)
    return answer(c)
  })
  api.post('/ai/athlete-profile/confirm-current', (c) => {
    const world = c.get('world')
    const updatedAt = world.now().toISOString()
    // Only the time of the update changes, which marks the same values as current.
    storeProfile(world, userIdOf(c), { ...profileOf(world, userIdOf(c)), updatedAt })
    return answer(c)
  })

  // ---- Personal bests that recent runs suggest ----

  api.get('/ai/athlete-profile/pace-anchor-prompt', (c) => ok(c, anchorPromptOf(c.get('world'), userIdOf(c))))
  api.post('/ai/athlete-profile/pace-anchor-prompt/confirm', async (c) => {
    const world = c.get('world')
    const { distanceKey, trainResultId } = await c.req.json()
    // The candidates are worked out again, so a suggestion that no longer holds is refused. The
    // time that is saved comes from the candidate and not from the request.
    const chosen = anchorPromptOf(world, userIdOf(c)).candidates.find(
      (one) => one.distanceKey === distanceKey && one.trainResultId === trainResultId,
    )
    if (!chosen) return refuse(c, 'pace-anchor-candidate-not-found', 404)
    const { personalBests } = profileOf(world, userIdOf(c))
    // The spread keeps the personal bests at other distances.
    saveProfile(world, userIdOf(c), {
      personalBests: { ...personalBests, [chosen.distanceKey]: chosen.durationText },
    })
    thresholdChanged(c)
    return ok(c)
  })
  api.post('/ai/athlete-profile/pace-anchor-prompt/dismiss', (c) => {
    // Remembered for the person as a whole, not for a single candidate.
    dismissedAnchorPrompts(c.get('world')).add(userIdOf(c))
    return ok(c)
  })

  api.get('/ai/athlete-profile/orv-power-table', (c) => ok(c, { rows: orvPowerTable() }))
  api.get('/ai/athlete-profile/pace-reading', (c) => ok(c, parseTypedPace(c.req.query('text') ?? '')))

  // Undefined if the profile has no such race; then the routes below pass on that there was
  // nothing before.
  const storedGoal = (c: ServiceContext) =>
    profileOf(c.get('world'), userIdOf(c)).raceGoals.find(({ goalId }) => goalId === c.req.param('goalId'))
  api.put('/ai/athlete-profile/races/:goalId', async (c) => {
    const body = await c.req.json()
    if (!isRecord(body) || !isDateKey(body.targetRaceDate)) return refuse(c, 'invalid-request')
    // A race is planned for unless the body says otherwise, while the id in the path wins over one
    // in the body.
    const goal = { planRace: true, ...body, goalId: c.req.param('goalId') }
    storeRace(c.get('world'), userIdOf(c), storedGoal(c), goal)
    return ok(c, goal)
  })
  /** Restores a race that the coach changed or removed, or removes one that he added. */
  api.post('/ai/athlete-profile/goals/:goalId/undo', async (c) => {
    const { previous } = await c.req.json()
    const earlier = isRecord(previous) ? previous : null
    const stored = storedGoal(c)
    // With an earlier version, that one is stored again; without one, the race was added and is
    // removed. If there is neither an earlier nor a stored race, nothing can be undone.
    if (!earlier && !stored) return refuse(c, 'training-goal-not-found')
    storeRace(c.get('world'), userIdOf(c), stored, earlier)
    return ok(c)
  })
}

export default routes
