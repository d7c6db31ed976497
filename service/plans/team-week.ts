import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { shiftDateKey, weekdayIndex, type DateKey } from '../../src/lib/time.ts'
import { sessionDetails } from '../runs/planned.ts'
import type { Session, Step } from '../runs/sessions.ts'
import type { DraftedSession } from './draft.ts'

/** A week in which a team trains together three times. No pace fits all members, so they run by feel. */

const ANY_THRESHOLD = 300
const EASY = 0.8
const FAST = 1.07

const run = (metres: number, effort: number): Step => ({ role: 'WORK', effort, metres, pace: null })

function session(
  kind: Session['kind'],
  name: string,
  purpose: string,
  description: string,
  parts: Session['parts'],
) {
  const category = kind === 'intervals' ? '无氧阈值' : '有氧'
  const made: Session = { kind, sport: 'RUN', name, purpose, description, category, parts }
  return { ...sessionDetails(made, ANY_THRESHOLD, 0), paceRange: undefined }
}

const FASTEST = session('intervals', '6 × 800 米', '间歇', '按配速分组，每组之间慢跑 400 米。', [
  { role: 'WARMUP', effort: EASY, metres: 2000 },
  { times: 6, steps: [run(800, FAST), { role: 'RECOVERY', effort: 0.64, metres: 400 }] },
  { role: 'COOLDOWN', effort: EASY, metres: 1600 },
])
const TUESDAY = 1

const WEEK: Record<number, TrainSetDetails> = {
  [TUESDAY]: FASTEST,
  3: session('easy', '慢跑 8 公里', '有氧', '能说整句话的速度，最慢的人领跑。', [run(8000, EASY)]),
  6: session('long', '长距离 16 公里', '有氧', '一起出发，快的在折返点等一等。', [run(16_000, EASY)]),
}

/**
 * The seven days from tomorrow on. If not everybody is healthy, only the `fit` members are invited to the fast session,
 * and only those in `running` to the others.
 */
export const teamWeek = (
  today: DateKey,
  everybody: readonly number[],
  fit: readonly number[],
  running: readonly number[],
) =>
  [1, 2, 3, 4, 5, 6, 7].flatMap((ahead): DraftedSession[] => {
    const date = shiftDateKey(today, ahead)
    const details = WEEK[weekdayIndex(date)]
    if (!details) return []
    const isFast = details === FASTEST
    const userIds = isFast ? [...fit] : [...running]
    const reason = isFast ? '有伤还没好的先不上间歇' : '有伤不能跑的先不排'
    return [
      { date, details, ...(userIds.length < everybody.length && { participants: { userIds, reason } }) },
    ]
  })
