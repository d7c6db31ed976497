/*
 * Keeps the pictures that runners attach to their chats, separately for each world. Attaching
 * stores the bytes but hands back only the description. Looking up and discarding both need the
 * conversation that a picture belongs to, so an id from another conversation finds and deletes
 * nothing.
 */
import type { ChatAttachment } from '../../../src/lib/api/coach.ts'
import { worldPart, type World } from '../../world.ts'
import type { Conversation } from '../conversation.ts'

/** A picture that a runner shows the coach */
interface Picture {
  conversationId: number
  about: ChatAttachment
  bytes: ArrayBuffer
}

const pictures = worldPart('coach-pictures', () => ({ nextId: 1, all: new Map<number, Picture>() }))

export async function attachPicture(
  world: World,
  conversation: Conversation,
  file: Blob,
): Promise<ChatAttachment> {
  const known = pictures(world)
  const fileName = file instanceof File ? file.name : null
  const about = { id: known.nextId++, contentType: file.type, fileName, sizeBytes: file.size }
  // The id was taken before this wait, so uploads that overlap get different ids. A picture can be
  // found only once its bytes are read.
  known.all.set(about.id, { conversationId: conversation.id, about, bytes: await file.arrayBuffer() })
  return about
}

export function attachedPicture(world: World, conversation: Conversation, id: number): Picture | undefined {
  const picture = pictures(world).all.get(id)
  return picture?.conversationId === conversation.id ? picture : undefined
}

export function discardPicture(world: World, conversation: Conversation, id: number) {
  if (attachedPicture(world, conversation, id)) pictures(world).all.delete(id)
}
