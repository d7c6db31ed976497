/** Views, and the addresses that some of them have in a browser. */

export type ViewKey =
  | 'home'
  | 'calendar'
  | 'plan'
  | 'plan-create'
  | 'plan-create-form'
  | 'groups'
  | 'ai'
  | 'activity-details'
  | 'ai-share'
  | 'ai-trace-review'

export const VIEW_ROUTES = {
  home: 'home',
  calendar: 'calendar',
  'plan-create': 'schedule',
  'plan-create-form': 'schedule/new',
  plan: 'records',
  groups: 'groups',
  ai: 'ai',
} as const
export type RoutedView = keyof typeof VIEW_ROUTES

/** Where a runner arrives, and where a plain address leads. */
export const START_VIEW = 'plan' satisfies RoutedView

/** An address: a view, and the activity that may be open over it. */
export interface HashRoute {
  view: RoutedView
  activityId: number | null
}

export const isRoutedView = (view: ViewKey): view is RoutedView => view in VIEW_ROUTES

export function viewToHash({ view, activityId }: { view: ViewKey; activityId?: number | null }): string {
  const route = VIEW_ROUTES[isRoutedView(view) ? view : 'home']
  return `#/${route}${activityId ? `/activity/${activityId}` : ''}`
}

/** Null when the text is no address of ours. */
export function hashToView(hash = ''): HashRoute | null {
  const read = /^#\/([a-z/-]*?)(?:\/activity\/(\d{1,15}))?\/?$/.exec(hash)
  if (!read) return null
  const route = read[1] || VIEW_ROUTES.home
  const view = (Object.keys(VIEW_ROUTES) as RoutedView[]).find((key) => VIEW_ROUTES[key] === route)
  if (!view) return null
  if (read[2] === undefined) return { view, activityId: null }
  const activityId = Number(read[2])
  return activityId > 0 ? { view, activityId } : null
}
