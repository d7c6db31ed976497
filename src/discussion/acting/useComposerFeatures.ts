/*
 * Holds which composer feature is open and whom to cheer, and turns a poke or cheer into a message
 * for send. A cheer takes two steps: chooseCheered stores the person, which makes isCheering true,
 * and cheer then reads that choice together with the text.
 */
import { computed, ref, shallowRef } from 'vue'
import type { ComposerFeature } from '@/talk/composer/actions'
import type { OutgoingMessage } from '@/talk/sending/talks'

/** The composer's features that the discussion handles itself; each opens a dialog. */
export function useComposerFeatures(send: (message: OutgoingMessage) => unknown) {
  const opened = shallowRef<ComposerFeature | null>(null)
  /** The person to cheer; null for everybody, undefined until somebody is chosen */
  const cheered = ref<number | null>()
  return {
    opened,
    open: (feature: ComposerFeature) => void (opened.value = feature),
    // Without a target nothing is sent, so null does not mean everybody here as it does for a
    // cheer.
    poke: (targetUserId: number | null) =>
      targetUserId &&
      send({ kind: 'POKE', fields: { targetUserId }, shown: { target: { userId: targetUserId } } }),
    chooseCheered: (userId: number | null) => void (cheered.value = userId),
    isCheering: computed({
      // Compared with undefined, because null is a choice too: everybody.
      get: () => cheered.value !== undefined,
      set: (isOpen) => {
        if (!isOpen) cheered.value = undefined
      },
    }),
    cheer(body: string) {
      const targetUserId = cheered.value
      const target = targetUserId ? { userId: targetUserId } : null
      // For everybody, the spread of null adds no field, so targetUserId is left out and the shown
      // target is null.
      send({
        kind: 'CHEER',
        fields: { body, ...(targetUserId && { targetUserId }) },
        shown: { target },
      })
    },
  }
}
export type ComposerFeatureState = ReturnType<typeof useComposerFeatures>
