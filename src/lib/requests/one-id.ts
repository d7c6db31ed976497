import { dropKept, keep, readKept } from '../kept'
import { randomUuidV4 } from '../random-uuid'

/**
 * Sends a message by whose id the service knows it again. The same content keeps its id, also over a reload, until it
 * has been accepted: a second try, after an answer that never came, is the same message.
 */
export async function underOneId<Answer>(
  content: readonly unknown[],
  /** Answers nothing, or throws, where it wasn't accepted */
  send: (clientRequestId: string) => Promise<Answer>,
): Promise<Answer> {
  const name = `one-id:${JSON.stringify(content)}`
  const id = (readKept(name) as string | undefined) ?? randomUuidV4()
  keep(name, id)
  const answer = await send(id)
  if (answer) dropKept(name)
  return answer
}
