import { computed, ref } from 'vue'
import { deviceBindingHandoffApi, type AuthorizationStart } from '@/lib/api/devices'
import { RefusedError, unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import type { ErrorTexts } from '@/lib/requests/errors'
import type { OAuthVendor } from '@/lib/requests/session-values'
import { useWrite } from '@/lib/requests/write'
import { isOwnWebHost, PUBLIC_SITE_ORIGIN } from '@/lib/host/links'
import { isInMiniProgram, isNativeApp, openExternalUrl, openLinkFromMiniProgram } from '@/lib/host/native'
import { useReturnToPage } from '@/lib/returning'
import { rememberOAuthState } from './oauth-state'
import type { HandoffVendor } from '@/lib/account/vendors'

interface Destination {
  vendor: OAuthVendor
  askStart: (webHost?: string) => Promise<ApiEnvelope<AuthorizationStart>>
  /** The vendor's id and name for the mini-program, where the vendor's page has to be opened in a browser */
  handoff: readonly [vendor: HandoffVendor, name: string]
  failed: string
  texts?: ErrorTexts
  /** In a browser, opens the vendor's page in this tab instead of a new one. */
  leavesPage?: boolean
  onLeave?: () => void
  onFailed?: (failure: unknown) => void
}

/** The host to which the vendor may redirect with its answer; undefined in the native app and on foreign hosts */
export const ownWebHost = () =>
  !isNativeApp() && isOwnWebHost(location.hostname) ? location.hostname : undefined

const handoffReason = (name: string) =>
  `小程序里打不开${name}的授权页，要到手机浏览器里完成。复制下面的链接，在浏览器里打开，按提示登录${name}并同意授权；浏览器里不用登录 Strivon。完成后回到这里就能看到已绑定。链接 10 分钟内有效、只能用一次，别发给别人。`

/** Leads the runner to the page on which the vendor asks for their permission. */
export function useAuthorization(to: Destination) {
  const isAway = ref(false)
  useReturnToPage(() => {
    isAway.value = false
  })

  async function leave() {
    const answer = unwrapEnvelope(await to.askStart(ownWebHost()))
    const { authUrl, state } = answer.data ?? {}
    if (!authUrl || !state) throw new RefusedError(answer.msg ?? '')
    await rememberOAuthState(to.vendor, state)
    to.onLeave?.()
    if (isNativeApp()) await openExternalUrl(authUrl)
    else goTo(webAddress(authUrl))
    return answer
  }
  function goTo(address: string) {
    const tab = to.leavesPage ? null : window.open(address, '_blank')
    if (tab) {
      tab.opener = null
      return
    }
    // Safari opens no new tab so long after the press, so this one is used there, too.
    isAway.value = true
    location.assign(address)
  }
  const { write: start, isSending } = useWrite(leave, {
    failed: to.failed,
    texts: to.texts,
    onFailed: to.onFailed,
  })

  const [handoffVendor, name] = to.handoff
  const { write: handOff } = useWrite(
    async () => {
      const answer = unwrapEnvelope(await deviceBindingHandoffApi.issue(handoffVendor))
      if (!answer.data?.ticket) throw new RefusedError(answer.msg ?? '')
      const link = `${PUBLIC_SITE_ORIGIN}/bind#t=${encodeURIComponent(answer.data.ticket)}`
      await openLinkFromMiniProgram(link, handoffReason(name))
      return answer
    },
    { failed: '暂时生成不了绑定链接，请稍后再试' },
  )

  return {
    authorize: () => (isInMiniProgram() ? handOff() : start()),
    isLeaving: computed(() => isSending.value || isAway.value),
  }
}

/** Refuses addresses that aren't web pages: `javascript:…` would run code here. */
function webAddress(address: string): string {
  const url = new URL(address, location.href)
  if (!/^https?:$/.test(url.protocol)) throw new RefusedError('link-not-openable')
  return url.href
}
