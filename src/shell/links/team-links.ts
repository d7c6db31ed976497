import { normalizeAppPath } from '@/lib/host/links'
import { openJoinByCode, openTeamFromInvite } from '@/teams/open'
import { holdLink, readHeldLink } from './held-link'

/** Invitations into a team. Whoever opens one without being signed in comes to the team after that. */

type TeamLink = { code: string } | { teamId: number }

/** Null for any other address */
export function readTeamLink({ pathname, searchParams }: URL): TeamLink | null {
  if (normalizeAppPath(pathname).replace(/\/$/, '') !== '/app/join') return null
  const code = (searchParams.get('code') ?? '').replaceAll(/[^a-z\d]/gi, '').toUpperCase()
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
  if ('code' in link) openJoinByCode(link.code)
  else void openTeamFromInvite(link.teamId)
}
