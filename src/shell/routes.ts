import type { ViewKey, ViewRequests } from '@/lib/navigation'
import { PAGE_KEYS, PAGES, type OpenPage } from './pages'
import { VIEW_KEYS, VIEWS } from './views'

/** What the runner sees: a view, and the page that may lie over it. */
export interface Place {
  view: ViewKey
  over: OpenPage | null
}

/** `#/records`, `#/records/activity/42` */
export const placeToHash = ({ view, over }: Place): string =>
  ['#', VIEWS[view].address, over?.page, over?.id].filter(Boolean).join('/')

interface NamedView {
  view: ViewKey
  /** What the view shows first */
  request?: ViewRequests[ViewKey]
}

function viewNamed(address: string): NamedView | null {
  for (const view of VIEW_KEYS) {
    const row = VIEWS[view]
    if (row.address === address) return { view }
    if (row.also && Object.hasOwn(row.also, address)) return { view, request: row.also[address] }
  }
  return null
}

const ADDRESS = new RegExp(
  `^#/([a-z/-]*?)(?:/(${PAGE_KEYS.map((page) => [page, PAGES[page].id].filter(Boolean).join('/')).join('|')}))?/?$`,
)

/** Null when the text is no address of ours. */
export function hashToPlace(hash = ''): (Place & NamedView) | null {
  const read = ADDRESS.exec(hash)
  const named = read && viewNamed(read[1] || VIEWS.home.address)
  if (!named) return null
  if (!read[2]) return { ...named, over: null }
  const [page, id] = read[2].split('/') as [OpenPage['page'], string?]
  if (id === undefined) return { ...named, over: { page } }
  return Number(id) > 0 ? { ...named, over: { page, id: Number(id) } } : null
}
