/*
 * Starts a conversation about a chapter and remembers the reader's position, so that the book can
 * be opened there again. Both begin and come store a position together with the id of its
 * conversation, and wayBack shows it only while that conversation is the current one. goBack uses
 * the position up.
 */
import { computed, shallowRef } from 'vue'
import type { NewConversationSource } from '@/lib/api/coach'
import type { BookPosition } from '@/lib/navigation'
import { toast } from '@/lib/toast'
import { openBook } from '@/library/open'
import { bookKeyOf } from '@/library/book-key'
import { newChat, newChatWithSources } from '../conversation/conversations'
import type { AiChat } from '../conversation/useAiChat'

/**
 * An upload is named by its id, a library book by a key made from its title, which has to be
 * awaited.
 */
const sourceAt = async ({ source, chapter: chapterIndex }: BookPosition): Promise<NewConversationSource> => ({
  ...(source.kind === 'upload'
    ? { sourceKind: 'UPLOAD', uploadId: source.id }
    : { sourceKind: 'LIBRARY', bookKey: await bookKeyOf(source.title) }),
  chapterIndex,
  enabled: true,
})

/** Leads a runner who came from a book back to their position in it. */
export function useReturnToBook({ id: chatId, carried, carry, sendOrQueue }: AiChat) {
  // Holds one position at a time: a later begin or come replaces it. It is always replaced whole,
  // so a shallow ref is enough.
  const origin = shallowRef<{ chatId: number; position: BookPosition; words: string } | null>(null)
  const wayBack = computed(() => (origin.value?.chatId === chatId.value ? origin.value : null))

  /** Begins a conversation about the chapter. */
  async function begin(position: BookPosition, question?: string) {
    const { source, chapter, label } = position
    // If no conversation with the source can be made, a question still gets a plain one. Without a
    // question, the current conversation and the stored position stay as they were.
    const id = (await newChatWithSources([await sourceAt(position)])) ?? (question ? await newChat() : null)
    if (id === null) return void toast.error('打开失败，请重试')
    chatId.value = id
    origin.value = { chatId: id, position, words: `从${label}过来` }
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
    /** Offers the way back in an existing conversation. */
    come: (id: number, position: BookPosition) => {
      origin.value = { chatId: id, position, words: `从${position.label}跳过来` }
    },
    goBack() {
      const { source, landing } = origin.value!.position
      // Needs a stored position, which is read before it is cleared; a second call without a new
      // one would throw.
      origin.value = null
      openBook(source, { landing })
    },
    /** The chapter of a library book that is sent along with the next question */
    chapter: computed(() => carried.value.find(({ kind }) => kind === 'chapter')),
  }
}
export type ReturnToBook = ReturnType<typeof useReturnToBook>
