import { defineAsyncComponent, type Component } from 'vue'
import { LoadingBlock } from '@/ui'

const loads = {
  overview: () => import('./overview/TeamOverviewView.vue'),
  week: () => import('./week/TeamWeekView.vue'),
  members: () => import('./members/TeamMembersView.vue'),
} satisfies Record<string, () => Promise<{ default: Component }>>

const pageOf = (key: keyof typeof loads) =>
  defineAsyncComponent({ loader: loads[key], loadingComponent: LoadingBlock, delay: 100 })

/** The pages of a team in the order of their tabs; it opens on the first. Each finds its team by `useTeam`. */
export const TEAM_PAGES: readonly { key: string; name: string; page: Component }[] = [
  { key: 'overview', name: '概览', page: pageOf('overview') },
  { key: 'week', name: '计划', page: pageOf('week') },
  { key: 'members', name: '成员', page: pageOf('members') },
]
/** The first comes while it is still asked which teams there are. */
export const loadFirstPage = () => loads.overview().catch(() => {})
