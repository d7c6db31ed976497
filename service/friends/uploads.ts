import type { ChatAttachment } from '../../src/lib/api/talk.ts'
import { listOrEmpty } from '../../src/lib/checks.ts'
import { worldPart, type World } from '../world.ts'

/** Files that people have uploaded for their messages */

const uploads = worldPart(
  'direct-uploads',
  () => new Map<number, { ownerId: number; about: ChatAttachment }>(),
)

export const saveChatUpload = (world: World, ownerId: number, about: ChatAttachment) =>
  void uploads(world).set(about.id, { ownerId, about })

/** In the order of `ids`; null if there are none, or if `ownerId` hasn't uploaded one of them */
export function uploadsOf(world: World, ownerId: number, ids: unknown): ChatAttachment[] | null {
  const wanted = listOrEmpty(ids)
  const found = wanted.flatMap((id) => {
    const upload = uploads(world).get(id as number)
    return upload?.ownerId === ownerId ? [upload.about] : []
  })
  return found.length && found.length === wanted.length ? found : null
}
