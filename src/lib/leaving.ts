import {
  getCurrentScope,
  hasInjectionContext,
  inject,
  onScopeDispose,
  provide,
  shallowRef,
  watch,
  type InjectionKey,
} from 'vue'
import { useIsShown } from './shown'

/**
 * Unsaved work is registered here once. Everything that leads away asks first: tabs, Back, links, addresses, a dialog's
 * ×.
 */

/** Returns `true`, not a promise, if nothing is unsaved, so that the page changes at once. */
export type LeaveGuard = () => true | Promise<boolean>

const pageGuards = new Set<LeaveGuard>()
/** The guards of each layer around a component, the outermost layer first */
const LAYER_GUARDS: InjectionKey<readonly Set<LeaveGuard>[]> = Symbol('layer-guards')

/** While the component is on the screen, `mayLeave` is asked before the page or a layer around it closes. */
export function guardPage(mayLeave: LeaveGuard) {
  const isShown = useIsShown()
  const guardSets = [pageGuards, ...(hasInjectionContext() ? inject(LAYER_GUARDS, []) : [])]
  const guard: LeaveGuard = () => !isShown.value || mayLeave()
  for (const guards of guardSets) guards.add(guard)
  if (getCurrentScope()) onScopeDispose(() => guardSets.forEach((guards) => guards.delete(guard)))
}

/** Asks the newest guard first, and stops at the first no. */
function askAll(guards: ReadonlySet<LeaveGuard>): true | Promise<boolean> {
  const waiting = [...guards].reverse()
  function ask(): true | Promise<boolean> {
    for (let guard = waiting.shift(); guard; guard = waiting.shift()) {
      const answer = guard()
      if (answer !== true) return answer.then((may) => may && ask())
    }
    return true
  }
  return ask()
}

export const mayLeavePage = () => askAll(pageGuards)

/** For layers that close without leaving the page, such as dialogs: asks only the guards inside the layer. */
export function useLayerGuard(): LeaveGuard {
  const guards = new Set<LeaveGuard>()
  provide(LAYER_GUARDS, [...inject(LAYER_GUARDS, []), guards])
  return () => askAll(guards)
}

/** A new object tells open layers to close, because the runner goes to another page. */
export const pageChange = shallowRef<object | null>(null)

// ---- What would be lost with the page ----

/** Returns a function that lets the page go again. */
function keepPage(): () => void {
  const ask = (event: BeforeUnloadEvent) => event.preventDefault()
  globalThis.addEventListener?.('beforeunload', ask)
  return () => globalThis.removeEventListener?.('beforeunload', ask)
}

/**
 * For what this device can't store, such as a picked photo: while `wouldBeLost` is true, the browser asks before it
 * closes the page, and the page doesn't renew itself after a release.
 */
export function keepPageWhile(wouldBeLost: () => boolean) {
  let release: (() => void) | undefined
  watch(
    wouldBeLost,
    (would) => {
      release?.()
      release = would ? keepPage() : undefined
    },
    { immediate: true, flush: 'sync' },
  )
  if (getCurrentScope()) onScopeDispose(() => release?.())
}

/** The same until the work has ended, such as an upload */
export async function keepPageDuring<T>(work: () => Promise<T>): Promise<T> {
  const release = keepPage()
  try {
    return await work()
  } finally {
    release()
  }
}
