import { signupPanel } from '@/discussion/open'
import { readPendingLink, setPendingLink } from '@/lib/pending-link'
import { toast } from '@/lib/toast'
import { openJoinByCode, openTeamFromInvite, openTeamPlan } from '@/teams/open'
import { readTeamLink } from './team-link'

/** For whoever is signed in, once nothing else stands before the app */
export function followTeamLink() {
  const held = readPendingLink()
  const link = held && readTeamLink(new URL(held, location.origin))
  // What asks for an answer is held until it has one.
  if (link && 'messageId' in link) return signupPanel.open(link)
  if (link && 'code' in link) return openJoinByCode(link.code)
  setPendingLink(null)
  if (!link) return
  if ('planId' in link) {
    openTeamPlan(link)
    if (link.isNew) toast.success('已参加并同步至个人日历')
  } else void openTeamFromInvite(link.teamId)
}
