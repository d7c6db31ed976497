import { setImmediate } from 'node:timers/promises'
import { people, sampleId, todayOf } from '../people.ts'
import { prepareHistory } from '../training/diary.ts'
import type { World } from '../world.ts'
import { defaultCourse, plausibleEffortsOf } from './efforts.ts'
import { segments } from './segments.ts'

const prepared = new Map<string, Promise<void>>()

/**
 * Boards need years of activities of some thirty people, which all worlds share. The service answers
 * other requests while it generates them.
 */
export function prepareHistories(world: World): Promise<void> {
  const today = todayOf(world, sampleId.runner)
  let preparing = prepared.get(today)
  if (!preparing) prepared.set(today, (preparing = prepareAll(world)))
  return preparing
}

async function prepareAll(world: World) {
  for (const userId of people(world).keys()) {
    await prepareHistory(world, userId)
    for (const segment of segments(world)) {
      plausibleEffortsOf(world, userId, defaultCourse(segment))
      await setImmediate()
    }
  }
}
