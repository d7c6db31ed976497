import type { OpenInjury } from '@/lib/api/status'
import type { EasedDay } from '@/training/days/eased-day'
import type { DayLead } from '@/training/days/lead'
import { isTeamSession } from '@/training/days/order'
import type { PlannedSession } from '@/training/days/sessions'
import type { Prohibition } from '@/training/plan/easing'

/** What home says above today's session if the runner should train less, or rest */

interface Morning {
  lead: DayLead
  /** What the coach would change today */
  offered?: EasedDay
  /** The offer couldn't be read, so the session might still change. */
  hasOfferFailed?: boolean
  trigger?: { planId?: number | null; summaryLine?: string | null } | null
  prohibition?: Prohibition | null
  /** The check-in says 有伤在身, but no injury is recorded. */
  isHurtSomewhere?: boolean
}

export interface Advice {
  text: string
  /** The runner should rest, so nothing on the card leads to a run. */
  isRest: boolean
  /** The change that the calendar offers; never if a team's session comes first */
  offer?: EasedDay
  /** The injury above the session. If the session stays as planned, the words beside the date say enough. */
  caution: OpenInjury | null
}

/** Whether the session may change: for certain, or because it isn't clear which of the day's sessions do */
const mayChange = ({ changed }: EasedDay, { key }: PlannedSession) =>
  !changed.length || changed.some((session) => session.key === key)

function offerText(offer: EasedDay, session: PlannedSession): string {
  const { afterSummary, before, after } = offer
  if (!afterSummary) return '建议调整安排'
  if (mayChange(offer, session)) return `建议改成${afterSummary}`
  return `建议${before.name}${after.name ? `改成${after.name}` : '不练'}`
}

function textFor(
  offer: Morning['offered'],
  { lead: { session, stopped, caution }, trigger }: Morning,
): string {
  if (offer && session) return offerText(offer, session)
  // Runners with a plan may be offered easier days instead.
  const isToldWhy = session?.isRun && !session.isRace && !stopped && !caution && !trigger?.planId
  return (isToldWhy && trigger?.summaryLine) || ''
}

export function adviceFor(morning: Morning): Advice {
  const { lead, offered, hasOfferFailed = false, prohibition, isHurtSomewhere = false } = morning
  const { session, stopped, ruledOutBy, done } = lead
  const next = stopped ? null : session
  const isOwn = next !== null && !isTeamSession(next) && !ruledOutBy
  const offer = isOwn ? offered : undefined
  const staysAsPlanned = isOwn && (offer ? !mayChange(offer, next) : next.isRace || !hasOfferFailed)
  const isForbidden = prohibition && !stopped && !done && (!next || ruledOutBy === 'coach')
  const isTeamsRun = next !== null && next.isRun && !next.isRace && isTeamSession(next)
  const isRest = Boolean(isForbidden || offer?.restDay) || (isHurtSomewhere && isTeamsRun)
  return {
    text: isForbidden ? prohibition.reason : isRest ? '建议休息' : textFor(offer, morning),
    isRest,
    offer,
    caution: staysAsPlanned ? null : lead.caution,
  }
}
