import type { ViewKey } from '@/lib/navigation'
import { VIEW_KEYS, VIEWS } from './views'

/** Addresses of the signed-in client: a view, and the activity that may be open over it. */
export interface HashRoute {
  view: ViewKey
  activityId: number | null
}

export const viewToHash = ({ view, activityId }: { view: ViewKey; activityId?: number | null }): string =>
  `#/${VIEWS[view].address}${activityId ? `/activity/${activityId}` : ''}`

/** Null when the text is no address of ours. */
export function hashToView(hash = ''): HashRoute | null {
  const read = /^#\/([a-z/-]*?)(?:\/activity\/(\d{1,15}))?\/?$/.exec(hash)
  if (!read) return null
  const address = read[1] || VIEWS.home.address
  const view = VIEW_KEYS.find((key) => VIEWS[key].address === address)
  if (!view) return null
  if (read[2] === undefined) return { view, activityId: null }
  const activityId = Number(read[2])
  return activityId > 0 ? { view, activityId } : null
}
