import { shallowRef } from 'vue'
import type { DiscussionReference } from '@/lib/api/talk'
import { discussionApi, discussionUnreadKey, type DiscussionMessage } from '@/lib/api/team-discussion'
import { openView } from '@/lib/navigation'
import { definePanel } from '@/lib/panels'
import { useRead } from '@/lib/requests/read'
import { onAccountChange } from '@/lib/session'
import { draftIn } from '@/talk/sending/drafts'
import { afterLeaving, linking } from '@/talk/sending/message-draft'
import { defineMessageOutbox } from '@/talk/sending/talks'

/** For all rooms: opens teams' discussions and sign-ups, and counts unread messages. */

/** Sends messages to teams' discussions, whatever is on the screen. */
export const discussionOutbox = defineMessageOutbox<DiscussionMessage>(
  'team-talk',
  async () => (await import('./delivery')).delivery,
)

/**
 * The message that the runner is being led to. Each request is a new object, so that the same message can be opened
 * again.
 */
export const requestedDiscussionMessage = shallowRef<{ teamId: number; messageId: number } | null>(null)
onAccountChange(() => {
  requestedDiscussionMessage.value = null
})

export function openDiscussion(teamId: number, messageId?: number | null) {
  if (messageId) requestedDiscussionMessage.value = { teamId, messageId }
  openView('groups', { focus: `${teamId}/discussion` })
}

/** Links a run or planned session to the message that the runner now writes to the team. */
export function discuss(teamId: number, reference: DiscussionReference) {
  const draft = draftIn('team', teamId)
  draft.value = linking(afterLeaving(draft.value), reference)
  openDiscussion(teamId)
}

const UNREAD_MS = 30_000

/** How many messages the runner hasn't read, by team */
export const useDiscussionUnread = () =>
  useRead(discussionUnreadKey, discussionApi.getDiscussionUnreadSummary, { every: UNREAD_MS })

/** What the link to a sign-up says */
export interface SignupLink {
  teamId: number
  messageId: number
  code?: string
}
export const signupPanel = definePanel<SignupLink>('team-signup', () => import('./signups/SignupLanding.vue'))
