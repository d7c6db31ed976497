/*
 * Builds the filters of the exercise library from the library itself, so options appear only for
 * values that occur in it. Muscles and equipment are collected from the exercises, traits from the
 * label table.
 */
import {
  libraryLabel,
  TRAIT_KINDS,
  traitKeys,
  traitLabel,
  type ExerciseLibrary,
  type TraitKind,
} from '@/training/strength/library'

export const TRAIT_TITLES: Record<TraitKind, string> = {
  mechanism: '机制',
  support: '支撑',
  direction: '方向',
}

export type FilterKind = 'muscle' | 'equipment' | TraitKind
export interface ExerciseFilter {
  kind: FilterKind
  title: string
  options: { value: string; label: string }[]
}

export function exerciseFilters(library: ExerciseLibrary): ExerciseFilter[] {
  const { exercises, trait_labels } = library
  const { compare } = new Intl.Collator('zh')
  // Each value is listed once, sorted by its Chinese label. The value follows the label, so
  // `barbell` labelled 杠铃 would read "杠铃 · barbell".
  const optionsOf = (kind: 'muscle' | 'equipment', field: 'target' | 'equipment') =>
    [...new Set(exercises.map((exercise) => exercise[field]))]
      .map((value) => ({ value, name: libraryLabel(library, kind, value) }))
      .sort((one, other) => compare(one.name, other.name))
      .map(({ value, name }) => ({ value, label: `${name} · ${value}` }))
  const traits = TRAIT_KINDS.map((kind) => ({
    kind,
    title: TRAIT_TITLES[kind],
    options: traitKeys(trait_labels, kind).map((value) => ({
      value,
      label: traitLabel(trait_labels, kind, value),
    })),
  }))
  // A trait without options is left out, whereas muscles and equipment stay even if empty.
  return [
    { kind: 'muscle', title: '肌群', options: optionsOf('muscle', 'target') },
    { kind: 'equipment', title: '器械', options: optionsOf('equipment', 'equipment') },
    ...traits.filter(({ options }) => options.length),
  ]
}
