import { defineOutboxKind } from '@/lib/outbox'
import { definePanel } from '@/lib/panels'

export const inboxPanel = definePanel('inbox', () => import('./InboxDesk.vue'))

export const openInbox = () => inboxPanel.open()

/** A session that the runner won't come to, and the notice about it */
export interface DeclinedSession {
  trainSetId: number
  noticeId: number
}
export const declinedSessions = defineOutboxKind<DeclinedSession, unknown>(
  'declined-session',
  async () => (await import('./declining')).delivery,
)
