/*
 * Serves the coach's plans, where one id can stand for a draft from a conversation or for a saved
 * plan. Reading, applying, undoing and rejecting look for a draft first and fall back to a saved
 * plan, while the other routes only know saved plans. `withPlan` finds the saved plan or answers
 * 404, and `withOpenPlan` also demands the status `DRAFT`. Decisions on a draft need
 * `canDecideDraft` as well.
 */
import type { Context } from 'hono'
import { fail, ok, refuse, type Routes, type ServiceContext, type ServiceEnv } from '../responses.ts'
import { applyDraft, canUndo, undoDraft } from '../plans/applying-drafts.ts'
import { applyPlan, deletePlan } from '../plans/applying-plans.ts'
import { canDecideDraft, planDraftOf, recordOfDraft } from '../plans/draft.ts'
import { planWithId, recordOfPlan, type SavedPlan } from '../plans/saved-plans.ts'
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
    (answer: (c: Context<ServiceEnv, '/:id'>, saved: SavedPlan) => Response | Promise<Response>) =>
    (c: Context<ServiceEnv, '/:id'>) => {
      const saved = planWithId(c.get('world'), userIdOf(c), idIn(c))
      return saved ? answer(c, saved) : unknown(c)
    }
  // Here `answer` returns plain data, which is wrapped in `ok` without an `await`, so it mustn't
  // be async. With `withPlan` it returns the whole response.
  const withOpenPlan = (answer: (c: Context<ServiceEnv, '/:id'>, saved: SavedPlan) => unknown) =>
    withPlan((c, saved) =>
      saved.status === 'DRAFT' ? ok(c, answer(c, saved)) : refuse(c, 'generated-plan-not-draft'),
    )

  api.get(one, (c) => {
    const draft = draftIn(c)
    // `withPlan` returns a handler, which is why it is called with `c` at once.
    return draft
      ? ok(c, recordOfDraft(c.get('world'), userIdOf(c), draft))
      : withPlan((_, saved) => ok(c, recordOfPlan(saved, canUndoConfirmations(c.get('world'), saved))))(c)
  })

  api.post(`${one}/apply`, async (c) => {
    const draft = draftIn(c)
    if (!draft) return withOpenPlan((_, saved) => applyPlan(c.get('world'), saved))(c)
    // Permission comes before status, so somebody who can't decide doesn't learn whether the draft
    // is still open.
    if (!canDecideDraft(c.get('world'), userIdOf(c), draft)) return fail(c, 402, 'unauthorized')
    if (draft.status !== 'DRAFT') return refuse(c, 'generated-plan-not-draft')
    // The body is optional. `c.req.json()` would throw on an empty one, which counts as `{}` here.
    const choices = JSON.parse((await c.req.text()) || '{}')
    const applied = applyDraft(c.get('world'), draft, choices)
    return typeof applied === 'string' ? refuse(c, applied) : ok(c, applied)
  })
  /** Undoes all confirmations of a plan, or only the one that added the sessions in `trainSetIds`. */
  const undoConfirmed = withPlan(async (c, saved) => {
    const world = c.get('world')
    const { trainSetIds } = JSON.parse((await c.req.text()) || '{}')
    // The check gets the same ids as the undo, so it judges only the confirmations that would be
    // undone. Nothing has changed yet when it refuses.
    if (!canUndoConfirmations(world, saved, trainSetIds)) return refuse(c, 'generated-plan-changed-since')
    undoConfirmations(world, saved, trainSetIds)
    return ok(c)
  })
  api.post(`${one}/undo`, (c) => {
    const draft = draftIn(c)
    if (!draft) return undoConfirmed(c)
    const world = c.get('world')
    if (!canDecideDraft(world, userIdOf(c), draft)) return fail(c, 402, 'unauthorized')
    if (draft.status !== 'APPLIED') return refuse(c, 'generated-plan-not-applied')
    // A draft has to be applied and still be undoable. The two refusals keep these cases apart.
    if (!canUndo(world, draft)) return refuse(c, 'generated-plan-changed-since')
    undoDraft(world, draft)
    return ok(c)
  })
  api.post(`${one}/reject`, (c) => {
    const drafted = draftIn(c)
    // `drafted` is kept apart because only drafts need the permission check, while the status is
    // checked and set the same way for both kinds.
    const draft = drafted ?? planWithId(c.get('world'), userIdOf(c), idIn(c))
    if (!draft) return unknown(c)
    if (drafted && !canDecideDraft(c.get('world'), userIdOf(c), drafted)) return fail(c, 402, 'unauthorized')
    if (draft.status !== 'DRAFT') return refuse(c, 'generated-plan-not-draft')
    draft.status = 'REJECTED'
    return ok(c)
  })

  api.post(
    `${one}/propose`,
    withOpenPlan((c, saved) => ({ written: proposePlanSessions(c.get('world'), saved) })),
  )
  // Confirming works in any status, unlike proposing, which needs an open plan.
  api.post(
    `${one}/confirm`,
    withPlan((c, saved) => {
      const { dateFrom, dateTo } = c.req.query()
      return ok(c, confirmDays(c.get('world'), saved, dateFrom, dateTo))
    }),
  )
  api.delete(
    `${one}/proposals`,
    withPlan((c, saved) => ok(c, { deleted: withdrawPlanProposals(c.get('world'), saved) })),
  )
  api.delete(
    one,
    withPlan((c, saved) => {
      deletePlan(c.get('world'), saved)
      return ok(c)
    }),
  )
  api.post(
    `${one}/satisfaction`,
    withPlan((c, saved) => {
      // Only the fact that the plan was rated is kept. The rating in the request isn't read.
      saved.isRated = true
      return ok(c)
    }),
  )
}

export default routes
