import type { TrainResultItem, TrainSet } from '@/lib/api/records'
import { medianOf, sumOf } from '@/lib/checks'
import { parseDurationSeconds } from '@/lib/durations'
import { momentMillis, type DateKey } from '@/lib/time'
import { decodePolyline } from '@/maps/polyline'
import { teamTrainSetIdOf } from '../entries/plan-match'
import { formatEntryDate } from '../format'
import { normalizeSportType, type SportType } from '../workout/sport'
import { routeGeometry, routeOverlap, type RouteGeometry } from './route-geometry'

/**
 * Finds out who trained together: the same sport at the same time, on the same route or, if a route is missing, for the
 * same session of the team.
 */

const TOGETHER = {
  startGapMs: 900_000,
  /** The share of the longer activity that must overlap */
  timeShare: 0.5,
  routeShare: 0.5,
  /** If the same people go on within this time, it is still one group run. */
  pauseMs: 900_000,
  longestMs: 12 * 3_600_000,
  /** Two recordings by one runner count as the same run if they overlap by this share of the shorter one. */
  twiceShare: 0.5,
}

export interface GroupRunMember {
  userId: number
  /** Each activity once, the longest distance first */
  activities: TrainResultItem[]
  distanceKm: number | null
  movingSeconds: number | null
  /** For runs only */
  paceSecondsPerKm: number | null
}

export interface GroupRun {
  key: string
  /** All recordings, including those of second devices */
  activityIds: readonly number[]
  activityType: SportType
  startMs: number
  date: DateKey
  clock: string
  /** The longest distance first */
  members: GroupRunMember[]
  /** Of the members' routes, the one that overlaps most with the others; null if none overlap */
  routePolyline: string | null
  teamPlan: { id: number; name: string | null } | null
  typicalDistanceKm: number | null
}

// ---- One activity ----

interface Candidate {
  item: TrainResultItem
  id: number
  userId: number
  sport: SportType
  /** NaN, like `end`, if only the day is known */
  start: number
  end: number
  planId: number | null
  /** Decoded only if somebody else trained at the same time */
  route: () => RouteGeometry | null
}

const firstPositive = (...values: (number | null | undefined)[]) =>
  values.find((value) => typeof value === 'number' && value > 0) ?? 0

function candidateOf(item: TrainResultItem): Candidate[] {
  const { trainResult, summary } = item
  const { id, userId, date, visibility, nativeMetricsJson, activityType, manualDurationSeconds } = trainResult
  if (!id || !userId || visibility === 'PRIVATE') return []
  const isTimed =
    nativeMetricsJson?.datePrecision !== 'DATE_ONLY' && /^\d{4}-\d\d-\d\d[T ]\d\d:\d\d/.test(date ?? '')
  const start = isTimed ? momentMillis(date) : NaN
  const length =
    1000 *
    firstPositive(
      parseDurationSeconds(summary?.totalTime),
      parseDurationSeconds(summary?.exerciseTime),
      manualDurationSeconds,
    )
  let route: RouteGeometry | null | undefined
  return [
    {
      item,
      id,
      userId,
      sport: normalizeSportType(activityType),
      start,
      end: start + length,
      planId: teamTrainSetIdOf(trainResult),
      route() {
        if (route === undefined) route = routeGeometry(decodePolyline(summary?.routePolyline))
        return route
      },
    },
  ]
}

const lengthOf = ({ start, end }: Candidate) => end - start
const hasTime = (candidate: Candidate) => lengthOf(candidate) > 0 && lengthOf(candidate) <= TOGETHER.longestMs
const overlapOf = (one: Candidate, other: Candidate) =>
  Math.min(one.end, other.end) - Math.max(one.start, other.start)
const kilometresOf = ({ summary }: TrainResultItem) => firstPositive(summary?.distance)

// ---- Who was with whom ----

/**
 * The other runners who were there, by index, with the shared part of the route; 0 if only the team's session connects
 * them
 */
type Mates = Map<number, number>

/** Null if the two weren't together. If both routes are known, the session doesn't count. */
function sharedBy(one: Candidate, other: Candidate): number | null {
  if (one.userId === other.userId || one.sport !== other.sport) return null
  const overlap = overlapOf(one, other)
  if (overlap <= 0 || overlap < TOGETHER.timeShare * Math.max(lengthOf(one), lengthOf(other))) return null
  const [route, otherRoute] = [one.route(), other.route()]
  if (!route || !otherRoute) return one.planId && one.planId === other.planId ? 0 : null
  const share = routeOverlap(route, otherRoute)
  return share >= TOGETHER.routeShare ? share : null
}

function matesOf(candidates: readonly Candidate[]): Mates[] {
  const mates = candidates.map((): Mates => new Map())
  for (const [at, one] of candidates.entries()) {
    for (let next = at + 1; next < candidates.length; next += 1) {
      const other = candidates[next]!
      if (other.start - one.start > TOGETHER.startGapMs) break
      const share = sharedBy(one, other)
      if (share === null) continue
      mates[at]!.set(next, share)
      mates[next]!.set(at, share)
    }
  }
  return mates
}

const sumOfShares = (mates: Mates) => sumOf([...mates.values()])

/**
 * Everybody in a group was with everybody else. Each group begins with somebody whose route is known, if there is one,
 * preferably the one who was with most others.
 */
function groupsOf(candidates: readonly Candidate[], mates: readonly Mates[]): number[][] {
  const accompanied = [...candidates.keys()].filter((at) => mates[at]!.size)
  const order = accompanied.sort(
    (one, other) =>
      Number(Boolean(candidates[other]!.route())) - Number(Boolean(candidates[one]!.route())) ||
      mates[other]!.size - mates[one]!.size ||
      sumOfShares(mates[other]!) - sumOfShares(mates[one]!) ||
      lengthOf(candidates[other]!) - lengthOf(candidates[one]!) ||
      one - other,
  )
  const taken = new Set<number>()
  const groups: number[][] = []
  for (const seed of order) {
    if (taken.has(seed)) continue
    const group = [seed]
    const company = [...mates[seed]!]
      .filter(([at]) => !taken.has(at))
      .sort(
        ([one, share], [other, otherShare]) =>
          otherShare - share || mates[other]!.size - mates[one]!.size || one - other,
      )
    for (const [at] of company) if (group.every((member) => mates[at]!.has(member))) group.push(at)
    if (group.length < 2) continue
    for (const at of group) taken.add(at)
    groups.push(group)
  }
  return groups
}

const isRecordedTwice = (one: Candidate, other: Candidate) =>
  overlapOf(one, other) > 0 &&
  overlapOf(one, other) >= TOGETHER.twiceShare * Math.min(lengthOf(one), lengthOf(other))

/**
 * Recordings of the same member never match each other, so a second device's is added to the group of the first one.
 */
function withSecondDevices(groups: readonly number[][], candidates: readonly Candidate[]): Candidate[][] {
  const taken = new Set(groups.flat())
  const free = new Map<number, Candidate[]>()
  for (const [at, candidate] of candidates.entries()) {
    if (!taken.has(at)) free.set(candidate.userId, [...(free.get(candidate.userId) ?? []), candidate])
  }
  return groups.map((group) => {
    const found = group.map((at) => candidates[at]!)
    const again = found.flatMap((first) =>
      (free.get(first.userId) ?? []).filter(
        (other) => other.sport === first.sport && isRecordedTwice(first, other),
      ),
    )
    return [...found, ...again]
  })
}

/** Joins groups of the same people who went on within a quarter of an hour. */
function joinPieces(groups: readonly Candidate[][]): Candidate[][] {
  const startOf = (group: readonly Candidate[]) => Math.min(...group.map(({ start }) => start))
  const endOf = (group: readonly Candidate[]) => Math.max(...group.map(({ end }) => end))
  const crewOf = (group: readonly Candidate[]) =>
    [group[0]!.sport, ...new Set(group.map(({ userId }) => userId).sort((one, other) => one - other))].join()
  const last = new Map<string, Candidate[]>()
  const joined: Candidate[][] = []
  for (const group of [...groups].sort((one, other) => startOf(one) - startOf(other))) {
    const before = last.get(crewOf(group))
    if (before && startOf(group) - endOf(before) <= TOGETHER.pauseMs) {
      before.push(...group)
      continue
    }
    const next = [...group]
    last.set(crewOf(group), next)
    joined.push(next)
  }
  return joined
}

// ---- Summaries ----

function memberOf(userId: number, recordings: readonly Candidate[]): GroupRunMember {
  const { sport } = recordings[0]!
  const kept: Candidate[] = []
  for (const recording of [...recordings].sort(
    (one, other) => one.start - other.start || one.id - other.id,
  )) {
    const same = kept.findIndex((earlier) => isRecordedTwice(earlier, recording))
    if (same < 0) kept.push(recording)
    else if (kilometresOf(recording.item) > kilometresOf(kept[same]!.item)) kept[same] = recording
  }
  const activities = kept
    .map(({ item }) => item)
    .sort((one, other) => kilometresOf(other) - kilometresOf(one))
  const distanceKm = sumOf(activities.map(kilometresOf)) || null
  const moving = ({ summary }: TrainResultItem) =>
    firstPositive(parseDurationSeconds(summary?.exerciseTime), parseDurationSeconds(summary?.totalTime))
  const movingSeconds = sumOf(activities.map(moving)) || null
  const paceSecondsPerKm = sport === 'RUN' && distanceKm && movingSeconds ? movingSeconds / distanceKm : null
  return { userId, activities, distanceKm, movingSeconds, paceSecondsPerKm }
}

const membersOf = (recordings: readonly Candidate[]): GroupRunMember[] =>
  [...new Set(recordings.map(({ userId }) => userId))]
    .map((userId) =>
      memberOf(
        userId,
        recordings.filter((recording) => recording.userId === userId),
      ),
    )
    .sort((one, other) => (other.distanceKm ?? -1) - (one.distanceKm ?? -1) || one.userId - other.userId)

/** The team's session that more than half of the members did */
function teamPlanOf(members: readonly GroupRunMember[], plans: readonly TrainSet[]): GroupRun['teamPlan'] {
  const isFor = ({ id }: TrainSet, { activities }: GroupRunMember) =>
    activities.some(({ trainResult }) => teamTrainSetIdOf(trainResult) === id)
  const plan = plans.find((one) => 2 * members.filter((member) => isFor(one, member)).length > members.length)
  return plan ? { id: plan.id, name: plan.details?.name?.trim() || null } : null
}

function summarize(
  group: readonly Candidate[],
  typical: string | null,
  plans: readonly TrainSet[],
): GroupRun {
  const first = group.reduce((one, other) => (other.start < one.start ? other : one))
  const { sport, start } = first
  const members = membersOf(group)
  const activityIds = group.map(({ id }) => id).sort((one, other) => one - other)
  const { date } = first.item.trainResult
  return {
    key: activityIds.join('-'),
    activityIds,
    activityType: sport,
    startMs: start,
    date: date.slice(0, 10),
    clock: date.slice(11, 16),
    members,
    routePolyline: typical,
    teamPlan: teamPlanOf(members, plans),
    typicalDistanceKm: medianOf(members.flatMap(({ distanceKm }) => distanceKm ?? [])),
  }
}

/** The route in the group that the others share most; of two equal ones, that of the longer recording */
function typicalRoute(group: readonly number[], candidates: readonly Candidate[], mates: readonly Mates[]) {
  let [best, found]: [number, Candidate | null] = [0, null]
  for (const at of group) {
    const score = sumOf(group.map((other) => mates[at]!.get(other) ?? 0))
    const candidate = candidates[at]!
    const isAsGood = found && Math.abs(score - best) <= 1e-9 && lengthOf(candidate) > lengthOf(found)
    if (score > best + 1e-9 || isAsGood) [best, found] = [score, candidate]
  }
  return found?.item.summary?.routePolyline ?? null
}

/** Splits the list at each gap of more than `pauseMs` without activities, because no group run spans it. */
function periodsOf(items: readonly TrainResultItem[]): Candidate[][] {
  const periods: Candidate[][] = []
  let end = -Infinity
  const candidates = items.flatMap(candidateOf).filter(hasTime)
  for (const candidate of candidates.sort((one, other) => one.start - other.start || one.id - other.id)) {
    if (candidate.start - end > TOGETHER.pauseMs) periods.push([])
    periods.at(-1)!.push(candidate)
    end = Math.max(end, candidate.end)
  }
  return periods.reverse()
}

function groupRunsIn(candidates: readonly Candidate[], plans: readonly TrainSet[]): GroupRun[] {
  const mates = matesOf(candidates)
  const groups = groupsOf(candidates, mates)
  const routes = new Map(
    groups.map((group) => [candidates[group[0]!]!, typicalRoute(group, candidates, mates)] as const),
  )
  return joinPieces(withSecondDevices(groups, candidates))
    .map((group) => summarize(group, group.map((one) => routes.get(one)).find(Boolean) ?? null, plans))
    .sort((one, other) => other.startMs - one.startMs)
}

/** The latest first. `plans` only tell which of the team's sessions a group did. */
export const detectGroupRuns = (
  items: readonly TrainResultItem[],
  plans: readonly TrainSet[] = [],
): GroupRun[] => [...groupRunsInSteps(items, plans)].flat()

/** The same in steps, so that the page stays responsive while weeks are searched */
export function* groupRunsInSteps(items: readonly TrainResultItem[], plans: readonly TrainSet[]) {
  for (const period of periodsOf(items)) yield groupRunsIn(period, plans)
}

export const groupRunWith = (runs: readonly GroupRun[], activityId: number): GroupRun | null =>
  runs.find(({ activityIds }) => activityIds.includes(activityId)) ?? null

/**
 * The members who trained for one session of the team, at any time, the farthest first. Private activities are left
 * out.
 */
export const sessionParticipantsOf = (done: readonly TrainResultItem[]): GroupRunMember[] =>
  membersOf(done.flatMap(candidateOf))

// ---- Texts ----

const PARTS_OF_DAY: readonly [until: number, word: string][] = [
  [5, '凌晨'],
  [9, '早上'],
  [11, '上午'],
  [13, '中午'],
  [17, '下午'],
  [19, '傍晚'],
  [24, '晚上'],
]
const TOGETHER_WORDS: Partial<Record<SportType, string>> = { RUN: '一起跑', RIDE: '一起骑', SWIM: '一起游' }

/** 早上一起跑, or the session's name */
export function groupRunTitle({ teamPlan, clock, activityType }: GroupRun): string {
  if (teamPlan?.name) return teamPlan.name
  const part = PARTS_OF_DAY.find(([until]) => Number(clock.slice(0, 2)) < until)
  return `${part?.[1] ?? ''}${TOGETHER_WORDS[activityType] ?? '一起练'}`
}

/** 3月7日 周六 07:05 */
export const groupRunTime = ({ date, clock }: GroupRun): string => `${formatEntryDate(date)} ${clock}`
