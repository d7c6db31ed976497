/*
 * Gathers the results of a team's present members between two days, both included, as far as the
 * viewer may see them.
 */
import type { DateKey } from '../../src/lib/time.ts'
import { dayOf } from '../runs/activity.ts'
import type { Team } from '../teams/teams.ts'
import { diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import { canSeeActivity, visibilityFor } from './visibility.ts'

/** The activities of a team's members that the viewer may see */
export const resultsOfTeam = (world: World, viewerId: number, team: Team, from: DateKey, to: DateKey) =>
  [...team.members.keys()].flatMap((userId) => {
    // Asks what this team may see, not what the viewer might see as a friend or through another
    // team.
    const visibility = visibilityFor(world, viewerId, userId, [team])
    return diaryOf(world, userId)
      .activities.filter((activity) => dayOf(activity) >= from && dayOf(activity) <= to)
      .filter((activity) => canSeeActivity(visibility, activity))
      .map(({ item }) => item)
  })
