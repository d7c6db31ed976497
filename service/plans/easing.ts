import type { TrainSetDetails } from '../../src/lib/api/records.ts'
import type { DateKey } from '../../src/lib/time.ts'
import type { PlannedSession } from '../../src/training/days/sessions.ts'
import {
  adjustedSession,
  adjustSession,
  isHard,
  isLong,
  isRecovery,
  type AdjustedSession,
} from '../figures/adjusting.ts'
import { limitsOn } from '../figures/limits.ts'
import type { Glance } from '../figures/glance.ts'
import { unfinishedOn } from '../figures/plan.ts'
import { dayText, shortNumber } from '../figures/words.ts'
import { PACE_SHARES, pacedSegment, rangeOf, runOf } from '../plan-maker/runs.ts'
import { detailsOf, sentenceOf, toPlanSession } from '../runs/plan-sessions.ts'
import { weekOf } from './plan-days.ts'
import type { SavedPlan } from './saved-plans.ts'

/** The sessions of a plan that are made easier or dropped, and the text that tells the runner */

export interface EasedSession extends AdjustedSession {
  date: DateKey
  before: PlannedSession
}

const isHurt = (glance: Glance) => limitsOn(glance).allowed !== 'all'

/** The body and races may change today's session, too; other reasons for less training change only later ones. */
function adjustedForLess(glance: Glance, session: PlannedSession): AdjustedSession {
  const { date } = session.plan
  const adjusted = adjustedSession(glance, session)
  if (adjusted.session !== session || date <= glance.today) return adjusted
  const allowed = limitsOn(glance).allowed === 'nothing' ? 'nothing' : 'less'
  return adjustSession(session, { today: date, allowed, isHurt: isHurt(glance) })
}

/**
 * The plan's sessions that change. Set `isLess` if there are other reasons for less training than the body and races.
 */
export const easedSessionsOf = (
  { trainSetIds }: SavedPlan,
  glance: Glance,
  dates: readonly DateKey[],
  isLess: boolean,
): EasedSession[] =>
  dates.flatMap((date) =>
    unfinishedOn(glance, date)
      .filter(({ entry, plan, isRace }) => entry.source === 'personal' && trainSetIds.has(plan.id) && !isRace)
      .map((before) => ({ date, before, ...(isLess ? adjustedForLess : adjustedSession)(glance, before) }))
      .filter(({ before, session }) => session !== before),
  )

function intentOf(glance: Glance, { date, race }: EasedSession): string {
  if (isHurt(glance)) return '全程能聊天，一疼就停'
  if (!race) return '全程能聊天，宁慢勿快'
  return date < race.date ? '腿留给比赛' : '刚比完，慢慢跑开，累就走'
}

/**
 * The runner's own description stays, and so does their name for the session, unless it contains a number, 长距离 or
 * 长跑, or the session was hard. If they only changed something else, the description is still the coach's.
 */
function ownWords(before: PlannedSession): TrainSetDetails {
  const details = before.plan.details!
  const { source, name, description } = details
  if (source === 'AI') return {}
  const isOwn = description && description !== sentenceOf(toPlanSession(details))
  const keepsName = name && !isHard(before) && !isLong(before) && !/\d/.test(name)
  return { source: null, ...(isOwn && { description }), ...(keepsName && { name }) }
}

/** The easier session for the calendar, at the plan's paces; empty if it is dropped */
export function easierDetails(saved: SavedPlan, glance: Glance, eased: EasedSession): TrainSetDetails[] {
  const { date, before, session } = eased
  if (!session) return []
  const frame = { bands: saved.plan.paceBandTable, threshold: saved.threshold }
  const pace = rangeOf(frame.threshold, PACE_SHARES[isRecovery(session) ? 'recovery' : 'easy'])
  const run = runOf([pacedSegment(session.km, pace, frame, { segmentRole: 'work' })], frame, {
    purpose: session.name,
    sessionRole: isRecovery(session) ? 'RECOVERY' : 'SUPPORT',
    slot: toPlanSession(before.plan.details!).slot,
    coachIntent: intentOf(glance, eased),
  })
  // Not every session of a plan has a half of the day, and an easy run would be moved to the evening.
  const { slot } = before.plan.details!
  return [{ ...detailsOf(saved, weekOf(saved, date), run), slot, ...ownWords(before) }]
}

// ---- In words ----

function changeText({ date, before, session, race }: EasedSession, restDays: ReadonlySet<DateKey>) {
  if (!session) {
    if (race?.date === date) return '只跑比赛'
    if (restDays.has(date)) return '休息'
    return before.isRun ? '不跑步' : '不练力量'
  }
  const [from, to] = [before, session].map(({ km }) => shortNumber(km))
  if (isLong(before)) return `的长距离从 ${from} 公里减到 ${to} 公里`
  if (isHard(before)) return '的强度课换成轻松跑'
  return from === to ? '的轻松跑去掉最后的快跑' : `的轻松跑减到 ${to} 公里`
}

/** 周三、周五的强度课换成轻松跑；今天的长距离从 28 公里减到 17 公里。 `restDays` are those on which no session is left. */
export function easedSessionsText(
  eased: readonly EasedSession[],
  today: DateKey,
  restDays: ReadonlySet<DateKey>,
): string {
  const datesByText = new Map<string, Set<string>>()
  for (const change of eased) {
    const text = changeText(change, restDays)
    datesByText.set(text, (datesByText.get(text) ?? new Set()).add(dayText(change.date, today)))
  }
  return `${Array.from(datesByText, ([text, days]) => [...days].join('、') + text).join('；')}。`
}
