/*
 * Sorts and searches the runner's common routes and writes the line below a route's name.
 */
import type { CommonRoute } from '@/lib/api/routes'
import { toDateKey } from '@/lib/time'
import { slashDateWithYear } from '@/training/format'

export type RouteOrder = 'runs' | 'recent' | 'fastest'
export const ROUTE_ORDERS: readonly { value: RouteOrder; label: string }[] = [
  { value: 'runs', label: '按次数' },
  { value: 'recent', label: '最近跑过' },
  { value: 'fastest', label: '最快' },
]

const BEFORE: Readonly<Record<RouteOrder, (one: CommonRoute, other: CommonRoute) => number>> = {
  runs: (one, other) => other.runs - one.runs,
  // A route without a last run counts as an empty text and comes last.
  recent: (one, other) => ((one.lastRunAt ?? '') < (other.lastRunAt ?? '') ? 1 : -1),
  // A missing pace or 0 counts as extremely slow, so such routes come last instead of first.
  fastest: (one, other) => (one.bestPaceSecPerKm || 1e9) - (other.bestPaceSecPerKm || 1e9),
}

/**
 * `filter` makes a new array, so sorting leaves the given one as it was. An empty search matches
 * every name.
 */
export const listRoutes = (routes: readonly CommonRoute[], order: RouteOrder, search: string) =>
  routes.filter(({ name }) => name.toLowerCase().includes(search.trim().toLowerCase())).sort(BEFORE[order])

export function routeSubline({ name, distanceKm, runs, lastRunAt, gainM }: CommonRoute): string {
  const last = lastRunAt
    ? `上次 ${slashDateWithYear(toDateKey(lastRunAt))}`
    : gainM && `爬升 ${Math.round(gainM)} 米`
  return [distanceKm && !name.includes('公里') && `${distanceKm} 公里`, `${runs} 次`, last]
    .filter(Boolean)
    .join(' · ')
}
