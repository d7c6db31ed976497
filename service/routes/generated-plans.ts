import { fail, ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { adjustmentsOf, restoreDay } from '../plans/day-changes.ts'
import { applyDraft, planDraftOf, recordOfDraft } from '../plans/draft.ts'
import { generatedPlanOf } from '../profile/generated-plan.ts'
import { personOf, userOf } from '../sessions.ts'

const routes: Routes = (api) => {
  api.get('/ai/plan-skeletons', (c) => {
    const plan = generatedPlanOf(personOf(c))
    return ok(c, plan ? [{ id: plan.id }] : [])
  })

  const one = '/ai/generated-plans/:id{[0-9]+}'
  const draftIn = (c: ServiceContext) => planDraftOf(c.get('world'), userOf(c), Number(c.req.param('id')))

  api.get(one, (c) => {
    const draft = draftIn(c)
    if (draft) return ok(c, recordOfDraft(draft))
    const plan = generatedPlanOf(personOf(c))
    if (plan?.id !== Number(c.req.param('id'))) return fail(c, 404, 'generated-plan-not-found')
    const adjustments = adjustmentsOf(c.get('world'), userOf(c))
    return ok(c, { ...plan, planResultJson: { ...plan.planResultJson, adjustments } })
  })
  api.post('/ai/plan-skeletons/:id{[0-9]+}/days/:date/restore', (c) => {
    const plan = generatedPlanOf(personOf(c))
    if (plan?.id !== Number(c.req.param('id'))) return fail(c, 404, 'generated-plan-not-found')
    const isRestored = restoreDay(c.get('world'), userOf(c), c.req.param('date'))
    return isRestored ? ok(c, plan) : refuse(c, 'plan-day-not-adjusted')
  })
  api.post(`${one}/apply`, async (c) => {
    const draft = draftIn(c)
    if (!draft) return fail(c, 404, 'generated-plan-not-found')
    if (draft.status !== 'DRAFT') return refuse(c, 'generated-plan-not-draft')
    const choices = JSON.parse((await c.req.text()) || '{}')
    return ok(c, applyDraft(c.get('world'), draft, choices))
  })
  api.post(`${one}/reject`, (c) => {
    const draft = draftIn(c)
    if (!draft) return fail(c, 404, 'generated-plan-not-found')
    if (draft.status !== 'DRAFT') return refuse(c, 'generated-plan-not-draft')
    draft.status = 'REJECTED'
    return ok(c)
  })
}

export default routes
