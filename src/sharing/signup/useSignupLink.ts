import { computed, ref } from 'vue'
import { miniProgramLinkApi } from '@/lib/api/shares'
import { teamApi, teamKey } from '@/lib/api/team'
import { buildShareUrl, buildSignupUrl, signupUrlPath } from '@/lib/host/links'
import { cacheAnswer, readOnce, useRead } from '@/lib/requests/read'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { isManager, useOwnTeams } from '@/training/teams/own-teams'

export interface SharedSignup {
  teamId: number
  /** 0 if there is no sign-up in the team's discussion */
  messageId: number
  /** The link of a planned session, which is used in place of the sign-up's */
  planLink?: { token: string; letsIn: boolean }
}

const NO_CODE = '没拿到入队邀请码，这次分享只有队友点得开'

/**
 * The links to a sign-up or, with `planLink`, to its planned session. Managers may let people from outside join the
 * team through the link to a sign-up.
 */
export function useSignupLink({ teamId, messageId, planLink }: SharedSignup) {
  const { data: teams } = useOwnTeams()
  const team = computed(() => teams.value?.find(({ id }) => id === teamId))
  const mayLetIn = computed(() => !planLink && isManager(team.value?.privilege))
  const letsIn = ref(true)

  const codeKey = teamKey(teamId, 'invite-code')
  const readCode = () => teamApi.getTeamInviteCode(teamId)
  const { data } = useRead(codeKey, readCode, { when: mayLetIn })
  const code = computed(() => (mayLetIn.value && letsIn.value && data.value?.code) || null)

  /**
   * A team without an invite code only gets one when it is needed. If reading the code fails, none is made, because
   * that would replace a code that may be in use.
   */
  const making = useWrite(teamApi.resetTeamInviteCode, { failed: NO_CODE, quiet: true, needsRecord: true })
  async function makeSure() {
    if (!mayLetIn.value || !letsIn.value || code.value) return
    const known = await readOnce(codeKey, readCode).catch(() => null)
    if (known?.code) return
    const made = known && (await making.write(teamId))
    if (made) return cacheAnswer(made.data, ...codeKey)
    letsIn.value = false
    toast.info(NO_CODE)
  }

  const link = computed(() =>
    planLink ? buildShareUrl(planLink.token) : buildSignupUrl(teamId, messageId, code.value),
  )
  const { data: inMiniProgram } = useRead(
    () => ['mini-program-link', link.value],
    () =>
      planLink
        ? miniProgramLinkApi.plan(planLink.token)
        : miniProgramLinkApi.signup(teamId, messageId, code.value),
  )
  return {
    teamName: computed(() => team.value?.name),
    mayLetIn,
    letsIn,
    joinable: computed(() => planLink?.letsIn ?? code.value !== null),
    makeSure,
    link,
    path: computed(() => (planLink ? `/s/${planLink.token}` : signupUrlPath(teamId, messageId, code.value))),
    otherLink: computed(() => (inMiniProgram.value?.available && inMiniProgram.value.link) || null),
  }
}
