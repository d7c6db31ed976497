import { onScopeDispose, ref, watch, type Ref } from 'vue'
import {
  openMiniProgramSharePage,
  postMiniProgramShareMessage,
  type MiniProgramShare,
} from '@/lib/host/native'

/**
 * Shares from within the mini-program. If the mini-program's own share page can't take the link, the runner forwards
 * the page on the screen instead, which has the link's address until the dialog closes.
 */
export function useMiniProgramShare(isOpen: Ref<boolean>) {
  const isForwarding = ref(false)
  /** The mini-program didn't take the title, so the forwarded page has its usual one. */
  const isUntitled = ref(false)
  let addressBefore: string | null = null

  /** Returns false if the runner still has to forward the page with the host's own menu. */
  async function share(link: MiniProgramShare, title: string): Promise<boolean> {
    if (await openMiniProgramSharePage(link)) return true
    addressBefore ??= location.href
    history.replaceState(history.state, '', link.path)
    isUntitled.value = !(await postMiniProgramShareMessage({ title, path: link.path }))
    isForwarding.value = true
    return false
  }
  function end() {
    if (addressBefore !== null) history.replaceState(history.state, '', addressBefore)
    addressBefore = null
    isForwarding.value = false
  }
  watch(isOpen, end)
  onScopeDispose(end)
  return { isForwarding, isUntitled, share }
}
