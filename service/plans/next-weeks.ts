import { mondayOf, shiftDateKey, type DateKey } from '../../src/lib/time.ts'
import { sessionDetails } from '../runs/planned.ts'
import { HABITS } from '../runs/runners.ts'
import { sessionFor } from '../runs/sessions.ts'
import type { DraftedSession } from './draft.ts'

/** Four weeks for somebody whose running is known: a little more each week, the last one lighter. */

const WEEKS = [
  { phase: 'build', share: 1 },
  { phase: 'build', share: 1.05 },
  { phase: 'build', share: 1.1 },
  { phase: 'ease', share: 0.75 },
] as const

interface Usual {
  weekKm: number
  runs: number
  /** Seconds per kilometre */
  threshold: number
}

const habitOf = ({ runs }: Usual) => (runs > 5 ? 'devoted' : runs > 3 ? 'keen' : 'casual')

export function nextWeeks(usual: Usual, today: DateKey): DraftedSession[] {
  const monday = shiftDateKey(mondayOf(today), 7)
  return WEEKS.flatMap(({ phase, share }, week) => {
    const occasion = { weekKm: usual.weekKm * share, week, threshold: usual.threshold }
    return HABITS[habitOf(usual)][phase].flatMap((kinds, day) =>
      [kinds ?? []].flat().map((kind) => ({
        date: shiftDateKey(monday, 7 * week + day),
        details: sessionDetails(sessionFor(kind, occasion), usual.threshold, 0),
      })),
    )
  })
}
