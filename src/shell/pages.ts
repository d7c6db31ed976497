import type { Component } from 'vue'
import type { PageKey, PageRequest } from '@/lib/navigation'
import { lazyView } from './lazy'

interface PageRow {
  load: () => Promise<{ default: Component }>
  /** As the telemetry knows it */
  visit: string
  /** What follows the page's name in the address, without the groups of a pattern; nothing where there is only one */
  id?: string
}

/** Every page over a view is one row. Its component gets the request as props and says `back` when it is done. */
export const PAGES: Readonly<Record<PageKey, PageRow>> = {
  activity: {
    load: () => import('@/activity/ActivityDetailsView.vue'),
    visit: 'activity-details',
    // Another's is seen through a team.
    id: String.raw`\d{1,15}(?:/team/\d{1,15})?`,
  },
  planRequest: { load: () => import('@/plans/request/PlanRequestPage.vue'), visit: 'plan-create-form' },
}

export const PAGE_KEYS = Object.keys(PAGES) as PageKey[]

export const pageComponents = Object.fromEntries(
  PAGE_KEYS.map((key) => [key, lazyView(PAGES[key].load)]),
) as Record<PageKey, Component>

export interface OpenPage {
  page: PageKey
  id?: number
  teamId?: number
}

export function openPageOf({ page, request }: PageRequest): OpenPage {
  if (!('id' in request)) return { page }
  const { id, teamId } = request
  return { page, id, ...(teamId && { teamId }) }
}

export const isSamePage = (one: OpenPage | null, other: OpenPage | null) =>
  one?.page === other?.page && one?.id === other?.id && one?.teamId === other?.teamId
