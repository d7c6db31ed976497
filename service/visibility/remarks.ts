import { sampleId } from '../people.ts'
import { worldPart, type World } from '../world.ts'

const remarks = worldPart(
  'remarks',
  () => new Map([[sampleId.runner, new Map([[sampleId.songzhixing, '老宋']])]]),
)

/** What somebody privately calls others, by their user ids */
export function privateNamesOf(world: World, userId: number): Map<number, string> {
  const all = remarks(world)
  const own = all.get(userId) ?? new Map<number, string>()
  all.set(userId, own)
  return own
}
