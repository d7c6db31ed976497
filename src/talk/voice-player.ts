import { readonly, ref } from 'vue'
import type { ChatAttachment, ForwardCard } from '@/lib/api/talk'
import { onAccountChange } from '@/lib/session'
import { toast } from '@/lib/toast'
import { attachmentUrl, voiceAttachmentOf } from './files'

/** Plays only one voice note at a time, across all conversations. */

const playing = ref<string | null>(null)
/** The key of the voice note that is playing */
export const playingVoice = readonly(playing)

let player: HTMLAudioElement | null = null

export function stopVoicePlayback() {
  playing.value = null
  player?.pause()
  player = null
}
onAccountChange(stopVoicePlayback)

/** A second press on the same voice note stops it. */
function toggleVoicePlayback(key: string, address: string, failed: string) {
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
    toast.error(failed)
  }
  own.addEventListener('ended', end)
  own.addEventListener('error', fail)
  own.play().catch(fail)
}

interface MayHoldVoice {
  attachments?: readonly ChatAttachment[]
  forward?: Pick<ForwardCard, 'attachments'> | null
}
/** Plays or stops a message's voice note, or that of the message it forwards. */
export function toggleVoiceOf(key: string, { attachments, forward }: MayHoldVoice, failed = '语音播放失败') {
  const voice = voiceAttachmentOf(attachments) ?? voiceAttachmentOf(forward?.attachments)
  if (voice) toggleVoicePlayback(key, attachmentUrl(voice), failed)
}
