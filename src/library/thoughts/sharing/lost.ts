import { thoughtApi, type ThoughtCreateBody } from '@/lib/api/thoughts'
import { unwrapEnvelope } from '@/lib/requests/envelope'

const RECENTLY_MS = 600_000

/** A thought that was sent and never answered may be there: the newest of the runner's own tell. */
export async function findLostThought([sent]: readonly [ThoughtCreateBody]) {
  const answer = unwrapEnvelope(await thoughtApi.feed(sent.isPublic ? 'public' : 'all'))
  const found = answer.data?.items.find(
    ({ mine, anchor, bookTitle, chapter, topicKey, body, quote, createdAt }) =>
      mine &&
      anchor === sent.anchor &&
      (topicKey ? topicKey === sent.topicKey : bookTitle === sent.title) &&
      (chapter ?? null) === sent.chapter &&
      (body ?? null) === sent.body &&
      (quote ?? null) === sent.quote &&
      Date.now() - Date.parse(createdAt) < RECENTLY_MS,
  )
  return found ? { ...answer, data: found } : null
}
