import { defineOutboxKind } from '@/lib/outbox'
import { defineDialogPanel } from '@/lib/panels'

export const inboxPanel = defineDialogPanel('inbox', () => import('./InboxDialog.vue'), {
  visits: 'messages',
})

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
