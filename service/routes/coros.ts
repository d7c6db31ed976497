import type { CorosImportItem, CorosImportState, CorosImportStatus } from '../../src/lib/api/coros.ts'
import type { TrainSet } from '../../src/lib/api/records.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { bindingsOf, letGo } from '../devices/bindings.ts'
import { readWatch } from '../devices/watch-runs.ts'
import { todayOf } from '../people.ts'
import { requireUser, userOf } from '../sessions.ts'
import { diaryOf } from '../training/diary.ts'
import { worldPart } from '../world.ts'

type Fate = Pick<CorosImportItem, 'status' | 'reason'>

interface Imports {
  fates: Map<number, Fate>
  /** What is being sent, one after the other */
  queue: TrainSet[]
  startedAt: number
}
const imports = worldPart('coros-imports', () => new Map<number, Imports>())

const MS_EACH = 900

/** The watch knows no strength sessions, and long runs it only takes at the second attempt. */
function fateOf({ details }: TrainSet, before: CorosImportState | undefined): Fate {
  if (details?.activityType === 'STRENGTH') return { status: 'skipped', reason: '力量课请在手表上直接记录' }
  if (details?.name === '长距离' && before !== 'failed') return { status: 'failed', reason: '高驰没有回应' }
  return { status: 'sent' }
}

function sessionsAhead(c: ServiceContext, from: string, to: string): TrainSet[] {
  const diary = diaryOf(c.get('world'), userOf(c))
  const today = todayOf(c.get('world'), diary.userId)
  return diary.trainSets.filter(({ date }) => date >= today && date >= from && date <= to)
}

/** The runner sent their next session by hand. */
function importsOf(c: ServiceContext): Imports {
  const all = imports(c.get('world'))
  let own = all.get(userOf(c))
  if (!own) {
    const [next] = sessionsAhead(c, '', '9')
    own = { fates: new Map(next && [[next.id, { status: 'already' }]]), queue: [], startedAt: 0 }
    all.set(userOf(c), own)
  }
  return own
}

function statusOf(c: ServiceContext, from: string, to: string): CorosImportStatus {
  const own = importsOf(c)
  const done = Math.floor((c.get('world').now().getTime() - own.startedAt) / MS_EACH)
  for (const trainSet of own.queue.splice(0, done)) {
    own.fates.set(trainSet.id, fateOf(trainSet, own.fates.get(trainSet.id)?.status))
    own.startedAt += MS_EACH
  }
  const items = sessionsAhead(c, from, to).map((trainSet): CorosImportItem => {
    const { id, date, details } = trainSet
    const place = own.queue.indexOf(trainSet)
    const waits: Fate = { status: place === 0 ? 'sending' : 'queued' }
    const fate = place >= 0 ? waits : (own.fates.get(id) ?? { status: 'pending' })
    return { trainSetId: id, date, label: details?.name ?? '', ...fate }
  })
  return { items, running: own.queue.length > 0 }
}

const own = (c: ServiceContext) => bindingsOf(c.get('world'), userOf(c))

const routes: Routes = (api) => {
  api.use('/coros/*', requireUser)
  api.get('/coros/session', (c) => ok(c, own(c).coros))
  api.delete('/coros/session', (c) => ok(c, letGo(own(c), 'coros')))
  api.post('/coros/sync', (c) => {
    const { connected, needsReauth } = own(c).coros
    if (!connected || needsReauth)
      return refuse(c, connected ? 'coros-oauth-expired' : 'coros-oauth-required')
    return ok(c, readWatch(c.get('world'), userOf(c), 'coros', 14))
  })

  api.use('/coros/plan-import', async (c, next) => {
    const watch = own(c).coros
    if (!watch.connected) return refuse(c, 'coros-oauth-required')
    if (watch.needsReauth) return refuse(c, 'coros-oauth-expired')
    await next()
  })
  api.get('/coros/plan-import', (c) => ok(c, statusOf(c, c.req.query('from') ?? '', c.req.query('to') ?? '')))
  api.post('/coros/plan-import', async (c) => {
    const { from, to, trainSetIds } = await c.req.json()
    const { items, running } = statusOf(c, from, to)
    if (running) return refuse(c, 'coros-import-running')
    const isOpen = ({ status, trainSetId }: CorosImportItem) =>
      ['pending', 'failed'].includes(status) && (!trainSetIds || trainSetIds.includes(trainSetId))
    const open = new Set(items.filter(isOpen).map(({ trainSetId }) => trainSetId))
    if (!open.size) return refuse(c, 'coros-import-nothing')
    const own = importsOf(c)
    own.queue = sessionsAhead(c, from, to).filter(({ id }) => open.has(id))
    own.startedAt = c.get('world').now().getTime()
    return ok(c, statusOf(c, from, to))
  })
}

export default routes
