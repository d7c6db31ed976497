import type { DateKey } from '../../src/lib/time.ts'
import { amountNamed, daysNamed, withoutDays } from '../figures/question.ts'
import { sessionDetails } from '../runs/planned.ts'
import type { Session } from '../runs/sessions.ts'
import type { DraftedSession } from './draft.ts'

/** Parses a list of sessions that a runner has pasted: 周二 6 × 1000 米；周六 慢跑 8 公里 */

const USUAL_MINUTES = 40
const EASY = 0.8
const FAST = 1.05

function partsOf(line: string): Session['parts'] {
  const [, times, metres] = /(\d+)\s*[×xX*]\s*(\d+)\s*米/.exec(line) ?? []
  if (times && metres) {
    const work = { role: 'WORK', effort: FAST, metres: Number(metres) } as const
    const jog = { role: 'RECOVERY', effort: 0.64, metres: 400 } as const
    return [{ times: Number(times), steps: [work, jog] }]
  }
  const [amount = String(USUAL_MINUTES), unit] = amountNamed(line)?.split(' ') ?? []
  const far = unit === '公里' ? { metres: Number(amount) * 1000 } : { seconds: Number(amount) * 60 }
  return [{ role: 'WORK', effort: EASY, ...far }]
}

export function pastedSessions(question: string, today: DateKey, threshold: number): DraftedSession[] {
  const [, text = ''] = /[：:]([^]+)/.exec(question) ?? []
  return text
    .split(/[\n；;]/)
    .flatMap((line) => {
      const [date] = daysNamed(line, today, 'future')
      const name = withoutDays(line).trim()
      if (!date || date < today || !name) return []
      const session: Session = {
        kind: 'easy',
        sport: 'RUN',
        name,
        purpose: name,
        description: null,
        category: null,
        parts: partsOf(line),
      }
      return { date, details: sessionDetails(session, threshold, 0) }
    })
    .sort((a, b) => a.date.localeCompare(b.date))
}
