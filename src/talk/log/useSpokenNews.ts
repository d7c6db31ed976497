import { useTimeoutFn } from '@vueuse/core'
import { ref, watch, type Ref } from 'vue'
import type { ChatAiQuestion } from '@/lib/api/talk'
import { useIsShown } from '@/lib/shown'
import { answerPreviewText } from '../message-texts'
import { isCoachAnswerReady } from '../rules'

interface Said {
  id: number
  ai?: ChatAiQuestion | null
}
interface Log<M extends Said> {
  data: Readonly<Ref<{ messages: readonly M[] } | undefined>>
  /** When `data` was last updated, in milliseconds */
  dataUpdatedAt: Readonly<Ref<number>>
}

/** Of more new messages at once, only the number is read out. */
const MAX = 3
/** Without a pause, screen readers don't read the same text again. */
const PAUSE_MS = 100
/** After this time, the text is removed: its message may have been recalled. */
const KEPT_MS = 10_000

/** For screen readers: what others write while the conversation is open, and what the coach answers in it */
export function useSpokenNews<M extends Said>(
  { data, dataUpdatedAt }: Log<M>,
  /** The author and the message in a few words; empty if it needn't be read out */
  tell: (message: M) => string,
) {
  const spoken = ref('')
  const removal = useTimeoutFn(() => (spoken.value = ''), KEPT_MS, { immediate: false })
  /**
   * By id: the messages of the previous load, and whether the coach had answered them. Null until the conversation on
   * the screen has been loaded.
   */
  let known: ReadonlyMap<number, boolean> | null = null
  watch(useIsShown(), () => {
    known = null
  })
  watch(dataUpdatedAt, () => {
    const before = known
    const messages = data.value?.messages
    known = null
    if (!messages) return
    known = new Map(messages.map(({ id, ai }) => [id, isCoachAnswerReady(ai)]))
    if (!before) return
    // Messages before the first known one are older ones that were loaded, not news.
    const start = messages.findIndex(({ id }) => before.has(id))
    const lines = messages.slice(Math.max(0, start)).flatMap((message) => {
      const { id, ai } = message
      if (!before.has(id)) return tell(message) || []
      const isAnswered = isCoachAnswerReady(ai) && !before.get(id)
      return isAnswered ? `Orv教练：${answerPreviewText(ai?.answer)}` : []
    })
    if (!lines.length) return
    spoken.value = ''
    setTimeout(() => {
      spoken.value = lines.length > MAX ? `${lines.length} 条新消息` : lines.join('\n')
      removal.start()
    }, PAUSE_MS)
  })
  return spoken
}
