/*
 * Keeps the photos attached to activities: the picture goes to file storage, and a record in the
 * world points to it through `proofObject`. Copying an activity's proofs copies only the records,
 * so several of them can share one file, and removal has to take that into account.
 */
import type { TrainProof } from '../../src/lib/api/schedule.ts'
import { deleteFile, storeFile } from '../files.ts'
import { worldPart, type World } from '../world.ts'

interface StoredProof extends Omit<TrainProof, 'ordinal'> {
  ownerId: number
  activityId: number
}

/** Photos that prove an activity, such as one of a watch, a treadmill or a race bib */
const proofs = worldPart('activity-proofs', () => ({ nextId: 1, all: [] as StoredProof[] }))

const LONGEST_DESCRIPTION = 500

export const isDescription = (text: unknown): text is string =>
  typeof text === 'string' && text.length <= LONGEST_DESCRIPTION

export const proofsOf = (world: World, activityId: number): TrainProof[] =>
  proofs(world)
    .all.filter((proof) => proof.activityId === activityId)
    .map(({ id, proofObject, description }, ordinal) => ({ id, proofObject, description, ordinal }))

export async function addProof(
  world: World,
  picture: Blob,
  of: Pick<StoredProof, 'ownerId' | 'activityId' | 'description'>,
): Promise<TrainProof> {
  // The file is stored first, so a failure leaves no record without a picture. Nothing is awaited
  // after the push, so the activity's last proof is the new one.
  const proofObject = await storeFile(world, 'train-proof', picture)
  const records = proofs(world)
  records.all.push({ ...of, id: records.nextId++, proofObject })
  return proofsOf(world, of.activityId).at(-1)!
}

export function copyProofs(world: World, from: number, to: number) {
  const records = proofs(world)
  // `filter` yields a separate array, so the loop doesn't run into the records that it adds.
  for (const proof of records.all.filter(({ activityId }) => activityId === from))
    records.all.push({ ...proof, id: records.nextId++, activityId: to })
}

/** Copies of the photo are removed, too. */
export function removeProof(world: World, ownerId: number, id: number): boolean {
  const records = proofs(world)
  const proof = records.all.find((one) => one.id === id && one.ownerId === ownerId)
  if (!proof) return false
  records.all = records.all.filter(({ proofObject }) => proofObject !== proof.proofObject)
  deleteFile(world, proof.proofObject)
  return true
}
