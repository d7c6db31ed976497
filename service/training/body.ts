/*
 * Gathers one person's state from the diary, check-ins, injuries, run feedback, stamina, recovery
 * and leg load into a single `BodyStatus`. `bodyStatusOf` builds the full answer, calculated anew
 * on each call. `sharedBodyOf` starts from that same answer and then blanks or trims fields
 * according to what `sightOf` grants the viewer. A new field in the full answer therefore reaches
 * teammates, too, unless it is overridden there.
 */
import type {
  BodyStatus,
  CheckinOverall,
  MemberStatus,
  OpenInjury,
  RunFeedback,
} from '../../src/lib/api/status.ts'
import { sumOf } from '../../src/lib/checks.ts'
import { mondayOf, shiftDateKey } from '../../src/lib/time.ts'
import { bindingsOf, healthSourcesOf } from '../devices/bindings.ts'
import { sightOf } from '../health-sharing.ts'
import { people, sampleId, todayOf } from '../people.ts'
import { worldPart, type World } from '../world.ts'
import { dayOf, isRun, kilometresOf, type Activity } from './activity.ts'
import { diaryOf } from './diary.ts'
import { feedbackOf } from './feedback.ts'
import { injuriesOf, injuryDays } from './injuries.ts'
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
  // Relative to the world's clock, so the sample check-ins keep their age whatever the date. If it
  // is 12:00 on 10 March, `ago(26)` is 10:00 on 9 March.
  const ago = (hours: number) => new Date(world.now().getTime() - hours * HOUR).toISOString()
  return new Map<number, Checkin>([
    [sampleId.runner, { overall: 'GOOD', at: ago(26), note: '睡眠充足' }],
    [sampleId.veteran, { overall: 'TIRED', at: ago(130), note: null }],
    [sampleId.member, { overall: 'HURT', at: ago(20), note: '腿沉发酸' }],
  ])
})

export const openInjuriesOf = (world: World, userId: number): OpenInjury[] =>
  injuriesOf(world, userId).flatMap((injury) => {
    const { id, bodySite, status, painScore, events } = injury
    if (status === 'RECOVERED') return []
    // Other kinds of events are passed over, so the trend is that of the last check-in in the
    // list, and undefined if there was none.
    const trend = events.filter(({ kind }) => kind === 'CHECKIN').at(-1)?.trend
    return [{ id, bodySite, status, painScore, trend, days: injuryDays(world, injury) }]
  })

const FEEDBACK_DAYS = 14

/** What was told of the runs, and the latest even when nothing was */
function recentRunsOf(world: World, runs: readonly Activity[]): RunFeedback[] {
  // Expects the newest run first: `place` 0 is the one that stays without feedback. In its entry,
  // the nulls come before `told` so that feedback overrides them, while the last fields come after
  // it and fill in what it lacks.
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

export function bodyStatusOf(world: World, userId: number): BodyStatus {
  const { activities } = diaryOf(world, userId)
  const today = todayOf(world, userId)
  // The diary is sorted from old to new, and `recentRunsOf` needs the reverse. `filter` has made a
  // new array, so reversing it in place doesn't disturb the diary.
  const runs = activities.filter(isRun).reverse()
  const since = (day: string) => runs.filter((run) => dayOf(run) >= day)
  const thisWeek = since(mondayOf(today))
  // Only today is asked for, so the first score is today's. Without one, the status gets a null
  // score and `readiness` stays empty.
  const [stamina] = staminaScores(world, userId, { from: today, to: today, today })
  const { recovery, signals } = recoveryOf(world, userId)
  // True only if no metric has a value from the last three days. On the 10th, a night dated the
  // 7th still counts as recent and one dated the 6th doesn't. A metric without a date becomes '',
  // which sorts before every date.
  const missingWearable = recovery.every(({ latestDate }) => (latestDate ?? '') < shiftDateKey(today, -3))

  const injuries = openInjuriesOf(world, userId)
  // Sorts a copy, because `injuries` itself goes into the status in its own order. An injury
  // without a pain score counts as 0, and among equals the earlier one in the list wins.
  const worst = [...injuries].sort((a, b) => (b.painScore ?? 0) - (a.painScore ?? 0))[0]
  const legs = legLoad(activities, today)
  // `lastActivityAt` looks at every activity, whereas the week's figures and the recent runs count
  // runs only. The person must exist in `people`, or reading the nickname throws.
  const status: MemberStatus = {
    name: people(world).get(userId)!.nickname,
    stamina: stamina?.score ?? null,
    injuries,
    checkin: checkinOf(world).get(userId) ?? null,
    recentRuns: recentRunsOf(world, since(shiftDateKey(today, -FEEDBACK_DAYS))),
    lastActivityAt: activities.at(-1)?.item.trainResult.date ?? null,
    weekRuns: thisWeek.length,
    weekKm: sumOf(thisWeek.map(kilometresOf)),
  }
  return {
    status,
    readiness: stamina && {
      ...stamina,
      missingWearable,
      ledgerSummary: `${stamina.ledgerSummary}${missingWearable ? '，缺穿戴观测（仅扩把握带）' : ''}`,
    },
    mechanical: legs && {
      ...legs,
      painAccessGranted: true,
      painLinkage: worst
        ? {
            siteLabel: worst.bodySite,
            cluster: 'LEG',
            alertLevel: 'WATCH',
            summary: '这几天的跑量也压在这里',
          }
        : null,
    },
    deviceSync: healthSourcesOf(bindingsOf(world, userId)),
    recovery,
    signals,
    recoveryFailed: false,
  }
}

/** The same as a teammate sees it; null for who sees nothing. */
export function sharedBodyOf(world: World, viewerId: number, userId: number): BodyStatus | null {
  const sight = sightOf(world, viewerId, userId)
  if (!sight) return null
  const body = bodyStatusOf(world, userId)
  // The full body is spread first so that the fields after it replace its own. Moving the spread
  // down would undo the restrictions.
  return {
    ...body,
    deviceSync: [],
    mechanical: body.mechanical && {
      ...body.mechanical,
      painAccessGranted: sight.injuries,
      painLinkage: sight.injuries ? body.mechanical.painLinkage : null,
    },
    // Nobody reads a single night out of the summary.
    ...(!sight.nights && {
      recovery: body.recovery!.map(({ latest: _, low: _low, high: _high, ...metric }) => metric),
      signals: body.signals!.map((signal) => ({ ...signal, evidence: [] })),
    }),
  }
}
