/*
 * Sends changes to a team's messages and puts the message that comes back into the cache, from
 * which the discussion is shown. Most writes are built by the write helper; answering a sign-up
 * has its own, since it must find out whether a lost answer arrived. Transcribing, submitting a
 * file and answering also pass through alone, which allows one of each kind at a time. Blocking a
 * person returns no message to cache, so it reloads the discussions instead.
 */
import { reactive } from 'vue'
import { moderationApi } from '@/lib/api/people'
import { discussionApi, type DiscussionMessage, type SignupResponse } from '@/lib/api/team-discussion'
import { unwrapEnvelope, type ApiEnvelope } from '@/lib/requests/envelope'
import { useWrite } from '@/lib/requests/write'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { DISCUSSION_ERROR_TEXTS as texts } from '../error-texts'
import { cacheMessage, reloadDiscussions } from '../reading'

type Work = 'transcribe' | 'kb' | 'signup'

/** Changes messages at the service; the discussion then shows the copies that the service returns. */
export function useMessageWrites(teamId: number) {
  // A null answer changes nothing in the cache and is passed on, so callers can test it for
  // success. The cache is up to date before the caller continues.
  const showAnswer = async (write: Promise<ApiEnvelope<DiscussionMessage> | null>) => {
    const answer = await write
    if (answer) await cacheMessage(answer.data)
    return answer
  }
  const write = <Input extends [] | unknown[]>(
    send: (id: number, ...input: Input) => Promise<ApiEnvelope<DiscussionMessage>>,
    failed: string,
    own: Record<string, string> = {},
  ) => {
    // The texts in own come last and so win over the shared ones for the same error.
    const writing = useWrite((id: number, ...input: Input) => send(id, ...input), {
      failed,
      texts: { ...texts, ...own },
      parallel: true,
      needsRecord: true,
    })
    return (id: number, ...input: Input) => showAnswer(writing.write(id, ...input))
  }
  const FAILED = '操作失败，稍后再试'
  // The shared text for this error speaks of pinning, which would be wrong for a deletion.
  const NOT_ALLOWED = { 'permission-denied': FAILED }

  const react = write(
    (id, emoji: string) => discussionApi.reactDiscussionMessage(teamId, id, emoji),
    '没点上',
  )
  const remove = write((id) => discussionApi.deleteDiscussionMessage(teamId, id), FAILED, NOT_ALLOWED)
  const pin = write(
    (id, isPinned: boolean) => discussionApi.pinDiscussionMessage(teamId, id, isPinned),
    '没弄好，稍后再试',
  )
  const responding = useWrite(
    (id: number, response: SignupResponse | null, group: number | null) =>
      discussionApi.respondSignup(teamId, id, response, group),
    {
      failed: '没报上，稍后再试',
      texts,
      needsRecord: true,
      // Another press would withdraw a response that has arrived.
      async findSent([id, response, group]) {
        // Reads the message again and compares it with what was asked. After GOING with group 5, a
        // record of GOING with group 3 gives false, and one with group 5 gives the answer as if
        // the write had returned it. A null group matches any group, and a missing response counts
        // as null, so that a withdrawal can be recognised.
        const answer = unwrapEnvelope(await discussionApi.getDiscussionMessage(teamId, id))
        const { mine = null, mineGroup } = answer.data.signup!
        return mine === response && (group === null || mineGroup === group) && answer
      },
    },
  )
  const transcribe = write(
    (id) => discussionApi.transcribeDiscussionVoice(teamId, id),
    '这段没转出来，稍后再试',
  )
  const submit = write(
    (id, attachmentId: number) => discussionApi.submitDiscussionFileToKb(teamId, id, attachmentId),
    '没交上，稍后再试',
  )

  /** For each kind of work, the one message that is being worked on */
  const busy = reactive<Record<Work, number | null>>({ transcribe: null, kb: null, signup: null })
  async function alone(work: Work, id: number, run: () => Promise<unknown>) {
    // A second call is dropped, not queued, even if it is for another message. Different kinds of
    // work don't hold each other up.
    if (busy[work] !== null) return
    busy[work] = id
    await run()
    busy[work] = null
  }

  const blocking = useWrite(moderationApi.blockUser, { failed: '屏蔽没有成功，请稍后再试' })

  return {
    isBusy: (work: Work, id: number) => busy[work] === id,
    react,
    remove,
    async pin({ id, pinnedAt }: DiscussionMessage) {
      // Asks for the opposite of the copy passed in: a message with pinnedAt is unpinned. The
      // notice appears only if the service answered.
      if (await pin(id, !pinnedAt)) toast.success(pinnedAt ? '已取消置顶' : '已置顶')
    },
    respond: (id: number, response: SignupResponse | null, group: number | null) =>
      alone('signup', id, async () => {
        const answer = await showAnswer(responding.write(id, response, group))
        // A sign-up that belongs to a team's train set also touches the training data, which is
        // therefore read anew. This isn't awaited, so the busy mark doesn't last longer for it.
        if (answer?.data.signup?.teamTrainSetId) void invalidateTraining()
      }),
    transcribe: (id: number) => alone('transcribe', id, () => transcribe(id)),
    submitToKb: (id: number, attachmentId: number) => alone('kb', id, () => submit(id, attachmentId)),
    async block(userId: number) {
      // Without a successful answer there is neither a notice nor a reload.
      if (!(await blocking.write(userId))) return
      toast.success('已屏蔽')
      await reloadDiscussions()
    },
  }
}
export type MessageWrites = ReturnType<typeof useMessageWrites>
