/*
 * Checks the panel history against a history kept in memory. The tests play the browser's part:
 * they move the position with `arrive` and then call `onPopState` themselves, in that order,
 * because the answer depends on which entry is current by then.
 */
import { expect, test } from 'vitest'
import { createPanelHistory, withoutPanelMarker } from './panel-history'

/** A browser's history whose `back` arrives later, as the real one does. */
function fakeHistory() {
  const entries: unknown[] = [{ view: 'home' }]
  let at = 0
  let steps = 0
  return {
    get state() {
      return entries[at]
    },
    entries,
    pushState(state: unknown) {
      // As in a browser, a push drops the entries ahead of the current one.
      entries.splice(at + 1, Infinity, state)
      at += 1
    },
    replaceState(state: unknown) {
      entries[at] = state
    },
    back() {
      steps += 1
    },
    arrive() {
      // With no `back` pending, this stands for the runner pressing Back once: 0 steps still move
      // by 1.
      at -= steps || 1
      steps = 0
    },
  }
}
const tracked = () => {
  const history = fakeHistory()
  return {
    history,
    panels: createPanelHistory(
      history,
      () => '',
      () => '/',
    ),
  }
}

test('Back leaves an open panel, and the next Back is an ordinary one', () => {
  const { history, panels } = tracked()
  panels.opened()
  panels.opened()
  expect(history.entries).toHaveLength(2)
  history.arrive()
  expect(panels.onPopState()).toBe('left-panel')
  expect(panels.onPopState()).toBe('other')
})

test('closing a panel takes its entry along, also when another opens at once', () => {
  const { history, panels } = tracked()
  panels.opened()
  panels.closed()
  // The step back is still pending, so this pushes nothing. `onPopState` adds the entry once the
  // step has arrived at index 0.
  panels.opened()
  history.arrive()
  expect(panels.onPopState()).toBe('swallowed')
  expect(history.state).toMatchObject({ view: 'home', klvrPanel: expect.any(String) })
  history.arrive()
  expect(panels.onPopState()).toBe('left-panel')
})

test('a marker from before a reload is dropped, the rest of the entry kept', () => {
  const history = fakeHistory()
  history.replaceState({ view: 'home', klvrPanel: 'old' })
  createPanelHistory(
    history,
    () => '',
    () => '/',
  )
  expect(history.state).toEqual({ view: 'home' })
  expect([undefined, 7, 'text'].map(withoutPanelMarker)).toEqual([{}, {}, {}])
})
