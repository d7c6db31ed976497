// @vitest-environment happy-dom
import { afterEach, describe, expect, it, vi } from 'vitest'
import { todayKey } from '../time'
import { installReviewClock, parseReviewFocus, readReviewContext, type ReviewContext } from './review'

describe('review mode', () => {
  const context: ReviewContext = {
    label: '三月第一周',
    recordsCutoff: '2026-03-01T12:00:00+08:00',
    hideMap: true,
    focus: { kind: 'activity', trainResultId: '12' },
  }
  const stored = (value: unknown) => ({ getItem: () => JSON.stringify(value) })

  it('is only on in a browser, with ?review in the address and a valid stored review', () => {
    // A numeric `askedAt` is dropped and the numeric `trainResultId` becomes a string, so the
    // result equals `context`.
    const store = stored({ ...context, askedAt: 5, focus: { kind: 'activity', trainResultId: 12 } })
    expect(readReviewContext('?review', store, false)).toEqual(context)
    expect(readReviewContext('?review', store, true)).toBeNull()
    expect(readReviewContext('?preview=1', store, false)).toBeNull()
    // Three ways to have no readable review: a missing `label`, JSON that fails to parse, and no
    // storage at all.
    expect(readReviewContext('?review=1', stored({ recordsCutoff: '2026' }), false)).toBeNull()
    expect(readReviewContext('?review=1', { getItem: () => '{' }, false)).toBeNull()
    expect(readReviewContext('?review=1', null, false)).toBeNull()
  })

  it('ignores an invalid focus', () => {
    const range = { kind: 'range', from: '2026-02-01', to: '2026-03-01' }
    expect(parseReviewFocus(range)).toEqual(range)
    // One invalid end voids the whole range.
    expect(parseReviewFocus({ ...range, to: 'today' })).toBeNull()
    expect(parseReviewFocus({ kind: 'activity', trainResultId: '12a' })).toBeNull()
    expect(parseReviewFocus('range')).toBeNull()
  })

  describe('with the clock of the page', () => {
    afterEach(() => {
      vi.useRealTimers()
      // Null clears the page's context but doesn't put back a replaced `Date`.
      installReviewClock(null)
    })

    it('lets time run on from the moment under review', () => {
      vi.useFakeTimers({ now: new Date('2026-06-01T00:00:00Z') })
      vi.stubGlobal('Date', Date)
      // Taken before the swap, so it still holds the device's time, from which the shift is
      // measured.
      const earlier = new Date()
      expect(installReviewClock(context)).toBe(Date.parse(context.recordsCutoff) - earlier.getTime())
      expect(new Date().toISOString()).toBe('2026-03-01T04:00:00.000Z')
      // The clock is shifted, not frozen: a minute on the device is a minute under review.
      vi.advanceTimersByTime(60_000)
      expect(Date.now()).toBe(Date.parse('2026-03-01T04:01:00Z'))
      expect(todayKey()).toBe('2026-03-01')
      // The proxy passes on the `prototype` of the device's `Date`, so dates from before and after
      // the swap both pass `instanceof`.
      expect(earlier instanceof Date && new Date() instanceof Date).toBe(true)
      // Explicit arguments are used without the shift.
      expect(new Date(2026, 5, 1).getMonth()).toBe(5)
    })

    it('ignores a review that is stored later', () => {
      // An unreadable cutoff leaves the clock alone, but the context is still kept for the page.
      installReviewClock({ ...context, recordsCutoff: 'someday' })
      expect(readReviewContext()?.label).toBe(context.label)

      // Null settles that this page is no review. An explicit query bypasses that answer and reads
      // storage, while a call without one keeps returning null.
      installReviewClock(null)
      history.replaceState(null, '', '?review')
      localStorage.setItem('klvr.review.context', JSON.stringify(context))
      expect(readReviewContext('?review')).toEqual(context)
      expect(readReviewContext()).toBeNull()
      history.replaceState(null, '', '/')
    })

    it('doesn’t change the time without a readable moment', () => {
      // Without a readable cutoff no proxy is made, so `Date` must stay the very same object.
      const before = Date
      expect([installReviewClock(null), installReviewClock({ ...context, recordsCutoff: '' })]).toEqual([
        null,
        null,
      ])
      expect(Date).toBe(before)
    })
  })
})
