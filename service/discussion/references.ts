/*
 * Lists the planned sessions or the activities that a message can link to, one page at a time. A
 * request gathers the whole list anew, filters and sorts it, and cuts out a slice, so the cursor
 * is merely a position in that list.
 */
import type { ReferencePage } from '../../src/lib/api/team-discussion.ts'
import type { DiscussionReferenceSummary } from '../../src/lib/api/talk.ts'
import { shiftDateKey } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { dayOf } from '../runs/activity.ts'
import { resultsOfTeam } from '../visibility/team-results.ts'
import { findActivity } from '../talk/cards.ts'
import { sessionsOfTeam } from '../teams/sessions.ts'
import type { Team } from '../teams/teams.ts'
import type { World } from '../world.ts'
import { activitySummary, planSummary } from './view.ts'

/** What a message can refer to, the latest first */

const DAYS = 60
const PAGE = 30

function everything(
  world: World,
  userId: number,
  team: Team,
  kind: string | undefined,
): DiscussionReferenceSummary[] {
  const today = todayOf(world, userId)
  const [from, to] = [shiftDateKey(today, -DAYS), shiftDateKey(today, DAYS)]
  // A missing or unknown kind gives sessions too, from 60 days back to 60 days ahead.
  if (kind !== 'ACTIVITY') return sessionsOfTeam(world, team, from, to).map(planSummary)
  // A result whose activity isn't found, or has no day, becomes an empty list and so drops out.
  return resultsOfTeam(world, userId, team, from, today).flatMap(({ trainResult }) => {
    const found = findActivity(world, trainResult.id)
    return found && dayOf(found.activity) ? [activitySummary(world, team, found.activity)] : []
  })
}

const dateOf = ({ planDate, activityDate }: DiscussionReferenceSummary) => planDate ?? activityDate ?? ''

export function referencesFor(
  world: World,
  userId: number,
  team: Team,
  filters: Partial<Record<'kind' | 'query' | 'memberId' | 'cursor' | 'limit', string>>,
): ReferencePage {
  const wanted = (filters.query ?? '').trim().toLowerCase()
  const found = everything(world, userId, team, filters.kind)
    .filter(({ ownerId }) => !filters.memberId || ownerId === Number(filters.memberId))
    .filter(({ title, ownerName }) => `${title} ${ownerName ?? ''}`.toLowerCase().includes(wanted))
    .sort((one, other) => dateOf(other).localeCompare(dateOf(one)) || other.id - one.id)
  // A limit that is missing, zero or not a number counts as 30, and a larger one is cut to 30.
  // With 70 hits, cursor 30 and limit 50 give items 30 to 59 and the next cursor 60.
  const start = Number(filters.cursor) || 0
  const end = start + Math.min(PAGE, Number(filters.limit) || PAGE)
  return { items: found.slice(start, end), nextCursor: end < found.length ? String(end) : null }
}
