import { sampleId } from '../people.ts'
import { worldPart, type World } from '../world.ts'

const remarks = worldPart(
  'remarks',
  () => new Map([[sampleId.runner, new Map([[sampleId.songzhixing, '老宋']])]]),
)

/** The private names that somebody has given to others, by the others' user ids */
export function privateNamesOf(world: World, userId: number): Map<number, string> {
  const all = remarks(world)
  const own = all.get(userId) ?? new Map<number, string>()
  all.set(userId, own)
  return own
}
