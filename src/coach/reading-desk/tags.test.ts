/*
 * Checks how tags are derived from a source, gathered into a list to choose from, and used
 * together with a query.
 */
import { expect, test } from 'vitest'
import { deskTagList, matchesDeskFilter, sourceTagsOf } from './tags'

test('the tags of a source are its own, then those of its subjects, races and title, each once', () => {
  // The domain 'own' is in none of the tables and adds no tag.
  const taper = { title: '马拉松减量', domains: ['periodization-taper-race', 'own'], events: ['marathon'] }
  expect(sourceTagsOf(taper)).toEqual(['周期', '赛前减量', '周期与比赛', '马拉松'])
  // The hash, the blanks and the empty tag disappear, and a lower-case 'vdot' still matches.
  expect(sourceTagsOf({ tags: ['#长跑 ', ''], title: 'vdot 表' })).toEqual(['长跑', '乳酸阈值'])
  expect(deskTagList([taper, { tags: ['长跑'] }], false)).toEqual([
    '全部',
    '周期',
    '赛前减量',
    '马拉松',
    '周期与比赛',
    '长跑',
  ])
  // Six fixed tags and the one for everything.
  expect(deskTagList([], true)).toHaveLength(7)
})

test('a marked passage is found by its note, by its book, and by a tag with or without its hash', () => {
  const mark = { quote: '最后一组还能跑出来', note: 'Tempo 课', fromLabel: '组与组之间', tags: ['间歇'] }
  for (const query of ['', ' #间歇', '间歇', 'tempo', '组与组'])
    expect(matchesDeskFilter(mark, '全部', query)).toBe(true)
  expect(matchesDeskFilter(mark, '周期', '')).toBe(false)
  expect(matchesDeskFilter(mark, '全部', '马拉松')).toBe(false)
})
