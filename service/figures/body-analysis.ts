/*
 * Builds the status page's analysis of a runner for one viewer, and keeps the last written
 * assessment for each pair of viewer and runner. Reading gathers the visible status, pain and
 * stamina, and adds the stored assessment only while its basis still matches. Writing starts from
 * that same reading, derives level, headline, points and advice from it, and stores them with the
 * basis they rest on. Both sides must compute the basis in the same way, or a stored assessment
 * would never be found valid.
 */
import type { BodyAssessment, StatusAnalysis } from '../../src/lib/api/status.ts'
import { saysHurt } from '../../src/body/status/checkin.ts'
import { shiftDateKey, toDateKey } from '../../src/lib/time.ts'
import { timeZoneOf, todayOf } from '../people.ts'
import { visibilityFor } from '../visibility/visibility.ts'
import { worldPart, type World } from '../world.ts'
import { glanceAt } from './glance.ts'
import { mayRun } from './limits.ts'
import { injuriesOf } from '../body/injuries.ts'
import { staminaScores } from '../body/stamina.ts'
import { sharedBodyOf } from '../body/status.ts'

/** The coach's analysis of a runner's last weeks */

const PAIN_DAYS = 30
/**
 * Counted with today, so the range starts 13 days back.
 */
const STAMINA_DAYS = 14

/** By viewer and runner: each viewer's analysis only uses what they may see. */
const readings = worldPart(
  'body-readings',
  () => new Map<string, { basis: string; result: BodyAssessment }>(),
)

/**
 * What an analysis is based on: if it has changed, the analysis is outdated. Of the stamina, only whether it is known
 * counts, because its value changes by the hour.
 */
function basisOf(world: World, viewerId: number, status: StatusAnalysis['status']): string {
  const { userId, checkin, injuries, stamina, weekRuns, weekKm } = status
  // Compared as text, so the order of the entries matters. A stamina going from 60 to 52 leaves
  // the basis as it is, but the runner's next calendar day changes it, and so does another run in
  // the week.
  return JSON.stringify([
    todayOf(world, userId),
    checkin?.at,
    injuries.map(({ id, status: state, painScore, trend }) => [id, state, painScore, trend]),
    typeof stamina,
    weekRuns,
    weekKm,
    isForbidden(world, viewerId, userId),
  ])
}

/** Whether the runner mustn't run. This may follow from what they told the coach, so nobody else learns it. */
const isForbidden = (world: World, viewerId: number, userId: number): boolean =>
  viewerId === userId && !mayRun(glanceAt(world, userId))

/** Null if the runner doesn't share the summary of their health with the viewer */
export function analysisOf(world: World, viewerId: number, userId: number): StatusAnalysis | null {
  // Decides whether there is an analysis at all. Injuries and stamina are checked once more below,
  // and each series stays empty if the viewer may not see it.
  const body = sharedBodyOf(world, viewerId, userId)
  if (!body) return null
  const visibility = visibilityFor(world, viewerId, userId)
  const today = todayOf(world, userId)
  const since = shiftDateKey(today, 1 - PAIN_DAYS)
  const painSeries = (visibility.injuries ? injuriesOf(world, userId) : [])
    .filter(({ status }) => status !== 'RECOVERED')
    .map(({ id: injuryId, bodySite, events }) => {
      // The highest score of each day: check-ins of 3 and 5 on one date give a single point of 5.
      // Days are those of the runner's time zone, not the viewer's.
      const worst = new Map<string, number>()
      for (const { kind, createdAt, painScore } of events) {
        const date = toDateKey(createdAt!, timeZoneOf(world, userId))
        if (kind === 'CHECKIN' && typeof painScore === 'number' && date >= since)
          worst.set(date, Math.max(painScore, worst.get(date) ?? 0))
      }
      return { injuryId, bodySite, points: [...worst].map(([date, value]) => ({ date, value })) }
    })
  const range = { from: shiftDateKey(today, 1 - STAMINA_DAYS), to: today, today }
  const reading = readings(world).get(`${viewerId} ${userId}`)
  const status = { userId, ...body.status }
  // An outdated assessment stays in the map but is no longer shown; the next analyse overwrites
  // it.
  const result = reading?.basis === basisOf(world, viewerId, status) ? reading.result : null
  return {
    status,
    ai: result ? { status: 'READY', result } : { status: 'NONE', result: null },
    painSeries,
    staminaSeries: visibility.stamina
      ? staminaScores(world, userId, range).flatMap(({ date, score }) =>
          typeof score === 'number' ? [{ date, value: score }] : [],
        )
      : [],
    recoverySignals: (body.signals ?? []).map(({ key, text }) => ({ key, text })),
  }
}

export function analyse(world: World, viewerId: number, userId: number): StatusAnalysis | null {
  // Going through analysisOf keeps the text below within what this viewer may see.
  const analysis = analysisOf(world, viewerId, userId)
  if (!analysis) return null
  const { checkin, stamina, injuries, weekRuns, weekKm } = analysis.status
  const [injury] = injuries
  const isWorse =
    isForbidden(world, viewerId, userId) ||
    saysHurt(checkin, world.now()) ||
    injuries.some(({ status, trend }) => status === 'STOPPED' || trend === 'WORSE')
  // A score of exactly 45 doesn't count as tired, and neither does an unknown one.
  const isTired = typeof stamina === 'number' && stamina < 45
  // The worst finding wins. CONCERN is possible without a recorded injury, for example after a
  // check-in that says it hurts, which is why its headline falls back to 身体.
  const level = isWorse ? 'CONCERN' : injury || isTired ? 'WATCH' : 'GOOD'
  const headlines = {
    CONCERN: `${injury?.bodySite ?? '身体'}先好起来，跑步放一放`,
    WATCH: injury ? `${injury.bodySite}还没好透，别急着加量` : '恢复跟不上，这两天放轻',
    GOOD: '恢复跟得上，按计划练',
  }
  // Kilometres are rounded to one decimal, so 23.46 becomes 23.5. Injuries without a score are
  // left out.
  const points = [
    weekRuns ? `本周跑了 ${weekRuns} 次，${Math.round(weekKm * 10) / 10} 公里` : '本周还没跑',
    ...(typeof stamina === 'number' ? [`今天体力 ${Math.round(stamina)}`] : []),
    ...injuries.flatMap(({ bodySite, painScore }) =>
      typeof painScore === 'number' ? [`${bodySite}疼痛 ${painScore} 分`] : [],
    ),
  ]
  const advice = {
    CONCERN: '停跑到走路不疼，再从 20 分钟轻松跑开始。',
    WATCH: '接下来两天只跑轻松跑，质量课往后放。',
    GOOD: '下一次质量课照常，跑完说一声感觉。',
  }
  const seeDoctor = injuries.some(({ painScore }) => (painScore ?? 0) >= 7)
  const result = { level, headline: headlines[level], points, advice: advice[level], seeDoctor } as const
  // Stored under the same key and basis that analysisOf looks up, so later readings show this
  // result until something in the basis changes.
  readings(world).set(`${viewerId} ${userId}`, {
    basis: basisOf(world, viewerId, analysis.status),
    result,
  })
  // Replaces the ai part, which was read before the new result was stored.
  return { ...analysis, ai: { status: 'READY', result } }
}
