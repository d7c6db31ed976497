/*
 * Reports on jobs by polling or as a live event stream, and cancels those that aren't over.
 * `withJob` looks for id and owner together, so somebody else's job gives the same 404 as an
 * unknown one. The stream keeps reading the same job object in `framesOf` until the job is over.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { Context } from 'hono'
import { fail, ok, type Routes, type ServiceEnv } from '../responses.ts'
import { changeJob, isJobOver, jobs, type Job } from '../jobs.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { eventStream, HEARTBEAT_MS, nextChange } from '../streams.ts'

const statusOf = ({ status, queue, result, updatedReason }: Job) => ({
  status,
  queue,
  resultId: result?.resultId ?? null,
  updatedReason,
})

/** The progress and results of the caller's own jobs */
const routes: Routes = (api) => {
  const withJob =
    (answer: (c: Context<ServiceEnv, '/:id'>, job: Job) => Response) => (c: Context<ServiceEnv, '/:id'>) => {
      const job = jobs(c.get('world')).all.find(
        ({ id, ownerId }) => id === c.req.param('id') && ownerId === userIdOf(c),
      )
      return job ? answer(c, job) : fail(c, 404, 'job-not-found')
    }
  const tellOf = (read: (job: Job, c: Context<ServiceEnv>) => unknown) =>
    withJob((c, job) => ok(c, read(job, c)))

  api.get('/jobs', (c) => {
    const { jobType, limit = '5' } = c.req.query()
    // Without a `jobType` the comparison is with undefined, so no job that has a type is listed.
    const own = jobs(c.get('world')).all.filter(
      ({ ownerId, type }) => ownerId === userIdOf(c) && type === jobType,
    )
    return ok(
      c,
      own.slice(0, Number(limit)).map((job) => ({ jobId: job.id, jobType, ...statusOf(job) })),
    )
  })
  api.get('/jobs/:id/status', tellOf(statusOf))
  api.get(
    '/jobs/:id/events',
    tellOf(({ events }, c) => events.filter(({ id }) => id > Number(c.req.query('afterSeq') ?? 0))),
  )
  api.get(
    '/jobs/:id/result',
    tellOf(({ result }) => result),
  )
  api.get(
    '/jobs/:id/error',
    tellOf(({ error }) => ({ errorJson: error })),
  )
  api.put(
    '/jobs/:id/cancel',
    tellOf((job) => {
      // A job that is over keeps its status, so a late cancel changes nothing and the answer tells
      // how the job ended.
      if (!isJobOver(job)) changeJob(job, { status: 'CANCELED', queue: null })
      return { status: job.status }
    }),
  )
  api.get(
    '/jobs/:id/stream',
    withJob((c, job) => {
      const store = jobs(c.get('world'))
      const silentMs = store.silentSeconds * 1000
      // Resetting the silence makes it delay this stream alone, not the next one.
      store.silentSeconds = 0
      // `afterSeq` wins over the header that browsers send when they reconnect. Text that isn't a
      // number counts as 0 and replays all events.
      const seen = c.req.query('afterSeq') ?? c.req.header('Last-Event-ID')
      return eventStream(framesOf(job, Number(seen) || 0, silentMs))
    }),
  )
}

const frame = (event: string, data: string, id?: number) =>
  `${id ? `id: ${id}\n` : ''}event: ${event}\ndata: ${data}\n\n`

/** The events that the client hasn't seen yet, then everything new as it happens */
async function* framesOf(job: Job, seen: number, silentMs: number) {
  let known = ''
  if (silentMs) await pause(silentMs)
  for (;;) {
    // Each turn sends at most one frame. Unseen events come before the check for the end, so a job
    // that finishes with events unsent still delivers them before `done`. Only when there is
    // nothing to send does the loop wait, and a wait without a change sends a comment line, which
    // event stream clients ignore.
    const event = job.events.find(({ id }) => id > seen)
    const status = JSON.stringify(statusOf(job))
    if (event) {
      seen = event.id
      yield frame('progress', JSON.stringify(event), event.id)
    } else if (isJobOver(job)) break
    else if (status !== known) yield frame('status', (known = status))
    else if (!(await nextChange(job, HEARTBEAT_MS))) yield ': still at it\n\n'
  }
  yield frame('done', JSON.stringify({ ...statusOf(job), errorJson: job.error ?? undefined }))
}

export default routes
