import { unwrapEnvelope } from './envelope'
import { jobApi, type JobEvent, type JobStatus } from './jobs'
import { answerOf } from './request-error'

const PAUSE_MS = 3000
const MOST_MISSED = 5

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
  /** Null when the service no longer knows the job */
  onEnd: (last: JobStatus | null) => void
}

/** Asks how far a job is until it has ended, as long as somebody looks at the page. Answers how to stop. */
export function followJob(id: string, { onEvents, onEnd }: JobListener): () => void {
  let isFollowed = true
  let lastEventId = 0
  /** How often the events of its end could not be read */
  let missed = 0

  let timer: ReturnType<typeof setTimeout> | undefined

  async function keepAsking() {
    if (!document.hidden) await ask()
    if (isFollowed) timer = setTimeout(keepAsking, PAUSE_MS)
  }

  async function ask() {
    try {
      const { data: told } = unwrapEnvelope(await jobApi.getJobStatus(id))
      const data = typeof told === 'string' ? { status: told } : told
      const wasRead = await readNewEvents()
      if (!jobEnd(data.status)) return
      if (wasRead || missed === MOST_MISSED) end(data)
      else missed += 1
    } catch (error) {
      if (answerOf(error).status === 404) end(null)
    }
  }

  async function readNewEvents(): Promise<boolean> {
    try {
      const { data } = unwrapEnvelope(await jobApi.listJobEvents(id, lastEventId || undefined))
      if (!isFollowed || !data?.length) return true
      onEvents(data)
      lastEventId = Math.max(lastEventId, ...data.map((event) => Number(event.id) || 0))
      return true
    } catch {
      return false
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
  }
}
