import { readStoredJson, writeStored } from '@/lib/storage'

/** Readers teach the library their words. Whatever a reader answered or passed over isn't asked again on this device. */

const STORED_AS = 'klvr.libraryCrowd.dismissed.v1'
const KEPT = 400

/** Two to twenty characters that are no address */
export function isCrowdPhrase(text: string): boolean {
  const { length } = text.replaceAll(/\s/g, '')
  return length >= 2 && length <= 20 && !/[@:/]/.test(text)
}

export const crowdTermKey = (phrase: string) => `term|${phrase.replaceAll(/\s/g, '').toLowerCase()}`

/** The oldest first */
function answered(): string[] {
  const stored = readStoredJson(STORED_AS)
  return Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : []
}

export const isCrowdDismissed = (key: string) => answered().includes(key)

export function rememberCrowdDismissed(key: string) {
  const keys = [...answered().filter((one) => one !== key), key]
  writeStored(STORED_AS, JSON.stringify(keys.slice(-KEPT)))
}
