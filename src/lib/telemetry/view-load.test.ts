/*
 * Checks how visits are named, classified and found again, and that the hash is stable; the visits
 * and the names already seen are module state, so the module is loaded afresh before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'

let views: typeof import('./view-load')
beforeEach(async () => {
  vi.resetModules()
  views = await import('./view-load')
})

test('the first visit to a view is initial, later ones are reentries; a view with an invalid name counts as "other"', () => {
  expect(views.currentViewLoad()).toMatchObject({ view: 'app', entryKind: 'initial' })
  // 'Home' has a capital and '7days' begins with a digit, so both become 'other', and the second
  // counts as a reentry.
  const entered = ['home', 'calendar', 'home', 'Home', '7days'].map(views.beginViewLoad)
  expect(entered.map(({ view, entryKind }) => `${view} ${entryKind}`)).toEqual([
    'home initial',
    'calendar initial',
    'home reentry',
    'other initial',
    'other reentry',
  ])
  expect(views.currentViewLoad()).toBe(entered.at(-1))
})

test('the view that was shown at a moment is found if it is the current one or one of the eight before it', () => {
  const clock = vi.spyOn(performance, 'now')
  const entered = Array.from({ length: 10 }, (_, index) => {
    clock.mockReturnValue(1_000_000 + index * 100)
    return views.beginViewLoad(`view-${index}`)
  })
  expect(views.viewLoadAt(1_000_550)).toBe(entered[5])
  expect(views.viewLoadAt(2_000_000)).toBe(entered[9])
  expect(views.viewLoadAt(1_000_150)).toBe(entered[1])
  // Nine visits are kept, so the one that began at 1,000,000 is gone and nothing older than
  // 1,000,100 can be found.
  expect(views.viewLoadAt(1_000_050)).toBeUndefined()
})

test('a text has the same hash on every device', () => {
  // FNV-1a of the empty text and of "a": 0x811c9dc5 and 0xe40c292c
  expect(views.hashFraction('')).toBe(0x811c9dc5 / 2 ** 32)
  expect(views.hashFraction('a')).toBe(0xe40c292c / 2 ** 32)
})
