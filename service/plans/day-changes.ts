import type { TrainSet, TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import { diaryOf, type Diary } from '../training/diary.ts'
import { removeTrainSets } from '../training/pairing.ts'
import { planSession } from '../training/sessions.ts'
import { worldPart, type World } from '../world.ts'

/** Days of a plan that hold something else than before. The plan remembers how they were, and gives them back. */

export interface DayChange {
  date: DateKey
  /** What was still to do, and what is to be done instead; nothing is a day of rest. */
  before: readonly TrainSetDetails[]
  after: readonly TrainSetDetails[]
}

interface Adjustment {
  id: number
  source: 'CHAT' | 'RESTORE'
  at: string
  reason: string
  days: { date: DateKey; before: { sessions: unknown }; after: { sessions: unknown } }[]
}

interface Book {
  adjustments: Adjustment[]
  /** Of the days that are other than planned */
  originals: Map<DateKey, readonly TrainSet[]>
}

const books = worldPart('plan-adjustments', () => new Map<number, Book>())

function bookOf(world: World, userId: number): Book {
  const book = books(world).get(userId) ?? { adjustments: [], originals: new Map() }
  books(world).set(userId, book)
  return book
}

export const adjustmentsOf = (world: World, userId: number) => bookOf(world, userId).adjustments

/** What was trained stays as it is. */
export const openSessionsOn = ({ trainSets }: Diary, day: DateKey) =>
  trainSets.filter(({ date, correspondingTrainResultId }) => date === day && !correspondingTrainResultId)

const detailsOf = (trainSets: readonly TrainSet[]) => trainSets.flatMap(({ details }) => details ?? [])

const clear = (diary: Diary, day: DateKey) =>
  removeTrainSets(
    diary,
    openSessionsOn(diary, day).map(({ id }) => id),
  )

function remember(world: World, userId: number, adjustment: Pick<Adjustment, 'source' | 'reason' | 'days'>) {
  const { adjustments } = bookOf(world, userId)
  adjustments.push({ id: adjustments.length + 1, at: world.now().toISOString(), ...adjustment })
}

export function changeDays(world: World, userId: number, changes: readonly DayChange[], reason: string) {
  const diary = diaryOf(world, userId)
  const { originals } = bookOf(world, userId)
  const days = changes.map(({ date, after }) => {
    const before = openSessionsOn(diary, date)
    if (!originals.has(date)) originals.set(date, before)
    return { date, before: { sessions: detailsOf(before) }, after: { sessions: after } }
  })
  for (const { date, after } of changes) {
    clear(diary, date)
    for (const details of after) planSession(diary, { date, details })
  }
  remember(world, userId, { source: 'CHAT', reason, days })
}

/** False where the day is as it was planned */
export function restoreDay(world: World, userId: number, date: DateKey): boolean {
  const diary = diaryOf(world, userId)
  const { originals } = bookOf(world, userId)
  const original = originals.get(date)
  if (!original) return false
  const before = { sessions: detailsOf(openSessionsOn(diary, date)) }
  clear(diary, date)
  diary.trainSets.push(...original)
  originals.delete(date)
  const after = { sessions: detailsOf(original) }
  remember(world, userId, { source: 'RESTORE', reason: '', days: [{ date, before, after }] })
  return true
}
