import { type TrainSet } from '@/lib/api/records'
import { trimmedText } from '@/lib/checks'
import {
  isStrengthCategory,
  STRENGTH_CATEGORIES,
  strengthCategoryLabel,
  type StrengthCategory,
} from '@/training/workout/sport'
import type { AuxKind } from '@/training/session/blocks'

/** General strength training, or a category such as core or mobility */
export type StrengthKind = 'STRENGTH' | StrengthCategory

export const STRENGTH_KINDS: readonly StrengthKind[] = [
  'STRENGTH',
  ...STRENGTH_CATEGORIES.map(({ key }) => key),
]

/** An unknown kind stays as it is. */
export const strengthKindLabel = (kind: string): string =>
  kind === 'STRENGTH' ? '力量' : (strengthCategoryLabel(kind) ?? kind)

/** The kind of strength training that a block counts as */
export const CONDITIONING_KIND_CATEGORY: Readonly<Record<AuxKind, StrengthKind>> = {
  strength: 'STRENGTH',
  plyometric: 'POWER',
  technique: 'AGILITY',
  core: 'CORE',
  mobility: 'MOBILITY',
  metcon: 'METCON',
  cross: 'STRENGTH',
}

/** How to recognise a session without a category, by its type or its name; the first match counts. */
const MARKS: readonly [kind: StrengthKind, types: readonly string[], words: RegExp][] = [
  ['METCON', ['metcon', 'tabata'], /代谢|tabata/i],
  ['CORE', ['core'], /核心/],
  ['POWER', ['plyometric', 'ssc', 'power'], /爆发|增强式/],
  ['MOBILITY', ['mobility', 'flexibility'], /灵活|拉伸|柔韧/],
  ['AGILITY', ['agility', 'technique', 'drill'], /技术|敏捷/],
  ['STRENGTH', ['strength'], /力量/],
]

/** Null if it isn't recognised as strength training */
export function strengthCategoryOf({ details }: Pick<TrainSet, 'details'>): StrengthKind | null {
  const { activityType, conditioningKind, planCoach, name } = details ?? {}
  if (activityType === 'STRENGTH') return 'STRENGTH'
  if (activityType !== 'OTHER') return null
  if (isStrengthCategory(conditioningKind)) return conditioningKind
  const type = trimmedText(planCoach?.auxType).toLowerCase()
  const isTabata = trimmedText(planCoach?.format).toLowerCase() === 'tabata'
  const isMarked = ([kind, types, words]: (typeof MARKS)[number]) =>
    types.includes(type) || (kind === 'METCON' && isTabata) || words.test(name ?? '')
  return MARKS.find(isMarked)?.[0] ?? null
}
