import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import type { ChatAiQuestion } from '@/lib/api/talk'
import { toast } from '@/lib/toast'
import { coachMentionQuestion } from '../coach-mention'
import { answerPreviewText } from '../message-texts'
import type { OutgoingFile, OutgoingMessage } from '../sending/outgoing'
import type { TalkKind } from './actions'
import { joinTexts, useDraft } from './draft'
import { useLinkedReference } from './useLinkedReference'

const LONGEST_TEXT: Record<TalkKind, number> = { team: 2000, dm: 1000 }
const LONGEST_QUESTION = 300

export interface AttachedFile extends OutgoingFile {
  id: number
  url: string
}

/** An answer of the coach to which the runner asks a follow-up question */
export interface FollowUpTarget {
  id: number
  ai?: ChatAiQuestion | null
}

/** What is being written in one conversation, and the message that it becomes */
export function useComposing(side: TalkKind, talkId: number) {
  const talk = `${side}:${talkId}`
  const text = useDraft(() => `talk.${talk}`)
  const linked = useLinkedReference(talk)
  const { reference, link } = linked

  // ---- Pictures and videos ----

  const attached = shallowRef<readonly AttachedFile[]>([])
  let nextId = 1
  const attach = (files: readonly OutgoingFile[]) => {
    const more = files.map((file) => ({ ...file, id: nextId++, url: URL.createObjectURL(file.file) }))
    attached.value = [...attached.value, ...more]
  }
  function detach(those: readonly AttachedFile[]) {
    attached.value = attached.value.filter((one) => !those.includes(one))
    for (const { url } of those) URL.revokeObjectURL(url)
  }
  onScopeDispose(() => detach(attached.value))
  // Unlike the text, they would be lost with the page.
  useEventListener(
    () => (attached.value.length ? window : null),
    'beforeunload',
    (event) => event.preventDefault(),
  )

  // ---- Whom it is for ----

  const asksCoach = ref(false)
  const askedAgain = shallowRef<FollowUpTarget | null>(null)
  const isQuestion = computed(() => asksCoach.value || askedAgain.value !== null)
  function leaveCoach() {
    asksCoach.value = false
    askedAgain.value = null
  }
  /** The ids of the people chosen from the mention list, by name */
  const mentioned = new Map<string, number>()

  const longest = computed(() => (isQuestion.value ? LONGEST_QUESTION : LONGEST_TEXT[side]))
  const canSend = computed(() => {
    const { length } = text.value
    if (length > longest.value) return false
    return (
      text.value.trim() !== '' ||
      (!isQuestion.value && (attached.value.length > 0 || reference.value !== null))
    )
  })

  function questionNow(): string | null {
    const words = text.value.trim()
    return isQuestion.value ? words : coachMentionQuestion(words)
  }
  function ask(question: string): OutgoingMessage | null {
    if (!question) toast.message('请在 @Orv教练 后输入问题')
    else if (question.length > LONGEST_QUESTION) toast.error('提问最多 300 字')
    else {
      const followUpOf = askedAgain.value?.id
      const followUpPreview = askedAgain.value && answerPreviewText(askedAgain.value.ai?.answer)
      return {
        kind: 'AI',
        fields: { question, followUpOf },
        shown: { ai: { question, status: 'PENDING', followUpOf, followUpPreview } },
      }
    }
    return null
  }
  function write(): OutgoingMessage {
    const { kind, id } = reference.value ?? {}
    const mentionUserIds = [...mentioned].flatMap(([name, id]) => (text.value.includes(`@${name}`) ? id : []))
    return {
      kind: 'TEXT',
      fields: {
        body: text.value.trim(),
        ...(reference.value && { reference: { kind, id } }),
        ...(mentionUserIds.length && { mentionUserIds }),
      },
      files: attached.value.map(({ file, mediaType }) => ({ file, mediaType })),
      shown: reference.value ? { reference: reference.value } : {},
    }
  }

  return {
    text,
    longest,
    canSend,
    ...linked,
    attached,
    attach,
    detach,
    asksCoach,
    askedAgain,
    isQuestion,
    leaveCoach,
    mention: (name: string, userId: number) => void mentioned.set(name, userId),
    /** Null if the question is missing or too long; the runner has then been told. */
    compose(): OutgoingMessage | null {
      const question = questionNow()
      return question === null ? write() : ask(question)
    },
    /** Removes what is being sent. A question to the coach is sent without pictures and references, so they stay. */
    letGo({ kind }: OutgoingMessage) {
      text.value = ''
      leaveCoach()
      if (kind === 'AI') return
      mentioned.clear()
      link(null)
      detach(attached.value)
    },
    /** Puts the text of an unsent message back into the composer, above what was written since. */
    restore({ fields: { body, question } }: Pick<OutgoingMessage, 'fields'>) {
      text.value = joinTexts(String(body ?? question ?? ''), text.value)
    },
  }
}
export type Composing = ReturnType<typeof useComposing>
