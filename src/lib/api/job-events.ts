import { isAtLeastZero, isRecord, parseJson, trimmedText } from '../checks'
import type { StreamedEvent } from '../requests/events'
import type { JobEvent, JobStatus } from './jobs'

/** Reads what a job reports, in answers and in its stream. */

const numberOf = (value: unknown) => (trimmedText(value) ? Number(value) : value)

/** Brings the fields to one spelling. An event without an id of its own gets `frameId`, which the stream sent. */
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

/** Each event once, in order; if an event is in both lists, its version in `more` counts. */
export function mergeJobEvents(known: readonly JobEvent[], more: readonly JobEvent[]): JobEvent[] {
  const events = new Map([...known, ...more].map((event) => [event.id ?? JSON.stringify(event), event]))
  return [...events.values()].sort((one, other) =>
    one.id == null && other.id == null
      ? timeOf(one).localeCompare(timeOf(other))
      : numberedFirst(one) - numberedFirst(other),
  )
}

/** What one event of the stream says about the job */
interface JobNews {
  events: JobEvent[]
  /** Missing if the event says nothing about it */
  status?: JobStatus
}

/** After these events nothing more comes. */
const LAST_EVENTS = /^(?:done|job\.completed|completed?|terminal|finished|failed|cancell?ed|error)$/
const EVENT_FIELDS = ['payloadJson', 'payload', 'eventType', 'event_type', 'stage']

/** Null for the stream's last event: how the job ended is read from its status. */
export function readJobNews({ event, data, id }: StreamedEvent): JobNews | null {
  const name = event.trim().toLowerCase()
  if (LAST_EVENTS.test(name) || data.trim() === '[DONE]') return null
  const content = parseJson(data)
  const frameId = id ? Number(id) : undefined
  if (Array.isArray(content)) return { events: readJobEvents(content, frameId) }
  if (!isRecord(content) || /^(?:ping|heartbeat)$/.test(name)) return { events: [] }

  const isEvent = EVENT_FIELDS.some((field) => field in content)
  const holdsEvents = isRecord(content.event) || Array.isArray(content.events)
  const events = isRecord(content.event) ? [content.event] : (content.events ?? (isEvent ? [content] : []))
  const isStatus = /^(?:job\.)?status$/.test(name)
  if (isStatus) return { events: [], status: content }
  return { events: readJobEvents(events, frameId), ...((holdsEvents || !isEvent) && { status: content }) }
}
