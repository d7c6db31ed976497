import { readPendingLink, setPendingLink } from '@/lib/pending-link'
import { thoughtIdIn } from '@/library/thoughts/public/address'
import { openBookOfThought } from '@/library/thoughts/public/open-book'
import { followTeamLink } from './team-links'

/** For whoever is signed in, once nothing else stands before the app: a scanned card leads into its book. */
export function followHeldLink() {
  const held = readPendingLink()
  const thoughtId = held && thoughtIdIn(new URL(held, location.origin))
  if (!thoughtId) return followTeamLink()
  setPendingLink(null)
  void openBookOfThought(thoughtId)
}
