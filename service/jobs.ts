import { randomUUID } from 'node:crypto'
import type { JobEvent, JobQueue, JobResult } from '../src/lib/api/jobs.ts'
import { notifyListeners, type WithListeners } from './streams.ts'
import { worldPart, type World } from './world.ts'

/** Work that continues after its request was answered. The client polls its progress or listens to its stream. */
export interface Job extends WithListeners {
  id: string
  type: string
  ownerId: number
  status: 'QUEUED' | 'RUNNING' | 'FINISHED' | 'FAILED' | 'CANCELED'
  queue: JobQueue | null
  updatedReason: string | null
  events: (JobEvent & { id: number })[]
  result: JobResult | null
  /** Details of a failure, for the runner */
  error: unknown
}

export const jobs = worldPart('jobs', () => ({
  /** Newest first */
  all: [] as Job[],
  nextEventId: 1,
  /** For tests: the next stream sends nothing for so many seconds, not even a heartbeat. */
  silentSeconds: 0,
}))

export const isJobOver = ({ status }: Job) => status !== 'QUEUED' && status !== 'RUNNING'

/** Does this runner have a job of this kind that isn't over? */
export const hasActiveJob = (world: World, type: string, userId: number) =>
  jobs(world).all.some((job) => job.type === type && job.ownerId === userId && !isJobOver(job))

export function changeJob(job: Job, changes: Partial<Job>) {
  Object.assign(job, changes)
  notifyListeners(job)
}

/** The last job of each kind and runner: the next one starts after it. */
const lastJobs = new WeakMap<World, Map<string, Promise<unknown>>>()

interface Work extends Pick<Job, 'type' | 'ownerId'> {
  /** Waits for other people's jobs that were queued earlier */
  waitForTurn?: (job: Job) => Promise<unknown>
}

/** If `work` throws an error, the client receives its message and its `cause`. */
export function startJob(
  world: World,
  { waitForTurn, ...given }: Work,
  work: (report: (eventType: string, payload: object | string) => void) => Promise<JobResult | void>,
): Job {
  const records = jobs(world)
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
  records.all.unshift(job)
  const queues = lastJobs.get(world) ?? new Map<string, Promise<unknown>>()
  lastJobs.set(world, queues)
  const queueKey = `${given.type} ${given.ownerId}`

  const report = (eventType: string, payloadJson: object | string) => {
    if (isJobOver(job)) throw new Error('job-canceled')
    const createdAt = world.now().toISOString()
    job.events.push({ id: records.nextEventId++, eventType, createdAt, payloadJson })
    notifyListeners(job)
  }
  async function run() {
    await waitForTurn?.(job)
    if (isJobOver(job)) return
    changeJob(job, { status: 'RUNNING', queue: null })
    try {
      const result = (await work(report)) ?? null
      if (!isJobOver(job)) changeJob(job, { status: 'FINISHED', result })
    } catch (error) {
      if (isJobOver(job)) return
      const { message, cause = null } = error as Error
      changeJob(job, { status: 'FAILED', updatedReason: message, error: cause })
    }
  }
  queues.set(queueKey, (queues.get(queueKey) ?? Promise.resolve()).then(run))
  return job
}
