import { API_BASE_URL } from './api-base'

/** Links to the public site, and into the installed app */

const urlOf = (address: string): URL | null => {
  try {
    return new URL(address)
  } catch {
    return null
  }
}
const originOf = (address: string) => urlOf(address)?.origin

/** The origin of the service's address; if that has none, `VITE_PUBLIC_SITE_ORIGIN`, or else the page's own origin */
export const PUBLIC_SITE_ORIGIN: string =
  originOf(API_BASE_URL) ??
  originOf(import.meta.env.VITE_PUBLIC_SITE_ORIGIN) ??
  globalThis.location?.origin ??
  ''

/** As it is printed, without the protocol: strivon.example */
export const SITE_HOST = urlOf(PUBLIC_SITE_ORIGIN)?.host ?? ''

/** Opens the iPhone app's public test. */
export const BETA_JOIN_URL: string = import.meta.env.VITE_BETA_JOIN_URL || 'https://testflight.apple.com/'

const APP_SCHEME: string = import.meta.env.VITE_APP_SCHEME || 'strivon'

type Query = Record<string, string | number | boolean | null | undefined>

export const normalizeAppPath = (path: string) => `/${path}`.replaceAll(/\/+/g, '/')

function withQuery(address: string, query: Query = {}): string {
  const given = Object.entries(query).filter(
    ([, value]) => value !== undefined && value !== null && value !== '',
  )
  const text = new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString()
  return text ? `${address}?${text}` : address
}

function publicPath(path: string, query?: Query): string {
  const normal = normalizeAppPath(path)
  return withQuery(/^\/app(\/|$)/.test(normal) ? normal : `/app${normal}`, query)
}

export const buildAppUrl = (path: string, query?: Query) => PUBLIC_SITE_ORIGIN + publicPath(path, query)

/** `ab-12 cd` becomes AB12CD. */
const cleanCode = (code: string | null | undefined) => code?.replaceAll(/[^a-z\d]/gi, '').toUpperCase()

/** Only the path, as the messaging platform needs it */
export const signupUrlPath = (teamId: number, messageId: number, code?: string | null) =>
  publicPath(`/t/${teamId}/signup/${messageId}`, { code: cleanCode(code) })

export const buildSignupUrl = (teamId: number, messageId: number, code?: string | null) =>
  PUBLIC_SITE_ORIGIN + signupUrlPath(teamId, messageId, code)

export const buildJoinUrl = (code?: string | null) => buildAppUrl('/join', { code: cleanCode(code) })

/** A link that shows one thing to anybody who has it */
export const buildShareUrl = (token: string) => `${PUBLIC_SITE_ORIGIN}/s/${token}`

export const buildNativeAppUrl = (path: string, query?: Query) =>
  withQuery(`${APP_SCHEME}://app${normalizeAppPath(path)}`, query)

/** The link that passes a vendor's OAuth answer from the browser to the app that asked for it */
export const nativeCallbackUrl = (vendor: string, answer: { code: string; state: string }) =>
  buildNativeAppUrl(`/oauth/${vendor}/callback`, answer)

/**
 * Returns the web address for a link that opens the native app, and any other address unchanged. Throws if `address` is
 * invalid.
 */
export function nativeUrlToWebUrl(address: string): URL {
  const url = new URL(address)
  if (url.protocol !== `${APP_SCHEME}:`) return url
  // Older web views find no host in an address with an unknown scheme: it is part of the path, after two slashes.
  const path = normalizeAppPath(`${url.host}${url.pathname}`)
  return new URL(`${path === '/' ? '/app' : path}${url.search}${url.hash}`, PUBLIC_SITE_ORIGIN)
}

// ---- The product's web hosts: an OAuth answer may arrive at one and belong to a page on another ----

const WEB_HOSTS: string[] = (
  import.meta.env.VITE_WEB_HOSTS ||
  urlOf(PUBLIC_SITE_ORIGIN)?.hostname ||
  ''
).split(/[\s,]+/)

export const isOwnWebHost = (host: string) => host !== '' && WEB_HOSTS.includes(host)
