/*
 * Keeps the draft of one conversation and turns it into an OutgoingMessage. Edits go through
 * `change`, and the computed values derive from the draft whether it can be sent and to whom.
 * `compose` only reads the draft and picks between a question to the coach and an ordinary
 * message; `letGo` then clears what was sent, so it has to come after `compose`.
 */
import { computed, onScopeDispose, watch } from 'vue'
import { useIsShown } from '@/lib/shown'
import { toast } from '@/lib/toast'
import { coachMentionQuestion } from '../coach-mention'
import { draftIn, leaveDraft } from '../sending/drafts'
import { queueFiles, removeFiles, type OutgoingFile, type QueuedFile } from '../sending/files'
import { EMPTY_DRAFT, withoutQuestion, type MessageDraft } from '../sending/message-draft'
import type { OutgoingMessage } from '../sending/outgoing'
import type { TalkKind } from './actions'

const LONGEST_TEXT: Record<TalkKind, number> = { team: 2000, dm: 1000 }
const LONGEST_QUESTION = 300

/** What is being written in one conversation, and the message that it becomes */
export function useComposing(side: TalkKind, talkId: number) {
  const draft = draftIn(side, talkId)
  const change = (part: Partial<MessageDraft>) => {
    // A new object each time, so EMPTY_DRAFT, which `letGo` may have put here, isn't modified.
    draft.value = { ...draft.value, ...part }
  }
  const text = computed({ get: () => draft.value.text, set: (typed) => change({ text: typed }) })

  const leave = () => leaveDraft(side, talkId)
  // Hiding the conversation leaves the draft at once, and disposing of the scope does so too. Both
  // can happen in turn, so leaveDraft may run twice for the same conversation.
  watch(useIsShown(), (isShown) => isShown || leave(), { flush: 'sync' })
  onScopeDispose(leave)

  const isForCoach = computed(() => draft.value.isQuestion || coachMentionQuestion(text.value) !== null)
  const longest = computed(() => (draft.value.isQuestion ? LONGEST_QUESTION : LONGEST_TEXT[side]))
  const canSend = computed(() => {
    const { isQuestion, files, reference } = draft.value
    if (text.value.length > longest.value) return false
    // Spaces alone don't count as text. Files or a reference are enough for an ordinary message,
    // but a question needs words.
    return text.value.trim() !== '' || (!isQuestion && (files.length > 0 || reference !== null))
  })

  // The length is checked again because a question typed after a mention of the coach passes
  // `canSend` under the limit for messages, 2000 characters in a team, not 300.
  function ask(question: string, followedAnswer: string): OutgoingMessage | null {
    if (!question) toast.message('请在 @Orv教练 后输入问题')
    else if (question.length > LONGEST_QUESTION) toast.error('提问最多 300 字')
    else {
      const { followUp } = draft.value
      const [followUpOf, followUpPreview] = followUp ? [followUp.id, followedAnswer] : []
      return {
        kind: 'AI',
        fields: { question, followUpOf },
        shown: { ai: { question, status: 'PENDING', followUpOf, followUpPreview } },
        draft: { text: question, isQuestion: true, followUp },
      }
    }
    return null
  }
  function write(): OutgoingMessage {
    const { reference, files, mentions } = draft.value
    const { kind, id } = reference ?? {}
    // Only people whose name still stands after an at sign in the text are mentioned; one chosen
    // and then erased is dropped.
    const mentionUserIds = Object.entries(mentions).flatMap(([name, userId]) =>
      text.value.includes(`@${name}`) ? userId : [],
    )
    return {
      kind: side === 'dm' && files.length ? 'MEDIA' : 'TEXT',
      fields: {
        body: text.value.trim(),
        ...(reference && { reference: { kind, id } }),
        ...(mentionUserIds.length && { mentionUserIds }),
      },
      files,
      shown: reference ? { reference } : {},
      draft: { text: text.value, mentions, reference },
    }
  }

  return {
    draft,
    change,
    text,
    isForCoach,
    longest,
    canSend,
    attach: (picked: readonly OutgoingFile[]) =>
      change({ files: [...draft.value.files, ...queueFiles(picked)] }),
    detach(file: QueuedFile) {
      removeFiles([file])
      change({ files: draft.value.files.filter(({ id }) => id !== file.id) })
    },
    askCoach: () => change({ ...withoutQuestion(draft.value), isQuestion: true }),
    leaveCoach: () => change(withoutQuestion(draft.value)),
    /** Null if the question is missing or too long; the runner has then been told. */
    compose(followedAnswer: string): OutgoingMessage | null {
      const words = text.value.trim()
      const question = draft.value.isQuestion ? words : coachMentionQuestion(words)
      // Null means that the coach isn't addressed. An empty string is a question without words,
      // which `ask` refuses.
      return question === null ? write() : ask(question, followedAnswer)
    },
    /** Removes what was sent. A question to the coach is sent without files and references, so they stay. */
    letGo({ kind }: OutgoingMessage) {
      const { reference, offered, files } = draft.value
      draft.value = kind === 'AI' ? { ...EMPTY_DRAFT, reference, offered, files } : EMPTY_DRAFT
    },
  }
}
export type Composing = ReturnType<typeof useComposing>
