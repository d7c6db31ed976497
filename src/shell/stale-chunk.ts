import { readStored, writeStored } from '@/lib/storage'
import { toast } from '@/lib/toast'
import { wait } from '@/lib/requests/transport'
import { isPageInUse } from './renewal/page-in-use'

/**
 * After a release, a page that was opened earlier may ask for a chunk that no longer exists. The page then reloads, as
 * soon as the runner isn't in the middle of something.
 */

/** If a reload doesn't help, the page must not reload again and again. If this can't be stored, it never reloads. */
const RELOADED_AT_KEY = 'strivon:stale-chunk-reload-at'
const MIN_INTERVAL_MS = 30_000

/** What browsers and Vite say if a chunk or its stylesheet can't be loaded. */
const STALE_CHUNK =
  /dynamically imported module|importing a module script failed|error loading dynamically|failed to fetch dynamically|unable to preload css|valid javascript mime type/i

export const isStaleChunkError = (error: unknown) =>
  STALE_CHUNK.test(error instanceof Error ? error.message : String(error ?? ''))

/** May reload the page if a chunk is missing; returns whether it does so at once. */
export function reloadOnStaleChunk(error: unknown, now = Date.now()): boolean {
  // Without a network, chunks that aren't cached can't be loaded either, and a reload wouldn't help.
  if (!isStaleChunkError(error) || navigator.onLine === false) return false
  const reloadedAt = Number(readStored(RELOADED_AT_KEY, 'session'))
  if (now - reloadedAt < MIN_INTERVAL_MS) return false
  if (isPageInUse()) {
    void reloadOnceFree(error)
    return false
  }
  if (!writeStored(RELOADED_AT_KEY, String(now), 'session')) return false
  location.reload()
  return true
}

let isWaiting = false

async function reloadOnceFree(error: unknown) {
  if (isWaiting) return
  isWaiting = true
  await wait(1000)
  if (isPageInUse()) toast.info('Strivon 已更新，保存或关闭后会自动刷新')
  while (isPageInUse()) await wait(1000)
  isWaiting = false
  reloadOnStaleChunk(error)
}

export function installStaleChunkReload() {
  const take = (event: Event, error: unknown) => {
    if (reloadOnStaleChunk(error)) event.preventDefault()
  }
  window.addEventListener('vite:preloadError', (event) =>
    take(event, event.payload ?? new Error('Unable to preload CSS')),
  )
  window.addEventListener('unhandledrejection', (event) => take(event, event.reason))
}
