/*
 * Runs one recommendation through its life over the HTTP API of a service started for the test.
 * The runner posts a chapter to team 501, two other people read their team feeds, a second attempt
 * is refused, and removing the thought empties the feed again.
 */
import { expect, test } from 'vitest'
import type { TeamRecommendItem } from '../../../src/lib/api/library.ts'
import { startOwnService } from '../../../tests/support/own-service.ts'
import { clientFor } from '../../../tests/support/people.ts'

test('a runner can recommend a chapter to their team, but not the same book twice, and can take the recommendation back', async () => {
  const service = await startOwnService()
  const [runner, mate, friend] = [
    clientFor(service, 'runner'),
    clientFor(service, 'ouyang'),
    clientFor(service, 'friend'),
  ]
  // Reads the feed as the given person, keeps this runner's items on this book, and cuts them to
  // three fields, so other recommendations in the sample data don't disturb the comparison.
  const heard = async (call: typeof runner) =>
    (await call<TeamRecommendItem[]>('GET', '/library/team-recommends/feed?limit=50')).data
      .filter(
        ({ recommenderName, bookTitle }) => recommenderName === '林越' && bookTitle === '三十二公里以后',
      )
      .map(({ teamName, chapterTitle, note }) => [teamName, chapterTitle, note])
  const chapter = { source: 'LIBRARY', anchor: 'CHAPTER', title: '三十二公里以后', chapter: 0 }
  const sent = { ...chapter, body: '慢十秒', teamIds: [501], recommend: true }

  // The answer turns from true to false once the runner has recommended the title.
  const ask = `/library/thoughts/recommend-ask?title=${sent.title}`
  expect((await runner<{ ask: boolean }>('GET', ask)).data.ask).toBe(true)
  const { data } = await runner<{ id: number }>('POST', '/library/thoughts', sent)
  expect(await heard(mate)).toEqual([['江湾跑团', '前十公里要慢', '慢十秒']])
  expect(await heard(friend)).toEqual([])
  expect((await runner('POST', '/library/thoughts', sent)).msg).toBe('already-recommended')
  expect((await runner<{ ask: boolean }>('GET', ask)).data.ask).toBe(false)

  // The recommendation is the thought itself, so removing the thought takes it back.
  await runner('POST', `/library/thoughts/${data.id}/remove`)
  expect(await heard(mate)).toEqual([])
})
