import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { trimmedText } from '@/lib/checks'
import { planSessionFacts } from '../plan/workout'
import { intensityColor, zoneColors, zoneIntensityClass } from '../zones/anchors'
import { sessionProfileBarData, type ProfileBar } from './bars'
import { amountNotInName } from './facts'
import { sessionMainZone, sessionPurposeText, sessionTotalKm, sessionTypeLabel } from './texts'

/** What a row shows of a session */
export interface SessionRow {
  name: string
  /** Empty if the name says it already */
  amount: string
  km: number
  /** 恢复, 阈值, 力量 */
  effort: string
  zone: Record<string, string>
  bars: readonly ProfileBar[]
}

/** `label` becomes the `effort` and, for a session without a purpose, the `name`. */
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
