import { randomUUID } from 'node:crypto'
import { isRecord } from '../../src/lib/checks.ts'
import { daysBetween } from '../../src/lib/time.ts'
import { todayOf } from '../people.ts'
import { drawPicture } from '../visuals/index.ts'
import { worldPart, type World } from '../world.ts'
import { memoize, type Glance } from '../figures/glance.ts'
import { coachBehaviour } from './behaviour.ts'
import type { Script } from './texts/scripts.ts'

/** What the coach draws for a question. */

/** Older answers get no pictures, so that years of sample conversations are ready quickly. */
const DRAWN_DAYS = 45

const drawn = memoize(() => new Map<string, ReturnType<typeof drawPicture>>())

/** Null if the script has no picture, the records don't suffice or the answer is too old */
export function pictureFor(glance: Glance, { chart }: Pick<Script, 'chart'>) {
  const isLongAgo = daysBetween(glance.today, todayOf(glance.world, glance.userId)) > DRAWN_DAYS
  if (!chart || isLongAgo) return null
  const pictures = drawn(glance)
  if (!pictures.has(chart)) pictures.set(chart, drawPicture(chart, glance))
  return pictures.get(chart)!
}

// ---- Pictures that take longer than the answer ----

interface Job {
  userId: number
  /** By the real clock, not the sample world's */
  readyAt: number
  result: string
}

const jobs = worldPart('coach-drawings', () => new Map<string, Job>())
const TAKES_MS = 6000

/** The picture, or for a slow one the id of the job that will have it; null if there is none */
export function handOverPicture(
  glance: Glance,
  script: Pick<Script, 'chart'>,
): { tool: string; result: object } | null {
  const picture = pictureFor(glance, script)
  if (!picture?.isSlow) return picture
  const { world, userId } = glance
  const jobId = randomUUID().replaceAll('-', '').slice(0, 16)
  jobs(world).set(jobId, {
    userId,
    readyAt: Date.now() + TAKES_MS * coachBehaviour(world).pace,
    result: JSON.stringify(picture.result),
  })
  return { tool: picture.tool, result: { kind: 'training_visualization_pending', jobId } }
}

export function drawingWithId(world: World, userId: number, jobId: string) {
  const job = jobs(world).get(jobId)
  if (job?.userId !== userId) return null
  return job.readyAt <= Date.now()
    ? { status: 'done', result: job.result }
    : { status: 'running', result: null }
}

/** The picture in a tool's result, if there is one. Slow pictures are returned at once, too. */
export function pictureIn(world: World, handedOver: string): object | null {
  const result: unknown = JSON.parse(handedOver)
  if (!isRecord(result)) return null
  if (result.kind === 'training_visualization') return result
  const job = jobs(world).get(String(result.jobId))
  return job ? JSON.parse(job.result) : null
}
