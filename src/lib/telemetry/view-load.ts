/** One showing of a view; requests and measurements carry its id, so that they can be told together. */
export interface ViewLoad {
  viewLoadId: string
  view: string
  entryKind: 'initial' | 'reentry'
  /** As `nowMs` */
  startedAt: number
}

export const nowMs = () => globalThis.performance?.now() ?? Date.now()

/** Older web views, and pages on an insecure address, have no random UUID. */
export const newClientId = () =>
  globalThis.crypto?.randomUUID?.() ??
  `p-${Date.now().toString(36)}-${Math.random().toString(36).slice(2).padEnd(10, '0')}`

/** A text's fixed place between 0 and 1 (FNV-1a), so that a sample keeps together what belongs together. */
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

/** The one that was current at the moment; undefined when it is long past. */
export const viewLoadAt = (moment: number) => loads.find(({ startedAt }) => startedAt <= moment)
