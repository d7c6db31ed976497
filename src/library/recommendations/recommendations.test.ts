/*
 * Checks how recommendations are grouped into feed cards and how the summary line is worded. Both
 * tests build their items with `item`, whose defaults put them in the same chapter, team and
 * minute.
 */
import { expect, test } from 'vitest'
import type { TeamRecommendItem } from '@/lib/api/library'
import { groupTeamRecommendFeed, recommenderLine } from './feed'
import { recommendSummaryLine } from './readers'

/**
 * The id comes from the name's first character, so items with the same name belong to one person.
 */
const item = (recommenderName: string, more: Partial<TeamRecommendItem> = {}): TeamRecommendItem => ({
  recommenderId: recommenderName.codePointAt(0)!,
  recommenderName,
  teamName: '江湾跑团',
  book: '先跑慢',
  chapter: 1,
  createdAt: '2026-03-01T08:00:00Z',
  ...more,
})

test('all recommendations of a chapter share one card, which names the latest recommender first', () => {
  const [chapter, guide] = groupTeamRecommendFeed([
    item('周遥', { note: '先看这章' }),
    item('周遥', { chapter: null, createdAt: '2026-02-01T08:00:00Z' }),
    item('高明', { teamName: '夜跑队', createdAt: '2026-03-02T08:00:00Z' }),
  ])
  // 高明 is a day newer and wrote no note, so the card's note is null although 周遥 left one. The
  // teams follow the same order.
  expect(chapter).toMatchObject({ bookTitle: '先跑慢', note: null, teams: ['夜跑队', '江湾跑团'] })
  expect(recommenderLine(chapter!)).toBe('高明、周遥推荐')
  expect(recommenderLine(guide!)).toBe('周遥 · 江湾跑团')
})

test.each([
  [[item('周遥', { chapter: null, note: '薄薄一本' })], '周遥推荐过这本书：薄薄一本'],
  [[item('周遥', { note: '好' }), item('周遥', { teamName: '夜跑队' })], '周遥推荐过这一章：好'],
  [[item('周遥', { note: '好' }), item('高明')], '周遥、高明推荐过这一章'],
  [['甲', '乙', '丙', '丁', '戊'].map((name) => item(name)), '甲、乙、丙等 5 人推荐过这一章'],
])(
  'the line above a chapter or a book’s guide names up to three recommenders, and if there is only one, adds their note',
  (items, line) => {
    expect(recommendSummaryLine(items)).toBe(line)
  },
)
