/*
 * Reads the newest thoughts and finds in them one that was just sent. `known` gives the items that
 * the shared read has already loaded, while `findSent` asks the server again.
 */
import { thoughtApi, thoughtsKey, type LibraryThought, type ThoughtCreateBody } from '@/lib/api/thoughts'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { useRead } from '@/lib/requests/read'

const readNewest = (isPublic = false) => thoughtApi.feed(isPublic ? 'public' : 'all')

/** `known` and `findSent`, which `useWrite` needs for a new thought */
export function useSentThoughtLookup(isPublic: () => boolean = () => false) {
  const { data } = useRead(
    () => [...thoughtsKey, 'newest', isPublic()],
    () => readNewest(isPublic()),
    { mayBeNone: true },
  )
  return {
    known: () => data.value?.items,
    async findSent([sent]: readonly [ThoughtCreateBody], isNew: (one: LibraryThought) => boolean) {
      // Reads the feed afresh, since the cached `data` may date from before the thought was sent.
      const answer = unwrapEnvelope(await readNewest(sent.isPublic))
      // The feed may leave out fields that the sent body holds as null, so `?? null` makes both
      // sides comparable.
      const found = answer.data?.items.find(
        (one) =>
          isNew(one) &&
          one.mine &&
          one.anchor === sent.anchor &&
          (one.topicKey ?? one.uploadId ?? one.bookTitle) ===
            (sent.topicKey ?? sent.uploadId ?? sent.title) &&
          (one.chapter ?? null) === sent.chapter &&
          (one.body ?? null) === sent.body &&
          (one.quote ?? null) === sent.quote,
      )
      // Keeps the envelope but replaces the list with the one thought; undefined if none matches.
      return found && { ...answer, data: found }
    },
  }
}
