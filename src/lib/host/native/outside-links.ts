import { toast } from '@/lib/toast'
import { nativePlugins } from './app'
import { copyText } from './clipboard'
import { openMiniProgramLinkPage } from './mini-program'
import { isInMiniProgram, isIosApp, isNativeApp } from './platform'

/**
 * Links may come from the coach, from books or from other people, so they can open pages, mail and phone calls, but
 * never run code.
 */
const WEB = ['https:', 'http:']
const OTHER_PROGRAMS = ['mailto:', 'tel:']
const OPENABLE = [...WEB, ...OTHER_PROGRAMS]

/**
 * Opens an address in the way that the host allows. `reason` tells the runner why they have to leave a mini-program.
 */
export async function openExternalUrl(address: string, reason?: string): Promise<void> {
  const url = new URL(address, location.href)
  if (!OPENABLE.includes(url.protocol)) throw new Error('link-not-openable')
  if (isInMiniProgram()) {
    if (url.origin === location.origin) location.assign(url)
    else await openLinkFromMiniProgram(url.href, reason)
  } else if (OTHER_PROGRAMS.includes(url.protocol)) location.assign(url)
  else if (isNativeApp()) {
    const { Browser } = await nativePlugins()
    await Browser.open({ url: url.href, toolbarColor: '#0f766e' })
  } else window.open(url, '_blank', 'noopener,noreferrer')
}

export async function closeInAppBrowser() {
  if (!isIosApp()) return
  const { Browser } = await nativePlugins()
  await Browser.close().catch(() => {})
}

export async function openLinkFromMiniProgram(address: string, reason?: string): Promise<void> {
  const mailAddress = /^mailto:([^?]*)/i.exec(address)?.[1]
  const unopened = openMiniProgramLinkPage(address, reason).then((isOpen) =>
    isOpen ? null : (mailAddress ?? address),
  )
  if (!(await copyText(unopened))) return
  toast.info(mailAddress === undefined ? '链接已复制，请到浏览器打开' : '已复制邮箱地址')
}

/** The web view of a mini-program shows only this site, in one tab. Other links go through `openExternalUrl`. */
export function rerouteExternalLinkClicks() {
  if (!isInMiniProgram()) return
  document.addEventListener('click', (event) => {
    if (event.defaultPrevented || event.button !== 0 || !(event.target instanceof Element)) return
    const link = event.target.closest<HTMLAnchorElement>('a[href]')
    const href = link?.getAttribute('href')?.trim()
    if (!link || !href || href.startsWith('#') || link.hasAttribute('download')) return
    const staysHere = link.origin === location.origin && link.target !== '_blank'
    if (staysHere || !OPENABLE.includes(link.protocol)) return
    event.preventDefault()
    void openExternalUrl(link.href)
  })
}
