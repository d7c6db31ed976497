import { isAtLeastZero, isRecord, trimmedText } from '../checks'
import type { StreamedEvent } from '../requests/events'
import type { JobEvent, JobStatus } from './jobs'

/** What a job tells of itself, asked for or streamed. */

const numberOf = (value: unknown) => (trimmedText(value) ? Number(value) : value)

/** In one spelling; `frameId` is the number under which the stream sent it. */
function readEvent(event: Record<string, unknown>, frameId?: number): JobEvent {
  const { id, eventId, eventType, event_type, createdAt, created_at, ...rest } = event
  const own = [id, eventId, frameId].map(numberOf).find(isAtLeastZero)
  return {
    ...rest,
    id: own ?? null,
    eventType: trimmedText(eventType) || trimmedText(event_type),
    createdAt: trimmedText(createdAt) || trimmedText(created_at) || null,
  }
}

export const readJobEvents = (list: unknown, frameId?: number): JobEvent[] =>
  (Array.isArray(list) ? list : []).filter(isRecord).map((event) => readEvent(event, frameId))

const numberedFirst = ({ id }: JobEvent) => id ?? Infinity
const timeOf = ({ createdAt }: JobEvent) => createdAt ?? ''

/** Each event once, in order; told again, the newer copy holds. */
export function mergeJobEvents(known: readonly JobEvent[], more: readonly JobEvent[]): JobEvent[] {
  const events = new Map([...known, ...more].map((event) => [event.id ?? JSON.stringify(event), event]))
  return [...events.values()].sort((one, other) =>
    one.id == null && other.id == null
      ? timeOf(one).localeCompare(timeOf(other))
      : numberedFirst(one) - numberedFirst(other),
  )
}

/** What one event of the stream says of the job */
interface JobNews {
  events: JobEvent[]
  /** Absent where nothing is said of it */
  status?: JobStatus
}

/** With these, and with an error, the stream says no more. */
const LAST_WORDS = /^(?:done|job\.completed|completed?|terminal|finished|failed|cancell?ed|error)$/
const EVENT_FIELDS = ['payloadJson', 'payload', 'eventType', 'event_type', 'stage']

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** Null when the stream has said its last: how the job ended is the job's to tell. */
export function readJobNews({ event, data, id }: StreamedEvent): JobNews | null {
  const name = event.trim().toLowerCase()
  if (LAST_WORDS.test(name) || data.trim() === '[DONE]') return null
  const told = parsed(data)
  const frameId = id ? Number(id) : undefined
  if (Array.isArray(told)) return { events: readJobEvents(told, frameId) }
  if (!isRecord(told) || /^(?:ping|heartbeat)$/.test(name)) return { events: [] }

  const isEvent = EVENT_FIELDS.some((field) => field in told)
  const holdsEvents = isRecord(told.event) || Array.isArray(told.events)
  const events = isRecord(told.event) ? [told.event] : (told.events ?? (isEvent ? [told] : []))
  const isStatus = /^(?:job\.)?status$/.test(name)
  if (isStatus) return { events: [], status: told }
  return { events: readJobEvents(events, frameId), ...((holdsEvents || !isEvent) && { status: told }) }
}
