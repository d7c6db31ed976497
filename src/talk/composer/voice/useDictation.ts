import { computed, watch, type Ref } from 'vue'
import { toast } from '@/lib/toast'
import { useVoiceInput, type Transcriber } from './useVoiceInput'
import { appendTranscript } from './voice-text'

/** Lets the runner speak instead of typing: the transcript is added to the composer's text. */
export function useDictation(
  text: Ref<string>,
  /** Undefined if this composer has no voice input */
  transcriber: () => Transcriber | undefined,
  focus: () => unknown,
) {
  const voice = useVoiceInput({
    transcribe: (recording, fileName) => transcriber()!.transcribe(recording, fileName),
    mayListen: () => transcriber()!.mayListen(),
    onText(spoken) {
      text.value = appendTranscript(text.value, spoken).value
      void focus()
    },
    onError: (message) => toast.error(message, { id: 'voice' }),
  })
  const isSpeaking = computed(() => voice.state.value !== 'idle')
  const canSpeak = computed(() => transcriber() !== undefined && voice.supported)
  // A runner who types before the recording has begun no longer wants to speak.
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
