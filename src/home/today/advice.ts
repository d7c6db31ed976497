import type { AdaptivePreviewDay } from '@/lib/api/generated-plans'
import type { OpenInjury } from '@/lib/api/status'
import type { DayLead } from '@/training/days/lead'
import { isTeamSession } from '@/training/days/order'
import type { Prohibition } from '@/training/plan/easing'

/** What home says above today's session if the runner should train less, or rest */

interface Morning {
  lead: DayLead
  /** What the coach would change today */
  offered?: AdaptivePreviewDay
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
  /** The easier session that the calendar offers; never for races and a team's sessions */
  offer?: AdaptivePreviewDay
  /** The injury above the session. If the session stays as planned, the words beside the date say enough. */
  caution: OpenInjury | null
}

function textFor(
  offer: Morning['offered'],
  { lead: { session, stopped, caution }, trigger }: Morning,
): string {
  if (offer) return offer.afterSummary ? `建议改成${offer.afterSummary}` : '建议调整安排'
  // Runners with a plan may be offered easier days instead.
  const isToldWhy = session?.isRun && !session.isRace && !stopped && !caution && !trigger?.planId
  return (isToldWhy && trigger?.summaryLine) || ''
}

export function adviceFor(morning: Morning): Advice {
  const { lead, offered, hasOfferFailed = false, prohibition, isHurtSomewhere = false } = morning
  const { session, stopped, ruledOutBy, done } = lead
  const next = stopped ? null : session
  const isOwn = next !== null && !isTeamSession(next) && !ruledOutBy
  const mayEase = isOwn && !next.isRace
  const offer = mayEase ? offered : undefined
  const staysAsPlanned = isOwn && !offer && !(mayEase && hasOfferFailed)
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
