import { CalendarDays, House } from '@lucide/vue'
import type { Component } from 'vue'
import type { ViewKey } from '@/lib/navigation'
import { lazyView } from './lazy'

interface ViewRow {
  load: () => Promise<{ default: Component }>
  /** In the browser's address, behind #/ */
  address: string
  tab?: readonly [label: string, icon: Component]
  /** The native shell may have everything on it read again. */
  pullsToRefresh?: boolean
}

/** Every view is one row, in the order of the tabs. */
export const VIEWS: Readonly<Record<ViewKey, ViewRow>> = {
  home: {
    load: () => import('@/home/HomeView.vue'),
    address: 'home',
    tab: ['主页', House],
    pullsToRefresh: true,
  },
  training: {
    load: () => import('@/records/RecordsView.vue'),
    address: 'records',
    tab: ['训练', CalendarDays],
    pullsToRefresh: true,
  },
}

export const VIEW_KEYS = Object.keys(VIEWS) as ViewKey[]
export const TABS = VIEW_KEYS.flatMap((key) => {
  const { tab } = VIEWS[key]
  return tab ? [{ key, label: tab[0], icon: tab[1] }] : []
})

/** Where a runner arrives, and where a plain address leads. */
export const START_VIEW: ViewKey = 'home'

export const viewComponents = Object.fromEntries(
  VIEW_KEYS.map((key) => [key, lazyView(VIEWS[key].load)]),
) as Record<ViewKey, Component>
