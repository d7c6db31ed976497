import {
  getCurrentScope,
  hasInjectionContext,
  inject,
  onScopeDispose,
  provide,
  shallowRef,
  type InjectionKey,
} from 'vue'
import { useShown } from './shown'

/** Whoever holds unsaved work says so once, and every way out asks: tabs, Back, links, addresses, a dialog's ×. */

/** True at once when nothing is held, so that an easy way out stays easy. */
export type MayLeave = () => true | Promise<boolean>

const pageHolds = new Set<MayLeave>()
/** Of every layer around a component, the outermost first */
const LAYER_HOLDS: InjectionKey<readonly Set<MayLeave>[]> = Symbol('layer-holds')

/** Holds the page, and every layer around the component, while the component is on the screen. */
export function guardPage(mayLeave: MayLeave) {
  const isShown = useShown()
  const places = [pageHolds, ...(hasInjectionContext() ? inject(LAYER_HOLDS, []) : [])]
  const hold: MayLeave = () => !isShown.value || mayLeave()
  for (const holds of places) holds.add(hold)
  if (getCurrentScope()) onScopeDispose(() => places.forEach((holds) => holds.delete(hold)))
}

/** Asks them all, the last one first; one no is enough. */
function askAll(holds: ReadonlySet<MayLeave>): true | Promise<boolean> {
  const waiting = [...holds].reverse()
  function ask(): true | Promise<boolean> {
    for (let hold = waiting.shift(); hold; hold = waiting.shift()) {
      const answer = hold()
      if (answer !== true) return answer.then((may) => may && ask())
    }
    return true
  }
  return ask()
}

export const mayLeavePage = () => askAll(pageHolds)

/** For what closes by itself, such as a dialog: asks only whoever holds something in it. */
export function useLayerGuard(): MayLeave {
  const holds = new Set<MayLeave>()
  provide(LAYER_HOLDS, [...inject(LAYER_HOLDS, []), holds])
  return () => askAll(holds)
}

/** A new object each time the runner has gone to another page: what floats over the old one closes. */
export const pageChange = shallowRef<object | null>(null)
