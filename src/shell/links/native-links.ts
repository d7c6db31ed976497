/*
 * Follows links that reach the native app, whether they opened it or arrive while it runs. Both
 * kinds pass through `take`, which records the link and keeps the page during `followLink`. That
 * either holds a team or thought link as pending, or finishes a binding with a vendor's answer.
 */
import { keepAppleHealthSynced } from '@/devices/apple-health/auto-sync'
import { finishBinding } from '@/devices/binding/finish-binding'
import { keepPageDuring } from '@/lib/leaving'
import { setPendingLink } from '@/lib/pending-link'
import { nativeUrlToWebUrl } from '@/lib/host/links'
import { closeInAppBrowser, getLaunchUrl, onAppUrlOpen } from '@/lib/host/native'
import { readStoredJson, writeStored } from '@/lib/storage'
import { thoughtIdIn } from '@/library/thoughts/public/address'
import { runnerId } from '@/lib/session'
import { isConsentPromptDone } from '../consent-state'
import { noteTappedLink } from './copied-link'
import { followPendingLink } from './follow-pending-link'
import { readTeamLink } from './team-link'
import { readVendorAnswer } from './vendor-answer'

function addressOf(link: string): URL | null {
  try {
    return nativeUrlToWebUrl(link)
  } catch {
    return null
  }
}

/** Follows a link in the running app. */
export async function followLink(link: string) {
  const address = addressOf(link)
  if (!address) return
  if (readTeamLink(address) || thoughtIdIn(address)) {
    setPendingLink(address.href)
    // Otherwise the link stays pending until somebody is signed in and the consent prompt is done.
    if (runnerId.value !== null && isConsentPromptDone.value) followPendingLink()
    return
  }
  const answer = readVendorAnswer(address)
  if (!answer) return
  await closeInAppBrowser()
  await finishBinding(answer)
}

/**
 * Whenever the page loads, even after an update, `getLaunchUrl` returns the link that opened the app. So the links that
 * were followed are remembered.
 */
const FOLLOWED_KEY = 'klvr.followed-links'

function followedLinks(): unknown[] {
  const stored = readStoredJson(FOLLOWED_KEY, 'session')
  return Array.isArray(stored) ? stored : []
}

function take(link: string) {
  noteTappedLink(addressOf(link)?.href ?? '')
  // Recorded before it is followed, so a link that fails isn't tried again at each reload.
  writeStored(FOLLOWED_KEY, JSON.stringify([...followedLinks(), link]), 'session')
  return keepPageDuring(() => followLink(link))
}

export async function followNativeLinks() {
  keepAppleHealthSynced()
  // Listening starts before the wait below, so a link that arrives meanwhile isn't missed.
  void onAppUrlOpen((link) => void take(link))
  const link = await getLaunchUrl()
  if (link && !followedLinks().includes(link)) await take(link)
}
