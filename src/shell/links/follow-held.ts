import { holdLink, readHeldLink } from '@/lib/held-link'
import { thoughtIdIn } from '@/library/thoughts/public/address'
import { openBookOfThought } from '@/library/thoughts/public/open-book'
import { followTeamLink } from './team-links'

/** For whoever is signed in, once nothing else stands before the app: a scanned card leads into its book. */
export function followHeldLink() {
  const held = readHeldLink()
  const thoughtId = held && thoughtIdIn(new URL(held, location.origin))
  if (!thoughtId) return followTeamLink()
  holdLink(null)
  void openBookOfThought(thoughtId)
}
