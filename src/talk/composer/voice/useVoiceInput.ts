import { useEventListener } from '@vueuse/core'
import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import { useFloatingLayer } from '@/ui'
import { openMeter } from './meter'
import { canRecordVoice, VOICE_MAX_MS, voiceFileName, VoiceRecorder, type VoiceRecording } from './recorder'

export type VoiceState = 'idle' | 'recording' | 'transcribing'

const VOICE_ERROR_TEXTS: ErrorTexts = {
  'ai-consent-required': '要先同意「AI 数据处理」，语音才能交给模型转成字',
  'transcribe-failed': '这段没转出来，再说一次，或者直接打字',
  'transcribe-empty': '没听到说话，靠近一点再说一次',
  'voice-too-long': '这段太长了，一次说 60 秒以内',
}

/** Turns speech into text */
export interface Transcriber {
  /** Throws if the recording can't be turned into text. */
  transcribe: (voice: Blob, fileName: string) => Promise<string>
  /** Makes sure that the runner consents, before the recording; false if they don't */
  mayListen: () => Promise<boolean>
}

const TICK_MS = 120
const SILENT: readonly number[] = Array.from({ length: 12 }, () => 0)

/** Speaking instead of typing: up to a minute becomes text, which the runner sends like any other. */
export function useVoiceInput({
  transcribe,
  mayListen,
  onText,
  onError,
}: Transcriber & {
  onText: (text: string) => void
  onError: (message: string) => void
}) {
  const state = ref<VoiceState>('idle')
  const elapsedMs = ref(0)
  /** Volumes from 0 to 1, the newest last */
  const levels = shallowRef(SILENT)
  const supported = canRecordVoice()

  /** Set from the press on the microphone until the recording ends, also while the runner is asked for permission */
  const recorder = shallowRef<VoiceRecorder | null>(null)

  async function start() {
    if (state.value !== 'idle' || recorder.value) return
    if (!supported) return onError('当前浏览器不支持录音，请换浏览器或用 App')
    const own = new VoiceRecorder((recording) => void finish(own, recording))
    const isWanted = () => recorder.value === own
    recorder.value = own
    try {
      // Asked first, so that nobody speaks for a minute only to learn that the recording can't be used
      if (!(await mayListen())) {
        if (isWanted()) recorder.value = null
      } else if (isWanted()) {
        await own.start()
        if (isWanted()) state.value = 'recording'
      }
    } catch {
      if (!isWanted()) return
      recorder.value = null
      onError('无麦克风权限，请在系统设置中允许后重试')
    }
  }

  watch(
    state,
    (now, _before, onCleanup) => {
      const stream = recorder.value?.mediaStream
      if (now !== 'recording' || !stream) return
      elapsedMs.value = 0
      const meter = openMeter(stream)
      const ticks = setInterval(() => {
        elapsedMs.value = recorder.value?.elapsedMs ?? 0
        if (meter) levels.value = [...levels.value.slice(1), meter.read()]
      }, TICK_MS)
      onCleanup(() => {
        clearInterval(ticks)
        meter?.close()
        levels.value = SILENT
      })
    },
    { flush: 'sync' },
  )

  let isLeft = false
  async function finish(own: VoiceRecorder, recording: VoiceRecording | null) {
    if (recorder.value !== own) return
    recorder.value = null
    if (!recording) {
      state.value = 'idle'
      return onError('说话时间太短')
    }
    state.value = 'transcribing'
    const { blob, mimeType } = recording
    try {
      const text = await transcribe(blob, voiceFileName(mimeType))
      if (!isLeft) onText(text)
    } catch (failure) {
      const text = resolveErrorText(failure, '语音识别失败，请重试或改用打字', VOICE_ERROR_TEXTS)
      if (!isLeft) onError(text)
    }
    state.value = 'idle'
  }

  const stop = () => void recorder.value?.stop()

  /** Cancels the recording, but not a transcription that has begun. */
  function cancel() {
    recorder.value?.cancel()
    recorder.value = null
    if (state.value === 'recording') state.value = 'idle'
  }

  // Cancels when the runner goes back, opens another page or hides the view.
  useFloatingLayer(() => recorder.value !== null, { onBack: cancel })
  // When the page is hidden, for instance on a locked phone, the recording stops, and what was said so far is used.
  useEventListener(document, 'visibilitychange', () => {
    if (document.hidden && state.value === 'recording') stop()
  })
  onScopeDispose(() => {
    isLeft = true
    cancel()
  })

  return { state, elapsedMs, levels, supported, maxMs: VOICE_MAX_MS, start, stop, cancel }
}
