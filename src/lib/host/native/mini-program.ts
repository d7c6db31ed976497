import { MINI_PROGRAM_SDK_URL } from './mini-program-sdk'
import { isInMiniProgram, miniProgramShareVersion } from './platform'

/** What the mini-program around the page offers: pages of its own for links, files and sharing. */

interface MiniProgramBridge {
  navigateTo(options: { url: string; success?: () => void; fail?: () => void }): void
  postMessage(message: { data: unknown }): void
}

const PAGES = { link: '/pages/link/index', save: '/pages/save/index', share: '/pages/share/index' }
const PATIENCE_MS = 5000
const SDK_URL: string = import.meta.env.VITE_MINI_PROGRAM_SDK_URL || MINI_PROGRAM_SDK_URL

function presentBridge(): MiniProgramBridge | null {
  const { wx } = globalThis as { wx?: { miniProgram?: Partial<MiniProgramBridge> } }
  return wx?.miniProgram?.navigateTo ? (wx.miniProgram as MiniProgramBridge) : null
}

let attempt: Promise<MiniProgramBridge | null> | null = null

export function loadMiniProgramSdk(): Promise<MiniProgramBridge | null> {
  attempt ??= findBridge().then((bridge) => {
    if (!bridge) attempt = null
    return bridge
  })
  return attempt
}

async function findBridge(): Promise<MiniProgramBridge | null> {
  if (!isInMiniProgram()) return null
  return (
    presentBridge() ??
    new Promise((resolve) => {
      const script = document.createElement('script')
      script.src = SDK_URL
      script.async = true
      script.addEventListener('load', () => resolve(presentBridge()))
      script.addEventListener('error', () => resolve(null))
      setTimeout(() => resolve(presentBridge()), PATIENCE_MS)
      document.head.append(script)
    })
  )
}

/** Returns false if the mini-program didn't open the page in time. */
export async function navigateMiniProgram(pageUrl: string): Promise<boolean> {
  const bridge = await loadMiniProgramSdk()
  if (!bridge) return false
  return new Promise((resolve) => {
    setTimeout(() => resolve(false), PATIENCE_MS)
    bridge.navigateTo({ url: pageUrl, success: () => resolve(true), fail: () => resolve(false) })
  })
}

/** Lone surrogates, which are left when a text is cut within a character, can't be encoded. */
const encode = (text: string) => encodeURIComponent(text.replaceAll(/\p{Surrogate}/gu, '\uFFFD'))

const pageUrl = (page: string, query: Record<string, string | undefined>) =>
  `${page}?${Object.entries(query)
    .filter(([, value]) => value)
    .map(([name, value]) => `${name}=${encode(value!)}`)
    .join('&')}`

export const openMiniProgramLinkPage = (url: string, reason?: string) =>
  navigateMiniProgram(pageUrl(PAGES.link, { url, reason }))

/** The path of a short share link, taken from a path or a whole address; null for anything else */
export function shareLinkPath(urlOrPath: string): string | null {
  try {
    const { pathname } = new URL(urlOrPath, 'https://page.invalid')
    return /^\/s\/[\w-]{1,128}$/.test(pathname) ? pathname : null
  } catch {
    return null
  }
}

export interface MiniProgramShare {
  path: string
  kind: string
  title?: string
  when?: string
  place?: string
  team?: string
  groups?: string
  summary?: string
}

const firstCharacters = (text: string | undefined, count: number) =>
  text && [...text].slice(0, count).join('')

export async function openMiniProgramSharePage(share: MiniProgramShare): Promise<boolean> {
  // Share pages before version 2 can't take short links.
  if (shareLinkPath(share.path) && miniProgramShareVersion() < 2) return false
  const url = pageUrl(PAGES.share, {
    path: share.path,
    kind: share.kind,
    title: firstCharacters(share.title, 40),
    when: firstCharacters(share.when, 18),
    place: firstCharacters(share.place, 18),
    team: firstCharacters(share.team, 18),
    groups: firstCharacters(share.groups, 18),
    summary: firstCharacters(share.summary, 28),
  })
  return url.length <= 1000 && navigateMiniProgram(url)
}

export async function shareToMiniProgram({
  urlOrPath,
  ...share
}: { urlOrPath: string } & Pick<MiniProgramShare, 'kind' | 'title' | 'when' | 'summary'>): Promise<boolean> {
  const path = shareLinkPath(urlOrPath)
  return path !== null && openMiniProgramSharePage({ path, ...share })
}

/**
 * For mini-programs whose share page can't take the link. Their own menu shares what the page sent last. Returns false if
 * the mini-program refuses.
 */
export async function postMiniProgramShareMessage({
  title,
  path,
}: {
  title: string
  path: string
}): Promise<boolean> {
  const bridge = await loadMiniProgramSdk()
  try {
    // oxlint-disable-next-line unicorn/require-post-message-target-origin -- the host's own operation, not the window's
    bridge?.postMessage({ data: { type: 'share', title, path } })
    return bridge !== null
  } catch {
    return false
  }
}

/** Opens the mini-program's page that saves a file. The service stores the file under `id`. */
export const openMiniProgramSavePage = (file: { id: string; name: string; kind: 'image' | 'file' }) =>
  navigateMiniProgram(pageUrl(PAGES.save, file))
