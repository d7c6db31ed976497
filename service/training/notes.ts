import type { TrainNote } from '../../src/lib/api/schedule.ts'
import { isAtLeastZero, isRecord } from '../../src/lib/checks.ts'
import { worldPart, type World } from '../world.ts'

interface StoredNote extends TrainNote {
  ownerId: number
  activityId: number
}

/** Runners' notes on moments of their activities */
const notes = worldPart('activity-notes', () => ({ nextId: 1, all: [] as StoredNote[] }))

const LONGEST_NOTE = 2000

export function parseNoteInput(body: unknown): Omit<TrainNote, 'id'> | null {
  if (!isRecord(body) || !isAtLeastZero(body.offsetSeconds)) return null
  const { offsetSeconds, note = null, metrics = null } = body
  if (note !== null && (typeof note !== 'string' || note.length > LONGEST_NOTE)) return null
  if (metrics !== null && !Array.isArray(metrics)) return null
  const read = (metrics ?? []).filter(
    (metric) => isRecord(metric) && typeof metric.label === 'string' && Number.isFinite(metric.value),
  )
  if (read.length < (metrics?.length ?? 0) || (!note && !read.length)) return null
  return { offsetSeconds, note, metrics: read.length ? read : null }
}

const recordOf = ({ id, offsetSeconds, note, metrics }: StoredNote): TrainNote => ({
  id,
  // The note's moment may be cut off.
  offsetSeconds: Math.max(0, offsetSeconds),
  note,
  metrics,
})

/** Sorted by moment */
export const notesOn = (world: World, activityId: number): TrainNote[] =>
  notes(world)
    .all.filter((note) => note.activityId === activityId)
    .sort((a, b) => a.offsetSeconds - b.offsetSeconds)
    .map(recordOf)

export function addNote(world: World, note: Omit<StoredNote, 'id'>): TrainNote {
  const records = notes(world)
  const stored = { ...note, id: records.nextId++ }
  records.all.push(stored)
  return recordOf(stored)
}

/** For an activity that begins so many seconds before the one that has the notes */
export function copyNotes(world: World, from: number, to: number, seconds: number) {
  const { all } = notes(world)
  for (const { id: _, ...note } of all.filter(({ activityId }) => activityId === from))
    addNote(world, { ...note, activityId: to, offsetSeconds: note.offsetSeconds + seconds })
}

/** Called when the activity's start is moved by so many seconds, so that its notes stay at their moments */
export function keepNotesInPlace(world: World, activityId: number, seconds: number) {
  for (const note of notes(world).all) if (note.activityId === activityId) note.offsetSeconds -= seconds
}

const ownNote = (world: World, ownerId: number, id: number) =>
  notes(world).all.find((note) => note.id === id && note.ownerId === ownerId)

/** Undefined if the runner has no such note. Editing its text doesn't move a note whose moment was cut off. */
export function changeNote(world: World, ownerId: number, id: number, changes: Omit<TrainNote, 'id'>) {
  const stored = ownNote(world, ownerId, id)
  if (!stored) return undefined
  const isMoved = changes.offsetSeconds !== recordOf(stored).offsetSeconds
  return recordOf(Object.assign(stored, changes, !isMoved && { offsetSeconds: stored.offsetSeconds }))
}

export function removeNote(world: World, ownerId: number, id: number): boolean {
  const stored = ownNote(world, ownerId, id)
  const { all } = notes(world)
  if (stored) all.splice(all.indexOf(stored), 1)
  return stored !== undefined
}
