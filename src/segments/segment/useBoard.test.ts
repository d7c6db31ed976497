import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { clientFor } from '../../../tests/support/people.ts'
import { startService } from '../../../tests/support/service.ts'
import { addMonths, todayKey } from '@/lib/time'
import { useBoard } from './useBoard'

const ROUND_THE_LAKE = 2

test('if nobody has run the segment this month, the board and the period shown are those of all time', async () => {
  // The month has just begun.
  const to = `${addMonths(todayKey().slice(0, 7), 1)}-01T00:05+08:00`
  await clientFor(await startService(), 'runner')('POST', '/sample/clock', { to })
  await signPageInAs('runner')
  let shown!: ReturnType<typeof useBoard>
  const page = mount({
    setup() {
      shown = useBoard(
        () => ROUND_THE_LAKE,
        () => 501,
      )
      return () => null
    },
  })
  await expect.poll(() => shown.board.value?.entries.length ?? 0).toBeGreaterThan(0)
  expect([shown.wish.period, shown.period.value]).toEqual(['MONTH', 'ALL'])
  page.unmount()
  await signPageOut()
})
