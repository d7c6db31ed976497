import { shallowRef } from 'vue'
import { readStored, writeStored } from './storage'

/**
 * An opened link waits here until somebody has come to what it leads to, or turned it down. A newer one takes its place,
 * a sign-out removes it from the device.
 */
const KEY = 'klvr_pending_app_url'

/** What this page was opened for; whoever signs out on the way and comes back as somebody else still wants it. */
export const openedLink = shallowRef<string | null>(null)

export const readPendingLink = () => readStored(KEY)
export function setPendingLink(address: string | null) {
  openedLink.value = address
  writeStored(KEY, address)
}
