import { readPendingLink, setPendingLink } from '@/lib/pending-link'
import { thoughtIdIn } from '@/library/thoughts/public/address'
import { openBookOfThought } from '@/library/thoughts/public/open-book'
import { followTeamLink } from './team-links'

/**
 * Follows the pending link. Call it when somebody is signed in and no question about consent is open. The link of a
 * thought leads to the book or topic that it is about.
 */
export function followPendingLink() {
  const held = readPendingLink()
  const thoughtId = held && thoughtIdIn(new URL(held, location.origin))
  if (!thoughtId) return followTeamLink()
  setPendingLink(null)
  void openBookOfThought(thoughtId)
}
