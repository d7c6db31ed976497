import type { TrainSet } from '../../src/lib/api/records.ts'
import { shiftDateKey, toDateKey, type DateKey } from '../../src/lib/time.ts'
import { calendarText, compactDate, textLine } from '../../src/capture/ical.ts'
import { amountNotInName, sessionFacts } from '../../src/training/session/facts.ts'
import { invitationOf } from '../../src/sharing/signup/draft.ts'
import { planEntryDescription } from '../../src/training/entries/plan-entries.ts'
import { people } from '../people.ts'
import { diaryOf } from './diary.ts'
import { worldPart, type World } from '../world.ts'

/** The runner's planned sessions, and their teams', as a calendar that phones read again and again. */

/** By the owner; a new token makes the old address worthless. */
export const calendarFeeds = worldPart('calendar-feeds', () => new Map<number, string>())

const DAYS_BACK = 30

function daysOf(date: DateKey) {
  return [`DTSTART;VALUE=DATE:${compactDate(date)}`, `DTEND;VALUE=DATE:${compactDate(shiftDateKey(date, 1))}`]
}
/** Where a team meets at an hour, the calendar has it there: a half of the day would be another one elsewhere. */
function meetingOf(session: TrainSet) {
  const { startAt, place } = invitationOf(session)
  const when = startAt ? [`DTSTART:${compactDate(new Date(startAt).toISOString())}`] : daysOf(session.date)
  return [
    ...when,
    ...(place ? [textLine('LOCATION', place)] : []),
    textLine('DESCRIPTION', planEntryDescription({ ...session.details, ...(startAt && { slot: null }) })),
  ]
}

function eventOf(session: TrainSet, stamp: string, isHeld: boolean): string[] {
  const { id, teamId, date, details } = session
  const facts = sessionFacts(details)
  const name = facts.title ?? '训练'
  return [
    'BEGIN:VEVENT',
    // The session keeps its name when it moves to another day, so that no calendar shows it twice.
    `UID:session-${id}@strivon`,
    `DTSTAMP:${stamp}`,
    ...(teamId
      ? meetingOf(session)
      : [...daysOf(date), textLine('DESCRIPTION', planEntryDescription(details))]),
    textLine(
      'SUMMARY',
      [isHeld && '今天不练', name, amountNotInName(name, facts)].filter(Boolean).join(' · '),
    ),
    'END:VEVENT',
  ]
}

/** Undefined for an address that nobody has, or has no more */
export function ownerOfFeed(world: World, token: string): number | undefined {
  const [userId] = [...calendarFeeds(world)].find(([, current]) => current === token) ?? []
  return people(world).has(userId!) ? userId : undefined
}

/** What they run with their teams stands there as their own group runs it; `held` is what hurts too much today. */
export function feedOf(
  world: World,
  userId: number,
  withTeams: readonly TrainSet[],
  held: ReadonlySet<number>,
): string {
  const { trainSets, zone } = diaryOf(world, userId)
  const since = shiftDateKey(toDateKey(world.now(), zone), -DAYS_BACK)
  const stamp = compactDate(world.now().toISOString())
  return calendarText([
    'PRODID:-//Strivon//Training//CN',
    textLine('X-WR-CALNAME', 'Strivon 课表'),
    'REFRESH-INTERVAL;VALUE=DURATION:PT30M',
    ...[...trainSets, ...withTeams]
      .filter(({ date, details }) => date >= since && !details?.planSkipped)
      .flatMap((trainSet) => eventOf(trainSet, stamp, held.has(trainSet.id))),
  ])
}
