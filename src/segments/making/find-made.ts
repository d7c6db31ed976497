import { trainingSegmentApi, type NewSegment, type TrainingSegment } from '@/lib/api/segments'
import { unwrapEnvelope } from '@/lib/requests/envelope'

/** Between what was cut and what the service made of it */
const SAME_METRES = 50

/** A segment whose answer was lost: called the same, and as long */
export async function findMade(
  { name, startDistanceMeters, endDistanceMeters }: NewSegment,
  isNew: (one: TrainingSegment) => boolean,
) {
  const answer = unwrapEnvelope(await trainingSegmentApi.list())
  const length = endDistanceMeters - startDistanceMeters
  const made = answer.data.find(
    (one) => isNew(one) && one.name === name && Math.abs(one.distanceMeters - length) < SAME_METRES,
  )
  return made && { ...answer, data: made }
}
