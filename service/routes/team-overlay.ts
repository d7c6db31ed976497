/*
 * Gathers the routes of several activities by one team's members so that a map can show them
 * together. Each requested id leads to its runner and then to that runner's diary. A run is
 * included only if its runner is in the team and the viewer may see it.
 */
import type { OverlaidRun, RouteOverlay } from '../../src/lib/api/routes.ts'
import { decodePolyline } from '../../src/maps/polyline.ts'
import { ok, refuse, type Routes } from '../responses.ts'
import { people } from '../people.ts'
import type { Activity } from '../runs/activity.ts'
import { runnerOfActivity } from '../runs/training-history.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { canSeeActivity, visibilityFor } from '../visibility/visibility.ts'
import { ownTeam } from '../teams/team-access.ts'
import { visibleGroups } from '../teams/training-groups.ts'
import { activitySamplesOf, activityWithId, diaryOf } from '../training/diary.ts'

/** Seconds for each full kilometre, including pauses */
function kmPaces({ outings }: Activity): number[] {
  const paces: number[] = []
  let last: number | null = null
  for (const { timestamp, distance } of activitySamplesOf(outings)) {
    const at = Date.parse(String(timestamp)) / 1000
    last ??= at
    // The first sample starts the clock. Samples of 0 m at 0 s, 1000 m at 300 s and 2005 m at 610
    // s give 300 and 310. A last, unfinished kilometre adds no pace.
    if ((distance ?? 0) < (paces.length + 1) * 1000) continue
    paces.push(Math.round(at - last))
    last = at
  }
  return paces
}

/** The routes of members' activities, for one map */
const routes: Routes = (api) => {
  api.post('/team/:teamId{[0-9]+}/route-overlay', async (c) => {
    const [world, viewerId, team] = [c.get('world'), userIdOf(c), ownTeam(c)]
    // No membersOnly runs on this route, so a missing team has to be handled here.
    if (!team) return refuse(c, 'team-not-found')
    const { activityIds } = await c.req.json()
    // Repeated ids count once, and values that aren't safe integers are dropped without counting
    // as hidden.
    const ids: number[] = Array.isArray(activityIds)
      ? [...new Set(activityIds)].filter(Number.isSafeInteger)
      : []
    if (!ids.length) return refuse(c, 'overlay-invalid')
    const { groups } = visibleGroups(world, team, viewerId)
    const runs = ids.flatMap((id): OverlaidRun[] => {
      const userId = runnerOfActivity(id)
      // Membership is tested first, so the diary of somebody outside the team isn't opened.
      const activity = team.members.has(userId) && activityWithId(diaryOf(world, userId), id)
      if (!activity || !canSeeActivity(visibilityFor(world, viewerId, userId, [team]), activity)) return []
      const group = groups.find(({ userIds }) => userIds.includes(userId))
      return [
        {
          trainResultId: id,
          name: team.nicknames.get(userId) ?? people(world).get(userId)!.nickname,
          groupId: group?.id,
          groupName: group?.name,
          points: decodePolyline(activity.item.summary?.routePolyline),
          kmPaces: kmPaces(activity),
        },
      ]
    })
    // Five ids with three runs give hidden 2. The number doesn't tell whether a run was unknown,
    // from outside the team or not visible.
    return ok<RouteOverlay>(c, { runs, hidden: ids.length - runs.length })
  })
}

export default routes
