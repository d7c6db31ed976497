import type { Context } from 'hono'
import { fail, ok, type Routes, type ServiceEnv } from '../answers.ts'
import { isOver, jobs, type Job } from '../jobs.ts'
import { userOf } from '../sessions.ts'

/** How far the caller's own jobs are */
const routes: Routes = (api) => {
  const withJob =
    (answer: (job: Job, c: Context<ServiceEnv>) => unknown) => (c: Context<ServiceEnv, '/:id'>) => {
      const job = jobs(c.get('world')).all.find(
        ({ id, ownerId }) => id === c.req.param('id') && ownerId === userOf(c),
      )
      return job ? ok(c, answer(job, c)) : fail(c, 404, 'job-not-found')
    }

  api.get('/jobs', (c) => {
    const { jobType, limit = '5' } = c.req.query()
    const own = jobs(c.get('world')).all.filter(
      ({ ownerId, type }) => ownerId === userOf(c) && type === jobType,
    )
    return ok(
      c,
      own.slice(0, Number(limit)).map(({ id, status }) => ({ jobId: id, status })),
    )
  })
  api.get(
    '/jobs/:id/status',
    withJob(({ status, updatedReason }) => ({ status, updatedReason })),
  )
  api.get(
    '/jobs/:id/events',
    withJob(({ events }, c) => events.filter(({ id }) => id > Number(c.req.query('afterSeq') ?? 0))),
  )
  api.get(
    '/jobs/:id/result',
    withJob(({ result }) => result),
  )
  api.put(
    '/jobs/:id/cancel',
    withJob((job) => {
      if (!isOver(job)) job.status = 'CANCELED'
      return { status: job.status }
    }),
  )
}

export default routes
