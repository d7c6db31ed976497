import { trainingSegmentApi, type NewSegment, type TrainingSegment } from '@/lib/api/segments'
import { unwrapEnvelope } from '@/lib/requests/envelope'

/** The service may make a segment that is a little longer or shorter than requested. */
const SAME_METRES = 50

/** Finds a segment that was made although the answer was lost, by its name and its approximate length. */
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
