import { computed, watch, type Ref } from 'vue'
import { toast } from '@/lib/toast'
import { useVoiceInput, type Transcriber } from './useVoiceInput'
import { appendTranscript } from './voice-text'

/** Speaking to the line on which the runner writes: what was said stands behind what was typed. */
export function useSpeaking(
  text: Ref<string>,
  /** Without one nobody can speak here. */
  transcriber: () => Transcriber | undefined,
  focus: () => unknown,
) {
  const voice = useVoiceInput({
    transcribe: (said, fileName) => transcriber()!.transcribe(said, fileName),
    mayListen: () => transcriber()!.mayListen(),
    onText(said) {
      text.value = appendTranscript(text.value, said).value
      void focus()
    },
    onError: (message) => toast.error(message, { id: 'voice' }),
  })
  const isSpeaking = computed(() => voice.state.value !== 'idle')
  const canSpeak = computed(() => transcriber() !== undefined && voice.supported)
  // Who types while the permission is still being asked doesn't want to speak any more.
  watch(text, () => !isSpeaking.value && voice.cancel())

  return {
    ...voice,
    isSpeaking,
    canSpeak,
    speak() {
      if (isSpeaking.value) voice.stop()
      else void (canSpeak.value ? voice.start() : focus())
    },
  }
}
