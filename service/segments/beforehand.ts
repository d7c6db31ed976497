import { setImmediate } from 'node:timers/promises'
import { people, sampleId, todayOf } from '../people.ts'
import { lifeRead } from '../training/diary.ts'
import type { World } from '../world.ts'
import { effortsOf, usualCourse } from './efforts.ts'
import { segments } from './segments.ts'

const read = new Map<string, Promise<void>>()

/**
 * A board needs the years of thirty people, which all worlds share. The first who asks for one waits until they are
 * read; meanwhile the service answers everybody else.
 */
export function livesRead(world: World): Promise<void> {
  const today = todayOf(world, sampleId.runner)
  let reading = read.get(today)
  if (!reading) read.set(today, (reading = readLives(world)))
  return reading
}

async function readLives(world: World) {
  for (const userId of people(world).keys()) {
    await lifeRead(world, userId)
    for (const segment of segments(world)) {
      effortsOf(world, userId, usualCourse(segment))
      await setImmediate()
    }
  }
}
