import { alarm } from '../alarm'
import { API_BASE_URL } from '../host/api-base'
import { businessCodeOf, unwrapEnvelope } from '../requests/envelope'
import { readEvents } from '../requests/events'
import { readJobEvents, readJobNews } from './job-events'
import { jobApi, type JobEvent, type JobStatus } from './jobs'
import { responseOf } from '../requests/request-error'
import { isUnanswered } from '../requests/unanswered'
import { sessionFetchQuiet } from '../requests/session-fetch'

const PAUSE_MS = 3000
const MOST_MISSED = 5
const MOST_REFUSED = 3
/** A stream without so much as a heartbeat is dead. */
const SILENCE_MS = 45_000
/** A browser holds six connections to one service, and each stream keeps one. */
const MOST_STREAMS = 2

/** Two of the three ends have two names. */
const ENDS: Record<string, 'finished' | 'failed' | 'canceled'> = {
  FINISHED: 'finished',
  SUCCEEDED: 'finished',
  FAILED: 'failed',
  CANCELED: 'canceled',
  CANCELLED: 'canceled',
}

/** How a job ended; null while it hasn't */
export const jobEnd = (status: string | null | undefined) => ENDS[status?.toUpperCase() ?? ''] ?? null

interface JobListener {
  /** What is new since the last time */
  onEvents: (events: JobEvent[]) => void
  /** How it stands, in capitals, until it has ended */
  onStatus?: (now: JobStatus) => void
  /** Null when the service no longer knows the job */
  onEnd: (last: JobStatus | null) => void
  /** The service has refused time and again to say how it stands, and isn't asked any more. Without it, it is. */
  onRefused?: (failure: unknown) => void
}

let streams = 0

/**
 * Follows a job until it has ended: asks how far it is, then listens to its stream, and where that breaks off, asks
 * again and again as long as somebody looks at the page. Answers how to stop.
 */
export function followJob(id: string, { onEvents, onStatus, onEnd, onRefused }: JobListener): () => void {
  let isFollowed = true
  let now: JobStatus = {}
  let lastEventId = 0
  /** How often the events of its end could not be read */
  let missed = 0
  /** How often in a row it wasn't told how the job stands */
  let refused = 0

  let timer: ReturnType<typeof setTimeout> | undefined
  let stream: AbortController | null = null
  let mayStream = true

  async function keepAsking() {
    if (!document.hidden) {
      const isThere = await ask()
      const wasHeard = isThere && isFollowed && mayStream && streams < MOST_STREAMS && (await listen())
      // Its last words don't say how the job ended.
      if (wasHeard && isFollowed) await ask()
    }
    if (isFollowed) timer = setTimeout(keepAsking, PAUSE_MS)
  }

  /** Answers whether the service did. */
  async function ask(): Promise<boolean> {
    try {
      const { data: told } = unwrapEnvelope(await jobApi.getJobStatus(id))
      if (!isFollowed) return false
      refused = 0
      const data = typeof told === 'string' ? { status: told } : told
      const wasRead = await readNewEvents()
      if (!jobEnd(data.status)) hear(data)
      else if (wasRead || missed === MOST_MISSED) end(data)
      else missed += 1
      return true
    } catch (error) {
      if (responseOf(error).status === 404 || businessCodeOf(error) === 'job-not-found') end(null)
      else if (!isUnanswered(error)) refused += 1
      if (isFollowed && onRefused && refused === MOST_REFUSED) {
        isFollowed = false
        onRefused(error)
      }
      return false
    }
  }

  async function readNewEvents(): Promise<boolean> {
    try {
      const { data } = unwrapEnvelope(await jobApi.listJobEvents(id, lastEventId || undefined))
      take(readJobEvents(data))
      return true
    } catch {
      return false
    }
  }

  function take(events: JobEvent[]) {
    if (!isFollowed || !events.length) return
    onEvents(events)
    lastEventId = Math.max(lastEventId, ...events.map((event) => event.id ?? 0))
  }

  function hear(told: JobStatus) {
    if (!isFollowed) return
    const status = told.status?.toUpperCase() || now.status
    // Late news: what has begun waits no more.
    if (status === 'QUEUED' && now.status === 'RUNNING') return
    now = { status, queue: told.status || told.queue ? told.queue : now.queue }
    onStatus?.(now)
  }

  /** Until it has said its last, breaks off or falls silent; false where there is nothing to hear */
  async function listen(): Promise<boolean> {
    mayStream = false
    streams += 1
    stream = new AbortController()
    const silence = alarm(SILENCE_MS, () => stream?.abort())
    try {
      const since = lastEventId ? `?afterSeq=${lastEventId}` : ''
      const response = await sessionFetchQuiet(
        `${API_BASE_URL}/jobs/${encodeURIComponent(id)}/stream${since}`,
        {
          headers: { Accept: 'text/event-stream', ...(since && { 'Last-Event-ID': String(lastEventId) }) },
          signal: stream.signal,
        },
      )
      const type = response.headers.get('Content-Type') ?? 'text/event-stream'
      if (!response.ok || !/text\/event-stream/i.test(type)) return false
      let lastFrame = ''
      for await (const frame of readEvents(response, { onBytes: silence.restart })) {
        // The reader repeats the last id where a frame has none.
        const news = readJobNews(frame.id === lastFrame ? { ...frame, id: '' } : frame)
        lastFrame = frame.id
        if (!isFollowed || !news || jobEnd(news.status?.status)) break
        take(news.events)
        if (news.status) hear(news.status)
        else if (news.events.length && now.status === 'QUEUED') hear({ status: 'RUNNING' })
      }
      return true
    } catch {
      return true
    } finally {
      silence.stop()
      stream.abort()
      streams -= 1
      stream = null
    }
  }

  function end(last: JobStatus | null) {
    if (!isFollowed) return
    isFollowed = false
    onEnd(last)
  }

  void keepAsking()
  return () => {
    isFollowed = false
    clearTimeout(timer)
    stream?.abort()
  }
}
