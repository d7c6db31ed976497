import { shallowRef } from 'vue'
import { PUBLIC_SITE_ORIGIN } from '@/lib/host/links'
import { isNativeApp, readClipboardText } from '@/lib/host/native'
import { definePanel } from '@/lib/panels'
import { runnerId } from '@/lib/session'
import { consentSettled, isConsentPromptDone } from '../consent-state'
import { createFirstClipboardAccessCheck, createNewLinkDetector, extractShareLink } from '../share-links'

interface CopiedLink {
  step: 'offered' | 'paste' | 'guide'
  link?: string
}
/** Offers a link from the clipboard, asks the runner to paste one, or says where they can do that later. */
export const copiedLinkPanel = definePanel<CopiedLink>('copied-link', () => import('./CopiedLinkDesk.vue'))

const findNew = createNewLinkDetector()
const isFirstTry = createFirstClipboardAccessCheck()
const isChecking = shallowRef(false)

/** The links that the runner has tapped outside the app. If they had copied one, too, it isn't offered. */
const tapped = new Set<string>()
export const noteTappedLink = (link: string) => void tapped.add(link)

/**
 * The native app checks the clipboard by itself. In a browser it is only read if the runner asks for it, because the
 * browser would ask for permission first.
 */
export async function checkClipboardForLink({ isAsked = false } = {}) {
  const userId = runnerId.value
  const mayLook = () => (isAsked ? isConsentPromptDone.value : consentSettled.value && isNativeApp())
  if (isChecking.value || userId === null || !mayLook()) return
  isChecking.value = true
  const { available, text } = await readClipboardText().catch(() => ({ available: false, text: null }))
  isChecking.value = false
  if (runnerId.value !== userId || !mayLook()) return

  const copied = text ?? ''
  const link = isAsked ? extractShareLink(copied) : findNew(copied, PUBLIC_SITE_ORIGIN)
  if (link && !isAsked && tapped.delete(link)) return
  if (link) copiedLinkPanel.open({ step: 'offered', link })
  else if (isAsked) copiedLinkPanel.open({ step: 'paste' })
  else if (isFirstTry(userId, available)) copiedLinkPanel.open({ step: 'guide' })
}
