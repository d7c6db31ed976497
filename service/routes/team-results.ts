/*
 * Answers the team schedule query with the members' activities alone; the list of planned sessions
 * in its answer is always empty. The caller must belong to the team, and each member's diary is
 * narrowed first to the dates and then to what the caller may see.
 */
import { isDateKey } from '../../src/lib/time.ts'
import { fail, ok, refuse, type Routes } from '../answers.ts'
import { dayOf } from '../runs/activity.ts'
import { userOf } from '../sessions.ts'
import { seesActivity, sightOf } from '../sight/sight.ts'
import { teamsOf } from '../teams/teams.ts'
import { diaryOf } from '../training/diary.ts'

/** What everybody of a team has run, as far as each lets the caller see it */
const routes: Routes = (api) => {
  api.get('/team/schedule/query', async (c, next) => {
    const { teamId, dateFrom: from, dateTo: to, withResults } = c.req.query()
    // Only the exact text 'false' hands the request to the next matching handler; a missing
    // parameter gets the activities.
    if (withResults === 'false') return next()
    const [world, viewerId] = [c.get('world'), userOf(c)]
    const team = teamsOf(world, viewerId).find(({ id }) => id === Number(teamId))
    if (!team) return refuse(c, 'member-not-in-team')
    // Date keys are compared as text. Equal dates are accepted and mean a single day, since both
    // ends count below.
    if (!isDateKey(from) || !isDateKey(to) || to < from) return fail(c, 400, 'range-invalid')
    const trainResults = [...team.members.keys()].flatMap((userId) => {
      // Sight is worked out once for each member and then applied to each of their activities. The
      // results stay grouped by member and aren't sorted by date across the team.
      const sight = sightOf(world, viewerId, userId, [team])
      return diaryOf(world, userId)
        .activities.filter((activity) => dayOf(activity) >= from && dayOf(activity) <= to)
        .filter((activity) => seesActivity(sight, activity))
        .map(({ item }) => item)
    })
    return ok(c, { teamTrainSets: [], trainResults })
  })
}

export default routes
