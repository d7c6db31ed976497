import { innerPages, type ViewKey, type ViewRequests } from '@/lib/navigation'
import { loadView } from './lazy'
import { PAGE_KEYS, PAGES, type PageAddress } from './pages'
import { VIEW_KEYS, viewComponents, VIEWS } from './views'

/** What the runner sees: a view, and the page that may lie over it. */
export interface OpenScreen {
  view: ViewKey
  over: PageAddress | null
}

/** The name of the page that a view shows; null if that page has none */
export const innerPageOf = (view: ViewKey): string | null =>
  (innerPages as Record<string, string>)[view] ?? null

/** Loads a view together with its inner page: `inner`, or else the one that was open last. */
export function loadScreen({ view, inner = innerPageOf(view) }: Pick<ScreenFromHash, 'view' | 'inner'>) {
  if (inner) VIEWS[view].loadPage?.(inner)?.catch(() => {})
  return loadView(viewComponents[view])
}

/** Whether the view shows a conversation */
export const showsConversation = (view: ViewKey): boolean =>
  Boolean(VIEWS[view].isChat || VIEWS[view].talksWithin?.test(innerPageOf(view) ?? ''))

/** `#/records`, `#/groups/501/members`, `#/records/activity/42/team/501`, `#/home/book/…` */
export function screenToHash({ view, over }: OpenScreen): string {
  const { address, pages, pagesWithin } = VIEWS[view]
  const inner = innerPageOf(view) ?? ''
  const shown = pages?.includes(inner) ? inner : address
  const within = pagesWithin?.test(inner) ? inner : null
  const { teamId, friendUserId } = over ?? {}
  const through = teamId ? `team/${teamId}` : friendUserId && `friend/${friendUserId}`
  const named = over?.title ? encodeURIComponent(over.title) : over?.page === 'book' && 'upload'
  return ['#', shown, within, over?.page, named, over?.id, through].filter(Boolean).join('/')
}

interface NamedView {
  view: ViewKey
  /** The view's new entry in `innerPages`; undefined if that stays as it is */
  inner?: string | null
  /** What the view shows first */
  request?: ViewRequests[ViewKey]
}
/** What an address leads to */
export type ScreenFromHash = OpenScreen & NamedView

function viewNamed(address: string): NamedView | null {
  for (const view of VIEW_KEYS) {
    const { address: plain, pages, pagesWithin, begins, also } = VIEWS[view]
    if (plain === address) return begins ? { view, inner: null, request: begins } : { view }
    const within = address.startsWith(`${plain}/`) ? address.slice(plain.length + 1) : ''
    const inner = pages?.includes(address) ? address : pagesWithin?.test(within) ? within : null
    if (inner) return { view, inner, request: { focus: inner } as ViewRequests[ViewKey] }
    if (also && Object.hasOwn(also, address)) return { view, request: also[address] }
  }
  return null
}

function bookNamed(name: string): PageAddress | null {
  const [, id] = /^upload\/(\d+)$/.exec(name) ?? []
  if (id) return Number(id) > 0 ? { page: 'book', id: Number(id) } : null
  try {
    return { page: 'book', title: decodeURIComponent(name) }
  } catch {
    return null
  }
}

const ADDRESS = new RegExp(
  `^#/([a-z\\d/-]*?)(?:/(${PAGE_KEYS.map((page) => [page, PAGES[page].id].filter(Boolean).join('/')).join('|')}))?/?$`,
)

/** Earlier addresses of pages, with the present ones */
const OLD_ADDRESSES: Readonly<Record<string, string>> = { '#/schedule/new': '#/plan/planRequest' }

/** Null when the text is no address of ours. */
export function hashToScreen(hash = ''): ScreenFromHash | null {
  const read = ADDRESS.exec(OLD_ADDRESSES[hash] ?? hash)
  const named = read && viewNamed(read[1] || VIEWS.home.address)
  if (!named) return null
  if (!read[2]) return { ...named, over: null }
  const [page, id, through, seenBy] = read[2].split('/') as [PageAddress['page'], ...(string | undefined)[]]
  if (id === undefined) return { ...named, over: { page } }
  if (page === 'book') {
    const over = bookNamed(read[2].slice('book/'.length))
    return over && { ...named, over }
  }
  if (!(Number(id) > 0)) return null
  const whose = through === 'friend' ? 'friendUserId' : 'teamId'
  const seen = Number(seenBy) > 0 && { [whose]: Number(seenBy) }
  return { ...named, over: { page, id: Number(id), ...seen } }
}
