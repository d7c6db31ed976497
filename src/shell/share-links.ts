import { PUBLIC_SITE_ORIGIN } from '@/lib/host/links'
import { readStored, writeStored } from '@/lib/storage'

/** Finds the product's own share and invite links in text that the runner copied or pasted. */

const SCANNED_LENGTH = 16_384
const ADDRESS = /https?:\/\/[^\s<>"'，。；、）)】]+/g

const SHARE_PATH = /^\/(?:(?:s|ai\/share)\/[\w-]{1,128}|s\/thought\/[1-9]\d{0,14})$/
const SIGNUP_PATH = /^\/app\/t\/[1-9]\d*\/signup\/[1-9]\d*\/?$/

function leadsToUs({ pathname, searchParams }: URL): boolean {
  if (SHARE_PATH.test(pathname) || SIGNUP_PATH.test(pathname)) return true
  if (pathname !== '/app/join') return false
  return (
    /^[a-z\d-]{1,40}$/i.test(searchParams.get('code') ?? '') ||
    /^[1-9]\d*$/.test(searchParams.get('teamId') ?? '')
  )
}

const urlOf = (text: string) => {
  try {
    return new URL(text)
  } catch {
    return null
  }
}

/** The first of our share or invite links; null if there is none. `https://name@…` doesn't count. */
export function extractShareLink(text: string, siteOrigin = PUBLIC_SITE_ORIGIN): string | null {
  const origins = [PUBLIC_SITE_ORIGIN, urlOf(siteOrigin)?.origin]
  for (const [candidate] of text.slice(0, SCANNED_LENGTH).matchAll(ADDRESS)) {
    const url = urlOf(candidate)
    if (!url || url.username || url.password || !origins.includes(url.origin)) continue
    if (leadsToUs(url)) return url.href
  }
  return null
}

/** Returns a link once, and again only after the clipboard held another one or none. */
export function createNewLinkDetector() {
  let lastFound: string | null = null
  return (text: string, siteOrigin: string): string | null => {
    const found = extractShareLink(text, siteOrigin)
    const isNew = found !== lastFound
    lastFound = found
    return isNew ? found : null
  }
}

/** True if the clipboard isn't available, and this is the first check for the runner on this device */
export function createFirstClipboardAccessCheck() {
  const checked = new Set<number>()
  return (userId: number, clipboardAvailable: boolean): boolean => {
    if (!Number.isSafeInteger(userId) || userId <= 0 || checked.has(userId)) return false
    checked.add(userId)
    const key = `klvr.clipboard.first-access.${userId}` as const
    if (readStored(key) !== null) return false
    writeStored(key, 'done')
    return !clipboardAvailable
  }
}
