/*
 * Turns an address into one of four link shapes by trying the sign-up path, then the plan path,
 * then `/app/join`, so the order of the returns decides which shape wins.
 */
import type { SignupLink } from '@/discussion/open'
import { normalizeAppPath } from '@/lib/host/links'
import { isDateKey } from '@/lib/time'
import type { TeamPlanRef } from '@/teams/open'

/** Invitations to a team, to its sign-ups and to its planned sessions */

export type TeamLink = { code: string } | { teamId: number } | SignupLink | (TeamPlanRef & { isNew: boolean })

const PLAN = /^\/app\/t\/([1-9]\d*)\/plan\/([1-9]\d*)$/
const SIGNUP = /^\/app\/t\/([1-9]\d*)\/signup\/([1-9]\d*)$/

/** Null for any other address */
export function readTeamLink({ pathname, searchParams }: URL): TeamLink | null {
  const path = normalizeAppPath(pathname).replace(/\/$/, '')
  // Separators and case do not matter: `ab-12` becomes `AB12`, and a code made only of separators
  // counts as none.
  const code = (searchParams.get('code') ?? '').replaceAll(/[^a-z\d]/gi, '').toUpperCase()
  const [, team, message] = SIGNUP.exec(path) ?? []
  if (team) return { teamId: Number(team), messageId: Number(message), ...(code && { code }) }
  const [, planTeam, plan] = PLAN.exec(path) ?? []
  const date = searchParams.get('date')
  if (planTeam && isDateKey(date))
    return { teamId: Number(planTeam), planId: Number(plan), date, isNew: searchParams.has('joined') }
  if (path !== '/app/join') return null
  if (code) return { code }
  // `Number(null)` is 0, so a missing `teamId` ends as null, just like a negative or fractional
  // one.
  const teamId = Number(searchParams.get('teamId'))
  return Number.isSafeInteger(teamId) && teamId > 0 ? { teamId } : null
}
