import { restartableTimer } from '../alarm'
import { API_BASE_URL } from '../host/api-base'
import { businessCodeOf, dataOf } from '../requests/envelope'
import { readEvents } from '../requests/events'
import { readJobEvents, readJobNews } from './job-events'
import { jobApi, type JobEvent, type JobStatus } from './jobs'
import { responseOf } from '../requests/request-error'
import { isUnanswered } from '../requests/unanswered'
import { sessionFetchQuiet } from '../requests/session-fetch'

const PAUSE_MS = 3000
const MAX_MISSED = 5
const MAX_REFUSED = 3
/** A stream is dead if not even a heartbeat arrives for this long. */
const SILENCE_MS = 45_000
/** Over HTTP/1.1 a browser opens only six connections to a service, and each stream occupies one. */
const MAX_STREAMS = 2

/** Two of the three ends have two names. */
const ENDS: Record<string, 'finished' | 'failed' | 'canceled'> = {
  FINISHED: 'finished',
  SUCCEEDED: 'finished',
  FAILED: 'failed',
  CANCELED: 'canceled',
  CANCELLED: 'canceled',
}

/** How a job ended; null while it hasn't */
export const jobOutcome = (status: string | null | undefined) => ENDS[status?.toUpperCase() ?? ''] ?? null

interface JobListener {
  /** Gets new events; those without an id may come again. */
  onEvents: (events: JobEvent[]) => void
  /** Gets the status, in capitals, as long as the job hasn't ended */
  onStatus?: (now: JobStatus) => void
  /** Gets the last status; null if the service doesn't know the job */
  onEnd: (last: JobStatus | null) => void
  /**
   * Called after the service has refused several times to return the status. The job is then no longer followed;
   * without `onRefused`, it still is.
   */
  onRefused?: (failure: unknown) => void
}

let streams = 0

/**
 * Follows a job until it has ended: reads its status, then listens to its stream. Without a stream, it polls while the
 * page is visible. Returns a function that stops following; the job goes on.
 */
export function followJob(id: string, { onEvents, onStatus, onEnd, onRefused }: JobListener): () => void {
  let isFollowed = true
  let now: JobStatus = {}
  let lastEventId = 0
  /** How often the events couldn't be read after the job had ended */
  let missed = 0
  /** How often the service has refused to return the status since it last did */
  let refused = 0

  let timer: ReturnType<typeof setTimeout> | undefined
  let stream: AbortController | null = null
  let mayStream = true

  async function poll() {
    if (!document.hidden) {
      const isThere = await readStatus()
      const hasListened = isThere && isFollowed && mayStream && streams < MAX_STREAMS && (await listen())
      // Only the status tells reliably how the job ended.
      if (hasListened && isFollowed) await readStatus()
    }
    if (isFollowed) timer = setTimeout(poll, PAUSE_MS)
  }

  /** Returns whether the status could be read. */
  async function readStatus(): Promise<boolean> {
    try {
      const answer = await dataOf(jobApi.getJobStatus(id))
      if (!isFollowed) return false
      refused = 0
      const data = typeof answer === 'string' ? { status: answer } : answer
      const wasRead = await readNewEvents()
      if (!jobOutcome(data.status)) updateStatus(data)
      else if (wasRead || missed === MAX_MISSED) end(data)
      else missed += 1
      return true
    } catch (error) {
      if (responseOf(error).status === 404 || businessCodeOf(error) === 'job-not-found') end(null)
      else if (!isUnanswered(error)) refused += 1
      if (isFollowed && onRefused && refused === MAX_REFUSED) {
        isFollowed = false
        onRefused(error)
      }
      return false
    }
  }

  async function readNewEvents(): Promise<boolean> {
    try {
      const data = await dataOf(jobApi.listJobEvents(id, lastEventId || undefined))
      reportEvents(readJobEvents(data))
      return true
    } catch {
      return false
    }
  }

  function reportEvents(events: JobEvent[]) {
    if (!isFollowed || !events.length) return
    onEvents(events)
    lastEventId = Math.max(lastEventId, ...events.map((event) => event.id ?? 0))
  }

  function updateStatus(reported: JobStatus) {
    if (!isFollowed) return
    const status = reported.status?.toUpperCase() || now.status
    // An outdated event: a running job can't wait in the queue again.
    if (status === 'QUEUED' && now.status === 'RUNNING') return
    now = { status, queue: reported.status || reported.queue ? reported.queue : now.queue }
    onStatus?.(now)
  }

  /** Listens until the stream ends, breaks off or falls silent. Returns false if the answer isn't a stream. */
  async function listen(): Promise<boolean> {
    mayStream = false
    streams += 1
    stream = new AbortController()
    const silence = restartableTimer(SILENCE_MS, () => stream?.abort())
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
        // `readEvents` repeats the last id if an event has none.
        const news = readJobNews(frame.id === lastFrame ? { ...frame, id: '' } : frame)
        lastFrame = frame.id
        if (!isFollowed || !news || jobOutcome(news.status?.status)) break
        reportEvents(news.events)
        if (news.status) updateStatus(news.status)
        else if (news.events.length && now.status === 'QUEUED') updateStatus({ status: 'RUNNING' })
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

  void poll()
  return () => {
    isFollowed = false
    clearTimeout(timer)
    stream?.abort()
  }
}
