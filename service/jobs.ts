import { randomUUID } from 'node:crypto'
import type { JobEvent, JobResult } from '../src/lib/api/jobs.ts'
import { worldPart, type World } from './world.ts'

/** Work that goes on after the answer; the client asks how far it is. */
export interface Job {
  id: string
  type: string
  ownerId: number
  status: 'QUEUED' | 'RUNNING' | 'FINISHED' | 'FAILED' | 'CANCELED'
  updatedReason: string | null
  events: JobEvent[]
  result: JobResult | null
}

/** Newest first */
export const jobs = worldPart('jobs', () => ({ all: [] as Job[], nextEventId: 1 }))

export const isOver = ({ status }: Job) => status !== 'QUEUED' && status !== 'RUNNING'

/** Jobs of one kind and runner are done one after the other. */
const lastOf = new WeakMap<World, Map<string, Promise<unknown>>>()

export function startJob(
  world: World,
  given: Pick<Job, 'type' | 'ownerId'>,
  work: (tell: (eventType: string, payload: object) => void) => Promise<JobResult | void>,
): Job {
  const book = jobs(world)
  const job: Job = {
    id: randomUUID(),
    ...given,
    status: 'QUEUED',
    updatedReason: null,
    events: [],
    result: null,
  }
  book.all.unshift(job)
  const lines = lastOf.get(world) ?? new Map<string, Promise<unknown>>()
  lastOf.set(world, lines)
  const line = `${given.type} ${given.ownerId}`

  const tell = (eventType: string, payload: object) => {
    if (isOver(job)) throw new Error('job-canceled')
    const createdAt = world.now().toISOString()
    job.events.push({ id: book.nextEventId++, eventType, createdAt, payloadJson: JSON.stringify(payload) })
  }
  async function run() {
    if (isOver(job)) return
    job.status = 'RUNNING'
    try {
      job.result = (await work(tell)) ?? null
      if (!isOver(job)) job.status = 'FINISHED'
    } catch (error) {
      if (isOver(job)) return
      job.status = 'FAILED'
      job.updatedReason = (error as Error).message
    }
  }
  lines.set(line, (lines.get(line) ?? Promise.resolve()).then(run))
  return job
}
