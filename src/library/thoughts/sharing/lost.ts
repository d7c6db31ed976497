/*
 * Looks in the feed for a thought whose sending got no answer. If it is there, the caller can take
 * it as the answer, or remove it before sending again; if not, the result is undefined.
 */
import { thoughtApi, type LibraryThought, type ThoughtCreateBody } from '@/lib/api/thoughts'
import { useConfirmDialog } from '@/lib/confirm'
import { RefusedError, unwrapEnvelope } from '@/lib/requests/envelope'

/**
 * Ten minutes; an older thought with the same words doesn't count as the lost one.
 */
const RECENTLY_MS = 600_000

/** A thought that was sent and never answered may be there: the newest of the runner's own tell. */
export async function findLostThought(
  [sent]: readonly [ThoughtCreateBody],
  isNew: (one: LibraryThought) => boolean,
) {
  const answer = unwrapEnvelope(await thoughtApi.feed(sent.isPublic ? 'public' : 'all'))
  // A field missing from the feed must equal the null that was sent, hence `?? null`.
  const found = answer.data?.items.find(
    (one) =>
      isNew(one) &&
      one.mine &&
      one.anchor === sent.anchor &&
      (one.topicKey ? one.topicKey === sent.topicKey : one.bookTitle === sent.title) &&
      (one.chapter ?? null) === sent.chapter &&
      (one.body ?? null) === sent.body &&
      (one.quote ?? null) === sent.quote &&
      Date.now() - Date.parse(one.createdAt) < RECENTLY_MS,
  )
  return found && { answer: { ...answer, data: found }, remove: () => takeBack(found) }
}

/** What others have said to it goes with it. */
async function takeBack({ id, commentCount }: LibraryThought) {
  const isSure =
    !commentCount ||
    (await useConfirmDialog().confirm({
      title: '重新发出？',
      description: `刚才那条其实已经发出，有 ${commentCount} 条评论；重新发出会连评论一起删掉。`,
      confirmText: '重新发出',
      cancelText: '先不发',
      variant: 'destructive',
    }))
  // Throwing stops before the removal, so the thought and its comments stay.
  if (!isSure) throw new RefusedError('thought-kept')
  return thoughtApi.remove(id)
}
