import { get, post, remove, upload } from '../requests/requests'
import { readList, readRecord } from './forms'

/** Most cache keys about routes and places begin with it, also for a team's routes. */
export const ROUTES_KEY = 'routes'

/** What the coach says about a route, places or a race course; STALE once it is outdated, for instance by newer runs */
export interface RouteAnalysis<Result> {
  status: 'NONE' | 'FRESH' | 'STALE'
  createdAt?: string | null
  result?: Result | null
}

// ---- Routes that the runner uses again and again ----

export interface CommonRoute {
  key?: string | null
  name: string
  distanceKm?: number | null
  gainM?: number | null
  loop?: boolean
  /** A running track */
  track?: boolean
  runs: number
  lastRunAt?: string | null
  bestPaceSecPerKm?: number | null
  polyline?: string | null
}

export interface RouteRun {
  trainResultId: number
  startedAt: string
  distanceKm?: number | null
  paceSecPerKm?: number | null
  avgBpm?: number | null
  beatsPerKm?: number | null
  easy?: boolean
}

export interface RouteDetail {
  route: CommonRoute
  /** Oldest first */
  runs: RouteRun[]
  ai: RouteAnalysis<{ headline: string; observations: string[]; caveat?: string | null }>
}

// ---- Places to train at ----

export type RoutePurpose = 'INTERVAL' | 'TEMPO' | 'HILL' | 'LONG' | 'EASY'
export type RoutePieceKind = 'CLIMB' | 'FLAT' | 'TRACK' | 'ROUTE' | 'SEGMENT'

export interface TrainingSpot {
  id: string
  name: string
  kind: RoutePieceKind
  lengthM?: number | null
  avgGradePct?: number | null
  gainM?: number | null
  stopsPerKm?: number | null
  slowerThanFlatSecPerKm?: number | null
  timesRun: number
  paceSecPerKm?: number | null
  polyline?: string | null
}

export interface SpotsOverview {
  spots: TrainingSpot[]
  ai: RouteAnalysis<{
    summary: string
    /** A kind of place that the runner doesn't have */
    missing?: string | null
    spots: { id: string; suits: RoutePurpose[]; reason: string }[]
  }>
  runsLooked: number
  runsWithElevation: number
}

/** The places that the coach suggests for a planned session */
export interface SessionPlace {
  picks: { id: string; name: string; kind: RoutePieceKind; polyline?: string | null }[]
  ai: RouteAnalysis<{ picks: { id: string; why: string }[]; note?: string | null }>
}

// ---- Race courses ----

export interface CourseSection {
  index: number
  kind: 'UP' | 'DOWN' | 'FLAT'
  fromKm: number
  toKm: number
  avgGradePct: number
  gainM: number
  /** A similar climb on which the runner trains */
  similarSpot?: Pick<TrainingSpot, 'name' | 'slowerThanFlatSecPerKm'> | null
}

export interface RaceCourse {
  id: number
  raceName: string
  distanceKm: number
  gainM: number
  lossM: number
  polyline: string
  profile: [km: number, metres: number][]
  sections: CourseSection[]
  ai: RouteAnalysis<{
    overview: string
    prepare?: string | null
    sections: { index: number; advice: string }[]
  }>
}

// ---- A team's routes ----

export interface TeamRoute {
  name: string
  runs: number
  runners: number
  usualHour?: number | null
  gainM?: number | null
  /** Both ends of the run are left out, because somebody may live there. */
  polyline: string
}

/** Where the team ran this week */
export interface TeamFootprints {
  available: boolean
  runners: number
  runs: number
  totalKm: number
  places: string[]
  lines: string[]
}

/** One of the runs that are drawn over each other */
export interface OverlaidRun {
  trainResultId: number
  /** The runner's name */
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
  /** How many runs were left out */
  hidden?: number | null
}

/** The coach's analysis takes time. */
const ANALYSIS = { timeout: 90_000 }

const ROUTE = { runs: [], ai: { result: { observations: [] } } } as const
const SPOTS = { spots: [], ai: { result: { spots: [{ suits: [] }] } } } as const
const PLACE = { picks: [], ai: { result: { picks: [] } } } as const
const COURSE = { profile: [], sections: [], ai: { result: { sections: [] } } } as const

const ownRoute = (key: string) => `/routes/mine/${encodeURIComponent(key)}`

function courseForm(file: File, raceName?: string) {
  const form = new FormData()
  form.append('file', file)
  if (raceName) form.append('raceName', raceName)
  return form
}

export const routesApi = {
  myRoutes: () => readList<CommonRoute>(get('/routes/mine')),
  routeDetail: (key: string) => readRecord<RouteDetail>(get(ownRoute(key)), ROUTE),
  analyzeRoute: (key: string) =>
    readRecord<RouteDetail>(post(`${ownRoute(key)}/analyze`, undefined, ANALYSIS), ROUTE),
  spots: () => readRecord<SpotsOverview>(get('/routes/spots'), SPOTS),
  analyzeSpots: () => readRecord<SpotsOverview>(post('/routes/spots/analyze', undefined, ANALYSIS), SPOTS),
  sessionPlace: (trainSetId: number) =>
    readRecord<SessionPlace>(get(`/routes/sessions/${trainSetId}`), PLACE),
  suggestSessionPlace: (trainSetId: number) =>
    readRecord<SessionPlace>(post(`/routes/sessions/${trainSetId}/suggest`, undefined, ANALYSIS), PLACE),
  raceCourses: () => readList<RaceCourse>(get('/routes/race-courses'), COURSE),
  importRaceCourse: (file: File, raceName?: string) =>
    readRecord<RaceCourse>(upload('/routes/race-courses', courseForm(file, raceName)), COURSE),
  deleteRaceCourse: (courseId: number) => remove(`/routes/race-courses/${courseId}`),
  analyzeRaceCourse: (courseId: number) =>
    readRecord<RaceCourse>(post(`/routes/race-courses/${courseId}/analyze`, undefined, ANALYSIS), COURSE),
  teamRoutes: (teamId: number) => readList<TeamRoute>(get(`/team/${teamId}/routes`)),
  footprints: (teamId: number) =>
    readRecord<TeamFootprints>(get(`/team/${teamId}/footprints`), { places: [], lines: [] }),
  overlay: (teamId: number, activityIds: readonly number[]) =>
    readRecord<RouteOverlay>(post(`/team/${teamId}/route-overlay`, { activityIds }), {
      runs: [{ points: [] }],
    }),
}
