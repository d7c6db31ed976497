import { trainingSegmentApi, type NewSegment } from '@/lib/api/segments'
import { unwrapEnvelope } from '@/lib/requests/envelope'

/** Between what was cut and what the service made of it */
const SAME_METRES = 50

/** A segment whose answer was lost: called the same, and as long. Once others may run on it, it stays. */
export async function findMade({ name, startDistanceMeters, endDistanceMeters }: NewSegment) {
  const answer = unwrapEnvelope(await trainingSegmentApi.list())
  const length = endDistanceMeters - startDistanceMeters
  const made = answer.data.find(
    (segment) => segment.name === name && Math.abs(segment.distanceMeters - length) < SAME_METRES,
  )
  return made && { answer: { ...answer, data: made }, remove: null }
}
