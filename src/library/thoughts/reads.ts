import { computed } from 'vue'
import { thoughtApi, thoughtsKey, type ThoughtScope } from '@/lib/api/thoughts'
import { usePages, useRead } from '@/lib/requests/read'
import type { LibraryShareTarget } from './share'

/** Reads thoughts. All keys begin with `thoughtsKey`, so that one `invalidate` is enough after a change. */

export const useThought = (id: number) =>
  useRead([...thoughtsKey, 'one', id], () => thoughtApi.detail(id), { mayBeNone: true })

/** How requests name a book: an uploaded one by its id, one of the library by its title */
export const bookRefOf = ({
  source,
  uploadId,
  title,
}: Pick<LibraryShareTarget, 'source' | 'uploadId' | 'title'>) =>
  source === 'UPLOAD' && uploadId ? { uploadId } : { title }

/** The thoughts on a book, as far as the runner may see them; without recommendations */
export function useBookThoughts(book: () => { title: string } | { uploadId: number }) {
  const { data, isFetchedAfterMount } = useRead(
    () => [...thoughtsKey, 'book', book()],
    () => thoughtApi.forBook(book()),
    { mayBeNone: true, when: () => Object.values(book()).every(Boolean) },
  )
  return {
    thoughts: computed(() => (data.value?.thoughts ?? []).filter(({ recommend }) => !recommend)),
    teammatesReading: computed(() => data.value?.teammatesReading ?? 0),
    isFetchedAfterMount,
  }
}

export const useArena = () => useRead([...thoughtsKey, 'arena'], thoughtApi.arena)

export const useThoughtFeed = (scope: ThoughtScope, topicKey: string | null) =>
  usePages([...thoughtsKey, 'feed', scope, topicKey], async (before) => {
    const answer = await thoughtApi.feed(scope, before, topicKey)
    return { ...answer, data: { entries: answer.data?.items ?? [], next: answer.data?.nextBefore ?? null } }
  })
