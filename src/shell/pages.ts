import type { Component } from 'vue'
import type { PageKey, PageRequest } from '@/lib/navigation'
import { lazyView } from './lazy'

interface PageRow {
  load: () => Promise<{ default: Component }>
  /** Its name in the telemetry */
  visit: string
  /** What follows the page's name in the address, as a pattern without capturing groups; undefined if nothing does */
  id?: string
  /** Wide screens show no side bar beside it. */
  isWhole?: true
}

/** Every page over a view is one row. Its component gets the request as props, and emits `back` to close. */
export const PAGES: Readonly<Record<PageKey, PageRow>> = {
  activity: {
    load: () => import('@/activity/ActivityDetailsView.vue'),
    visit: 'activity-details',
    // For another runner's activity, with the team or friendship that lets the viewer see it
    id: String.raw`\d{1,15}(?:/(?:team|friend)/\d{1,15})?`,
  },
  planRequest: { load: () => import('@/plans/request/PlanRequestPage.vue'), visit: 'plan-create-form' },
  book: {
    load: () => import('@/library/reading/BookPage.vue'),
    visit: 'book-reader',
    // An uploaded book is identified by its id, one of the library by its title.
    id: String.raw`(?:upload/\d{1,15}|[^/]+)`,
    isWhole: true,
  },
}

export const PAGE_KEYS = Object.keys(PAGES) as PageKey[]

export const pageComponents = Object.fromEntries(
  PAGE_KEYS.map((key) => [key, lazyView(PAGES[key].load)]),
) as Record<PageKey, Component>

export interface PageAddress {
  page: PageKey
  id?: number
  teamId?: number
  friendUserId?: number
  /** Only for a book of the library */
  title?: string
}

export function pageAddressOf({ page, request }: PageRequest): PageAddress {
  if ('source' in request) {
    const { source } = request
    return source.kind === 'upload' ? { page, id: source.id } : { page, title: source.title }
  }
  if (!('id' in request)) return { page }
  const { id, teamId, friendUserId } = request
  return { page, id, ...(teamId && { teamId }), ...(friendUserId && { friendUserId }) }
}

/** The request for a page of which only the address is known */
export function pageRequestOf({
  page,
  id,
  teamId,
  friendUserId,
  title,
}: PageAddress): PageRequest['request'] {
  if (page !== 'book') return { id: id!, teamId, friendUserId }
  return { source: id ? { kind: 'upload', id, title: '' } : { kind: 'library', title: title! } }
}

export const isSamePage = (one: PageAddress | null, other: PageAddress | null) =>
  one?.page === other?.page &&
  one?.id === other?.id &&
  one?.teamId === other?.teamId &&
  one?.friendUserId === other?.friendUserId &&
  one?.title === other?.title
