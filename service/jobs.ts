import { randomUUID } from 'node:crypto'
import type { JobEvent, JobQueue, JobResult } from '../src/lib/api/jobs.ts'
import { ring, type Heard } from './streams.ts'
import { worldPart, type World } from './world.ts'

/** Work that goes on after the answer; the client asks how far it is, or listens. */
export interface Job extends Heard {
  id: string
  type: string
  ownerId: number
  status: 'QUEUED' | 'RUNNING' | 'FINISHED' | 'FAILED' | 'CANCELED'
  queue: JobQueue | null
  updatedReason: string | null
  events: (JobEvent & { id: number })[]
  result: JobResult | null
  /** What a failure says to whoever can mend it */
  error: unknown
}

export const jobs = worldPart('jobs', () => ({
  /** Newest first */
  all: [] as Job[],
  nextEventId: 1,
  /** The next stream says nothing for so many seconds, not even that it is still there. */
  silentSeconds: 0,
}))

export const isOver = ({ status }: Job) => status !== 'QUEUED' && status !== 'RUNNING'

/** On a job of this kind for this runner */
export const isAtWork = (world: World, type: string, userId: number) =>
  jobs(world).all.some((job) => job.type === type && job.ownerId === userId && !isOver(job))

export function changeJob(job: Job, changes: Partial<Job>) {
  Object.assign(job, changes)
  ring(job)
}

/** Jobs of one kind and runner are done one after the other. */
const lastOf = new WeakMap<World, Map<string, Promise<unknown>>>()

interface Work extends Pick<Job, 'type' | 'ownerId'> {
  /** Others' work that goes first */
  inLine?: (job: Job) => Promise<unknown>
}

/** A failure's `cause` is told to the runner. */
export function startJob(
  world: World,
  { inLine, ...given }: Work,
  work: (tell: (eventType: string, payload: object | string) => void) => Promise<JobResult | void>,
): Job {
  const book = jobs(world)
  const job: Job = {
    id: randomUUID(),
    ...given,
    status: 'QUEUED',
    queue: null,
    updatedReason: null,
    events: [],
    result: null,
    error: null,
    listeners: new Set(),
  }
  book.all.unshift(job)
  const lines = lastOf.get(world) ?? new Map<string, Promise<unknown>>()
  lastOf.set(world, lines)
  const line = `${given.type} ${given.ownerId}`

  const tell = (eventType: string, payloadJson: object | string) => {
    if (isOver(job)) throw new Error('job-canceled')
    const createdAt = world.now().toISOString()
    job.events.push({ id: book.nextEventId++, eventType, createdAt, payloadJson })
    ring(job)
  }
  async function run() {
    await inLine?.(job)
    if (isOver(job)) return
    changeJob(job, { status: 'RUNNING', queue: null })
    try {
      const result = (await work(tell)) ?? null
      if (!isOver(job)) changeJob(job, { status: 'FINISHED', result })
    } catch (error) {
      if (isOver(job)) return
      const { message, cause = null } = error as Error
      changeJob(job, { status: 'FAILED', updatedReason: message, error: cause })
    }
  }
  lines.set(line, (lines.get(line) ?? Promise.resolve()).then(run))
  return job
}
