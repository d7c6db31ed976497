/*
 * Tests the minute clock shared by mounted views, and the zone name that `withTimeZone` puts after
 * an hour. The clock's state lives in its module and outlasts a test, so views are unmounted and
 * the account's zone is set back to none. Fake timers stand in for waiting, and a mocked `Intl`
 * for a phone in another zone.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { syncUserTimeZone, useNowClock, useToday, withTimeZone } from './clock'
import { DEFAULT_TIME_ZONE, todayKey } from '../time'

describe('the shared clock', () => {
  const View = defineComponent(() => {
    const { today, hour } = useNowClock()
    return () => h('p', `${today.value} ${hour.value}`)
  })

  beforeEach(() => {
    // 23:59:10 in China. The tick after 30 seconds falls in the same minute and changes nothing;
    // the one after 60 seconds falls at 00:00:10 on the next day.
    vi.useFakeTimers({ now: new Date('2026-03-08T15:59:10Z') })
    // Vitest runs a function returned from `beforeEach` as the clean-up after the test.
    return () => {
      syncUserTimeZone(null)
      vi.useRealTimers()
    }
  })

  it('shows a new day by itself, and at once when the page is shown again', async () => {
    const view = mount(View)
    expect(view.text()).toBe('2026-03-08 23')
    await vi.advanceTimersByTimeAsync(60_000)
    expect(view.text()).toBe('2026-03-09 0')

    // Setting the time fires no timers, so the new date can come only from the `pageshow` event.
    // Advancing by 0 ms lets Vue render.
    vi.setSystemTime(new Date('2026-03-10T01:00:00Z'))
    window.dispatchEvent(new Event('pageshow'))
    await vi.advanceTimersByTimeAsync(0)
    expect(view.text()).toBe('2026-03-10 9')
    view.unmount()
  })

  it('runs until the last view that uses it is gone', () => {
    const views = [mount(View), mount(View)]
    expect(vi.getTimerCount()).toBe(1)
    views[0]!.unmount()
    expect(vi.getTimerCount()).toBe(1)
    views[1]!.unmount()
    expect(vi.getTimerCount()).toBe(0)
  })

  it('changes at once when the runner’s time zone does', async () => {
    const view = mount(View)
    syncUserTimeZone({ timezone: 'Pacific/Auckland' })
    await view.vm.$nextTick()
    // Auckland is 13 hours ahead of UTC on this date, so 15:59 UTC is 04:59 on the 9th.
    expect(view.text()).toBe('2026-03-09 4')
    expect(useToday().value).toBe(todayKey())
    syncUserTimeZone(null)
    await view.vm.$nextTick()
    expect(view.text()).toBe('2026-03-08 23')
    view.unmount()
  })
})

describe('the time zone beside an hour', () => {
  afterEach(() => syncUserTimeZone(null))

  // Times are compared, not zone names: Singapore and Hong Kong share China's hour, so nothing is
  // added.
  it.each([
    ['Asia/Shanghai', 'Asia/Shanghai', '09:00', '09:00'],
    ['Asia/Singapore', 'Asia/Hong_Kong', '09:00', '09:00'],
    ['nowhere', 'nowhere', '09:00', '09:00'],
    ['Asia/Shanghai', 'Europe/Berlin', '09:00（中国时间）', '09:00（中国时间）'],
    ['Asia/Tokyo', 'Asia/Shanghai', '09:00（中国时间）', '09:00（东京时间）'],
    ['Europe/Berlin', 'Europe/Berlin', '09:00（中国时间）', '09:00（中欧时间）'],
  ])(
    'with the account in %s and the phone in %s, 09:00 in China reads %s, and 09:00 by the account’s clock %s',
    (timezone, phone, ofTeam, own) => {
      // Taken before the spy is set, or the mock would call itself.
      const { resolvedOptions } = Intl.DateTimeFormat.prototype
      vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions').mockImplementation(function (
        this: Intl.DateTimeFormat,
      ) {
        return { ...resolvedOptions.call(this), timeZone: phone }
      })
      // Outside a component this just ticks once, which reads the phone's zone while the mock is
      // in place. The value stays after the mock is removed.
      useNowClock()
      vi.restoreAllMocks()
      syncUserTimeZone({ timezone })
      expect(withTimeZone('09:00', DEFAULT_TIME_ZONE)).toBe(ofTeam)
      expect(withTimeZone('09:00')).toBe(own)
      expect(withTimeZone('')).toBe('')
    },
  )
})
