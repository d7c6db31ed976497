import { randomUUID } from 'node:crypto'
import type { JobEvent } from '../src/lib/api/jobs.ts'
import { worldPart, type World } from './world.ts'

/** Work that goes on after the answer; the client asks how far it is. */
export interface Job {
  id: string
  type: string
  ownerId: number
  status: 'QUEUED' | 'RUNNING' | 'FINISHED' | 'FAILED'
  updatedReason: string | null
  events: JobEvent[]
}

/** Newest first */
export const jobs = worldPart('jobs', () => ({ all: [] as Job[], nextEventId: 1 }))

export const isOver = ({ status }: Job) => status === 'FINISHED' || status === 'FAILED'

/** Jobs of one kind and runner are done one after the other. */
const lastOf = new WeakMap<World, Map<string, Promise<unknown>>>()

export function startJob(
  world: World,
  given: Pick<Job, 'type' | 'ownerId'>,
  work: (tell: (eventType: string, payload: object) => void) => Promise<unknown>,
): Job {
  const book = jobs(world)
  const job: Job = { id: randomUUID(), ...given, status: 'QUEUED', updatedReason: null, events: [] }
  book.all.unshift(job)
  const lines = lastOf.get(world) ?? new Map<string, Promise<unknown>>()
  lastOf.set(world, lines)
  const line = `${given.type} ${given.ownerId}`

  async function run() {
    job.status = 'RUNNING'
    try {
      await work((eventType, payload) =>
        job.events.push({ id: book.nextEventId++, eventType, payloadJson: JSON.stringify(payload) }),
      )
      job.status = 'FINISHED'
    } catch (error) {
      job.status = 'FAILED'
      job.updatedReason = (error as Error).message
    }
  }
  lines.set(line, (lines.get(line) ?? Promise.resolve()).then(run))
  return job
}
