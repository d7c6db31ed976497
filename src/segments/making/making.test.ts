/*
 * Makes a segment through the form's logic against the test service, then opens a second form to
 * see what it starts with. The first form must have saved before the second is mounted, since the
 * kept run and stretch come from that save.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { trainingSegmentApi } from '@/lib/api/segments'
import { useSegmentMaking } from './useMaking'

function openForm() {
  let making!: ReturnType<typeof useSegmentMaking>
  const form = mount({
    setup() {
      making = useSegmentMaking(501)
      return () => null
    },
  })
  return { form, making }
}

test('a segment is as long as the chosen stretch, and the form for the next one has the same run and stretch', async () => {
  await startService()
  await signPageInAs('runner')
  const { form, making } = openForm()
  await expect.poll(() => making.runs.value?.length).toBeGreaterThan(0)
  // The run must reach beyond the 4 km at which the stretch ends, and a private one could be
  // refused as a source.
  const run = making.runs.value!.find(
    ({ summary, trainResult }) => summary!.distance! > 6 && trainResult.visibility !== 'PRIVATE',
  )!
  Object.assign(making.values, {
    name: '桥下到灯塔',
    runId: run.trainResult.id,
    stretch: { start: 2.5, end: 4 },
  })
  // `make` gives null when it finds a similar segment; `makeAnyway` then skips that search.
  const made = (await making.make()) ?? (await making.makeAnyway())
  const { data: segments } = unwrapEnvelope(await trainingSegmentApi.list())
  // From 2.5 to 4 km is 1500 m.
  expect(segments.find(({ id }) => id === made!.id)).toMatchObject({
    name: '桥下到灯塔',
    distanceMeters: 1500,
  })
  form.unmount()

  const { making: next, form: again } = openForm()
  // Only the name is emptied; the team comes from the one given to the form.
  expect(next.values).toMatchObject({
    name: '',
    runId: run.trainResult.id,
    stretch: { start: 2.5, end: 4 },
    teamId: 501,
  })
  again.unmount()
  await signPageOut()
})
