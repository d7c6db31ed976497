/*
 * Loads map tiles ahead of their display, so that a caller can wait until a whole picture is
 * available. Calls for the same address share one promise, and each attempt, including retries,
 * needs one of eight slots.
 */
import { wait } from '@/lib/requests/transport'

const TIMEOUT_MS = 10_000
const RETRY_DELAYS_MS = [700, 1400, 2800]

/** Each address is loaded once for the whole page; failed ones are removed and may be tried again. */
const loads = new Map<string, Promise<boolean>>()
let freeSlots = 8
const waiting: (() => void)[] = []

/** Resolves to true if all tiles were loaded */
export async function preloadTiles(addresses: string[]): Promise<boolean> {
  const loaded = await Promise.all(addresses.map(loadOnce))
  return loaded.every(Boolean)
}

function loadOnce(address: string): Promise<boolean> {
  const running = loads.get(address)
  if (running) return running
  const load = loadPatiently(address).then((isLoaded) => {
    if (!isLoaded) loads.delete(address)
    return isLoaded
  })
  // Stored before the load can finish, so a simultaneous call finds it.
  loads.set(address, load)
  return load
}

async function loadPatiently(address: string): Promise<boolean> {
  if (await loadInTurn(address)) return true
  for (const delay of RETRY_DELAYS_MS) {
    // Varied by a quarter either way, 525 to 875 ms for the first, so that failed tiles don't all
    // return at once. No slot is held meanwhile.
    await wait(delay * (0.75 + Math.random() / 2))
    if (await loadInTurn(address)) return true
  }
  return false
}

async function loadInTurn(address: string): Promise<boolean> {
  if (freeSlots > 0) freeSlots -= 1
  else await new Promise<void>((resolve) => waiting.push(resolve))
  const isLoaded = await loadImage(address)
  const next = waiting.shift()
  // The slot passes directly to the longest waiting load; `freeSlots` stays at 0, so a newcomer
  // can't take it.
  if (next) next()
  else freeSlots += 1
  return isLoaded
}

const loadImage = (address: string) =>
  new Promise<boolean>((resolve) => {
    const image = new Image()
    const timer = setTimeout(() => {
      // Comes first, so that an event caused by emptying `src` can't change the result.
      resolve(false)
      image.src = ''
    }, TIMEOUT_MS)
    const settle = () => {
      clearTimeout(timer)
      resolve(image.naturalWidth > 0)
    }
    image.addEventListener('load', settle)
    image.addEventListener('error', settle)
    image.referrerPolicy = 'no-referrer'
    image.src = address
  })
