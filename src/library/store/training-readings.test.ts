/*
 * Checks the texts shown for a suggested reading: its title, its subtitle and the teammate's
 * recommendation.
 */
import { expect, test } from 'vitest'
import type { TrainingReadingPick } from '@/lib/api/library'
import { readingSubtitle, readingTitle, recommendationOf } from './training-readings'

// Where the subtitle is null, it would either repeat the title, as in the third case, or belong to
// a chapter without a title, as in the last. A blank byline falls back to the book's `title`.
test.each<[Partial<TrainingReadingPick>, string, string | null]>([
  [{ kind: 'overview', summary: '讲减量', byline: '梁牧' }, '讲减量', '梁牧'],
  [{ displayTitle: '减量', byline: ' ' }, '减量', 'Taper'],
  [{}, 'Taper', null],
  [{ chapter: 2, chapterTitle: '前一周', displayTitle: '减量' }, '前一周', '减量'],
  [{ chapter: 2 }, 'Taper', null],
])('the reading %o has the title %s and the subtitle %s', (pick, title, subtitle) => {
  const reading = { title: 'Taper', reason: '', ...pick }
  expect([readingTitle(reading), readingSubtitle(reading)]).toEqual([title, subtitle])
})

test('a teammate’s recommendation is shown even if they have no name', () => {
  const teamRecommend = { recommenderName: ' ', teamName: '晨跑团', note: '' }
  const recommended = recommendationOf({ title: 'Taper', reason: '', teamRecommend })
  expect(recommended).toEqual({ label: '队友推荐', place: '在「晨跑团」推荐的', note: null })
})
