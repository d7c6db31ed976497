import { readSaved, removeSaved, saveForRunner } from '../runner-storage'
import { randomUuidV4 } from '../random-uuid'

/**
 * Sends a message by whose id the service knows it again. The same content keeps its id, also over a reload, until it
 * has been accepted: a second try, after an answer that never came, is the same message.
 */
export async function withRequestId<Answer>(
  content: readonly unknown[],
  /** Answers nothing, or throws, where it wasn't accepted */
  send: (clientRequestId: string) => Promise<Answer>,
): Promise<Answer> {
  const name = `one-id:${JSON.stringify(content)}`
  const id = (readSaved(name) as string | undefined) ?? randomUuidV4()
  saveForRunner(name, id)
  const answer = await send(id)
  if (answer) removeSaved(name)
  return answer
}
