import { shallowRef } from 'vue'
import type { ComposerFeature } from '@/talk/composer/actions'
import type { RunSlot } from '@/talk/run-together'

export type FormFeature = Exclude<ComposerFeature, 'poke' | 'signup'>

/** Opens the dialogs that prepare a message; `MessageForms` shows them. */
export function useMessageForms(poke: () => unknown) {
  const opened = shallowRef<FormFeature | null>(null)
  /** The initial values of the invitation form */
  const begin = shallowRef<RunSlot | null>(null)
  function invite(slot: RunSlot | null = null) {
    begin.value = slot
    opened.value = 'invite'
  }
  return {
    opened,
    begin,
    invite,
    open(feature: ComposerFeature) {
      if (feature === 'poke') poke()
      else if (feature === 'invite') invite()
      else if (feature !== 'signup') opened.value = feature
    },
  }
}
