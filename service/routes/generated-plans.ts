import type { Context } from 'hono'
import { fail, ok, refuse, type Routes, type ServiceContext, type ServiceEnv } from '../responses.ts'
import { applyDraft, canUndo, undoDraft } from '../plans/applying.ts'
import { applyPlan, deletePlan } from '../plans/calendar.ts'
import { canDecideDraft, planDraftOf, recordOfDraft } from '../plans/draft.ts'
import { planWithId, recordOfPlan, type SavedPlan } from '../plans/library.ts'
import {
  canUndoConfirmations,
  confirmDays,
  proposePlanSessions,
  undoConfirmations,
  withdrawPlanProposals,
} from '../plans/proposals.ts'
import { userIdOf } from '../sign-in-sessions.ts'

/** Plans that the coach made: long ones, and sessions that he drafted in a conversation */
const routes: Routes = (api) => {
  const one = '/ai/generated-plans/:id{[0-9]+}'
  const idIn = (c: ServiceContext) => Number(c.req.param('id'))
  const draftIn = (c: ServiceContext) => planDraftOf(c.get('world'), userIdOf(c), idIn(c))
  const unknown = (c: ServiceContext) => fail(c, 404, 'generated-plan-not-found')

  const withPlan =
    (answer: (c: Context<ServiceEnv, '/:id'>, kept: SavedPlan) => Response | Promise<Response>) =>
    (c: Context<ServiceEnv, '/:id'>) => {
      const kept = planWithId(c.get('world'), userIdOf(c), idIn(c))
      return kept ? answer(c, kept) : unknown(c)
    }
  const withOpenPlan = (answer: (c: Context<ServiceEnv, '/:id'>, kept: SavedPlan) => unknown) =>
    withPlan((c, kept) =>
      kept.status === 'DRAFT' ? ok(c, answer(c, kept)) : refuse(c, 'generated-plan-not-draft'),
    )

  api.get(one, (c) => {
    const draft = draftIn(c)
    return draft
      ? ok(c, recordOfDraft(c.get('world'), userIdOf(c), draft))
      : withPlan((_, kept) => ok(c, recordOfPlan(kept, canUndoConfirmations(c.get('world'), kept))))(c)
  })

  api.post(`${one}/apply`, async (c) => {
    const draft = draftIn(c)
    if (!draft)
      return withOpenPlan((_, kept) => {
        withdrawPlanProposals(c.get('world'), kept)
        return applyPlan(c.get('world'), kept)
      })(c)
    if (!canDecideDraft(c.get('world'), userIdOf(c), draft)) return fail(c, 402, 'unauthorized')
    if (draft.status !== 'DRAFT') return refuse(c, 'generated-plan-not-draft')
    const choices = JSON.parse((await c.req.text()) || '{}')
    const applied = applyDraft(c.get('world'), draft, choices)
    return typeof applied === 'string' ? refuse(c, applied) : ok(c, applied)
  })
  /** Undoes all confirmations of a plan, or only the one that added the sessions in `trainSetIds`. */
  const undoConfirmed = withPlan(async (c, kept) => {
    const world = c.get('world')
    const { trainSetIds } = JSON.parse((await c.req.text()) || '{}')
    if (!canUndoConfirmations(world, kept, trainSetIds)) return refuse(c, 'generated-plan-changed-since')
    undoConfirmations(world, kept, trainSetIds)
    return ok(c)
  })
  api.post(`${one}/undo`, (c) => {
    const draft = draftIn(c)
    if (!draft) return undoConfirmed(c)
    const world = c.get('world')
    if (!canDecideDraft(world, userIdOf(c), draft)) return fail(c, 402, 'unauthorized')
    if (draft.status !== 'APPLIED') return refuse(c, 'generated-plan-not-applied')
    if (!canUndo(world, draft)) return refuse(c, 'generated-plan-changed-since')
    undoDraft(world, draft)
    return ok(c)
  })
  api.post(`${one}/reject`, (c) => {
    const drafted = draftIn(c)
    const draft = drafted ?? planWithId(c.get('world'), userIdOf(c), idIn(c))
    if (!draft) return unknown(c)
    if (drafted && !canDecideDraft(c.get('world'), userIdOf(c), drafted)) return fail(c, 402, 'unauthorized')
    if (draft.status !== 'DRAFT') return refuse(c, 'generated-plan-not-draft')
    draft.status = 'REJECTED'
    return ok(c)
  })

  api.post(
    `${one}/propose`,
    withOpenPlan((c, kept) => ({ written: proposePlanSessions(c.get('world'), kept) })),
  )
  api.post(
    `${one}/confirm`,
    withPlan((c, kept) => {
      const { dateFrom, dateTo } = c.req.query()
      return ok(c, confirmDays(c.get('world'), kept, dateFrom, dateTo))
    }),
  )
  api.delete(
    `${one}/proposals`,
    withPlan((c, kept) => ok(c, { deleted: withdrawPlanProposals(c.get('world'), kept) })),
  )
  api.delete(
    one,
    withPlan((c, kept) => {
      const world = c.get('world')
      withdrawPlanProposals(world, kept)
      deletePlan(world, kept)
      return ok(c)
    }),
  )
  api.post(
    `${one}/satisfaction`,
    withPlan((c, kept) => {
      kept.isRated = true
      return ok(c)
    }),
  )
}

export default routes
