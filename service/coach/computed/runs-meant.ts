import { normalizeSportType } from '../../../src/training/workout/sport.ts'
import { shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import type { BestEffortsData } from '../../../src/lib/api/schedule.ts'
import type { ParsedQuestion, RunKind, Sport } from '../../figures/parsed-question.ts'
import { activitiesOf, runOf, type Glance, type Run } from '../../figures/glance.ts'
import type { Period } from '../../figures/periods.ts'
import { IS_OF_KIND } from '../../figures/which-run.ts'
import { people } from '../../people.ts'
import { bestEffortsOf } from '../../profile/best-efforts.ts'
import { dayOf, type Activity } from '../../runs/activity.ts'
import { canSeeActivity } from '../../visibility/visibility.ts'
import { visibleToAll } from '../../visibility/to-coach.ts'
import { teams } from '../../teams/teams.ts'
import { diaryOf } from '../../training/diary.ts'

/** Finds the records that a question is about. */

export interface RequestedRecords {
  glance: Glance
  userId: number
  /** The teammate's or friend's name; empty for the runner who asks */
  name: string
  /** Only those that the coach may use in this answer */
  activities: readonly Activity[]
}

export const ownRecords = (glance: Glance): RequestedRecords => ({
  glance,
  userId: glance.userId,
  name: '',
  activities: activitiesOf(glance),
})

/** What the coach may use of somebody: what the runner who asks and all other readers may see */
export const visibleIn = ({ world, userId, readers }: Glance, id: number) =>
  visibleToAll(
    world,
    [userId, ...(readers?.userIds ?? [])],
    id,
    readers?.teamId ? teams(world).filter((team) => team.id === readers.teamId) : undefined,
  )

/** A teammate's or friend's. In front of others, also the runner's own, as these see them. */
export function sharedRecords(glance: Glance, id: number): RequestedRecords {
  const { world, now } = glance
  const visibility = visibleIn(glance, id)
  const activities = diaryOf(world, id).activities.filter(
    (one) => canSeeActivity(visibility, one) && Date.parse(one.item.trainResult.date) <= now.getTime(),
  )
  return { glance, userId: id, name: people(world).get(id)!.nickname, activities }
}

/** Somebody's best times; none unless they share these and all activities that aren't private */
export function sharedBests(glance: Glance, id: number): BestEffortsData['distances'] {
  const { bestEfforts, training } = visibleIn(glance, id)
  if (!bestEfforts || training !== 'FULL') return []
  return bestEffortsOf(glance.world, id, glance.today, sharedRecords(glance, id).activities).distances
}

export const KIND_NAMES: Record<RunKind, string> = {
  race: '比赛',
  trail: '越野',
  reps: '间歇',
  long: '长距离',
  easy: '轻松跑',
  tempo: '节奏跑',
  hills: '坡跑',
  hard: '强度课',
}
export const SPORT_NAMES: Record<Sport, [did: string, name: string]> = {
  RUN: ['跑', '跑步'],
  RIDE: ['骑', '骑车'],
  SWIM: ['游', '游泳'],
  WALK: ['走', '走路'],
  STRENGTH: ['练', '力量'],
}
export const sportOf = ({ sport }: ParsedQuestion): Sport => sport ?? 'RUN'

type Span = Pick<Period, 'from' | 'to'>

/** The periods in the question that have begun */
export const requestedPeriodsOf = ({ glance }: RequestedRecords): Period[] =>
  glance.parsed.past.filter(({ from }) => from <= glance.today)

export const isWithinPeriod =
  ({ from, to }: Span) =>
  (day: DateKey) =>
    day >= from && day <= to

/** The last `days` days, including today, for questions that name no period */
export const recentPeriod = ({ today }: Glance, days: number, name: string): Period => ({
  from: shiftDateKey(today, 1 - days),
  to: today,
  name,
  of: 'days',
})

/** A run may differ from the requested distance by this share, or fall short of 10 公里以上 by half this share. */
const NEAR = 0.05

function isAsLong({ entry }: Run, { km, isAtLeast }: ParsedQuestion): boolean {
  const ran = entry.distanceKm ?? 0
  return !km || (isAtLeast ? ran >= km * (1 - NEAR / 2) : Math.abs(ran / km - 1) < NEAR)
}

/** Oldest first */
export function requestedRuns(
  records: RequestedRecords,
  span: Span | undefined = requestedPeriodsOf(records)[0],
): Run[] {
  const { parsed } = records.glance
  const sport = sportOf(parsed)
  return records.activities
    .filter((one) => !span || isWithinPeriod(span)(dayOf(one)))
    .filter(({ item }) => normalizeSportType(item.trainResult.activityType) === sport)
    .map(runOf)
    .filter((run) => sport !== 'RUN' || !parsed.kind || IS_OF_KIND[parsed.kind](run))
    .filter((run) => isAsLong(run, parsed))
}
