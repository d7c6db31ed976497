/*
 * Prepares a library for searching, so that a search compares ready-made lower-case texts instead
 * of normalizing each exercise again. The index is built on the first request for a library object
 * and then reused. It holds the sorted exercises, the distinct filter keys with their labels, and
 * the search words with the terms they stand for.
 */
import type { ExerciseLibrary, ExerciseLibraryEntry, LabelKind } from '@/training/strength/library'

/**
 * Texts can only be compared if both sides went through this. NFKC turns full-width letters into
 * plain ones: “ＬＥＧ” becomes “leg”.
 */
export const normalizeSearchText = (text: string) => text.trim().toLocaleLowerCase().normalize('NFKC')

export interface SearchEntry {
  exercise: ExerciseLibraryEntry
  name: string
  nameZh: string
}
/** A body part, muscle or piece of equipment */
export interface SearchKey {
  key: string
  text: string
  label: string
}
/** What searches need of a library, prepared once. */
export interface SearchIndex {
  /** Sorted by English name, then by id */
  entries: SearchEntry[]
  keys: Record<LabelKind, SearchKey[]>
  terms: Record<'name' | 'muscle' | 'equipment', Map<string, string[]>>
  /** The words of all `terms`, the longest first */
  words: string[]
}

/**
 * The object itself is the key, so a library that is changed in place keeps its old index. The
 * weak key lets an unused library be freed together with its index.
 */
const indexes = new WeakMap<ExerciseLibrary, SearchIndex>()

export function searchIndexOf(library: ExerciseLibrary): SearchIndex {
  const index = indexes.get(library) ?? buildIndex(library)
  indexes.set(library, index)
  return index
}

function buildIndex({ exercises, labels_zh, search_aliases_zh }: ExerciseLibrary): SearchIndex {
  const { compare } = new Intl.Collator('en')
  // The set leaves one entry for a key that many exercises share. A key without a Chinese label
  // gets an empty one.
  const keysOf = (
    kind: LabelKind,
    keysOfExercise: (exercise: ExerciseLibraryEntry) => string[],
  ): SearchKey[] =>
    [...new Set(exercises.flatMap(keysOfExercise))].map((key) => ({
      key,
      text: normalizeSearchText(key),
      label: normalizeSearchText(labels_zh[kind][key] ?? ''),
    }))
  // A `Map` has no inherited entries, so a search for “constructor” finds no terms, where a plain
  // object would return a function.
  const termsOf = (kind: keyof typeof search_aliases_zh) =>
    new Map(
      Object.entries(search_aliases_zh[kind]).map(([word, terms]) => [word, terms.map(normalizeSearchText)]),
    )
  const terms = { name: termsOf('name'), muscle: termsOf('muscle'), equipment: termsOf('equipment') }
  return {
    entries: exercises
      .map((exercise) => ({
        exercise,
        name: normalizeSearchText(exercise.name),
        nameZh: normalizeSearchText(exercise.name_zh),
      }))
      .sort(
        (one, other) =>
          compare(one.exercise.name, other.exercise.name) || compare(one.exercise.id, other.exercise.id),
      ),
    keys: {
      body_part: keysOf('body_part', ({ body_part }) => [body_part]),
      muscle: keysOf('muscle', ({ target, secondary }) => [target, ...secondary]),
      equipment: keysOf('equipment', ({ equipment }) => [equipment]),
    },
    terms,
    words: Object.values(terms)
      .flatMap((table) => [...table.keys()])
      .sort((one, other) => other.length - one.length),
  }
}
