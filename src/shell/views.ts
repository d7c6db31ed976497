import { CalendarDays, House, MessageCircle, UsersRound } from '@lucide/vue'
import type { Component } from 'vue'
import { isUnderReview } from '@/lib/host/review'
import type { ViewKey, ViewRequests } from '@/lib/navigation'
import { TRAINING_PAGES } from '@/records/pages'
import { preloadPage } from '@/teams/pages'
import { lazyView } from './lazy'

interface ViewRow<View extends ViewKey = ViewKey> {
  load: () => Promise<{ default: Component }>
  /** Loads one of its pages early; otherwise that would only begin once the view has loaded. */
  loadPage?: (page: string) => Promise<unknown> | undefined
  /** In the browser's address, after #/ */
  address: string
  /** Its pages that have an address of their own: `#/calendar` */
  pages?: readonly string[]
  /** Its pages whose address follows the view's: `#/groups/501/members` */
  pagesWithin?: RegExp
  /** Its pages that are conversations: phones show no tabs there. */
  talksWithin?: RegExp
  /** What the view is asked to show at its plain address, if anything */
  begins?: ViewRequests[View]
  /** Other addresses that lead here, and what they show first */
  also?: Readonly<Record<string, ViewRequests[View]>>
  tab?: readonly [label: string, icon: Component]
  /** Its name, if it has no tab */
  name?: string
  /** The native app offers pull-to-refresh there. */
  pullsToRefresh?: boolean
  /** On phones it fills the screen, with a back button instead of the tabs. */
  isChat?: boolean
  /** Reviewers see it, too. */
  isReviewed?: true
}

/** Every view is one row, in the order of the tabs. */
export const VIEWS: { readonly [View in ViewKey]: ViewRow<View> } = {
  home: {
    load: () => import('@/home/HomeView.vue'),
    address: 'home',
    pages: ['routes', 'library'],
    tab: ['主页', House],
    pullsToRefresh: true,
    isReviewed: true,
  },
  training: {
    load: () => import('@/records/RecordsView.vue'),
    loadPage: (page) => TRAINING_PAGES[page as keyof typeof TRAINING_PAGES]?.(),
    address: 'records',
    pages: ['calendar', 'plan', 'statistics', 'segments', 'strength'],
    begins: { focus: 'training' },
    also: { schedule: { focus: 'plan' } },
    tab: ['训练', CalendarDays],
    pullsToRefresh: true,
    isReviewed: true,
  },
  groups: {
    load: () => import('@/teams/GroupsView.vue'),
    loadPage: (page) => preloadPage(page.split('/')[1] ?? ''),
    address: 'groups',
    pagesWithin: /^(find|friends(\/[1-9]\d{0,14})?|[1-9]\d{0,14}\/[a-z]+)$/,
    talksWithin: /^(friends\/\d+|\d+\/discussion)$/,
    begins: { focus: 'today' },
    tab: ['群组', UsersRound],
    pullsToRefresh: true,
  },
  coach: {
    load() {
      void import('@/coach/page/preload').then((ahead) => ahead.preloadCoachPage()).catch(() => {})
      return import('@/coach/page/CoachPage.vue')
    },
    address: 'ai',
    tab: ['Orv教练', MessageCircle],
    isChat: true,
  },
  traces: {
    load: () => import('@/coach/traces/AiTraceReviewView.vue'),
    address: 'ai-trace-review',
    name: 'AI Trace Review',
  },
}

export const VIEW_KEYS = Object.keys(VIEWS) as ViewKey[]
const isReview = isUnderReview()
export const isViewAvailable = (view: ViewKey) => !isReview || Boolean(VIEWS[view].isReviewed)
export const TABS = VIEW_KEYS.flatMap((key) => {
  const { tab } = VIEWS[key]
  return tab && isViewAvailable(key) ? [{ key, label: tab[0], icon: tab[1] }] : []
})

/** The view that opens if the address names none */
export const START_VIEW: ViewKey = 'home'

export const viewComponents = Object.fromEntries(
  VIEW_KEYS.map((key) => [key, lazyView(VIEWS[key].load)]),
) as Record<ViewKey, Component>
