/*
 * Sorts the movements of the gallery into categories by words in their names, and narrows the list
 * by category and search text. No category is stored with a move: it is worked out anew for each
 * check, so changing the word list moves exercises at once.
 */
import type { CoachMove } from '@/training/strength/coach-moves'

export const GALLERY_CATEGORIES = [
  { id: 'all', label: '全部类型' },
  { id: 'strength', label: '力量' },
  { id: 'power', label: '爆发力' },
  { id: 'core', label: '核心' },
  { id: 'mobility', label: '灵活性' },
] as const
export type GalleryCategory = (typeof GALLERY_CATEGORIES)[number]['id']

/** The category depends on words in a move's names; the first match counts. */
const WORDS: readonly [GalleryCategory, RegExp][] = [
  ['core', /侧桥|死虫|鸟狗|平板支撑|核心|卷腹/],
  ['mobility', /拉伸|活动度|放松|滚轴|恢复/],
  ['power', /跳|冲刺|投掷|摆动/],
]
/**
 * Name and aliases are tested as one text, so an alias alone can decide. A move with both 侧桥 and 跳
 * is core, because that row comes first; without a match it is strength.
 */
export const galleryCategoryOf = ({ name, aliases }: CoachMove): GalleryCategory =>
  WORDS.find(([, words]) => words.test([name, ...aliases].join(' ')))?.[0] ?? 'strength'

export function filterMoves(
  moves: readonly CoachMove[],
  category: GalleryCategory,
  search: string,
): readonly CoachMove[] {
  // An empty or blank search becomes '', which every name includes, so only the category then
  // narrows the list.
  const query = search.trim().toLocaleLowerCase()
  return moves.filter(
    (move) =>
      [move.name, ...move.aliases].some((name) => name.toLocaleLowerCase().includes(query)) &&
      (category === 'all' || galleryCategoryOf(move) === category),
  )
}
