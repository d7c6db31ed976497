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
import {
  CHECKIN_OVERALL_OPTIONS,
  MAX_NOTE_LENGTH,
  PAIN_TREND_OPTIONS,
} from '../../src/body/status/checkin.ts'
import { worstInjury } from '../../src/training/body/injury.ts'
import { bindingsOf, healthSourcesOf } from '../devices/bindings.ts'
import { people, sampleId, todayOf } from '../people.ts'
import type { Team } from '../teams/teams.ts'
import { canSeeActivity, visibilityFor, type Visibility } from '../visibility/visibility.ts'
import { worldPart, type World } from '../world.ts'
import { dayOf, isRun, kilometresOf, type Activity } from '../runs/activity.ts'
import { diaryOf } from '../training/diary.ts'
import { feedbackByActivity } from '../training/feedback.ts'
import { addInjuryEvent, injuriesOf, injuryDays, injuryWithId, isPainScore } from './injuries.ts'
import { legLoad } from './leg-load.ts'
import { recoveryOf } from './recovery.ts'
import { staminaScores } from './stamina.ts'

/** The state of somebody's body: their check-ins and injuries, and what follows from their runs and nights */

interface Checkin {
  overall: CheckinOverall
  at: string
  note: string | null
}

const HOUR = 3_600_000

/** Everybody's latest check-in */
export const checkinsByRunner = worldPart('body-checkins', (world) => {
  const ago = (hours: number) => new Date(world.now().getTime() - hours * HOUR).toISOString()
  return new Map<number, Checkin>([
    [sampleId.runner, { overall: 'GOOD', at: ago(26), note: '睡眠充足' }],
    [sampleId.veteran, { overall: 'TIRED', at: ago(130), note: null }],
    [sampleId.member, { overall: 'HURT', at: ago(20), note: '腿沉发酸' }],
  ])
})

/** The latest check-in. One that said HURT doesn't count if the last injury has healed since. */
export function latestCheckin(world: World, userId: number): Checkin | null {
  const said = checkinsByRunner(world).get(userId) ?? null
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

/**
 * Runs with feedback, and the latest run even without. Teammates get these records, too, and mustn't see the rest of
 * the feedback, such as its note.
 */
function recentRunsOf(world: World, runs: readonly Activity[]): RunFeedback[] {
  return runs.flatMap(({ item: { trainResult, summary } }, index) => {
    const feedback = feedbackByActivity(world).get(trainResult.id)
    if (!feedback && index) return []
    return [
      {
        completionFeeling: feedback?.completionFeeling ?? null,
        perceivedEffort: feedback?.perceivedEffort ?? null,
        painPresent: feedback?.painPresent ?? null,
        painSeverity: feedback?.painSeverity ?? null,
        painLocations: feedback?.painLocations ?? [],
        illnessPresent: feedback?.illnessPresent ?? false,
        trainResultId: trainResult.id,
        date: trainResult.date,
        activityName: trainResult.name ?? '',
        distanceKm: summary?.distance ?? null,
      },
    ]
  })
}

export const bodyStatusOf = (world: World, userId: number): BodyStatus =>
  visibleBody(world, userId, visibilityFor(world, userId, userId))

/** Null if the runner doesn't share their status with the viewer. With `teams`, only what they share there counts. */
export function sharedBodyOf(
  world: World,
  viewerId: number,
  userId: number,
  teams?: readonly Team[],
): BodyStatus | null {
  const visibility = visibilityFor(world, viewerId, userId, teams)
  return visibility.body ? visibleBody(world, userId, visibility) : null
}

/** What runners show others of themselves, such as on a status card: everything except private activities */
export const bodyForOthers = (world: World, userId: number): BodyStatus =>
  visibleBody(world, userId, { ...visibilityFor(world, userId, userId), isOwn: false })

function visibleBody(world: World, userId: number, visibility: Visibility): BodyStatus {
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
    checkin: latestCheckin(world, userId),
    recentRuns: recentRunsOf(world, since(shiftDateKey(today, -FEEDBACK_DAYS))),
    lastActivityAt: seen.at(-1)?.item.trainResult.date ?? null,
    weekRuns: thisWeek.length,
    weekKm: sumOf(thisWeek.map(kilometresOf)),
  }
  const ledgerSummary = `${stamina?.ledgerSummary}${missingWearable ? '，缺穿戴观测（仅扩把握带）' : ''}`
  return {
    status,
    // The ledger names runs and last night's sleep, so only the runner gets it.
    readiness: stamina
      ? { ...stamina, missingWearable, ledgerSummary: visibility.isOwn ? ledgerSummary : null }
      : null,
    mechanical: legs && {
      ...legs,
      // Drivers reveal single runs, so they are only based on those that the viewer may see.
      drivers: legLoad(seen, today)?.drivers ?? [],
      painAccessGranted: visibility.injuries,
      painLinkage: visibility.injuries ? painLinkageOf(injuries) : null,
    },
    deviceSync: visibility.isOwn ? healthSourcesOf(bindingsOf(world, userId)) : [],
    // Viewers who may not see single nights don't get the figures that would reveal them.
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

// ---- Check-ins ----

function checkinFault({ overall, note, injuries }: BodyCheckin, ownIds: readonly number[]): string | null {
  if (!CHECKIN_OVERALL_OPTIONS.some(({ value }) => value === overall)) return 'status-overall-invalid'
  if ((note ?? '').length > MAX_NOTE_LENGTH) return 'status-note-too-long'
  for (const { injuryId, painScore, trend } of injuries) {
    if (!ownIds.includes(injuryId)) return 'injury-not-found'
    if (!isPainScore(painScore)) return 'status-pain-invalid'
    if (trend && !PAIN_TREND_OPTIONS.some(({ value }) => value === trend)) return 'status-trend-invalid'
  }
  return null
}

/** Returns an error code, or null once it is saved. */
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
  checkinsByRunner(world).set(userId, { overall, note, at: world.now().toISOString() })
  return null
}
