import { computed, ref, shallowRef } from 'vue'
import { useToday } from '@/lib/account/clock'
import { shareApi, type PlanShareSnapshot } from '@/lib/api/shares'
import { discussionApi } from '@/lib/api/team-discussion'
import { dataOf } from '@/lib/requests/envelope'
import { useWrite } from '@/lib/requests/write'
import { runnerId } from '@/lib/session'
import { useStored } from '@/lib/storage'
import { isManager, readOwnTeams } from '@/training/teams/own-teams'
import { signupDetails, signupDraftOf } from '../signup/draft'
import type { SignupCard } from '../signup/model'
import type { PlanSharing } from './open'

/**
 * Makes a link to a planned session. If a team's session is today or later and has no sign-up yet, one is also posted
 * in the team's discussion.
 */
export function usePlanShare({ plan, source, signup }: PlanSharing) {
  const teamId = source === 'team' ? plan.teamId! : null
  const isAhead = plan.date.slice(0, 10) >= useToday().value

  const draft = teamId ? signupDraftOf(plan) : null
  const cardOf = (sent?: SignupCard | null) =>
    draft && { ...sent, paceGroups: draft.paceGroups, ...signupDetails(plan) }
  const card = shallowRef<SignupCard | null>(cardOf(signup?.signup))
  const messageId = ref(signup?.id ?? 0)
  /** Managers of the team may let anybody with the link join, unless the session's day is over. */
  const mayLetIn = ref(false)
  const letsIn = ref(false)
  /** Remembered, because the link is always the same: letting people in again would also open those sent before. */
  const wasClosed = useStored(
    () => `klvr.closed-session-link.${runnerId.value}.${plan.id}`,
    (stored) => stored === true,
  )

  /** A session always has the same `clientRequestId`, so that sharing it again doesn't post a second sign-up. */
  const postSignup = () =>
    dataOf(
      discussionApi.createDiscussionMessage(teamId!, {
        kind: 'SIGNUP',
        ...draft!,
        clientRequestId: `signup-plan-${plan.id}`,
      }),
    )
  const makeLink = (allowTeamJoin: boolean) =>
    shareApi.createOrRefresh<PlanShareSnapshot>(teamId ? 'team_plan' : 'solo_plan', plan.id, {
      allowTeamJoin,
    })

  async function prepare() {
    if (teamId && isAhead) {
      const team = (await readOwnTeams()).find(({ id }) => id === teamId)
      mayLetIn.value = isManager(team?.privilege)
      letsIn.value = mayLetIn.value && !wasClosed.value
      if (!messageId.value) {
        const message = await postSignup()
        messageId.value = message.id
        card.value = cardOf(message.signup)
      }
    }
    return makeLink(letsIn.value)
  }

  const snapshot = shallowRef<PlanShareSnapshot | null>(null)
  const token = ref('')
  const preparing = useWrite(prepare, { failed: '分享准备失败，请重试', quiet: true, needsRecord: true })
  async function begin() {
    const answer = await preparing.write()
    if (!answer?.data.snapshot) return
    snapshot.value = answer.data.snapshot
    token.value = answer.data.shareToken
  }
  void begin()

  const changing = useWrite(makeLink, { failed: '更新失败，请重试' })
  async function letIn(isWanted: boolean) {
    letsIn.value = isWanted
    if (await changing.write(isWanted)) wasClosed.value = !isWanted
    else letsIn.value = !isWanted
  }

  return {
    begin,
    isPreparing: preparing.isSending,
    problem: preparing.problem,
    snapshot,
    token,
    /** For the poster of a team's session; null for a runner's own session */
    signup: computed(() =>
      teamId && card.value ? { teamId, messageId: messageId.value, card: card.value } : null,
    ),
    mayLetIn,
    letsIn,
    letIn,
    isChanging: changing.isSending,
  }
}
