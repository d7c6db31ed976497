/*
 * Keeps each person's saved stickers and picks the sticker for a new message. Saving and dropping
 * put a new array into the map, so a list that was read earlier stays as it was. Failures come
 * back as a string with an error code, which callers must tell apart from a sticker.
 */
import type { ChatSticker } from '../../src/lib/api/talk.ts'
import { worldPart, type World } from '../world.ts'

/** Each person's saved stickers, and the sticker in a new message */

const MAX_STICKERS = 300

const stickers = worldPart('stickers', () => ({ nextId: 1, byOwner: new Map<number, ChatSticker[]>() }))

/** The newest first */
export const stickersOf = (world: World, userId: number): readonly ChatSticker[] =>
  stickers(world).byOwner.get(userId) ?? []

export function saveSticker(
  world: World,
  userId: number,
  object: ChatSticker['object'],
): ChatSticker | string {
  const own = stickersOf(world, userId)
  // Comes before the limit, so saving a known sticker again still works with a full list.
  const known = own.find((sticker) => sticker.object?.objectName === object?.objectName)
  if (known) return known
  if (own.length >= MAX_STICKERS) return 'sticker-limit-reached'
  const sticker = { id: stickers(world).nextId++, object }
  stickers(world).byOwner.set(userId, [sticker, ...own])
  return sticker
}

export const dropSticker = (world: World, userId: number, id: number) =>
  void stickers(world).byOwner.set(
    userId,
    stickersOf(world, userId).filter((sticker) => sticker.id !== id),
  )

/**
 * One folder and one file name: `cats/hello.png` matches, `cats/big/hello.png` doesn't.
 */
const STICKER_PATH = /^[a-z0-9_-]{1,40}\/[\w.-]{1,80}\.(?:png|gif|webp|jpe?g)$/

export function stickerForMessage(
  world: World,
  userId: number,
  { builtinSticker: builtin, stickerId }: { builtinSticker?: unknown; stickerId?: unknown },
): { sticker: ChatSticker } | string {
  // The pattern alone would accept `a/b..png`. A refused path falls through to `stickerId`.
  if (typeof builtin === 'string' && STICKER_PATH.test(builtin) && !builtin.includes('..'))
    return { sticker: { builtin } }
  const sticker = stickersOf(world, userId).find(({ id }) => id === stickerId)
  return sticker ? { sticker } : 'sticker-not-found'
}
