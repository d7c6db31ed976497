import { API_BASE_URL } from '@/lib/host/api-base'

const OPENABLE = ['https:', 'http:', 'mailto:', 'tel:']

export interface ReadLink {
  href: string
  isOutside: boolean
  /** Where an external link leads, unless its text says so already */
  destination: string | null
}

const urlOf = (address: string) => {
  try {
    return new URL(address, location.href)
  } catch {
    return null
  }
}

const STORAGE = `${API_BASE_URL}/storage/`
const isWithin = ({ href }: URL, folder: string) => href.startsWith(urlOf(folder)!.href)
/** Of the service's own URLs, links may only open stored files. Any other request may cost or change something. */
const isCommand = (url: URL) => isWithin(url, `${API_BASE_URL}/`) && !isWithin(url, STORAGE)

/** Links are untrusted, so those to other sites show where they lead. Null if the link mustn't be opened. */
export function readLink(address: string, words: string): ReadLink | null {
  const url = urlOf(address)
  if (!url || !OPENABLE.includes(url.protocol) || isCommand(url)) return null
  const isOutside = url.origin !== location.origin
  const place = url.host || url.pathname
  const linkText = words
    .trim()
    .toLowerCase()
    .replace(/^(https?:\/\/|mailto:|tel:)/, '')
  const namesPlace = linkText === place || ['/', '?', '#'].some((end) => linkText.startsWith(place + end))
  return { href: url.href, isOutside, destination: isOutside && !namesPlace ? place : null }
}

const PICTURE = /\.(avif|gif|jpe?g|png|svg|webp)$/i

/**
 * Only the app's own pictures, stored files and `data:` URLs are loaded. Any other host would learn who reads the text,
 * and whatever the URL contains.
 */
export function mayLoadPicture(address: string) {
  const url = urlOf(address)
  if (!url || isCommand(url)) return false
  const isOfPage = url.origin === location.origin && PICTURE.test(url.pathname)
  return url.protocol === 'data:' || isWithin(url, STORAGE) || isOfPage
}
