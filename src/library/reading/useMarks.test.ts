/*
 * Runs the marks composable in a mounted component against a test service, and compares what is
 * drawn at once with what the service has stored. A refusal is set up for one request to a path,
 * so the next change there goes through and shows that undoing one leaves the other.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { clientFor } from '../../../tests/support/people.ts'
import { signPageInAs, signPageOut } from '../../../tests/support/client.ts'
import { startService } from '../../../tests/support/service.ts'
import type { ReadingMark } from '@/lib/api/reading'
import { useMarks, type MarksInBook } from './useMarks'

afterEach(signPageOut)

const TARGET = 'upload:1:0'

test('if the service refuses to add or remove a mark, only that change is undone', async () => {
  const runner = clientFor(await startService(), 'runner')
  await signPageInAs('runner')
  let marks!: MarksInBook
  const page = mount({
    setup() {
      marks = useMarks([TARGET])
      return () => null
    },
  })
  const drawn = () => marks.of(TARGET).map(({ quote }) => quote)
  const stored = async () =>
    (await runner<ReadingMark[]>('GET', `/reading/marks?target=${TARGET}`)).data.map(({ quote }) => quote)
  const refuse = (path: string) => runner('POST', '/sample/refuse', { path, msg: 'service-busy', times: 1 })

  await refuse('/reading/marks')
  // Neither call is awaited yet, so both marks are drawn before an answer. Requests go out in call
  // order, so the refusal hits the first.
  const both = [marks.add(TARGET, 'HIGHLIGHT', '第一句'), marks.add(TARGET, 'BOLD', '第二句')]
  expect(drawn()).toEqual(['第一句', '第二句'])
  await Promise.all(both)
  expect([drawn(), await stored()]).toEqual([['第二句'], ['第二句']])

  await refuse('/reading/marks/remove')
  marks.remove(TARGET, marks.of(TARGET))
  expect(drawn()).toEqual([])
  // `remove` returns nothing to wait for, so the mark's return is polled.
  await expect.poll(drawn).toEqual(['第二句'])
  page.unmount()
})
