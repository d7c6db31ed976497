/*
 * Turns the body of a request into the fields of an injury, or into a string with an error code.
 * The checks run in a fixed order and the first that fails decides the code. Fields without a
 * value must be sent as null, because a missing one fails its check; only the start may be
 * missing.
 */
import type { InjuryProfile, InjuryStatus } from '../../src/lib/api/injuries.ts'
import { isRecord } from '../../src/lib/checks.ts'
import { isDateKey } from '../../src/lib/time.ts'
import {
  INJURY_FIELD_KEYS,
  INJURY_FIELDS,
  INJURY_OPTIONS,
  INJURY_TRAINING_STATUSES,
} from '../../src/training/body/injury.ts'
import { INJURY_PROFILE_FIELDS, isPainScore, type Injury } from './injuries.ts'

export const isStatus = (value: unknown): value is InjuryStatus =>
  INJURY_TRAINING_STATUSES.some((status) => status.value === value)

const isText = (value: unknown, longest: number) =>
  value === null || (typeof value === 'string' && value.length <= longest)

/** A code, a list of codes or null */
const isChoice = (options: readonly { value: string }[], value: unknown): boolean =>
  Array.isArray(value)
    ? value.every((one) => isChoice(options, one ?? ''))
    : value === null || options.some((option) => option.value === value)

/** The injury that the client has sent, or an error code */
export function parseInjury(body: unknown, today: string) {
  if (!isRecord(body) || typeof body.bodySite !== 'string') return 'invalid-body-site'
  if (!body.bodySite.trim() || body.bodySite.length > 40) return 'invalid-body-site'
  // This input can't close an injury; recovery has to come through a change of status.
  if (!isStatus(body.status) || body.status === 'RECOVERED') return 'invalid-injury-status'
  const startedOn = body.startedOn ?? today
  if (!isDateKey(startedOn)) return 'invalid-injury-profile'
  // Date keys sort as text in the order of their days, so comparing strings is enough.
  if (startedOn > today) return 'injury-start-in-future'
  const areChoices =
    isChoice(INJURY_OPTIONS.regions, body.bodyRegion) &&
    isChoice(INJURY_OPTIONS.sides, body.side) &&
    INJURY_FIELD_KEYS.every((key) => isChoice(INJURY_FIELDS[key].options, body[key]))
  if (!areChoices || !isPainScore(body.painScore) || !isText(body.note, 200) || !isText(body.diagnosis, 120))
    return 'invalid-injury-profile'
  // Copies only known fields, so an `id` or `userId` in the body can't overwrite that of a stored
  // injury.
  const profile = Object.fromEntries(INJURY_PROFILE_FIELDS.map((field) => [field, body[field]]))
  return { ...profile, status: body.status, startedOn } as InjuryProfile &
    Pick<Injury, 'status' | 'startedOn'>
}
