import { post } from '../requests/requests'

/** One recording among those that lie over each other */
export interface OverlaidRun {
  trainResultId: number
  /** Whose it is */
  name: string
  /** The runner's training group */
  groupId?: number | null
  groupName?: string | null
  points: [latitude: number, longitude: number][]
  /** Seconds of each whole kilometre */
  kmPaces?: (number | null)[] | null
}

export interface RouteOverlay {
  runs: OverlaidRun[]
  /** How many were left out */
  hidden?: number | null
}

export const routesApi = {
  overlay: (teamId: number, activityIds: readonly number[]) =>
    post<RouteOverlay>(`/team/${teamId}/route-overlay`, { activityIds }),
}
