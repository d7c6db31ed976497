import type { RunTogether } from '../../src/lib/api/friends.ts'
import { shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { friendPerson, isBlockedBetween } from '../friendships.ts'
import { todayOf } from '../people.ts'
import { dayOf, isRun, kilometresOf, type Activity } from '../runs/activity.ts'
import { TEAM_SESSIONS } from '../runs/with-team.ts'
import { activityCard, canSeeRun } from '../talk/cards.ts'
import { sessionsOfTeam } from '../teams/sessions.ts'
import { commonTeams, teammatesOf } from '../teams/teams.ts'
import { diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'

/**
 * Two people have run together if both trained in the same session of their team. Each of them learns of it only if
 * they may see the other's run.
 */

const DAYS = 30

function runFor(world: World, userId: number, sessionId: number, day: DateKey): Activity | undefined {
  const runs = diaryOf(world, userId).activities.filter(
    (activity) => dayOf(activity) === day && isRun(activity),
  )
  const own = runs.find(({ item }) => item.trainResult.correspondingTeamTrainSetId === sessionId)
  if (own) return own
  // If a session had guests, whose runs aren't linked to it, the longest run of that day counts.
  const hasGuests = TEAM_SESSIONS.some(({ id, guests }) => id === sessionId && guests.length > 0)
  return hasGuests ? runs.sort((a, b) => kilometresOf(b) - kilometresOf(a))[0] : undefined
}

export function lastRunTogether(world: World, userId: number, other: number): RunTogether | null {
  const today = todayOf(world, userId)
  const sessions = commonTeams(world, userId, other)
    .flatMap((team) =>
      sessionsOfTeam(world, team, shiftDateKey(today, -DAYS), today).map((session) => ({ team, session })),
    )
    .sort((a, b) => b.session.date.localeCompare(a.session.date))
  for (const { team, session } of sessions) {
    const mine = runFor(world, userId, session.id, session.date)
    const theirs = mine && runFor(world, other, session.id, session.date)
    if (!theirs || !canSeeRun(world, userId, other, theirs)) continue
    const [me, them] = [mine, theirs].map((activity) => activityCard(world, activity))
    const seconds = Math.min(me!.durationSeconds ?? 0, them!.durationSeconds ?? 0)
    return {
      groupRunId: session.id,
      startedAt: new Date(mine.item.trainResult.date).toISOString(),
      place: TEAM_SESSIONS.find(({ id }) => id === session.id)?.place ?? null,
      teamName: team.name,
      minutesTogether: Math.round(seconds / 60) || null,
      myDistanceKm: me!.distanceKm,
      myPaceSecPerKm: me!.avgPaceSecPerKm,
      theirDistanceKm: them!.distanceKm,
      theirPaceSecPerKm: them!.avgPaceSecPerKm,
    }
  }
  return null
}

/** The last run with each teammate, the newest first, and at most 12 */
export const runsTogether = (world: World, userId: number): RunTogether[] =>
  [...teammatesOf(world, userId)]
    .filter((other) => !isBlockedBetween(world, userId, other))
    .flatMap((other) => {
      const run = lastRunTogether(world, userId, other)
      return run ? [{ ...run, person: friendPerson(world, userId, other) }] : []
    })
    .sort((a, b) => b.startedAt.localeCompare(a.startedAt))
    .slice(0, 12)
