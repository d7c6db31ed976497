import { watch } from 'vue'
import { useUserStore } from '@/lib/account/user'
import { keepPageDuring } from '@/lib/leaving'
import { setPendingLink } from '@/lib/pending-link'
import { buildAppUrl } from '@/lib/host/links'
import { isNativeApp } from '@/lib/host/native'
import { thoughtIdIn } from '@/library/thoughts/public/address'
import type { OpenedTeamPlan } from '@/sharing/public/start'
import { shareTokenIn } from '@/sharing/public/token'

/**
 * Links that lead to something other than a view: an invitation, what somebody shares, a vendor's answer, or a binding
 * for the mini-program.
 */

const LEADS_ELSEWHERE = /^\/+(bind|(app\/+)?(oauth|device)\/.+)\/*$/
const INVITES = /^\/+app\/+(join|t\/+\d+\/+signup\/+\d+)\/*$/

/** Leads from the page of a shared session into the app. */
const teamPlanLink = ({ teamId, planId, date, isNew }: OpenedTeamPlan) =>
  buildAppUrl(`/t/${teamId}/plan/${planId}`, { date, joined: isNew || null })

let finish: (() => unknown) | null = null

/** Returns true if the app shouldn't start. */
export async function openLinkedPage(): Promise<boolean> {
  if (!isNativeApp() && INVITES.test(location.pathname)) {
    setPendingLink(location.href)
    // Otherwise, reloading the app would open the invitation again.
    history.replaceState(null, '', '/')
  }
  const thoughtId = thoughtIdIn(location)
  if (thoughtId) {
    const { showPublicThought } = await import('@/library/thoughts/public/start')
    showPublicThought(thoughtId, () => setPendingLink(location.href))
    return true
  }
  const shared = shareTokenIn(location)
  if (shared) {
    const { showSharedPage } = await import('@/sharing/public/start')
    showSharedPage(shared, (plan) => {
      setPendingLink(teamPlanLink(plan))
      location.assign('/')
    })
    return true
  }
  if (isNativeApp() || !LEADS_ELSEWHERE.test(location.pathname)) return false
  const { handleOpeningAddress } = await import('./arrival')
  finish = await handleOpeningAddress()
  return finish === null
}

/** Settles once it is known who is signed in, however late. */
function sessionKnown(): Promise<void> {
  const user = useUserStore()
  return new Promise((resolve) => {
    watch(
      () => user.isLoggedIn || !(user.authRestoring || user.authRecoveryPending),
      (isKnown) => {
        if (isKnown) resolve()
      },
      { immediate: true },
    )
  })
}

/** Finishes what the link asks for; in the native app, also follows later links. Call it once the app is mounted. */
export async function followLinks() {
  if (isNativeApp()) {
    await sessionKnown()
    await (await import('./native-links')).followNativeLinks()
  } else if (finish) {
    // A vendor's answer is only on this page until then. After that, the runner may leave, to bind another watch.
    await keepPageDuring(sessionKnown)
    await finish()
  }
}
