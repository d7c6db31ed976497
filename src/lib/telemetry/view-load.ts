/** One visit to a view. Requests and measurements have its id, so that they can be grouped. */
export interface ViewLoad {
  viewLoadId: string
  view: string
  entryKind: 'initial' | 'reentry'
  /** From `nowMs` */
  startedAt: number
}

export const nowMs = () => globalThis.performance?.now() ?? Date.now()

/** Older web views, and pages on an insecure address, have no `randomUUID`. */
export const newClientId = () =>
  globalThis.crypto?.randomUUID?.() ??
  `p-${Date.now().toString(36)}-${Math.random().toString(36).slice(2).padEnd(10, '0')}`

/**
 * Always the same number from 0 to 1 for the same text (FNV-1a), so that related records are all in a sample, or none.
 */
export function hashFraction(text: string): number {
  let hash = 2166136261
  for (let index = 0; index < text.length; index += 1) {
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619)
  }
  return (hash >>> 0) / 2 ** 32
}

const KEPT_EARLIER = 8
const REMEMBERED_VIEWS = 64
const seenViews = new Set<string>()

/** Newest first. */
let loads: ViewLoad[] = [newLoad('app')]

function newLoad(view: string): ViewLoad {
  const entryKind = seenViews.has(view) ? 'reentry' : 'initial'
  return { viewLoadId: newClientId(), view, entryKind, startedAt: nowMs() }
}

export function beginViewLoad(name: string): ViewLoad {
  const load = newLoad(/^[a-z][a-z0-9_-]{0,39}$/.test(name) ? name : 'other')
  if (seenViews.size < REMEMBERED_VIEWS) seenViews.add(load.view)
  loads = [load, ...loads.slice(0, KEPT_EARLIER)]
  return load
}

export const currentViewLoad = (): ViewLoad => loads[0]!

/** The visit that was current at `moment`; undefined if that is too long ago */
export const viewLoadAt = (moment: number) => loads.find(({ startedAt }) => startedAt <= moment)
