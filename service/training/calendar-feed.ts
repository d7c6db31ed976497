import type { TrainSet } from '../../src/lib/api/records.ts'
import { shiftDateKey, toDateKey } from '../../src/lib/time.ts'
import { calendarText, compactDate, textLine } from '../../src/capture/ical.ts'
import { amountBeside, sessionFacts } from '../../src/training/session/facts.ts'
import { planEntryDescription } from '../../src/training/entries/plan-entries.ts'
import { people } from '../people.ts'
import { diaryOf } from './diary.ts'
import { worldPart, type World } from '../world.ts'

/** The runner's planned sessions as a calendar that phones read again and again. */

/** By the owner; a new token makes the old address worthless. */
export const calendarFeeds = worldPart('calendar-feeds', () => new Map<number, string>())

const DAYS_BACK = 30

function eventOf({ id, date, details }: TrainSet, stamp: string): string[] {
  const facts = sessionFacts(details)
  const name = facts.title ?? '训练'
  return [
    'BEGIN:VEVENT',
    // The session keeps its name when it moves to another day, so that no calendar shows it twice.
    `UID:session-${id}@strivon`,
    `DTSTAMP:${stamp}`,
    `DTSTART;VALUE=DATE:${compactDate(date)}`,
    `DTEND;VALUE=DATE:${compactDate(shiftDateKey(date, 1))}`,
    textLine('SUMMARY', [name, amountBeside(name, facts)].filter(Boolean).join(' · ')),
    textLine('DESCRIPTION', planEntryDescription(details)),
    'END:VEVENT',
  ]
}

/** Null for an address that nobody has, or has no more */
export function feedWithToken(world: World, token: string): string | null {
  const [userId] = [...calendarFeeds(world)].find(([, current]) => current === token) ?? []
  if (userId === undefined || !people(world).has(userId)) return null
  const { trainSets, zone } = diaryOf(world, userId)
  const since = shiftDateKey(toDateKey(world.now(), zone), -DAYS_BACK)
  const stamp = compactDate(world.now().toISOString())
  return calendarText([
    'PRODID:-//Strivon//Training//CN',
    textLine('X-WR-CALNAME', 'Strivon 课表'),
    'REFRESH-INTERVAL;VALUE=DURATION:PT30M',
    ...trainSets
      .filter(({ date, details }) => date >= since && !details?.planSkipped)
      .flatMap((trainSet) => eventOf(trainSet, stamp)),
  ])
}
