import { trainingSegmentApi, type NewSegment, type TrainingSegment } from '@/lib/api/segments'
import { unwrapEnvelope } from '@/lib/requests/envelope'

/** The new segment may be a little longer or shorter than requested. */
const SAME_METRES = 50

/** After a lost answer, looks for the new segment by its name and approximate length. */
export async function findCreatedSegment(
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
