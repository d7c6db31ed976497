import { definePanel } from '@/lib/panels'

export const inboxPanel = definePanel('inbox', () => import('./InboxDesk.vue'))

/** What the runner should know, and what waits for an answer */
export const openInbox = () => inboxPanel.open()
