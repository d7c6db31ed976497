/*
 * Runs the list of segments inside a mounted component against the test service, with a faked
 * browser position. The runner is put on the first route point of an existing segment, so the
 * nearest one listed must be about 0 km away.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import type { TrainingSegment } from '@/lib/api/segments'
import { decodePolyline } from '@/maps/polyline'
import { useListedSegments } from './useListedSegments'

test('segments near the runner are sorted by distance', async () => {
  const runner = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  const { data: all } = await runner<TrainingSegment[]>('GET', '/segments')
  const here = all.at(-1)!
  const [latitude, longitude] = decodePolyline(here.routePolyline!)[0]!
  const getCurrentPosition = (succeed: (position: object) => void) =>
    succeed({ coords: { latitude, longitude } })
  // Must be in place before the scope is set, because choosing 'nearby' asks for the position at
  // once.
  vi.spyOn(navigator, 'geolocation', 'get').mockReturnValue({ getCurrentPosition } as never)

  let hub!: ReturnType<typeof useListedSegments>
  const page = mount({
    setup() {
      hub = useListedSegments(() => null)
      return () => null
    },
  })
  hub.scope.value = 'nearby'
  // Within 0.05 km; polling covers both locating and reading.
  await expect.poll(() => hub.segments.value?.[0]?.km).toBeCloseTo(0, 1)
  const distances = hub.segments.value!.map(({ km }) => km!)
  expect(distances.length).toBeGreaterThan(3)
  // Sorting a copy matters: `sort` works in place, and an array compared with itself would pass in
  // any order.
  expect(distances).toEqual([...distances].sort((one, other) => one - other))
  page.unmount()
  await signPageOut()
})
