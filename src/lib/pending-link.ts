import { shallowRef } from 'vue'
import { readStored, writeStored } from './storage'

/**
 * A link into the app is stored here until the runner has followed or declined it. A newer link replaces it; signing
 * out removes it from the device.
 */
const KEY = 'klvr_pending_app_url'

/**
 * The pending link that this page has stored. Here it survives a sign-out, so that the runner can follow it with
 * another account.
 */
export const pendingLink = shallowRef<string | null>(null)

export const readPendingLink = () => readStored(KEY)
export function setPendingLink(address: string | null) {
  pendingLink.value = address
  writeStored(KEY, address)
}
