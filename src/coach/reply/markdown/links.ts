import { API_BASE_URL } from '@/lib/requests/api-base'

const OPENABLE = ['https:', 'http:', 'mailto:', 'tel:']

export interface ReadLink {
  href: string
  isOutside: boolean
  /** Where it leads, unless its words say it */
  place: string | null
}

const urlOf = (address: string) => {
  try {
    return new URL(address, location.href)
  } catch {
    return null
  }
}

/** Others wrote the link: it may lead away, but it says where, and never runs anything. */
export function readLink(address: string, words: string): ReadLink | null {
  const url = urlOf(address)
  if (!url || !OPENABLE.includes(url.protocol)) return null
  const isOutside = url.origin !== location.origin
  const place = url.host || url.pathname
  const said = words
    .trim()
    .toLowerCase()
    .replace(/^(https?:\/\/|mailto:|tel:)/, '')
  const isSaid = said === place || ['/', '?', '#'].some((end) => said.startsWith(place + end))
  return { href: url.href, isOutside, place: isOutside && !isSaid ? place : null }
}

/** Loading a picture tells its host who reads, and whatever the address holds. */
export function isOwnPicture(address: string) {
  const url = urlOf(address)
  if (!url) return false
  return url.protocol === 'data:' || [location.origin, urlOf(API_BASE_URL)?.origin].includes(url.origin)
}
