/*
 * Takes the runner from a place in a book into a conversation and remembers the place for the way
 * back. `begin` makes a new conversation with the chapter as its source, switches to it and sends
 * the question, if any; `come` just notes the place for an existing conversation. Both fill
 * `left`, which `goBack` uses up.
 */
import { computed, shallowRef } from 'vue'
import type { NewConversationSource } from '@/lib/api/coach'
import type { BookPosition } from '@/lib/navigation'
import { toast } from '@/lib/toast'
import { openBook } from '@/library/open'
import { bookKeyOf } from '@/library/teammate-recommendations'
import { newChat, newChatWithSources } from '../conversation/conversations'
import type { AiChat } from '../conversation/useAiChat'

const sourceAt = async ({ source, chapter: chapterIndex }: BookPosition): Promise<NewConversationSource> => ({
  ...(source.kind === 'upload'
    ? { sourceKind: 'UPLOAD', uploadId: source.id }
    : { sourceKind: 'LIBRARY', bookKey: await bookKeyOf(source.title) }),
  chapterIndex,
  enabled: true,
})

/** Who comes out of a book with a question finds back to the same line. */
export function useFromBook({ id: chatId, carried, carry, sendOrQueue }: AiChat) {
  const left = shallowRef<{ chatId: number; place: BookPosition; words: string } | null>(null)
  // Hidden, not cleared, in another conversation, so it reappears when the runner returns to the
  // first.
  const wayBack = computed(() => (left.value?.chatId === chatId.value ? left.value : null))

  /** A conversation with the chapter before the coach */
  async function begin(place: BookPosition, question?: string) {
    const { source, chapter, label } = place
    // If the source can't be attached, a question still gets a plain conversation; without a
    // question there is nothing to open.
    const id = (await newChatWithSources([await sourceAt(place)])) ?? (question ? await newChat() : null)
    if (id === null) return void toast.error('打开失败，请重试')
    // Must come before `sendOrQueue`, which is given no id.
    chatId.value = id
    left.value = { chatId: id, place, words: `从${label}过来` }
    if (source.kind === 'library') {
      carry({
        chatId: id,
        kind: 'chapter',
        before: '关于：',
        label,
        dropLabel: `不带上${label}`,
        options: { quotedSource: { libraryTitle: source.title, libraryChapter: chapter } },
      })
    }
    if (question) await sendOrQueue(question)
  }

  return {
    wayBack,
    begin,
    /** Into a conversation that there was already */
    come: (id: number, place: BookPosition) => {
      left.value = { chatId: id, place, words: `从${place.label}跳过来` }
    },
    goBack() {
      // Call this only while `wayBack` has a value, since `left` must be set. The place is read
      // before it is cleared.
      const { source, landing } = left.value!.place
      left.value = null
      openBook(source, { landing })
    },
    /** What the next question is about */
    chapter: computed(() => carried.value.find(({ kind }) => kind === 'chapter')),
  }
}
export type FromBook = ReturnType<typeof useFromBook>
