import { ref, watch, type Ref } from 'vue'
import type { ChatAiQuestion } from '@/lib/api/talk'
import { useShown } from '@/lib/shown'
import { answerPreviewText } from '../message-texts'
import { isCoachAnswerReady } from '../rules'

interface Said {
  id: number
  ai?: ChatAiQuestion | null
}
interface Log<M extends Said> {
  data: Readonly<Ref<{ messages: readonly M[] } | undefined>>
  /** When it was last read, in milliseconds */
  dataUpdatedAt: Readonly<Ref<number>>
}

/** More at once are counted, not read out. */
const MOST = 3
/** Only after a pause are the same words heard once more. */
const PAUSE_MS = 100

/** For whoever listens to the screen: what others say while the talk is open, and what the coach answers in it. */
export function useSpokenNews<M extends Said>(
  { data, dataUpdatedAt }: Log<M>,
  /** Who said what, in a few words; empty where nobody needs to be told */
  tell: (message: M) => string,
) {
  const spoken = ref('')
  /** The messages of the last look, and whether the coach had answered them; null until the open talk was read */
  let known: ReadonlyMap<number, boolean> | null = null
  watch(useShown(), () => {
    known = null
  })
  watch(dataUpdatedAt, () => {
    const before = known
    const messages = data.value?.messages ?? []
    known = new Map(messages.map(({ id, ai }) => [id, isCoachAnswerReady(ai)]))
    if (!before) return
    // Older ones may have been put above them.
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
      spoken.value = lines.length > MOST ? `${lines.length} 条新消息` : lines.join('\n')
    }, PAUSE_MS)
  })
  return spoken
}
