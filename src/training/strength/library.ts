/** The exercise library; `strength/library/load.ts` loads it. */
export interface ExerciseLibrary {
  /** About the data set; runners see `repository` and `commit`. */
  source: Record<string, string>
  license_text: string
  count: number
  /** Chinese labels of body parts, muscles and equipment, by key */
  labels_zh: Record<LabelKind, Record<string, string>>
  /** English terms by the Chinese words that runners search with */
  search_aliases_zh: Record<'name' | 'muscle' | 'equipment', Record<string, string[]>>
  trait_labels: TraitLabels
  exercises: ExerciseLibraryEntry[]
}

export interface ExerciseLibraryEntry {
  /** Four digits, or `ssc-` and two digits for our own exercises */
  id: string
  name: string
  /** Empty if none is known */
  name_zh: string
  body_part: string
  target: string
  secondary: string[]
  equipment: string
  instructions: string[]
  instructions_zh: string[]
  /** Only the kinds that have been tagged */
  traits?: ExerciseTraits
}

export type LabelKind = 'body_part' | 'muscle' | 'equipment'

export const TRAIT_KINDS = ['mechanism', 'support', 'direction'] as const
export type TraitKind = (typeof TRAIT_KINDS)[number]
export type ExerciseTraits = Partial<Record<TraitKind, string>>
export type TraitLabels = Record<TraitKind, Record<string, string>>

/** The name that runners read. */
export const exerciseName = ({ name, name_zh }: ExerciseLibraryEntry) => name_zh || name

export const libraryLabel = ({ labels_zh }: ExerciseLibrary, kind: LabelKind, key: string) =>
  labels_zh[kind][key] ?? key

export const traitKeys = (labels: TraitLabels, kind: TraitKind) => Object.keys(labels[kind])

export const traitLabel = (labels: TraitLabels, kind: TraitKind, key: string) => labels[kind][key] ?? key

export const exerciseTraitChips = (labels: TraitLabels, traits: ExerciseTraits = {}) =>
  TRAIT_KINDS.flatMap((kind) => {
    const key = traits[kind]
    return key ? [{ kind, key, label: traitLabel(labels, kind, key) }] : []
  })
