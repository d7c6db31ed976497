import { shallowRef } from 'vue'
import type { DiscussionMessage, TeamSignup } from '@/lib/api/team-discussion'
import { toast } from '@/lib/toast'
import { sharePlan } from '@/sharing/plan/open'
import { sessionOfSignup } from './signup-session'

/** Shares a sign-up outside the app. If it belongs to a session, the session is shared. */
export function useSignupSharing() {
  const shared = shallowRef<{ messageId: number; card: TeamSignup; justSent: boolean } | null>(null)

  async function share(message: DiscussionMessage, justSent = false) {
    const { id, signup } = message
    if (!signup) return
    if (!signup.teamTrainSetId) {
      shared.value = { messageId: id, card: signup, justSent }
      return
    }
    const session = await sessionOfSignup(message.teamId, signup).catch(() => null)
    if (session) sharePlan(session, 'team', message)
    else toast.error('暂时打不开原训练计划，请从团队课表分享')
  }
  return { shared, share }
}
export type SignupSharing = ReturnType<typeof useSignupSharing>
