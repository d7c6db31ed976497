import { API_BASE_URL } from '@/lib/host/api-base'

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

const STORAGE = `${API_BASE_URL}/storage/`
const isWithin = ({ href }: URL, folder: string) => href.startsWith(urlOf(folder)!.href)
/** Only stored files can be looked at. Whatever else the service is asked for may cost or do something. */
const isCommand = (url: URL) => isWithin(url, `${API_BASE_URL}/`) && !isWithin(url, STORAGE)

/** Others wrote the link: it may lead away, but it says where, and never runs anything. */
export function readLink(address: string, words: string): ReadLink | null {
  const url = urlOf(address)
  if (!url || !OPENABLE.includes(url.protocol) || isCommand(url)) return null
  const isOutside = url.origin !== location.origin
  const place = url.host || url.pathname
  const said = words
    .trim()
    .toLowerCase()
    .replace(/^(https?:\/\/|mailto:|tel:)/, '')
  const isSaid = said === place || ['/', '?', '#'].some((end) => said.startsWith(place + end))
  return { href: url.href, isOutside, place: isOutside && !isSaid ? place : null }
}

const PICTURE = /\.(avif|gif|jpe?g|png|svg|webp)$/i

/** Loading a picture tells its host who reads, and whatever the address holds. */
export function isOwnPicture(address: string) {
  const url = urlOf(address)
  if (!url || isCommand(url)) return false
  const isOfPage = url.origin === location.origin && PICTURE.test(url.pathname)
  return url.protocol === 'data:' || isWithin(url, STORAGE) || isOfPage
}
