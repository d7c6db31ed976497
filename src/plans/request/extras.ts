/*
 * Lists the extra kinds of training with their labels and drawings, and handles the three-way
 * wishes for them. The type of a set of wishes comes from that list, and presets are compared with
 * the runner's choices kind by kind.
 */
import type { ExtraTraining, ExtraTrainingWish } from './criteria'

/** Kinds of training besides running, each with a line drawing in a square of 24 units */
export const AUX_KINDS = [
  {
    kind: 'strength',
    label: '力量',
    figure: 'M4 4h16M6.5 2v4M17.5 2v4M8.5 4v4.5L12 11l3.5-2.5V4M12 11v5M12 16l-3.5 6M12 16l3.5 6',
    head: [12, 7],
  },
  { kind: 'core', label: '核心', figure: 'M2 19h20M16 12 4 16.5V19M15.5 12.2V17h4', head: [18.5, 10] },
  {
    kind: 'plyometric',
    label: '爆发力',
    figure: 'M13 22v-6h8v6M9 7l-2 6M9 7.5l5-2.5M8.7 8 4.5 6M7 13l4.5.5-1 3.5M7 13l-3 2.5 1 4',
    head: [10, 4],
  },
  {
    kind: 'technique',
    label: '技术',
    figure: 'M13 7l-1 7M13 8l4 2.5L18.5 7M13 8l-4 2.5L7 14M12 14l5 .5V19M12 14l-1 4.5L7.5 22',
    head: [13.5, 4],
  },
  {
    kind: 'metcon',
    label: '代谢循环',
    figure: 'M5 11c-3 15 17 15 14 0M12 7v6M12 8l-7 3M12 8l7 3M12 13l-2 6M12 13l2 6',
    head: [12, 4],
  },
  {
    kind: 'mobility',
    label: '灵活性',
    figure: 'M2 19h20M6 18c0-5 3-7.5 7-6.5M12.5 11.5l7 5M6 18h14',
    head: [15.5, 9.5],
  },
] as const satisfies readonly { kind: ExtraTraining; label: string; figure: string; head: [number, number] }[]

/**
 * Derived from the list, so crossTraining, which has no entry there, belongs to no preset.
 */
type AuxKind = (typeof AUX_KINDS)[number]['kind']
export type AuxWishes = Readonly<Record<AuxKind, ExtraTrainingWish>>

/**
 * All parameters have the same type, so the compiler won't notice two swapped wishes; the order
 * here must match the calls below.
 */
const wishes = (
  strength: ExtraTrainingWish,
  core: ExtraTrainingWish,
  plyometric: ExtraTrainingWish,
  technique: ExtraTrainingWish,
  metcon: ExtraTrainingWish,
  mobility: ExtraTrainingWish,
): AuxWishes => ({ strength, core, plyometric, technique, metcon, mobility })

export const AUX_PRESETS = [
  { id: 'default', name: '默认', wishes: wishes(null, null, null, null, null, null) },
  { id: 'protect', name: '护膝', wishes: wishes(true, true, false, null, false, true) },
  { id: 'speed', name: '竞速', wishes: wishes(true, true, true, true, null, null) },
  { id: 'maintain', name: '维持', wishes: wishes(false, true, false, null, false, true) },
]

/**
 * Null and false differ here: a runner who refuses strength no longer matches the default preset,
 * where it is null. A wish for crossTraining has no influence.
 */
export const matchesPreset = (chosen: AuxWishes, preset: AuxWishes) =>
  AUX_KINDS.every(({ kind }) => chosen[kind] === preset[kind])

/** In turn: left to the coach, wanted, not wanted */
export const nextWish = (wish: ExtraTrainingWish): ExtraTrainingWish =>
  wish === null ? true : wish ? false : null

/**
 * Null is tested first, because it is as falsy as false and would otherwise read as a refusal.
 */
export const wishText = (wish: ExtraTrainingWish) => (wish === null ? '不限' : wish ? '要排' : '不排')
