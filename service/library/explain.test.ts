/*
 * Tests both kinds of explanation of a passage through the API: the one that is kept as a mark,
 * and the personal one that draws on the runner's training. Both use the same quoted sentence, and
 * each test has its own service.
 */
import { expect, test } from 'vitest'
import type { PersonalExplanation, ReadingMark } from '../../src/lib/api/reading.ts'
import { AI_CONSENT_VERSION } from '../../src/lib/host/legal.ts'
import { startOwnService } from '../../tests/support/own-service.ts'
import { clientFor } from '../../tests/support/people.ts'

/**
 * The quote has to stand word for word in the book's first chapter, or both tests fail.
 */
const passage = { book: '先跑慢', chapter: 0, quote: '轻松跑的标准是能整句说话。' }

test('the coach’s explanation of a passage becomes a mark, and a quote that isn’t in the book is refused', async () => {
  const runner = clientFor(await startOwnService(), 'runner')
  const { data: mark } = await runner<ReadingMark>('POST', '/reading/explain', passage)
  expect(mark).toMatchObject({ kind: 'EXPLAIN', quote: passage.quote })
  expect(mark.note).toContain('轻松跑')
  // The explanation doesn't repeat what the runner has just read.
  expect(mark.note).not.toContain(passage.quote)
  expect(await runner('POST', '/reading/explain', { ...passage, quote: '没有的话' })).toMatchObject({
    msg: 'reading-passage-not-found',
  })
})

test('the coach explains a passage with the runner’s own training, if there is any yet', async () => {
  const service = await startOwnService()
  const agreed = { type: 'AI_DATA_PROCESSING', version: AI_CONSENT_VERSION, granted: true, client: 'WEB' }
  // Only the newcomer has to agree here; the runner's explanation is requested without this step.
  await clientFor(service, 'newcomer')('POST', '/user/consents', agreed)
  const explain = async (who: 'runner' | 'newcomer') =>
    (await clientFor(service, who)<PersonalExplanation>('POST', '/reading/personal-explain', passage)).data
  const { explanation, contextSummary } = await explain('runner')
  // Looks for a pace such as 5:30/公里 after the words for easy running, so an explanation without
  // the runner's own numbers fails.
  expect(explanation).toMatch(/轻松跑.*\d:\d\d\/公里/)
  expect(contextSummary).toMatch(/近 4 周每周 [\d.]+ 公里/)
  expect(await explain('newcomer')).toMatchObject({ contextSummary: null })
})
