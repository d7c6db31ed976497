import { API_BASE_URL } from '../host/api-base'
import type { ObjectRef } from './records'

const isComplete = (object: ObjectRef | null | undefined): object is ObjectRef =>
  Boolean(object?.objectName && object.caseName && object.accessKey)

/** The address of a stored file; empty if the reference lacks a part. */
export function objectAccessUrl(object: ObjectRef | null | undefined): string {
  if (!isComplete(object)) return ''
  const [name, caseName, key] = [object.objectName, object.caseName, object.accessKey].map(encodeURIComponent)
  return `${API_BASE_URL}/storage/${name}?case_name=${caseName}&access_key=${key}`
}

/** Unlike in `objectAccessUrl`, the parts aren't encoded: `avatarUrl` has always had this form. */
const avatarAddress = ({ objectName, caseName, accessKey }: ObjectRef) =>
  `${API_BASE_URL}/storage/${objectName}?case_name=${caseName}&access_key=${accessKey}`

/**
 * Fills in `avatarUrl` if it is empty and the record has a stored picture. Without a stored picture, `avatarUrl` is
 * removed.
 */
export function fillAvatarUrl(person: { avatarObject?: ObjectRef | null; avatarUrl?: string | null }) {
  if (!person.avatarObject) delete person.avatarUrl
  else if (isComplete(person.avatarObject) && !person.avatarUrl?.trim()) {
    person.avatarUrl = avatarAddress(person.avatarObject)
  }
}
