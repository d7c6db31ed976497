import type { TrainSetDetails } from '../../../src/lib/api/records.ts'
import { sumOf } from '../../../src/lib/checks.ts'
import { shiftDateKey, type DateKey } from '../../../src/lib/time.ts'
import type { RunKind, Sport, WantedSession } from '../../figures/parsed-question.ts'
import { thresholdToday } from '../../figures/ability.ts'
import { plannedSession } from '../../../src/training/days/sessions.ts'
import { planEntryFromSchedule } from '../../../src/training/entries/plan-entries.ts'
import { adjustedSession } from '../../figures/adjusting.ts'
import { mayRun } from '../../figures/limits.ts'
import { memoize, runsOfDays, type Glance } from '../../figures/glance.ts'
import type { DraftedSession } from '../../plans/draft.ts'
import { sessionDetails } from '../../runs/planned.ts'
import { isRepeats, sessionFor, type Session, type SessionKind } from '../../runs/sessions.ts'
import { freeDayForSession } from './which-sessions.ts'

/** Builds a session that the runner asks for, as the calendar stores it. */

/** For runners without recent runs */
const BEGINNER = { weekKm: 15, runs: 3, threshold: 390 }

/** What the last four weeks were like */
export const usualTrainingOf = memoize((glance) => {
  const runs = runsOfDays(glance, 28)
  return {
    weekKm: sumOf(runs.map(({ entry }) => entry.distanceKm ?? 0)) / 4 || BEGINNER.weekKm,
    runs: Math.round(runs.length / 4) || BEGINNER.runs,
    threshold: thresholdToday(glance) ?? BEGINNER.threshold,
  }
})

const KINDS: Partial<Record<RunKind, SessionKind>> = {
  reps: 'intervals',
  hard: 'intervals',
  long: 'long',
  tempo: 'tempo',
  hills: 'hills',
}

const OTHER_SPORTS: Partial<Record<Sport, string>> = { RIDE: '骑行', SWIM: '游泳', WALK: '快走' }

/** Rides, swims and walks are planned by time, not by distance. */
const beside = (name: string, minutes: number): Session => ({
  kind: 'ride',
  sport: 'RIDE',
  name: `${name} ${minutes} 分钟`,
  purpose: '有氧交叉训练',
  description: '不疼的力度，能整句说话。',
  category: '有氧',
  parts: [{ role: 'WORK', effort: 0.74, seconds: minutes * 60 }],
})

/** The session's parts, as long and as fast as the runner wants them */
function partsOf({ parts }: Session, { km, minutes, reps, metres, pace }: WantedSession): Session['parts'] {
  const atPace = pace ? { pace: { from: pace, to: pace } } : {}
  const far = km ? { metres: km * 1000 } : minutes ? { metres: undefined, seconds: minutes * 60 } : {}
  return parts.map((part) => {
    if (!isRepeats(part)) return part.role === 'WORK' ? { ...part, ...far, ...atPace } : part
    const [work, ...others] = part.steps
    return {
      times: reps ?? part.times,
      steps: [{ ...work!, ...(metres && { metres }), ...atPace }, ...others],
    }
  })
}

function nameOf({ kind, name, parts }: Session, { km, minutes, pace }: WantedSession): string {
  const block = parts.find(isRepeats)
  if (block) return `${block.times} × ${block.steps[0]!.metres} 米`
  if (kind === 'tempo' && km) return `节奏跑 ${km} 公里`
  if (kind !== 'easy' || !(km ?? minutes)) return name
  return `${pace ? '匀速跑' : '轻松跑'} ${km ? `${km} 公里` : `${minutes} 分钟`}`
}

/** 换成 800 米 keeps the number of repeats. */
export function sessionFrom(glance: Glance, wanted: WantedSession, repsBefore?: number): TrainSetDetails {
  const { sport, minutes, metres, kind } = wanted
  const { weekKm, threshold } = usualTrainingOf(glance)
  const other = sport && OTHER_SPORTS[sport]
  if (other) return { ...sessionDetails(beside(other, minutes ?? 45), threshold, 0), activityType: sport }
  const meant = sport === 'STRENGTH' ? 'strength' : metres ? 'intervals' : (kind && KINDS[kind]) || 'easy'
  const session = sessionFor(meant, { weekKm, week: 0, threshold })
  if (meant === 'strength') return sessionDetails(session, threshold, 0)
  const full = { ...wanted, reps: wanted.reps ?? (metres && repsBefore) ?? null }
  const made = { ...session, parts: partsOf(session, full) }
  return sessionDetails({ ...made, name: nameOf(made, full) }, threshold, 0)
}

/** Made easier if the runner's body or a race requires it; unchanged if these would rule it out */
export function adjustedDetails(glance: Glance, { date, details }: DraftedSession): TrainSetDetails {
  const session = plannedSession(planEntryFromSchedule({ id: 0, date, details }, glance.today))
  return adjustedSession(glance, session).session?.plan.details ?? details
}

// ---- An additional session ----

/** From the wish, or if that names no session, from the rest of the question */
export function wantedSessionOf({ parsed }: Glance): WantedSession {
  const { sport, kind, km, seconds, pace, wish } = parsed
  const minutes = seconds && Math.round(seconds / 60)
  return wish?.session ?? { sport, kind, km, pace, minutes, reps: null, metres: null }
}

const isRun = ({ sport }: WantedSession) => sport === null || sport === 'RUN'

/** Whether the runner asks for something other than a run, or for an easy one */
export function asksGentle(glance: Glance): boolean {
  const wanted = wantedSessionOf(glance)
  return !isRun(wanted) || ((wanted.kind ?? 'easy') === 'easy' && wanted.reps === null)
}
export const wantsOtherSport = (glance: Glance): boolean => !isRun(wantedSessionOf(glance))

/** The day that is named, else one that is free for it, else tomorrow */
export function dayForWantedSession(glance: Glance): DateKey {
  const { parsed, today } = glance
  const named = [parsed.wish?.to, ...parsed.ahead].find(
    (period) => period?.of === 'day' && period.from >= today,
  )
  return named?.from ?? freeDayForSession(glance) ?? shiftDateKey(today, 1)
}

/** Null if it would be a run, and the runner mustn't run */
export const wantedSessionDraft = memoize((glance): DraftedSession | null => {
  const wanted = wantedSessionOf(glance)
  if (isRun(wanted) && !mayRun(glance)) return null
  const session = { date: dayForWantedSession(glance), details: sessionFrom(glance, wanted) }
  return { ...session, details: adjustedDetails(glance, session) }
})
