/*
 * Turns the data of routes, climbs and segments into short Chinese texts and colours. The coach's
 * view of a place is looked up in one function, and the colour of the place follows from the first
 * purpose found there. The other texts are built from the fields of a single row or place. Missing
 * values are left out, or replaced by a dash or a phrase that says so, and no function throws for
 * them.
 */
import type {
  CourseSection,
  RoutePieceKind,
  RoutePurpose,
  SpotsOverview,
  TrainingSpot,
} from '@/lib/api/routes'
import type { SegmentFitnessRow } from '@/lib/api/segments'
import type { ErrorTexts } from '@/lib/requests/errors'
import { paceWithoutUnit } from '@/training/quantities'

/** Texts about routes and places */

/** What a place can be good for, in the order of the filters */
export const ROUTE_PURPOSES: readonly { key: RoutePurpose; label: string; color: string }[] = [
  { key: 'INTERVAL', label: '间歇', color: '#d9480f' },
  { key: 'TEMPO', label: '节奏跑', color: '#c2255c' },
  { key: 'HILL', label: '爬坡', color: '#7048e8' },
  { key: 'LONG', label: '长距离', color: '#1971c2' },
  { key: 'EASY', label: '轻松跑', color: '#2f9e44' },
]
const NEUTRAL_ROUTE_COLOR = '#868e96'

export const ROUTE_PIECE_KINDS: Readonly<Record<RoutePieceKind, string>> = {
  CLIMB: '坡',
  FLAT: '平直路段',
  TRACK: '田径场',
  ROUTE: '整条路',
  SEGMENT: '赛段',
}

export const ROUTE_ERROR_TEXTS: ErrorTexts = {
  'route-not-found': '未找到该路线',
  'route-not-enough-data': '该路线带心率记录不足 2 次',
  'route-ai-failed': 'Orv教练响应失败，请稍后重试',
  'ai-unavailable': 'Orv教练暂不可用，请稍后重试',
  'spots-not-enough-data': '近 90 天无户外轨迹跑步记录',
  'session-place-no-candidates': '暂无常跑地点，先让Orv教练分析常跑地',
  'train-set-not-found': '未找到该课程',
  'race-course-invalid': '无法读取赛道，请更换 GPX 重试',
  'race-course-name-invalid': '赛事名限 1–120 字',
  'race-course-too-many': '赛道上限 5 份，请先删除',
  'race-course-not-found': '未找到该赛道',
  'overlay-invalid': '该次约跑无法叠图',
  'team-not-found': '已不在该团队内',
}

type MaybeNumber = number | null | undefined
/**
 * Number.isFinite doesn't convert its argument, so null, undefined and NaN are all unknown while 0
 * is known. A plain truth test would lose the 0.
 */
const isKnown = (value: MaybeNumber): value is number => Number.isFinite(value)

// ---- Places to train at ----

/** What the place is good for and why, according to the coach */
export function routeSuitability(overview: SpotsOverview | null | undefined, spotId: string) {
  // While there is no overview or no result yet, nothing is found, and the caller gets no purposes
  // and an empty reason. Purposes keep the order in which the coach gives them, and a key that
  // isn't in the table is dropped.
  const found = overview?.ai.result?.spots.find(({ id }) => id === spotId)
  return {
    purposes: (found?.suits ?? []).flatMap((suit) => ROUTE_PURPOSES.find(({ key }) => key === suit) ?? []),
    reason: found?.reason ?? '',
  }
}

/**
 * Depends on the order of the purposes: the first one decides the colour, and a place without any
 * is grey.
 */
export const spotRouteColor = (overview: SpotsOverview | null | undefined, spotId: string): string =>
  routeSuitability(overview, spotId).purposes[0]?.color ?? NEUTRAL_ROUTE_COLOR

export function routeFactsTexts(spot: TrainingSpot): string[] {
  const { kind, lengthM, avgGradePct, gainM, stopsPerKm, slowerThanFlatSecPerKm: slower, timesRun } = spot
  const isClimb = kind === 'CLIMB'
  // A condition that fails leaves false, 0, null or undefined in the list instead of a text. The
  // order here is the order on the page: 12,240 metres give “12.2 公里” first, and the number of
  // runs comes last.
  const facts = [
    isKnown(lengthM) &&
      (lengthM < 1000 ? `${Math.round(lengthM)} 米` : `${(lengthM / 1000).toFixed(1)} 公里`),
    isClimb && isKnown(avgGradePct) && `坡度 ${avgGradePct}%`,
    (isClimb || kind === 'ROUTE') && gainM && `爬升 ${Math.round(gainM)} 米`,
    kind === 'ROUTE' &&
      isKnown(stopsPerKm) &&
      (stopsPerKm < 0.2 ? '几乎不用停' : `每公里停 ${stopsPerKm} 次`),
    isKnown(slower) && slower > 0 && `比平路每公里慢 ${Math.round(slower)} 秒`,
    `最近跑过 ${timesRun} 次`,
  ]
  // Removes what the failed conditions left behind; the type guard tells the compiler that only
  // strings remain.
  return facts.filter((fact): fact is string => Boolean(fact))
}

/** Names a similar climb that the runner knows, or says that there is none. */
export function similarSpotText(spot: CourseSection['similarSpot']): string {
  if (!spot) return '最近训练里没有这么陡、这么长的坡'
  // A place where the runner was as fast as on the flat, or faster, gets no remark about time.
  const slower = spot.slowerThanFlatSecPerKm
  const known = isKnown(slower) && slower > 0 ? `，你在那里比平路每公里慢 ${Math.round(slower)} 秒` : ''
  return `和你跑过的「${spot.name}」差不多${known}`
}

// ---- The same route, then and now ----

const pace = (secondsPerKm: MaybeNumber) => paceWithoutUnit(secondsPerKm) || '—'

const SAME_PACE_SECONDS = 2

export function paceChangeVerdict({ enough, fasterSecondsPerKm: faster }: SegmentFitnessRow): {
  text: string
  tone: 'none' | 'flat' | 'up' | 'down'
} {
  if (!enough || !isKnown(faster)) return { text: '数据不够', tone: 'none' }
  // The limit is included, so 2 seconds either way are still “差不多”.
  if (Math.abs(faster) <= SAME_PACE_SECONDS) return { text: '差不多', tone: 'flat' }
  // Positive means faster now. The sign is turned for slower runs, so -5 reads “慢 5 秒”.
  return faster > 0 ? { text: `快 ${faster} 秒`, tone: 'up' } : { text: `慢 ${-faster} 秒`, tone: 'down' }
}

export function routeComparisonBasisText(row: SegmentFitnessRow): string {
  // The reason from the service comes first, and the count of passes stands in if it is empty.
  if (!row.enough) return row.reason || `路过 ${row.passes} 次`
  const basis = row.kind === 'STEADY' ? `心率 ${Math.round(row.referenceHeartRate!)} 左右` : '快跑那几组'
  return `${basis} · ${row.passes} 次`
}

export const paceChangeText = ({ enough, beforePaceSeconds, recentPaceSeconds }: SegmentFitnessRow): string =>
  enough ? `${pace(beforePaceSeconds)} → ${pace(recentPaceSeconds)}` : ''

// ---- When a route is usually run ----

export const usualStartHourText = (hour: MaybeNumber): string => (isKnown(hour) ? `一般 ${hour} 点跑` : '')
