import type { TrainSet } from '../../src/lib/api/records.ts'
import { shiftDateKey, toDateKey, type DateKey } from '../../src/lib/time.ts'
import { icalDate, icalFileText, icalTextLine } from '../../src/capture/ical.ts'
import { amountNotInName, sessionFacts } from '../../src/training/session/facts.ts'
import { invitationOf } from '../../src/sharing/signup/draft.ts'
import { planEntryDescription } from '../../src/training/entries/plan-entries.ts'
import { people } from '../people.ts'
import { diaryOf } from './diary.ts'
import { worldPart, type World } from '../world.ts'

/** A runner's planned sessions, including those with teams, as a calendar to which phones subscribe */

/** Tokens by owner. With a new token, the old address stops working. */
export const calendarFeedTokens = worldPart('calendar-feeds', () => new Map<number, string>())

const DAYS_BACK = 30

function daysOf(date: DateKey) {
  return [`DTSTART;VALUE=DATE:${icalDate(date)}`, `DTEND;VALUE=DATE:${icalDate(shiftDateKey(date, 1))}`]
}
/**
 * A team's session with a start time becomes an event at that time. Its `slot` (morning or afternoon) is left out,
 * because it may be another one in the phone's time zone.
 */
function meetingOf(session: TrainSet) {
  const { startAt, place } = invitationOf(session)
  const when = startAt ? [`DTSTART:${icalDate(new Date(startAt).toISOString())}`] : daysOf(session.date)
  return [
    ...when,
    ...(place ? [icalTextLine('LOCATION', place)] : []),
    icalTextLine('DESCRIPTION', planEntryDescription({ ...session.details, ...(startAt && { slot: null }) })),
  ]
}

function eventOf(session: TrainSet, stamp: string, isRuledOut: boolean): string[] {
  const { id, teamId, date, details } = session
  const facts = sessionFacts(details)
  const name = facts.title ?? '训练'
  return [
    'BEGIN:VEVENT',
    // A moved session keeps its UID, so that no calendar shows it twice.
    `UID:session-${id}@strivon`,
    `DTSTAMP:${stamp}`,
    ...(teamId
      ? meetingOf(session)
      : [...daysOf(date), icalTextLine('DESCRIPTION', planEntryDescription(details))]),
    icalTextLine(
      'SUMMARY',
      [isRuledOut && '今天不练', name, amountNotInName(name, facts)].filter(Boolean).join(' · '),
    ),
    'END:VEVENT',
  ]
}

/** Undefined if the token is unknown or no longer valid */
export function ownerOfFeed(world: World, token: string): number | undefined {
  const [userId] = [...calendarFeedTokens(world)].find(([, current]) => current === token) ?? []
  return people(world).has(userId!) ? userId : undefined
}

/**
 * `withTeams` are the team sessions in which the runner takes part, in the version for their group. `ruledOut` has the
 * ids of today's sessions that the runner shouldn't do, because of an injury for instance.
 */
export function feedOf(
  world: World,
  userId: number,
  withTeams: readonly TrainSet[],
  ruledOut: ReadonlySet<number>,
): string {
  const { trainSets, zone } = diaryOf(world, userId)
  const since = shiftDateKey(toDateKey(world.now(), zone), -DAYS_BACK)
  const stamp = icalDate(world.now().toISOString())
  return icalFileText([
    'PRODID:-//Strivon//Training//CN',
    icalTextLine('X-WR-CALNAME', 'Strivon 课表'),
    'REFRESH-INTERVAL;VALUE=DURATION:PT30M',
    ...[...trainSets, ...withTeams]
      .filter(({ date, details }) => date >= since && !details?.planSkipped)
      .flatMap((trainSet) => eventOf(trainSet, stamp, ruledOut.has(trainSet.id))),
  ])
}
