import { hasAgreed } from '../consents.ts'
import { fail, ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { hasActiveJob, jobs } from '../jobs.ts'
import { todayOf } from '../people.ts'
import { requestFault } from '../plans/request-faults.ts'
import { completionOf } from '../plans/blocks.ts'
import { planPositionOf, restoreDay } from '../plans/applying-plans.ts'
import { editSession } from '../plans/edits.ts'
import { plansOf, planWithId, versionsOf } from '../plans/saved-plans.ts'
import { estimateQueue, PLAN_JOB, planMaking, startPlanSkeleton } from '../plans/making.ts'
import { derivedProfile } from '../profile/derived-profile.ts'
import { userIdOf } from '../sign-in-sessions.ts'

const routes: Routes = (api) => {
  /**
   * POST plans {pace: 0}                        plans are there at once; 1 takes some 25 seconds
   * POST plans {ahead: 3}                       three other plans come before the next one
   * POST plans {failure: 'CONSTRAINT_CONFLICT'} the next one fails with this code
   * POST plans {waitsAt: 'validated'}           plans stop before this step until this changes; 'queue' needs `ahead`
   * POST plans {silence: 60}                    the next stream of any job says nothing for so many seconds
   */
  api.post('/sample/plans', async (c) => {
    const { silence, ...manner } = await c.req.json()
    const world = c.get('world')
    if (silence !== undefined) jobs(world).silentSeconds = silence
    return ok(c, Object.assign(planMaking(world), manner))
  })

  api.post('/ai/plan-skeletons/jobs', async (c) => {
    const world = c.get('world')
    const userId = userIdOf(c)
    const request = await c.req.json()
    if (!hasAgreed(world, userId, 'AI_DATA_PROCESSING')) return refuse(c, 'ai-consent-required')
    if (hasActiveJob(world, PLAN_JOB, userId)) return refuse(c, 'plan-skeleton-already-running')
    const fault = requestFault(request, todayOf(world, userId))
    if (fault) return refuse(c, fault)
    if (!derivedProfile(world, userId).planPaceAnchorReady) return refuse(c, 'athlete-profile-not-completed')
    const { id: jobId, status, queue } = startPlanSkeleton(world, userId, request)
    return ok(c, { jobId, status, queue })
  })
  api.get('/ai/plan-skeletons/queue-estimate', (c) =>
    ok(c, estimateQueue(c.get('world'), c.req.query('reasoningEffort'))),
  )

  api.get('/ai/plan-skeletons', (c) => {
    const limit = Number(c.req.query('limit')) || undefined
    return ok(c, versionsOf(plansOf(c.get('world'), userIdOf(c))).slice(0, limit))
  })

  // ---- One plan ----

  const planIn = (c: ServiceContext, id: unknown) => planWithId(c.get('world'), userIdOf(c), Number(id))
  const unknown = (c: ServiceContext) => fail(c, 404, 'plan-skeleton-not-found')

  api.get('/ai/plan-skeletons/block-completion', (c) => {
    const saved = planIn(c, c.req.query('planId'))
    return saved ? ok(c, completionOf(c.get('world'), saved)) : unknown(c)
  })
  api.put('/ai/plan-skeletons/:id{[0-9]+}/sessions', async (c) => {
    const saved = planIn(c, c.req.param('id'))
    if (!saved) return unknown(c)
    const edited = editSession(c.get('world'), saved, await c.req.json())
    if (typeof edited === 'string') return refuse(c, edited)
    return ok(c, { planResultJson: JSON.stringify(saved.plan), pendingRefreshed: edited })
  })
  api.post('/ai/plan-skeletons/:id{[0-9]+}/days/:date/restore', (c) => {
    const saved = planIn(c, c.req.param('id'))
    if (!saved) return unknown(c)
    const fault = restoreDay(c.get('world'), saved, c.req.param('date'))
    return fault ? refuse(c, fault) : ok(c, saved.plan)
  })
  /** Where in its plan a session of the calendar is */
  api.get('/ai/plan-skeletons/calendar-session/:trainSetId{[0-9]+}', (c) => {
    const place = planPositionOf(c.get('world'), userIdOf(c), Number(c.req.param('trainSetId')))
    return place ? ok(c, place) : fail(c, 404, 'plan-session-not-found')
  })
}

export default routes
