import { normalizeAppPath } from '@/lib/host/links'
import { signupPanel, type SignupLink } from '@/discussion/open'
import { isDateKey } from '@/lib/time'
import { toast } from '@/lib/toast'
import { openJoinByCode, openTeamFromInvite, openTeamPlan, type TeamPlanRef } from '@/teams/open'
import { holdLink, readHeldLink } from './held-link'

/** Invitations into a team, and to what it asks people to. Whoever opens one without being signed in comes to the team after that. */

type TeamLink = { code: string } | { teamId: number } | SignupLink | (TeamPlanRef & { isNew: boolean })

const PLAN = /^\/app\/t\/([1-9]\d*)\/plan\/([1-9]\d*)$/
const SIGNUP = /^\/app\/t\/([1-9]\d*)\/signup\/([1-9]\d*)$/

/** Null for any other address */
export function readTeamLink({ pathname, searchParams }: URL): TeamLink | null {
  const path = normalizeAppPath(pathname).replace(/\/$/, '')
  const code = (searchParams.get('code') ?? '').replaceAll(/[^a-z\d]/gi, '').toUpperCase()
  const [, team, message] = SIGNUP.exec(path) ?? []
  if (team) return { teamId: Number(team), messageId: Number(message), ...(code && { code }) }
  const [, planTeam, plan] = PLAN.exec(path) ?? []
  const date = searchParams.get('date')
  if (planTeam && isDateKey(date))
    return { teamId: Number(planTeam), planId: Number(plan), date, isNew: searchParams.has('joined') }
  if (path !== '/app/join') return null
  if (code) return { code }
  const teamId = Number(searchParams.get('teamId'))
  return Number.isSafeInteger(teamId) && teamId > 0 ? { teamId } : null
}

/** For whoever is signed in, once nothing else stands before the app */
export function followTeamLink() {
  const held = readHeldLink()
  holdLink(null)
  const link = held && readTeamLink(new URL(held, location.origin))
  if (!link) return
  if ('planId' in link) {
    openTeamPlan(link)
    if (link.isNew) toast.success('已参加并同步至个人日历')
  } else if ('messageId' in link) signupPanel.open(link)
  else if ('code' in link) openJoinByCode(link.code)
  else void openTeamFromInvite(link.teamId)
}
