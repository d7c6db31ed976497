import type { FormAnswerEntry } from '../../src/lib/api/coach.ts'
import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import { shiftDateKey, weekdayIndex, type DateKey } from '../../src/lib/time.ts'
import { sessionDetails } from '../runs/planned.ts'
import type { Repeats, Session, Step } from '../runs/sessions.ts'
import type { DraftedSession } from './draft.ts'

/** A first week for runners who are new, or who return after a break or an injury */

/** Any value will do, because these sessions show no paces. */
const ANY_THRESHOLD = 360
const EASY = 0.68

type Parts = Session['parts']
const run = (minutes: number): Step => ({ role: 'WORK', effort: EASY, seconds: minutes * 60 })
const walk = (minutes: number): Step => ({ role: 'RECOVERY', effort: 0.4, seconds: minutes * 60 })
const inTurn = (times: number, running: number, walking: number): Repeats => ({
  times,
  steps: [run(running), walk(walking)],
})

function session(name: string, description: string, parts: Parts, activityType = 'RUN'): TrainSetDetails {
  const made: Session = {
    kind: 'recovery',
    sport: 'RUN',
    name,
    description,
    purpose: '恢复',
    category: '恢复',
    parts,
  }
  return { ...sessionDetails(made, ANY_THRESHOLD, 0), activityType, paceRange: undefined }
}

const runAndWalk = (parts: Parts) => session('走跑交替', '能说话的速度，喘了就走。', parts)
const jog = (minutes: number) => session(`慢跑 ${minutes} 分钟`, '全程能说整句话。', [run(minutes)])

/** A usual run and the week's longest, by how long the runner can run without walking */
const LEVELS: Record<string, [usual: TrainSetDetails, longest: TrainSetDetails]> = {
  short: [runAndWalk([inTurn(8, 1, 2)]), runAndWalk([inTurn(10, 1, 2)])],
  some: [runAndWalk([inTurn(6, 3, 1)]), runAndWalk([inTurn(7, 4, 1)])],
  half: [jog(25), jog(35)],
  long: [jog(40), jog(60)],
}
const QUICK = session('慢跑带 6 段快的', '快的那段放开步子，不拼。', [run(15), inTurn(6, 1, 2), run(8)])

const WEEKDAYS = ['mon', 'tue', 'wed', 'thu', 'fri', 'sat', 'sun']
const MIN = 2
const MAX = 4
/** If the runner has chosen at most so many days, all of them are used, even days in a row. */
const FEW = 3

const answerTo = (answers: readonly FormAnswerEntry[], id: string) =>
  answers.find(({ questionId }) => questionId === id)

/** Leaves out days so that no two runs are on consecutive days, unless too few would remain. */
function spread(days: readonly DateKey[]): DateKey[] {
  const apart: DateKey[] = []
  for (const day of days) if (day > shiftDateKey(apart.at(-1) ?? '2000-01-01', 1)) apart.push(day)
  return (apart.length < MIN ? days : apart).slice(0, MAX)
}

/** Sessions for the next seven days */
export function firstWeek(answers: readonly FormAnswerEntry[], today: DateKey): DraftedSession[] {
  const wanted = answerTo(answers, 'days')?.optionIds ?? []
  const days = [1, 2, 3, 4, 5, 6, 7]
    .map((ahead) => shiftDateKey(today, ahead))
    .filter((day) => wanted.includes(WEEKDAYS[weekdayIndex(day)]!))
  const now = answerTo(answers, 'now')?.optionIds?.[0] ?? 'short'
  const [usual, longest] = LEVELS[now] ?? LEVELS.short!
  return (days.length <= FEW ? days : spread(days)).map((date, index, all) => {
    const isQuick = now === 'long' && index === 1 && all.length > 2
    const details = index === all.length - 1 ? longest : usual
    return { date, details: { ...(isQuick ? QUICK : details) } }
  })
}

/** After weeks without a run: a short jog every other day for seven days, starting today */
export const comebackWeek = (today: DateKey): DraftedSession[] =>
  [0, 2, 4, 6].map((ahead) => ({ date: shiftDateKey(today, ahead), details: jog(20) }))

const BESIDE: Record<string, [name: string, activityType: string]> = {
  bike: ['骑车 40 分钟', 'RIDE'],
  swim: ['游泳 40 分钟', 'SWIM'],
  walk: ['快走 40 分钟', 'WALK'],
}

/**
 * After an injury, only what doesn't hurt: every other day a little running if the runner may run, or else another sport.
 * In between, one more sport or a day of rest
 */
export function weekAfterInjury(
  answers: readonly FormAnswerEntry[],
  today: DateKey,
  mayRun: boolean,
): DraftedSession[] {
  const painless = answerTo(answers, 'can')?.optionIds ?? []
  const sports = painless.flatMap((id) => {
    const [name, sport] = BESIDE[id] ?? []
    return name ? session(name, '哪里疼就停。', [run(40)], sport) : []
  })
  const running = mayRun && painless.includes('jog') ? [runAndWalk([inTurn(10, 1, 1)])] : []
  const [first, second] = [...running, ...sports]
  return [1, 2, 3, 4, 5, 7].flatMap((ahead) => {
    const details = ahead % 2 ? first : second
    return details ? { date: shiftDateKey(today, ahead), details } : []
  })
}
