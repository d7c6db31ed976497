import { useTimeoutFn } from '@vueuse/core'
import { computed, watch } from 'vue'
import { teamApi, type InvitingTeam } from '@/lib/api/team'
import { discussionApi, type SignupPreview } from '@/lib/api/team-discussion'
import { answerWith, businessCodeOf, type ApiEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'
import { isCanceled } from '@/lib/requests/request-error'
import { isInconclusive } from '@/lib/requests/unanswered'
import type { TeamLink } from '../links/team-link'

/** The service may demand a sign-in. Here that isn't reported as an expired session. */
const asVisitor = { klvrAuthProbe: true }

type Preview = { signup: SignupPreview } | { team: InvitingTeam }

async function readPreview(link: TeamLink): Promise<ApiEnvelope<Preview | null>> {
  if ('messageId' in link) {
    const answer = await discussionApi.signupPreview(link.teamId, link.messageId, link.code, asVisitor)
    return { ...answer, data: answer.data && { signup: answer.data } }
  }
  // The service tells visitors nothing about a team if the link has no code.
  if (!('code' in link)) return answerWith(null)
  const answer = await teamApi.previewTeamInviteCode(link.code, asVisitor)
  return { ...answer, data: answer.data && { team: answer.data } }
}

const SIGN_OUT_MS = 500

const GONE: Record<string, string> = {
  'invite-code-invalid': '邀请已失效，请向分享的人要一个新的链接。',
  'signup-not-found': '活动不存在或已删除。',
}

/** The sign-up or team to which a visitor is invited */
export function useInvitation(link: TeamLink) {
  const { data, error, isLoading, refetch } = useRead(
    () => ['invitation', link],
    () => readPreview(link),
    { mayBeNone: true, withoutAccount: true },
  )
  /** Signing in or out cancels running requests, so this one is repeated afterwards. */
  const again = useTimeoutFn(refetch, SIGN_OUT_MS, { immediate: false })
  watch(error, (failure) => isCanceled(failure) && again.start())
  /** Keeps the last answer while somebody signs in or out on this page. */
  const preview = computed<Preview | null | undefined>((last) => data.value ?? last)
  return {
    signup: computed(() => (preview.value && 'signup' in preview.value ? preview.value.signup : null)),
    team: computed(() => (preview.value && 'team' in preview.value ? preview.value.team : null)),
    /** Says that the invitation is no longer valid; otherwise undefined */
    gone: computed(() => GONE[businessCodeOf(error.value)]),
    isForMembers: computed(() => businessCodeOf(error.value) === 'signup-members-only'),
    unread: computed(() => (isInconclusive(error.value) ? error.value : null)),
    isReading: computed(() => !preview.value && (isLoading.value || isCanceled(error.value))),
    refetch,
  }
}
