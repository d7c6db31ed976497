/*
 * Runs useBoard in a mounted component against a started service whose clock is moved into a new
 * month, so that the monthly board has no runs yet. Each test starts with openBoard, which returns
 * once a board with rows is shown; afterwards the page is unmounted and signed out.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { addMonths, todayKey } from '@/lib/time'
import { useBoard } from './useBoard'

const ROUND_THE_LAKE = 2
const STADIUM_TRACK = 8

/** The board of the runner's team, when the month has just begun */
async function openBoard(segmentId: number) {
  const to = `${addMonths(todayKey().slice(0, 7), 1)}-01T00:05+08:00`
  // The clock moves before the page is mounted, so the first read already falls in the new month.
  await clientFor(await startService(), 'runner')('POST', '/sample/clock', { to })
  await signPageInAs('runner')
  let shown!: ReturnType<typeof useBoard>
  page = mount({
    setup() {
      shown = useBoard(
        () => segmentId,
        () => 501,
      )
      return () => null
    },
  })
  await expect.poll(() => shown.board.value?.entries.length ?? 0).toBeGreaterThan(0)
  return shown
}
let page: ReturnType<typeof mount>
afterEach(async () => {
  page.unmount()
  await signPageOut()
})

test('if nobody has run the segment this month, the board and the period shown are those of all time', async () => {
  const { wish, period } = await openBoard(ROUND_THE_LAKE)
  // The wish keeps the chosen month; only the returned period tells that the board fell back.
  expect([wish.period, period.value]).toEqual(['MONTH', 'ALL'])
})

test('after choosing a distance that nobody has ever run, the others still show how many have run them', async () => {
  const { wish, board } = await openBoard(STADIUM_TRACK)
  wish.distance = 10_000
  await expect.poll(() => board.value?.distanceMeters).toBe(10_000)
  expect(board.value!.entries).toEqual([])
  // These counts come from the all-time board, which is used because other distances have runners.
  expect(board.value!.distances![0]!.runnerCount).toBeGreaterThan(0)
})
