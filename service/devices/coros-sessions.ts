import type { CorosImportItem, CorosImportState, CorosImportStatus } from '../../src/lib/api/coros.ts'
import type { TrainSet } from '../../src/lib/api/records.ts'
import { todayOf } from '../people.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'

/** Planned sessions on their way to the watch */

type Fate = Pick<CorosImportItem, 'status' | 'reason'>

interface Imports {
  /** By session; what came of one that is another by now doesn't count. */
  fates: Map<number, Fate & { sentAs: string }>
  /** What is being sent, one after the other */
  queue: TrainSet[]
  startedAt: number
}
const imports = worldPart('coros-imports', () => new Map<number, Imports>())

const MS_EACH = 900

/** The watch holds a day and a workout. */
const asSent = ({ date, details }: TrainSet) => JSON.stringify([date.slice(0, 10), details?.trainTask])
const fateNow = ({ fates }: Imports, trainSet: TrainSet): Fate | undefined => {
  const { sentAs, ...fate } = fates.get(trainSet.id) ?? {}
  return sentAs === asSent(trainSet) ? (fate as Fate) : undefined
}

/** The watch knows no strength sessions, and long runs it only takes at the second attempt. */
function fateOf({ details }: TrainSet, before: CorosImportState | undefined): Fate {
  if (details?.activityType === 'STRENGTH') return { status: 'skipped', reason: '力量课请在手表上直接记录' }
  if (details?.name === '长距离' && before !== 'failed') return { status: 'failed', reason: '高驰没有回应' }
  return { status: 'sent' }
}

function settle({ fates }: Imports, trainSet: TrainSet): Fate {
  const fate = fateOf(trainSet, fates.get(trainSet.id)?.status)
  fates.set(trainSet.id, { ...fate, sentAs: asSent(trainSet) })
  return fate
}

export function sessionsAhead(world: World, userId: number, from: string, to: string): TrainSet[] {
  const today = todayOf(world, userId)
  return diaryOf(world, userId).trainSets.filter(({ date }) => date >= today && date >= from && date <= to)
}

/** The runner sent their next session by hand. */
function importsOf(world: World, userId: number): Imports {
  const all = imports(world)
  let own = all.get(userId)
  if (!own) {
    const [next] = sessionsAhead(world, userId, '', '9')
    own = {
      fates: new Map(next && [[next.id, { status: 'already', sentAs: asSent(next) }]]),
      queue: [],
      startedAt: 0,
    }
    all.set(userId, own)
  }
  return own
}

export function sendingStatus(
  world: World,
  userId: number,
  sessions: readonly TrainSet[],
): CorosImportStatus {
  const own = importsOf(world, userId)
  const done = Math.floor((world.now().getTime() - own.startedAt) / MS_EACH)
  for (const trainSet of own.queue.splice(0, done)) {
    settle(own, trainSet)
    own.startedAt += MS_EACH
  }
  const items = sessions.map((trainSet): CorosImportItem => {
    const { id, date, details } = trainSet
    const place = own.queue.findIndex((queued) => queued.id === id)
    const waits: Fate = { status: place === 0 ? 'sending' : 'queued' }
    const fate = place >= 0 ? waits : (fateNow(own, trainSet) ?? { status: 'pending' })
    return { trainSetId: id, date, label: details?.name ?? '', ...fate }
  })
  return { items, running: own.queue.length > 0 }
}

/** Null when they are on their way, else why not */
export function sendSessions(
  world: World,
  userId: number,
  sessions: readonly TrainSet[],
  trainSetIds?: readonly number[],
): string | null {
  const { items, running } = sendingStatus(world, userId, sessions)
  if (running) return 'coros-import-running'
  const isOpen = ({ status, trainSetId }: CorosImportItem) =>
    ['pending', 'failed'].includes(status) && (!trainSetIds || trainSetIds.includes(trainSetId))
  const open = new Set(items.filter(isOpen).map(({ trainSetId }) => trainSetId))
  if (!open.size) return 'coros-import-nothing'
  const own = importsOf(world, userId)
  own.queue = sessions.filter(({ id }) => open.has(id))
  own.startedAt = world.now().getTime()
  return null
}

// ---- One by itself ----

export const isOnWatch = (world: World, userId: number, trainSet: TrainSet) =>
  ['sent', 'already'].includes(fateNow(importsOf(world, userId), trainSet)?.status ?? '')

/** Whether it is in the watch's calendar now */
export const arriveOnWatch = (world: World, userId: number, trainSet: TrainSet): boolean =>
  settle(importsOf(world, userId), trainSet).status === 'sent'
