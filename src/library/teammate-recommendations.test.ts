/*
 * Checks which teammates are shown beside a book that the coach cites, how lookups by book key are
 * cached, and the text under a disputed point. The lookups share one query cache, so the tests use
 * different titles to stay apart.
 */
import { expect, test, vi } from 'vitest'
import type { TeamRecommendItem } from '@/lib/api/library'
import { bookKeyOf } from './book-key'
import {
  cachedBookKeyLookup,
  recommendationBadgeText,
  reviewVerdictText,
  teammateRecommendations,
} from './teammate-recommendations'

const item = (
  recommenderId: number,
  chapterTitle: string | null,
  teamName = '晨跑团',
): TeamRecommendItem => ({
  recommenderId,
  recommenderName: `队友${recommenderId}`,
  chapterTitle,
  teamName,
  note: ' 值得读 ',
})

test('at most three teammates are shown, first those who recommended the chapter that the coach quotes', () => {
  const items = [
    item(1, '热身'),
    item(2, '第三章'),
    item(2, '乳酸阈值 训练', '周末团'),
    item(3, null),
    item(4, '「乳酸阈值」'),
  ]
  // Without punctuation and spaces the cited chapter is 乳酸阈值训练. Teammate 2 matches it in full with
  // their second item, and teammate 4 because 乳酸阈值 is contained in it. The sort is stable, so 1
  // stays before 3, who is cut off.
  const shown = teammateRecommendations(items, '乳酸阈值：训练')
  expect(shown.map(({ id }) => id)).toEqual([2, 4, 1])
  expect(shown[0]).toMatchObject({
    teams: ['晨跑团', '周末团'],
    chapterTitle: '乳酸阈值 训练',
    note: '值得读',
  })
  expect(shown.map(recommendationBadgeText)).toEqual([
    '也推荐过这一章',
    '也推荐过这一章',
    '也推荐过这本书的「热身」',
  ])
  // A blank chapter must match nothing, although every string includes the empty one.
  expect(teammateRecommendations(items, ' ').some(({ sameChapter }) => sameChapter)).toBe(false)
})

test('a book is found by its title with or without 《》, whatever its commas, and what was found is cached for a minute', async () => {
  // Only `Date` is faked: it decides when the cache is stale, while real timers keep the promises
  // running.
  vi.useFakeTimers({ toFake: ['Date'] })
  let lookups = 0
  // The counter shows which call of `load` an answer came from. Both lookups get '1', since they
  // have the same key once 《》 is removed and share one request.
  const load = async (key: string) => [key, String(++lookups)]
  const [first, second] = await Promise.all([
    cachedBookKeyLookup(7, '《跑步, 一生》', load),
    cachedBookKeyLookup(7, '跑步, 一生', load),
  ])
  expect(first).toEqual([await bookKeyOf('跑步，一生'), '1'])
  expect(second).toEqual(first)
  // One millisecond past the minute, so the entry is stale and `load` runs again.
  vi.setSystemTime(Date.now() + 60_001)
  expect(await cachedBookKeyLookup(7, '跑步, 一生', load)).toContain('2')
  vi.useRealTimers()
})

test('a lookup that failed or found nothing isn’t cached', async () => {
  const answers = [null, [], ['found']]
  // The three calls throw, find nothing and find a book, in that order. A cached empty answer
  // would keep the third from reaching `load`.
  const load = async () => {
    const answer = answers.shift()
    if (!answer) throw new Error('offline')
    return answer
  }
  const ask = () => cachedBookKeyLookup(7, '慢书', load)
  expect([await ask(), await ask(), await ask()]).toEqual([[], [], ['found']])
})

test('a disputed point says how it was settled, or that it is still open', () => {
  expect(reviewVerdictText({ verdict: 'SIDE', side: '甲', note: ' 有新研究 ' })).toBe(
    '知识库管理员看过，以甲为准：有新研究',
  )
  // A verdict for one side that doesn't name the side counts as open, and its note is left out.
  expect(reviewVerdictText({ verdict: 'SIDE', note: '有新研究' })).toMatch(/^还没有定论/)
})
