import type { CorosImportItem, CorosImportState, CorosImportStatus } from '../../src/lib/api/coros.ts'
import type { TrainSet } from '../../src/lib/api/records.ts'
import { todayOf } from '../people.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart, type World } from '../world.ts'

/** Sends planned sessions to the watch, one after the other. */

type SendResult = Pick<CorosImportItem, 'status' | 'reason'>

interface Imports {
  /** By session id. A result is only reported while the session is the same as when it was sent (`sentAs`). */
  results: Map<number, SendResult & { sentAs: string }>
  /** Still to be sent, in this order */
  queue: TrainSet[]
  startedAt: number
}
const imports = worldPart('coros-imports', () => new Map<number, Imports>())

const MS_EACH = 900

/** What the watch stores of a session: its day and its workout */
const asSent = ({ date, details }: TrainSet) => JSON.stringify([date.slice(0, 10), details?.trainTask])
const currentResult = ({ results }: Imports, trainSet: TrainSet): SendResult | undefined => {
  const { sentAs, ...result } = results.get(trainSet.id) ?? {}
  return sentAs === asSent(trainSet) ? (result as SendResult) : undefined
}

/** The sample watch takes no strength sessions, and long runs only after a failed attempt. */
function resultOf({ details }: TrainSet, before: CorosImportState | undefined): SendResult {
  if (details?.activityType === 'STRENGTH') return { status: 'skipped', reason: '力量课请在手表上直接记录' }
  if (details?.name === '长距离' && before !== 'failed') return { status: 'failed', reason: '高驰没有回应' }
  return { status: 'sent' }
}

function send({ results }: Imports, trainSet: TrainSet): SendResult {
  const result = resultOf(trainSet, results.get(trainSet.id)?.status)
  results.set(trainSet.id, { ...result, sentAs: asSent(trainSet) })
  return result
}

export function upcomingSessions(world: World, userId: number, from: string, to: string): TrainSet[] {
  const today = todayOf(world, userId)
  return diaryOf(world, userId).trainSets.filter(({ date }) => date >= today && date >= from && date <= to)
}

/** In the sample world the runner has already sent their next session by hand. */
function importsOf(world: World, userId: number): Imports {
  const all = imports(world)
  let own = all.get(userId)
  if (!own) {
    const [next] = upcomingSessions(world, userId, '', '9')
    own = {
      results: new Map(next && [[next.id, { status: 'already', sentAs: asSent(next) }]]),
      queue: [],
      startedAt: 0,
    }
    all.set(userId, own)
  }
  return own
}

export function watchSyncStatus(
  world: World,
  userId: number,
  sessions: readonly TrainSet[],
): CorosImportStatus {
  const own = importsOf(world, userId)
  const done = Math.floor((world.now().getTime() - own.startedAt) / MS_EACH)
  for (const trainSet of own.queue.splice(0, done)) {
    send(own, trainSet)
    own.startedAt += MS_EACH
  }
  const items = sessions.map((trainSet): CorosImportItem => {
    const { id, date, details } = trainSet
    const index = own.queue.findIndex((queued) => queued.id === id)
    const waits: SendResult = { status: index === 0 ? 'sending' : 'queued' }
    const result = index >= 0 ? waits : (currentResult(own, trainSet) ?? { status: 'pending' })
    return { trainSetId: id, date, label: details?.name ?? '', ...result }
  })
  return { items, running: own.queue.length > 0 }
}

/** Null if sending has begun, else the error code */
export function sendSessions(
  world: World,
  userId: number,
  sessions: readonly TrainSet[],
  trainSetIds?: readonly number[],
): string | null {
  const { items, running } = watchSyncStatus(world, userId, sessions)
  if (running) return 'coros-import-running'
  const isUnsent = ({ status, trainSetId }: CorosImportItem) =>
    ['pending', 'failed'].includes(status) && (!trainSetIds || trainSetIds.includes(trainSetId))
  const unsent = new Set(items.filter(isUnsent).map(({ trainSetId }) => trainSetId))
  if (!unsent.size) return 'coros-import-nothing'
  const own = importsOf(world, userId)
  own.queue = sessions.filter(({ id }) => unsent.has(id))
  own.startedAt = world.now().getTime()
  return null
}

// ---- A single session ----

export const isOnWatch = (world: World, userId: number, trainSet: TrainSet) =>
  ['sent', 'already'].includes(currentResult(importsOf(world, userId), trainSet)?.status ?? '')

/** Sends a session at once; false if the watch doesn't take it. */
export const sendToWatch = (world: World, userId: number, trainSet: TrainSet): boolean =>
  send(importsOf(world, userId), trainSet).status === 'sent'
