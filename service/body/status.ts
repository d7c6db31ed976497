import type {
  BodyCheckin,
  BodyStatus,
  CheckinOverall,
  MemberStatus,
  OpenInjury,
  RunFeedback,
} from '../../src/lib/api/status.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { CHECKIN_OVERALL_OPTIONS, LONGEST_NOTE, PAIN_TREND_OPTIONS } from '../../src/body/status/checkin.ts'
import { worstInjury } from '../../src/training/body/injury.ts'
import { bindingsOf, healthSourcesOf } from '../devices/bindings.ts'
import { people, sampleId, todayOf } from '../people.ts'
import type { Team } from '../teams/teams.ts'
import { canSeeActivity, visibilityFor, type Visibility } from '../visibility/visibility.ts'
import { worldPart, type World } from '../world.ts'
import { dayOf, isRun, kilometresOf, type Activity } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'
import { feedbackOf } from '../training/feedback.ts'
import { addInjuryEvent, injuriesOf, injuryDays, injuryWithId, isPainScore } from './injuries.ts'
import { legLoad } from './leg-load.ts'
import { recoveryOf } from './recovery.ts'
import { staminaScores } from './stamina.ts'

/** How somebody's body is: what they said of it, and what their runs and nights tell. */

interface Checkin {
  overall: CheckinOverall
  at: string
  note: string | null
}

const HOUR = 3_600_000

/** The last word of each */
export const checkinOf = worldPart('body-checkins', (world) => {
  const ago = (hours: number) => new Date(world.now().getTime() - hours * HOUR).toISOString()
  return new Map<number, Checkin>([
    [sampleId.runner, { overall: 'GOOD', at: ago(26), note: '睡眠充足' }],
    [sampleId.veteran, { overall: 'TIRED', at: ago(130), note: null }],
    [sampleId.member, { overall: 'HURT', at: ago(20), note: '腿沉发酸' }],
  ])
})

/** Whoever has recovered since is no longer hurt, whatever was said before. */
export function lastWordOf(world: World, userId: number): Checkin | null {
  const said = checkinOf(world).get(userId) ?? null
  if (said?.overall !== 'HURT') return said
  const injuries = injuriesOf(world, userId)
  const hasHealed = injuries
    .flatMap(({ events }) => events)
    .some(({ toStatus, createdAt }) => toStatus === 'RECOVERED' && createdAt! > said.at)
  return hasHealed && injuries.every(({ status }) => status === 'RECOVERED') ? null : said
}

const openInjuriesOf = (world: World, userId: number): OpenInjury[] =>
  injuriesOf(world, userId).flatMap((injury) => {
    const { id, bodySite, status, painScore, events } = injury
    if (status === 'RECOVERED') return []
    const trend = events.filter(({ kind }) => kind === 'CHECKIN').at(-1)?.trend
    return [{ id, bodySite, status, painScore, trend, days: injuryDays(world, injury) }]
  })

const FEEDBACK_DAYS = 14

/** What was told of the runs, and the latest even when nothing was */
function recentRunsOf(world: World, runs: readonly Activity[]): RunFeedback[] {
  return runs.flatMap(({ item: { trainResult, summary } }, place) => {
    const told = feedbackOf(world).get(trainResult.id)
    if (!told && place) return []
    return [
      {
        completionFeeling: null,
        perceivedEffort: null,
        painPresent: null,
        painSeverity: null,
        ...told,
        painLocations: told?.painLocations ?? [],
        illnessPresent: told?.illnessPresent ?? false,
        trainResultId: trainResult.id,
        date: trainResult.date,
        activityName: trainResult.name ?? '',
        distanceKm: summary?.distance ?? null,
      },
    ]
  })
}

export const bodyStatusOf = (world: World, userId: number): BodyStatus =>
  bodySeen(world, userId, visibilityFor(world, userId, userId))

/** Null for who sees nothing of it; with `teams` only through these */
export function sharedBodyOf(
  world: World,
  viewerId: number,
  userId: number,
  teams?: readonly Team[],
): BodyStatus | null {
  const visibility = visibilityFor(world, viewerId, userId, teams)
  return visibility.body ? bodySeen(world, userId, visibility) : null
}

function bodySeen(world: World, userId: number, visibility: Visibility): BodyStatus {
  const { activities } = diaryOf(world, userId)
  const seen = activities.filter((activity) => canSeeActivity(visibility, activity))
  const today = todayOf(world, userId)
  const runs = seen.filter(isRun).reverse()
  const since = (day: string) => runs.filter((run) => dayOf(run) >= day)
  const thisWeek = since(mondayOf(today))
  const [stamina] = visibility.stamina ? staminaScores(world, userId, { from: today, to: today, today }) : []
  const { recovery, signals } = recoveryOf(world, userId)
  const missingWearable = recovery.every(({ latestDate }) => (latestDate ?? '') < shiftDateKey(today, -3))
  const injuries = openInjuriesOf(world, userId)
  const legs = legLoad(activities, today)
  const status: MemberStatus = {
    name: people(world).get(userId)!.nickname,
    stamina: stamina?.score ?? null,
    injuries,
    checkin: lastWordOf(world, userId),
    recentRuns: recentRunsOf(world, since(shiftDateKey(today, -FEEDBACK_DAYS))),
    lastActivityAt: seen.at(-1)?.item.trainResult.date ?? null,
    weekRuns: thisWeek.length,
    weekKm: sumOf(thisWeek.map(kilometresOf)),
  }
  const ledgerSummary = `${stamina?.ledgerSummary}${missingWearable ? '，缺穿戴观测（仅扩把握带）' : ''}`
  return {
    status,
    // The ledger names runs and the last night's sleep.
    readiness: stamina
      ? { ...stamina, missingWearable, ledgerSummary: visibility.isOwn ? ledgerSummary : null }
      : null,
    mechanical: legs && {
      ...legs,
      // They tell of single runs.
      drivers: legLoad(seen, today)?.drivers ?? [],
      painAccessGranted: visibility.injuries,
      painLinkage: visibility.injuries ? painLinkageOf(injuries) : null,
    },
    deviceSync: visibility.isOwn ? healthSourcesOf(bindingsOf(world, userId)) : [],
    // Nobody reads a single night out of the summary.
    recovery: visibility.nights
      ? recovery
      : recovery.map(({ latest: _, low: _low, high: _high, ...metric }) => metric),
    signals: visibility.nights ? signals : signals.map((signal) => ({ ...signal, evidence: [] })),
    recoveryFailed: false,
  }
}

function painLinkageOf(injuries: readonly OpenInjury[]) {
  const worst = worstInjury(injuries)
  if (!worst) return null
  return {
    siteLabel: worst.bodySite,
    cluster: 'LEG',
    alertLevel: 'WATCH',
    summary: '这几天的跑量也压在这里',
  }
}

// ---- Telling how one is ----

function checkinFault({ overall, note, injuries }: BodyCheckin, ownIds: readonly number[]): string | null {
  if (!CHECKIN_OVERALL_OPTIONS.some(({ value }) => value === overall)) return 'status-overall-invalid'
  if ((note ?? '').length > LONGEST_NOTE) return 'status-note-too-long'
  for (const { injuryId, painScore, trend } of injuries) {
    if (!ownIds.includes(injuryId)) return 'injury-not-found'
    if (!isPainScore(painScore)) return 'status-pain-invalid'
    if (trend && !PAIN_TREND_OPTIONS.some(({ value }) => value === trend)) return 'status-trend-invalid'
  }
  return null
}

/** Null when it is told, else why not */
export function saveCheckin(world: World, userId: number, checkin: BodyCheckin): string | null {
  const { overall, note, injuries } = checkin
  const ownIds = openInjuriesOf(world, userId).map(({ id }) => id)
  const fault = checkinFault(checkin, ownIds)
  if (fault) return fault
  for (const { injuryId, painScore, trend } of injuries) {
    const injury = injuryWithId(world, injuryId)!
    injury.painScore = painScore ?? injury.painScore
    addInjuryEvent(world, injury, { kind: 'CHECKIN', painScore, trend, authorId: userId })
  }
  checkinOf(world).set(userId, { overall, note, at: world.now().toISOString() })
  return null
}
