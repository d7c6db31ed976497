import { isRecord } from '../checks'
import { rawErrorMessage } from './envelope'
import { BUSINESS_ERROR_MESSAGES, PLAN_FORM_ERROR_MESSAGES } from './error-texts'
import { RequestError, responseOf } from './request-error'
import {
  isServiceUnreachable,
  isServiceUpgrading,
  isTimeout,
  NETWORK_UNAVAILABLE_TEXT,
  REQUEST_TIMEOUT_TEXT,
  SERVICE_UPGRADING_TEXT,
} from './transport'

/**
 * A caller's own texts by error code; they come before the shared ones. A key can also be a status, for answers without
 * a known code or Chinese text, or `*`, for codes that no table has: its text may contain `{code}`.
 */
export type ErrorTexts = Readonly<Record<string, string>>

type Fields = Record<string, unknown>

const isChinese = (text: string) => /[\u3400-\u9fff]/.test(text)
const isCode = (text: string) => /^[a-z\d]+([-_][a-z\d]+)+$/.test(text)

const ownText = (table: ErrorTexts, code: string) => (Object.hasOwn(table, code) ? table[code] : undefined)

export const sharedErrorText = (code: string) =>
  ownText(BUSINESS_ERROR_MESSAGES, code) ?? ownText(PLAN_FORM_ERROR_MESSAGES, code)

const BLOCKED = 'generated-plan-blocked-by-governance'

/**
 * The text that a runner reads about a failure, which may be an envelope, a failed request or only a code. `fallback`
 * is the text if nothing more is known: 保存失败
 */
export function resolveErrorText(error: unknown, fallback: string, texts: ErrorTexts = {}): string {
  const conflict = constraintConflictText(error)
  if (conflict) return conflict
  const code = isConstraintConflict(error) ? CONFLICT : rawErrorMessage(error).trim()
  if (code.startsWith(`${BLOCKED}:`))
    return code.slice(BLOCKED.length + 1).trim() || sharedErrorText(BLOCKED)!
  const known = ownText(texts, code) ?? sharedErrorText(code)
  if (known) return known
  if (isChinese(code)) return code
  const ofStatus = ownText(texts, String(responseOf(error).status))
  if (ofStatus) return ofStatus
  const transport = transportText(error)
  if (transport) return transport
  const isOurs = error instanceof RequestError && code === error.message
  if (isOurs || !isCode(code)) return fallback
  const text = texts['*']?.replace('{code}', code) ?? fallback
  console.warn(`[apiErrors] 没有对应中文的错误代号：${code}（界面上显示的是「${text}」）`)
  return text
}

function transportText(error: unknown): string | undefined {
  if (!isRecord(error)) return
  if (isServiceUpgrading(error)) return SERVICE_UPGRADING_TEXT
  if (isServiceUnreachable(error)) return NETWORK_UNAVAILABLE_TEXT
  if (isTimeout(error)) return REQUEST_TIMEOUT_TEXT
  if (responseOf(error).status === 413) return '文件太大了，换一个小一点的试试'
}

// ---- Training constraints that contradict each other: the service explains, and suggests a way out ----

const CONFLICT = 'CONSTRAINT_CONFLICT'

const fieldsOf = (value: unknown, key: string): Fields | undefined => {
  const inner = isRecord(value) ? value[key] : undefined
  return isRecord(inner) ? inner : undefined
}

const chineseText = (text: unknown) => (typeof text === 'string' && isChinese(text) ? text.trim() : undefined)

/** All places in a failure where its code and details may be */
function placesOf(error: Fields) {
  const body = fieldsOf(responseOf(error), 'body')
  return {
    error,
    body,
    ownData: fieldsOf(error, 'data'),
    bodyData: fieldsOf(body, 'data'),
    ownError: fieldsOf(error, 'error'),
    bodyError: fieldsOf(body, 'error'),
  }
}

const isConstraintConflict = (error: unknown): error is Fields =>
  isRecord(error) &&
  Object.values(placesOf(error)).some((fields) => fields?.code === CONFLICT || fields?.msg === CONFLICT)

export function constraintConflictText(error: unknown): string | undefined {
  if (!isConstraintConflict(error)) return
  const { body, ownData, bodyData, ownError, bodyError } = placesOf(error)
  const details = [ownError, bodyError, error, body].map((fields) => fieldsOf(fields, 'details'))
  const places = [bodyData, ownData, ...details, ownError, bodyError, body, error]
  const first = (read: (fields: Fields) => unknown) =>
    places.map((fields) => fields && chineseText(read(fields))).find(Boolean)
  const message = first((fields) => fields.message)
  const suggestion = first(({ suggestions }) => (Array.isArray(suggestions) ? suggestions[0] : undefined))
  if (!message || !suggestion) return message ?? suggestion
  return `${message}${/[。！？；]$/.test(message) ? '' : '。'}建议：${suggestion}`
}
