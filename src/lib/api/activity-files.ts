/** What a caller knows of the activity in a file that it uploads. */
export interface TrainSetUpload {
  id?: number | null
  userId?: number | null
  setType?: string | null
  name?: string | null
  description?: string | null
  activityType?: string | null
  /** A calendar day or a local date-time */
  date?: string | null
}

export function toTrainSetPayload(trainSet: TrainSetUpload) {
  const { id, userId, setType, name, description, activityType, date } = trainSet
  return {
    id: id && id > 0 ? id : Date.now(),
    userId,
    setType: setType?.toUpperCase() === 'GROUP' ? 'GROUP' : 'SINGLE',
    name: name || undefined,
    description: description || undefined,
    activityType: activityType || undefined,
    sourceTimezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    date: date ? (date.includes('T') ? date : `${date}T00:00:00`) : undefined,
  }
}

/** Uploads carry their record as a JSON file beside the file itself. */
export const appendMetadata = (form: FormData, metadata: object) =>
  form.append('metadata', new Blob([JSON.stringify(metadata)], { type: 'application/json' }), 'metadata.json')
