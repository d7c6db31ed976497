/*
 * Lists the changes proposed for the caller's plans and lets the caller confirm, withdraw or edit
 * one. The routes for a single proposal go through `withProposal`, which finds it among the
 * caller's own, and then fetch the saved plan it belongs to, because the proposal functions work
 * on both together.
 */
import type { Context } from 'hono'
import { isRecord } from '../../src/lib/checks.ts'
import { fail, ok, refuse, type Routes, type ServiceEnv } from '../responses.ts'
import { todayOf } from '../people.ts'
import { planWithId } from '../plans/saved-plans.ts'
import {
  changeProposal,
  confirmProposals,
  proposalsOf,
  withdrawProposal,
  type Proposal,
} from '../plans/proposals.ts'
import { userIdOf } from '../sign-in-sessions.ts'

const routes: Routes = (api) => {
  api.get('/ai/plan-proposals', (c) => {
    // Dates are compared as text, and both ends count. Without `dateFrom` the lower end is '',
    // which no date is less than.
    const { dateFrom = '', dateTo = '9999-12-31', generatedPlanId } = c.req.query()
    const isMeant = ({ date, generatedPlanId: planId }: Proposal) =>
      date >= dateFrom && date <= dateTo && (!generatedPlanId || planId === Number(generatedPlanId))
    return ok(c, proposalsOf(c.get('world'), userIdOf(c)).filter(isMeant))
  })

  const one = '/ai/plan-proposals/:id{[0-9]+}'
  const withProposal =
    (answer: (c: Context<ServiceEnv, '/:id'>, proposal: Proposal) => Response | Promise<Response>) =>
    (c: Context<ServiceEnv, '/:id'>) => {
      // Somebody else's proposal isn't in this list, so its id gets the same 404 as an unknown
      // one.
      const own = proposalsOf(c.get('world'), userIdOf(c))
      const proposal = own.find(({ id }) => id === Number(c.req.param('id')))
      return proposal ? answer(c, proposal) : fail(c, 404, 'plan-proposal-not-found')
    }

  api.post(
    `${one}/confirm`,
    withProposal((c, proposal) => {
      const world = c.get('world')
      // Today is still allowed: on 10 May a proposal for 10 May can be confirmed, one for 9 May
      // can't.
      if (proposal.date < todayOf(world, userIdOf(c))) return refuse(c, 'historical-trainset')
      // The `!` relies on a rule: a listed proposal belongs to a plan that is still saved.
      const saved = planWithId(world, userIdOf(c), proposal.generatedPlanId)!
      return ok(c, confirmProposals(world, saved, [proposal]))
    }),
  )
  api.delete(
    one,
    withProposal((c, proposal) => {
      withdrawProposal(planWithId(c.get('world'), userIdOf(c), proposal.generatedPlanId)!, proposal)
      return ok(c, { deleted: 1 })
    }),
  )
  api.patch(
    one,
    withProposal(async (c, proposal) => {
      const details: unknown = await c.req.json()
      const saved = planWithId(c.get('world'), userIdOf(c), proposal.generatedPlanId)!
      if (!isRecord(details)) return refuse(c, 'invalid-request')
      return ok(c, changeProposal(c.get('world'), saved, proposal, details))
    }),
  )
}

export default routes
