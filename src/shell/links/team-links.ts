import { signupPanel } from '@/discussion/open'
import { readPendingLink, setPendingLink } from '@/lib/pending-link'
import { toast } from '@/lib/toast'
import { openJoinByCode, openTeamFromInvite, openTeamPlan } from '@/teams/open'
import { readTeamLink } from './team-link'

/** Follows a pending link to a team. Call it when somebody is signed in and no question about consent is open. */
export function followTeamLink() {
  const held = readPendingLink()
  const link = held && readTeamLink(new URL(held, location.origin))
  // A link that opens a dialog stays pending until the dialog closes.
  if (link && 'messageId' in link) return signupPanel.open(link)
  if (link && 'code' in link) return openJoinByCode(link.code)
  setPendingLink(null)
  if (!link) return
  if ('planId' in link) {
    openTeamPlan(link)
    if (link.isNew) toast.success('已参加并同步至个人日历')
  } else void openTeamFromInvite(link.teamId)
}
