/*
 * Finds exercises by filters and free text, and returns one page of them. The query is split into
 * tokens, and a scoring function is prepared for each before the exercises are gone through. An
 * exercise must pass the filters and match every token; its scores are added up and decide the
 * order. Without tokens, the index's order by name remains.
 */
import { sumOf } from '@/lib/checks'
import {
  TRAIT_KINDS,
  type ExerciseLibrary,
  type ExerciseLibraryEntry,
  type LabelKind,
  type TraitKind,
} from '@/training/strength/library'
import {
  normalizeSearchText,
  searchIndexOf,
  type SearchEntry,
  type SearchIndex,
  type SearchKey,
} from './search-index'

/** An empty text doesn't filter anything. */
export interface ExerciseSearchOptions extends Partial<Record<TraitKind, string>> {
  query?: string
  /** A key, or a Chinese label, which stands for all keys that have it */
  muscle?: string
  /** Like `muscle` */
  equipment?: string
  /**
   * Counts exercises, not pages. It is rounded down, and a negative one counts as 0.
   */
  offset?: number
  /**
   * Rounded down and kept between 1 and 100; 24 if left out.
   */
  limit?: number
}

export interface ExerciseSearchResult {
  /**
   * The matches before the page is cut out
   */
  total: number
  shown: number
  has_more: boolean
  exercises: ExerciseLibraryEntry[]
}

export function searchExerciseLibrary(
  library: ExerciseLibrary,
  { query = '', muscle = '', equipment = '', offset = 0, limit = 24, ...traits }: ExerciseSearchOptions = {},
): ExerciseSearchResult {
  const index = searchIndexOf(library)
  // An empty filter stays an empty text and is skipped below. A set is truthy even when empty, so
  // an unknown muscle finds nothing instead of everything.
  const muscles = muscle && keysMeant(index.keys.muscle, muscle)
  const tools = equipment && keysMeant(index.keys.equipment, equipment)
  const kinds = TRAIT_KINDS.filter((kind) => traits[kind])
  const scores = searchTokens(library, query).map((token) => scoring(index, token))

  const matches: { exercise: ExerciseLibraryEntry; score: number }[] = []
  for (const entry of index.entries) {
    const { exercise } = entry
    if (muscles && !muscles.has(exercise.target) && !exercise.secondary.some((key) => muscles.has(key)))
      continue
    if (tools && !tools.has(exercise.equipment)) continue
    // An exercise without traits gives `undefined`, which differs from any wanted value, so it is
    // left out.
    if (kinds.some((kind) => exercise.traits?.[kind] !== traits[kind])) continue
    const found = scores.map((scoreOf) => scoreOf(entry))
    // A score of 0 means that a token doesn't match. Scores of 100 and 25 give 125, but 100 and 0
    // exclude the exercise.
    if (found.includes(0)) continue
    matches.push({ exercise, score: sumOf(found) })
  }
  // Exercises with the same score stay in the order of the index.
  if (scores.length) matches.sort((one, other) => other.score - one.score)

  const from = Math.max(0, Math.floor(offset))
  const to = from + Math.min(100, Math.max(1, Math.floor(limit)))
  const exercises = matches.slice(from, to).map(({ exercise }) => exercise)
  return {
    total: matches.length,
    shown: exercises.length,
    has_more: from + exercises.length < matches.length,
    exercises,
  }
}

/** Chinese has no spaces, so the known search words are taken out of the text one by one, the longest first. */
export function searchTokens(library: ExerciseLibrary, query: string): string[] {
  const { words } = searchIndexOf(library)
  return splitWords(normalizeSearchText(query)).flatMap((piece) => {
    if (!/[\u3400-\u9fff]/.test(piece)) return piece
    const found: string[] = []
    let rest = piece
    for (const word of words) {
      if (!rest.includes(word)) continue
      found.push(word)
      // The space keeps the parts on both sides from forming a new word: taking 深蹲 out of 单腿深蹲架
      // leaves 单腿 and 架, not 单腿架.
      rest = rest.replace(word, ' ')
    }
    return [...found, ...splitWords(rest)]
  })
}

/**
 * Splitting an empty text gives one empty piece. Without the filter, a blank query would have a
 * token.
 */
const splitWords = (text: string) => text.split(/\s+/).filter(Boolean)

/**
 * Scores the index's keys once for each token. The returned function then only compares an exercise's names and looks
 * up its keys.
 */
function scoring({ keys, terms }: SearchIndex, token: string) {
  const nameTerms = terms.name.get(token) ?? []
  // Gives a key `score` if the token is part of its text or label, and `wordScore` if one of the
  // token's terms is part of its text. The higher one counts.
  const scored = (kind: LabelKind, score: number, words: string[] = [], wordScore = 0) => {
    const scores = new Map<string, number>()
    for (const { key, text, label } of keys[kind]) {
      const isNamed = text.includes(token) || label.includes(token)
      const isMeant = words.some((word) => text.includes(word))
      scores.set(key, Math.max(isNamed ? score : 0, isMeant ? wordScore : 0))
    }
    return (key: string) => scores.get(key) ?? 0
  }
  const muscleTerms = terms.muscle.get(token)
  // A muscle named directly scores 65 as target but only 40 as secondary. Through a term it scores
  // 60 in both places, so a secondary muscle can reach max(40, 60) = 60.
  const asTarget = scored('muscle', 65, muscleTerms, 60)
  const asBodyPart = scored('body_part', 50, muscleTerms, 60)
  const asSecondary = scored('muscle', 40, muscleTerms, 60)
  const asEquipment = scored('equipment', 25, terms.equipment.get(token), 25)

  return ({ exercise, name, nameZh }: SearchEntry): number => {
    if (name.includes(token) || nameZh.includes(token)) return 100
    if (nameTerms.some((term) => name.includes(term))) return 90
    // Only the best match counts, so a long list of secondary muscles doesn't raise the score.
    return Math.max(
      asTarget(exercise.target),
      asBodyPart(exercise.body_part),
      asEquipment(exercise.equipment),
      ...exercise.secondary.map(asSecondary),
    )
  }
}

/**
 * Filters need the whole key or label, while search tokens also match a part of it.
 */
function keysMeant(keys: SearchKey[], filter: string) {
  const wanted = normalizeSearchText(filter)
  return new Set(keys.filter(({ text, label }) => text === wanted || label === wanted).map(({ key }) => key))
}
