import { useTimeoutFn } from '@vueuse/core'
import { computed, watch } from 'vue'
import { teamApi, type InvitingTeam } from '@/lib/api/team'
import { discussionApi, type SignupPreview } from '@/lib/api/team-discussion'
import { businessCodeOf, type ApiEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { isCanceled } from '@/lib/requests/request-error'
import { isInconclusive } from '@/lib/requests/unanswered'
import type { TeamLink } from '../links/team-link'

/** The service may want to know who asks before it tells anything. */
const asVisitor = { klvrAuthProbe: true }

type Told = { signup: SignupPreview } | { team: InvitingTeam }

async function tellOf(link: TeamLink): Promise<ApiEnvelope<Told | null>> {
  if ('messageId' in link) {
    const answer = await discussionApi.signupPreview(link.teamId, link.messageId, link.code, asVisitor)
    return { ...answer, data: answer.data && { signup: answer.data } }
  }
  // A link that only names a team tells nothing of it.
  if (!('code' in link)) return { code: 200, data: null }
  const answer = await teamApi.previewTeamInviteCode(link.code, asVisitor)
  return { ...answer, data: answer.data && { team: answer.data } }
}

const SIGN_OUT_MS = 500

const GONE: Record<string, string> = {
  'invite-code-invalid': '邀请已失效，请向分享的人要一个新的链接。',
  'signup-not-found': '活动不存在或已删除。',
}

/** What somebody without an account, or not signed in here, is invited to */
export function useInvitation(link: TeamLink) {
  const { data, error, isLoading, refetch } = useRead(
    () => ['invitation', link],
    () => tellOf(link),
    { mayBeNone: true, withoutAccount: true },
  )
  /** Until a sign-out is through, nothing leaves. */
  const again = useTimeoutFn(refetch, SIGN_OUT_MS, { immediate: false })
  watch(error, (failure) => isCanceled(failure) && again.start())
  /** Who signs in here, and out again, goes on reading. */
  const told = computed<Told | null | undefined>((last) => data.value ?? last)
  return {
    signup: computed(() => (told.value && 'signup' in told.value ? told.value.signup : null)),
    team: computed(() => (told.value && 'team' in told.value ? told.value.team : null)),
    /** Nobody comes in by it any more. */
    gone: computed(() => GONE[businessCodeOf(error.value)]),
    isForMembers: computed(() => businessCodeOf(error.value) === 'signup-members-only'),
    unread: computed(() => (isInconclusive(error.value) ? error.value : null)),
    isReading: computed(() => !told.value && (isLoading.value || isCanceled(error.value))),
    refetch,
  }
}
