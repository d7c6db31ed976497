/**
 * One history entry stands for all open panels together, so that the browser's Back closes the panel instead of
 * leaving the view.
 */
export const PANEL_STATE_KEY = 'klvrPanel'

type EntryState = Record<string, unknown>

export function withoutPanelMarker(state: unknown): EntryState {
  if (typeof state !== 'object' || state === null) return {}
  const { [PANEL_STATE_KEY]: _, ...rest } = state as EntryState
  return rest
}

let markers = 0
export const newPanelMarker = () =>
  [Date.now().toString(36), Math.random().toString(36).slice(2, 8), ++markers].join('-')

export function createPanelHistory(
  history: Pick<History, 'state' | 'pushState' | 'replaceState' | 'back'>,
  title: () => string,
  address: () => string,
) {
  let openPanel: string | null = null
  let swallowsNextPop = false

  const markerHere = () => (history.state as EntryState | null)?.[PANEL_STATE_KEY]
  const marked = (marker: string) => ({ ...withoutPanelMarker(history.state), [PANEL_STATE_KEY]: marker })
  const push = (marker: string) => history.pushState(marked(marker), title(), address())

  // Left over from before a reload.
  if (markerHere() !== undefined) history.replaceState(withoutPanelMarker(history.state), title(), address())

  return {
    /** The first panel opened. */
    opened() {
      if (openPanel) return
      openPanel = newPanelMarker()
      if (!swallowsNextPop) push(openPanel)
    },
    /** The last panel closed. */
    closed() {
      if (!openPanel) return
      const wasHere = markerHere() === openPanel
      openPanel = null
      if (!wasHere) return
      swallowsNextPop = true
      history.back()
    },
    onPopState(): 'swallowed' | 'left-panel' | 'other' {
      if (swallowsNextPop) {
        swallowsNextPop = false
        // A panel was opened again before the step back arrived.
        if (openPanel && markerHere() === undefined) push(openPanel)
        else if (openPanel) history.replaceState(marked(openPanel), title(), address())
        return 'swallowed'
      }
      if (openPanel && markerHere() !== openPanel) {
        openPanel = null
        return 'left-panel'
      }
      return 'other'
    },
  }
}
