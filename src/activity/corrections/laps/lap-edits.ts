/*
 * Converts between the laps' groups that are sent or stored and the edits that the runner works
 * on, and lays those edits out as table rows. A selection holds the keys of rows, so the rows
 * passed along with it must be built from the same edits. Changes return new edits and leave the
 * old ones as they were. Saved corrections are first read as groups and can then be turned into
 * edits again.
 */
import type { LapCorrectionRecord, LapGroup, MeasuredLap } from '@/lib/api/corrections'
import { sumOf } from '@/lib/checks'
import { lapDistanceMeters } from '@/training/zones/lap-pace'
import { isValidLapDistance } from './lap-correction'

/** The runner's changes to single laps, by number from 1: how long they were, and which belong together */
export interface LapEdits {
  /** Metres */
  assign: Readonly<Record<number, number>>
  merges: readonly LapGroup[]
}

/** A row of the laps' table */
export interface LapUnit {
  /** Its first lap's number */
  key: number
  /**
   * Several only in a merged row; its first number is also the row's key.
   */
  lapNumbers: number[]
  /** Metres; null if no distance was chosen */
  target: number | null
  merged: boolean
}

export const NO_LAP_EDITS: LapEdits = { assign: {}, merges: [] }

/**
 * Single laps with a distance of null or 0 are dropped, but merged laps are kept even without a
 * distance.
 */
export function draftFromLapGroups(groups: readonly LapGroup[]): LapEdits {
  const singles = groups.filter(({ lapNumbers }) => lapNumbers.length === 1)
  return {
    assign: Object.fromEntries(
      singles.flatMap(({ lapNumbers: [number], distanceMeters }) =>
        distanceMeters ? [[number, distanceMeters]] : [],
      ),
    ),
    merges: groups.filter(({ lapNumbers }) => lapNumbers.length > 1),
  }
}

export function lapEditsToGroups({ assign, merges }: LapEdits): LapGroup[] {
  // A merge wins over a distance assigned to one of its laps. Otherwise the lap's number would
  // occur twice, which `validateLapGroups` refuses.
  const merged = new Set(merges.flatMap(({ lapNumbers }) => lapNumbers))
  const singles = Object.entries(assign)
    .map(([number, distanceMeters]) => ({ lapNumbers: [Number(number)], distanceMeters }))
    .filter(({ lapNumbers: [number] }) => !merged.has(number!))
  // Merges come first in the joined list, so a single lap 1 would otherwise follow merged laps 2
  // and 3.
  return [...merges, ...singles].sort((a, b) => a.lapNumbers[0]! - b.lapNumbers[0]!)
}

export function buildLapUnits(lapCount: number, { assign, merges }: LapEdits): LapUnit[] {
  const units: LapUnit[] = []
  for (let number = 1; number <= lapCount; number += 1) {
    // A merge gives one row, at its first lap. Its other laps match here too, but add no row.
    const merge = merges.find(({ lapNumbers }) => lapNumbers.includes(number))
    if (!merge)
      units.push({ key: number, lapNumbers: [number], target: assign[number] ?? null, merged: false })
    else if (merge.lapNumbers[0] === number)
      units.push({ key: number, lapNumbers: merge.lapNumbers, target: merge.distanceMeters, merged: true })
  }
  return units
}

export function assignLapDistance(
  { assign, merges }: LapEdits,
  units: readonly LapUnit[],
  selected: ReadonlySet<number>,
  distanceMeters: number,
): LapEdits {
  // Merged rows are left out because their distance belongs to the merge, not to `assign`.
  const singles = units.filter(({ key, merged }) => !merged && selected.has(key))
  return {
    assign: { ...assign, ...Object.fromEntries(singles.map(({ key }) => [key, distanceMeters])) },
    merges: merges.map((merge) =>
      selected.has(merge.lapNumbers[0]!) ? { ...merge, distanceMeters } : merge,
    ),
  }
}

/**
 * An object's keys are text, so they must become numbers again before the set can find them.
 */
const without = (assign: LapEdits['assign'], numbers: ReadonlySet<number>) =>
  Object.fromEntries(Object.entries(assign).filter(([number]) => !numbers.has(Number(number))))

/**
 * Selecting a merged row, by its first lap, dissolves the whole merge.
 */
export const restoreSelectedLaps = (
  { assign, merges }: LapEdits,
  selected: ReadonlySet<number>,
): LapEdits => ({
  assign: without(assign, selected),
  merges: merges.filter(({ lapNumbers: [first] }) => !selected.has(first!)),
})

/**
 * True for an empty list as well, so both callers check the length themselves.
 */
const areNeighbours = (numbers: readonly number[]) =>
  numbers.every((number, index) => !index || number === numbers[index - 1]! + 1)

/** Null unless at least two laps are selected, and all follow one another */
export function mergeSelectedLaps(
  { assign, merges }: LapEdits,
  units: readonly LapUnit[],
  selected: ReadonlySet<number>,
): LapEdits | null {
  // Takes the order of the rows, not that of the selection, and expands merged rows to all their
  // laps.
  const lapNumbers = units.filter(({ key }) => selected.has(key)).flatMap((unit) => unit.lapNumbers)
  if (lapNumbers.length < 2 || !areNeighbours(lapNumbers)) return null
  // The new merge has no distance until one is assigned, even if its laps had one before.
  return {
    assign: without(assign, new Set(lapNumbers)),
    merges: [
      ...merges.filter(({ lapNumbers: [first] }) => !selected.has(first!)),
      { lapNumbers, distanceMeters: null },
    ],
  }
}

const MAX_GROUPS = 60

/** Whether the groups are valid as such. The service also refuses distances too far from the recorded ones. */
export function validateLapGroups(groups: readonly LapGroup[], lapCount: number): boolean {
  // Joined across the groups, so that a lap in two different groups is noticed as well.
  const numbers = groups.flatMap(({ lapNumbers }) => lapNumbers)
  return (
    groups.length > 0 &&
    groups.length <= MAX_GROUPS &&
    new Set(numbers).size === numbers.length &&
    numbers.every((number) => Number.isInteger(number) && number >= 1 && number <= lapCount) &&
    groups.every(
      ({ lapNumbers, distanceMeters }) =>
        lapNumbers.length > 0 &&
        areNeighbours(lapNumbers) &&
        (distanceMeters === null || isValidLapDistance(distanceMeters)),
    )
  )
}

/** The groups of a saved correction. Some corrections list single and merged laps separately. */
export function appliedLapGroups(
  { spec, preview }: LapCorrectionRecord,
  laps: readonly MeasuredLap[],
): LapGroup[] {
  if (spec?.groups?.length) return spec.groups
  // Stays empty if there is no preview or no match.
  const nominal = new Map(preview?.matches?.map(({ lapNumber, nominalMeters }) => [lapNumber, nominalMeters]))
  const merges = spec?.mergeGroups ?? preview?.mergeGroups?.map(({ lapNumbers }) => lapNumbers) ?? []
  // Laps without a match count with their recorded distance. Numbers start at 1, indexes at 0.
  const lengthOf = (number: number) => nominal.get(number) ?? lapDistanceMeters(laps[number - 1] ?? {})
  // One matched lap is enough for a sum; without any, the merge has no chosen distance.
  const merged = merges.map((lapNumbers) => ({
    lapNumbers,
    distanceMeters: lapNumbers.some((number) => nominal.has(number))
      ? Math.round(sumOf(lapNumbers.map(lengthOf)))
      : null,
  }))
  // The distances of merged laps are already part of the sums above.
  const singles = [...nominal]
    .filter(([number]) => !merges.flat().includes(number))
    .map(([number, distanceMeters]) => ({ lapNumbers: [number], distanceMeters }))
  return [...merged, ...singles].sort((a, b) => a.lapNumbers[0]! - b.lapNumbers[0]!)
}
