import { readSaved, removeSaved, saveForRunner } from '../runner-storage'
import { randomUuidV4 } from '../random-uuid'

/**
 * Sends a message with an id by which the service recognises it. The same content keeps its id, across reloads too,
 * until it is accepted or the last attempt was a day ago, so that a retry after a lost answer isn't a second message.
 */
export async function withRequestId<Answer>(
  content: readonly unknown[],
  /** Returns something falsy, or throws, if the message wasn't accepted */
  send: (clientRequestId: string) => Promise<Answer>,
): Promise<Answer> {
  const name = `one-id:${JSON.stringify(content)}`
  const id = (readSaved(name) as string | undefined) ?? randomUuidV4()
  saveForRunner(name, id)
  const answer = await send(id)
  if (answer) removeSaved(name)
  return answer
}
