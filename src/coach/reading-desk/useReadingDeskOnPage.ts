import { computed, ref, watch, type Ref } from 'vue'
import { useBackHandlerWhile } from '@/lib/host/layers'
import type { AiChat } from '../conversation/useAiChat'
import { useReadingDesk } from './useReadingDesk'
import { useReturnToBook } from './useReturnToBook'

/** The reading desk on the coach's page: beside the conversation, or in its place */
export function useReadingDeskOnPage(chat: AiChat, isWide: Ref<boolean>) {
  const desk = useReadingDesk(chat)
  const book = useReturnToBook(chat)
  const { sources, enabled } = desk

  /** What is shown beside the conversation */
  const tab = ref<'history' | 'desk'>('history')
  /** Whether the desk replaces the conversation; only on narrow screens */
  const isOpen = ref(false)
  useBackHandlerWhile(
    () => isOpen.value && !isWide.value,
    () => {
      isOpen.value = false
    },
  )
  watch(chat.id, (_now, before) => {
    // If adding sources has just created the conversation, the desk stays open.
    if (before !== null) isOpen.value = false
  })

  /** Whether the source picker is open; undefined until it was opened once */
  const isPicking = ref<boolean>()
  const pick = () => {
    isPicking.value = true
  }
  return {
    desk,
    book,
    tab,
    isOpen,
    isPicking,
    pick,
    showPicked() {
      if (sources.value.length) tab.value = 'desk'
    },
    /** The composer's menu item for adding sources */
    more: computed(() => ({
      label: '添加书源',
      hint: '馆藏 / 上传 / 划线',
      isOn: enabled.value.length > 0,
      add: pick,
    })),
    placeholder: computed(() => {
      if (book.chapter.value) return '问这一章…'
      return enabled.value.length ? `向已启用的 ${enabled.value.length} 份书源提问…` : undefined
    }),
  }
}
