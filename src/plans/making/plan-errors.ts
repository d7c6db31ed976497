import { isRecord, trimmedText } from '@/lib/checks'
import { USER_FIXABLE_PLAN_CODES } from '@/lib/requests/error-texts'
import { constraintConflictText, sharedErrorText } from '@/lib/requests/errors'

/** Finds out why a plan couldn't be made. The codes are deep inside the error, which may be JSON text. */

const isKnown = (code: string) => sharedErrorText(code) !== undefined

/** Empty if the error has no code that we know */
export function planFormErrorCode(error: unknown): string {
  if (isKnown(trimmedText(error))) return trimmedText(error)
  const record = parsed(error)
  if (!isRecord(record)) return ''
  if (constraintConflictText(record)) return 'CONSTRAINT_CONFLICT'
  return collectErrorCodes(record).map(trimmedText).find(isKnown) ?? ''
}

export function planFormErrorText(error: unknown, fallback: string) {
  const code = planFormErrorCode(error)
  return {
    message: constraintConflictText(parsed(error)) ?? sharedErrorText(code) ?? fallback,
    /** The runner can correct the cause, so they needn't wait before they try again. */
    isUserConflict: USER_FIXABLE_PLAN_CODES.has(code),
  }
}

function parsed(value: unknown): unknown {
  if (typeof value !== 'string' || !/^\s*[{[]/.test(value)) return value
  try {
    return JSON.parse(value)
  } catch {
    return value
  }
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** Everything that may be a code, the most telling first */
function collectErrorCodes(record: Record<string, unknown>): unknown[] {
  const details = parsed(record.details)
  const inner = isRecord(details) ? details : {}
  const issues = [inner, record]
    .flatMap(({ week_issues, weekIssues, issues }) => [week_issues, weekIssues, issues].flatMap(listOf))
    .filter(isRecord)
  return [
    ...issues.flatMap(({ errorCode, code }) => [errorCode, code]),
    ...listOf(details).flatMap(codesOfElement),
    inner.errorCode,
    inner.code,
    inner.reason,
    record.errorCode,
    record.reason,
    record.code,
    record.error,
    ...listOf(inner.validation_errors ?? inner.validationErrors).flatMap(codesOfElement),
  ]
}

function codesOfElement(element: unknown): unknown[] {
  if (typeof element === 'string') return [bracketedCode(element), element]
  if (!isRecord(element)) return []
  const { errorCode, code, type, msg } = element
  return [errorCode, code, type, bracketedCode(msg), msg]
}

/** The code in a text such as "Value error, [quality-weekdays-outside-available] …" */
const bracketedCode = (text: unknown) =>
  typeof text === 'string'
    ? /\[([A-Z][A-Z\d]*(?:_[A-Z\d]+)*|[a-z\d]+(?:-[a-z\d]+)+)\]/.exec(text)?.[1]
    : undefined
