import type { AiPlanSession } from '@/lib/api/plan-sessions'
import { trimmedText } from '@/lib/checks'
import { sessionWhySections, type WhySection } from '@/training/session/blocks'
import { sessionWhyText } from '@/training/session/texts'

/** The coach's reasons for a session: the main one, and the others */
export interface Reasons {
  lead: string
  more: readonly WhySection[]
}

type Design = Parameters<typeof sessionWhySections>[1]
type Race = Parameters<typeof sessionWhySections>[2]

/** The main reason is why the session is there, or else the first that the coach gave; null if he gave none. */
export function reasonsOf(session: AiPlanSession, design?: Design, race?: Race): Reasons | null {
  const sections = sessionWhySections(session, design, race)
  const why = [session.coachIntent, design?.note, sessionWhyText(session)].map(trimmedText).find(Boolean)
  const lead = why ?? sections[0]?.text
  return lead ? { lead, more: sections.filter(({ text }) => text !== lead) } : null
}
