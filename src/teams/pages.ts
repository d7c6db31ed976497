import { defineAsyncComponent, type Component } from 'vue'
import type { SectTermKey } from '@/training/teams/vocabulary'
import { LoadingBlock } from '@/ui'

const loads = {
  overview: () => import('./overview/TeamOverviewView.vue'),
  week: () => import('./week/TeamWeekView.vue'),
  members: () => import('./members/TeamMembersView.vue'),
  segments: () => import('./segments/TeamSegmentsView.vue'),
  discussion: () => import('./discussion/TeamDiscussionPage.vue'),
} satisfies Record<string, () => Promise<{ default: Component }>>

const pageOf = (key: keyof typeof loads) =>
  defineAsyncComponent({ loader: loads[key], loadingComponent: LoadingBlock, delay: 100 })

/** The pages of a team in the order of their tabs; the first one is the default. Each gets its team from `useTeam`. */
export const TEAM_PAGES: readonly {
  key: string
  name: string
  /** Set if runners can choose between a plain and a themed name */
  term?: SectTermKey
  page: Component
}[] = [
  { key: 'overview', name: '概览', page: pageOf('overview') },
  { key: 'week', name: '计划', page: pageOf('week') },
  { key: 'members', name: '成员', page: pageOf('members') },
  { key: 'discussion', name: '讨论', page: pageOf('discussion') },
  { key: 'segments', name: '赛段', term: 'segment', page: pageOf('segments') },
]
/** Loads the code of a page before it is shown. */
export const preloadPage = (key: string) => loads[key as keyof typeof loads]?.().catch(() => {})
