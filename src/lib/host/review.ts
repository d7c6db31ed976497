import { isRecord } from '../checks'
import { readStored } from '../storage'
import { isDateKey, momentMillis, type DateKey } from '../time'
import { isNativeApp } from './native/platform'

/** A review: somebody looks at a runner's records as they were at an earlier moment, and can't change them. */

export type ReviewFocus =
  | { kind: 'activity'; trainResultId: string; date?: string }
  | { kind: 'range'; from: DateKey; to: DateKey }

export interface ReviewContext {
  /** What is being reviewed */
  label: string
  /** The moment that the client takes for the present */
  recordsCutoff: string
  askedAt?: string
  hideMap: boolean
  focus: ReviewFocus | null
}

const REVIEW_KEY = 'klvr.review.context'

/** Set once, by `installReviewClock`: a review that is stored later only applies after a reload. */
let pageContext: ReviewContext | null | undefined

const asRecord = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})

export function parseReviewFocus(value: unknown): ReviewFocus | null {
  const { kind, trainResultId, date, from, to } = asRecord(value)
  if (kind === 'range') return isDateKey(from) && isDateKey(to) ? { kind, from, to } : null
  if (kind !== 'activity' || !/^\d+$/.test(String(trainResultId))) return null
  return { kind, trainResultId: String(trainResultId), ...(typeof date === 'string' && { date }) }
}

function parseReviewContext(text: string | null | undefined): ReviewContext | null {
  const { label, recordsCutoff, askedAt, hideMap, focus } = asRecord(JSON.parse(text ?? 'null'))
  if (typeof label !== 'string' || typeof recordsCutoff !== 'string') return null
  return {
    label,
    recordsCutoff,
    ...(typeof askedAt === 'string' && { askedAt }),
    hideMap: hideMap === true,
    focus: parseReviewFocus(focus),
  }
}

/**
 * Null if this is no review: without `?review` in the address, in the native app, or if no readable review is stored.
 */
export function readReviewContext(
  query?: string,
  storage?: Pick<Storage, 'getItem'> | null,
  isNative = isNativeApp(),
): ReviewContext | null {
  if (isNative) return null
  if (query === undefined && pageContext !== undefined) return pageContext
  if (!new URLSearchParams(query ?? globalThis.location?.search).has('review')) return null
  try {
    return parseReviewContext(storage === undefined ? readStored(REVIEW_KEY) : storage?.getItem(REVIEW_KEY))
  } catch {
    return null
  }
}

export const isUnderReview = (): boolean => readReviewContext() !== null

/** Some reviewers mustn't see where somebody ran. */
export const hidesMap = (): boolean => readReviewContext()?.hideMap === true

/**
 * Makes the moment under review the present for the whole page, by replacing `Date`. Call it once, before anything else
 * is created. Returns the shift in milliseconds; null if there is nothing to shift.
 */
export function installReviewClock(context = readReviewContext()): number | null {
  pageContext = context
  const cutoff = momentMillis(context?.recordsCutoff)
  if (Number.isNaN(cutoff)) return null

  const DeviceDate = Date
  const offset = cutoff - DeviceDate.now()
  const reviewNow = () => DeviceDate.now() + offset
  globalThis.Date = new Proxy(DeviceDate, {
    construct: (target, args, newTarget) =>
      Reflect.construct(target, args.length ? args : [reviewNow()], newTarget) as Date,
    apply: () => new DeviceDate(reviewNow()).toString(),
    get: (target, key) => (key === 'now' ? reviewNow : Reflect.get(target, key)),
  })
  return offset
}
