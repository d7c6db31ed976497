import { readonly, ref } from 'vue'
import { onAccountChange } from '@/lib/session'
import { toast } from '@/lib/toast'

/** One voice note at a time, whichever conversation it is in */

const playing = ref<string | null>(null)
/** The key of what is heard */
export const playingVoice = readonly(playing)

let player: HTMLAudioElement | null = null

export function stopVoicePlayback() {
  playing.value = null
  player?.pause()
  player = null
}
onAccountChange(stopVoicePlayback)

/** A second press on the same one stops it. */
export function toggleVoicePlayback(key: string, address: string) {
  const wasPlaying = playing.value === key
  stopVoicePlayback()
  if (wasPlaying || !address) return
  const own = (player = new Audio(address))
  playing.value = key
  const end = () => {
    if (player === own) stopVoicePlayback()
  }
  const fail = () => {
    if (player !== own) return
    stopVoicePlayback()
    toast.error('语音播放失败')
  }
  own.addEventListener('ended', end)
  own.addEventListener('error', fail)
  own.play().catch(fail)
}
