import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { trimmedText } from '@/lib/checks'
import { planSessionFacts } from '../plan/workout'
import { intensityColor, zoneColors, zoneIntensityClass } from '../zones/anchors'
import { sessionProfileBarData, type ProfileBar } from './bars'
import { amountNotInName } from './facts'
import { sessionMainZone, sessionPurposeText, sessionTotalKm, sessionTypeLabel } from './texts'

/** A session as rows of a plan show it */
export interface SessionRow {
  name: string
  /** The amount, unless the name says it */
  amount: string
  km: number
  /** 恢复, 阈值, 力量 */
  effort: string
  zone: Record<string, string>
  bars: readonly ProfileBar[]
}

/** `label` describes the session: as its `effort` and, if it has no purpose, as its name. */
export function sessionRowOf(session: AiPlanSession, label = sessionTypeLabel(session)): SessionRow {
  const isNamed = trimmedText(session.purpose) !== ''
  const name = isNamed ? sessionPurposeText(session) || sessionTypeLabel(session) : label
  return {
    name,
    amount: amountNotInName(name, planSessionFacts(session)),
    km: sessionTotalKm(session) ?? 0,
    effort: label,
    zone: zoneColors(intensityColor(zoneIntensityClass(sessionMainZone(session)))),
    bars: Array.isArray(session.segments) ? sessionProfileBarData(session.segments) : [],
  }
}
