/*
 * Derives the coach's mood and the short note beside him from a first greeting and from answers
 * that end while his panel is closed. Timers take the notes away, and opening or closing the panel
 * clears everything at once.
 */
import { useTimeoutFn } from '@vueuse/core'
import { computed, ref, watch } from 'vue'
import { readStored, writeStored } from '@/lib/storage'
import type { useAiFloatingStore } from './store'

const HELLO_KEY = 'klvr.ai-pipo.hello.v1'
const HELLO_MS = 7000
const SPEECH_MS = 6000

/** The coach's mood and notes while his panel is closed */
export function useMoodAndSpeech(store: ReturnType<typeof useAiFloatingStore>, isAnswering: () => boolean) {
  // The greeting also depends on what the write returns: with a falsy result he stays silent.
  const saysHello = ref(readStored(HELLO_KEY) === null && writeStored(HELLO_KEY, '1'))
  useTimeoutFn(() => (saysHello.value = false), HELLO_MS)

  /** An answer has ended since the panel was closed. */
  const hasAnswered = ref(false)
  const saysSo = ref(false)
  // Only the note ends with this timer; `hasAnswered` keeps his mood at 'talk' until the panel is
  // opened or closed.
  const speech = useTimeoutFn(() => (saysSo.value = false), SPEECH_MS, { immediate: false })
  watch(isAnswering, (is) => {
    if (is || !store.collapsed || store.chatId === null) return
    hasAnswered.value = true
    saysSo.value = true
    speech.start()
  })
  watch(
    () => store.collapsed,
    () => {
      saysHello.value = false
      hasAnswered.value = false
      saysSo.value = false
    },
  )

  return {
    hasAnswered,
    mood: computed(() => {
      if (isAnswering()) return 'think'
      return hasAnswered.value || saysHello.value ? 'talk' : 'idle'
    }),
    speech: computed(() => {
      if (saysSo.value) return '回答好了'
      return saysHello.value ? '有问题点我' : ''
    }),
  }
}
