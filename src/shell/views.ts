import { CalendarDays, House } from '@lucide/vue'
import type { Component } from 'vue'
import { lazyView } from './lazy'
import type { ViewKey } from './routes'

/** The views that are offered. A room's view and its tab are one line each, here and below. */
export const views: Partial<Record<ViewKey, Component>> = {
  home: lazyView(() => import('@/home/HomeView.vue')),
  plan: lazyView(() => import('@/records/RecordsView.vue')),
  'activity-details': lazyView(() => import('@/activity/ActivityDetailsView.vue')),
}

export interface Tab {
  key: ViewKey
  label: string
  icon: Component
}
export const TAB_ITEMS: readonly Tab[] = [
  { key: 'home', label: '主页', icon: House },
  { key: 'plan', label: '训练', icon: CalendarDays },
]
