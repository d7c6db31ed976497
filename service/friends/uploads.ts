import type { ChatAttachment, ChatSticker } from '../../src/lib/api/talk.ts'
import { listIn } from '../../src/lib/checks.ts'
import { worldPart, type World } from '../world.ts'

/** What somebody has uploaded for a message that is still to come, and the stickers that they keep */

const uploads = worldPart(
  'direct-uploads',
  () => new Map<number, { ownerId: number; about: ChatAttachment }>(),
)

export const keepUpload = (world: World, ownerId: number, about: ChatAttachment) =>
  void uploads(world).set(about.id, { ownerId, about })

/** In the order in which they were asked for; null if one of them isn't the sender's */
export function uploadsOf(world: World, ownerId: number, ids: unknown): ChatAttachment[] | null {
  const wanted = listIn(ids)
  const found = wanted.flatMap((id) => {
    const upload = uploads(world).get(id as number)
    return upload?.ownerId === ownerId ? [upload.about] : []
  })
  return found.length && found.length === wanted.length ? found : null
}

const MOST_STICKERS = 300

const stickers = worldPart('stickers', () => ({ nextId: 1, byOwner: new Map<number, ChatSticker[]>() }))

/** The newest first */
export const stickersOf = (world: World, userId: number): readonly ChatSticker[] =>
  stickers(world).byOwner.get(userId) ?? []

export function keepSticker(
  world: World,
  userId: number,
  object: ChatSticker['object'],
): ChatSticker | string {
  const own = stickersOf(world, userId)
  const known = own.find((sticker) => sticker.object?.objectName === object?.objectName)
  if (known) return known
  if (own.length >= MOST_STICKERS) return 'sticker-limit-reached'
  const sticker = { id: stickers(world).nextId++, object }
  stickers(world).byOwner.set(userId, [sticker, ...own])
  return sticker
}

export const dropSticker = (world: World, userId: number, id: number) =>
  void stickers(world).byOwner.set(
    userId,
    stickersOf(world, userId).filter((sticker) => sticker.id !== id),
  )
