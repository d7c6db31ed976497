/*
 * Resolves what a coach conversation is about, first into something the client can show and then
 * into a default time for the questions asked in it. The kind of the reference picks the path:
 * activities and team members pass through the coach's visibility rules, while a planned session
 * counts as the viewer's own. Separately, a parsed question is given the session's day or week
 * where it leaves that open. Nothing here writes to the world, so the calls may come in any order.
 */
import type { CoachContextRef } from '../../src/lib/api/coach.ts'
import type { ParsedQuestion } from '../figures/parsed-question.ts'
import type { Period } from '../figures/periods.ts'
import { activityEntryFromRecord } from '../../src/training/entries/activity-entries.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { people, todayOf } from '../people.ts'
import { canSeeActivity } from '../visibility/visibility.ts'
import { visibleToCoach } from '../visibility/to-coach.ts'
import { teamsOf } from '../teams/teams.ts'
import { activityWithId, diaryOf } from '../training/diary.ts'
import type { World } from '../world.ts'
import { glanceAt } from '../figures/glance.ts'
import { dayText } from '../figures/words.ts'
import { dayOfNamedSession } from './changes/which-sessions.ts'

/** What a conversation is about, as the client shows it */
type Subject = Required<Pick<CoachContextRef, 'available' | 'self' | 'subjectName' | 'label'>>

/**
 * An activity that isn't found and one that may not be shown both end here, so the client can't
 * tell them apart.
 */
const GONE: Subject = { available: false, self: false, subjectName: null, label: null }

/** The runner's own activity, or a teammate's that the coach may show them; null for any other */
export function activityIn(world: World, viewerId: number, { trainResultId, teamId }: CoachContextRef) {
  // An id that matches none of the viewer's teams adds no owners, which leaves just the viewer's
  // own diary to search.
  const team = teamsOf(world, viewerId).find(({ id }) => id === teamId)
  // The viewer comes first, and the set keeps them from being searched again as a member of the
  // team.
  for (const ownerId of new Set([viewerId, ...(team?.members.keys() ?? [])])) {
    const activity = activityWithId(diaryOf(world, ownerId), trainResultId!)
    if (!activity) continue
    // The first diary that holds the activity decides: a refusal ends the search instead of trying
    // the next member.
    const isSeen = canSeeActivity(visibleToCoach(world, viewerId, ownerId), activity)
    return isSeen ? { ownerId, entry: activityEntryFromRecord(activity.item) } : null
  }
  return null
}

function activitySubject(world: World, viewerId: number, about: CoachContextRef): Subject {
  const found = activityIn(world, viewerId, about)
  if (!found) return GONE
  const { ownerId, entry } = found
  const subjectName = nameOf(world, ownerId)
  return { available: true, self: ownerId === viewerId, subjectName, label: entry.name }
}

export const nameOf = (world: World, userId: number | undefined) =>
  people(world).get(userId!)?.nickname ?? null

export function subjectOf(world: World, viewerId: number, about: CoachContextRef): Subject {
  const { kind, teamId, userId, planDate } = about
  if (kind === 'ACTIVITY') return activitySubject(world, viewerId, about)
  if (kind === 'PLAN_SESSION') {
    // Without a date the session is still available, just unlabelled.
    const label = planDate ? `${dayText(planDate, todayOf(world, viewerId))}的课` : null
    return { available: true, self: true, subjectName: null, label }
  }
  const team = teamsOf(world, viewerId).find(({ id }) => id === teamId)
  if (!team) return GONE
  if (kind !== 'TEAM_MEMBER') return { available: true, self: false, subjectName: team.name, label: null }
  // Membership is settled first, so visibility is worked out for members alone and anybody else
  // comes out as unavailable.
  const isMember = team.members.has(userId!)
  const visibility = isMember && visibleToCoach(world, viewerId, userId!, [team])
  // Either is enough: with training at NONE but body shown, the member can still be talked about.
  const available = visibility && (visibility.body || visibility.training !== 'NONE')
  return { available, self: userId === viewerId, subjectName: nameOf(world, userId), label: team.name }
}

/**
 * If a question names no time, it is about the day of the session from which the conversation was started, or about
 * another session of that week that it names.
 */
export function withSubject(
  world: World,
  viewerId: number,
  about: CoachContextRef | null,
  parsed: ParsedQuestion,
): ParsedQuestion {
  if (about?.kind !== 'PLAN_SESSION' || !about.planDate) return parsed
  const today = todayOf(world, viewerId)
  const monday = mondayOf(about.planDate)
  const week = { from: monday, to: shiftDateKey(monday, 6) }
  // Compared with today's week, not the session's: in a talk about a session next Wednesday, 这周
  // becomes next Monday to Sunday, while a period of another week keeps its dates.
  const isThisWeek = ({ of, from }: Period) => of === 'week' && mondayOf(from) === mondayOf(today)
  // In a conversation about a session, 这周 is the week of that session.
  if (parsed.ahead.length)
    return { ...parsed, ahead: parsed.ahead.map((one) => (isThisWeek(one) ? { ...one, ...week } : one)) }
  const date = dayOfNamedSession(glanceAt(world, viewerId, { parsed }), about.planDate)
  return { ...parsed, ahead: [{ from: date, to: date, of: 'day', name: dayText(date, today) }] }
}
