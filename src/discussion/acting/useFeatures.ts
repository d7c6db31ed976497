/*
 * Keeps which of the discussion's dialogs is open and turns a poke or cheer into a message for
 * say. A single feature value stands behind the dialogs made by opening, so showing one hides the
 * one before. The text of a cheer is separate: it is open as long as cheered holds a choice.
 */
import { computed, ref } from 'vue'
import type { Said } from '@/talk/sending/talks'

type Feature = 'share' | 'fromTeam' | 'invite' | 'poke' | 'cheer' | 'signup'

/** What the composer leaves to the discussion: each opens a dialog, one at a time. */
export function useFeatures(say: (said: Said) => unknown) {
  const feature = ref<Feature | null>(null)
  // Gives a dialog a two-way boolean over the shared value, fit for v-model.
  const opening = (which: Feature) =>
    computed({
      get: () => feature.value === which,
      set: (isOpen: boolean) => {
        // Closing counts only for the dialog that is still open. If share has already given way to
        // poke, a late false from share leaves poke open.
        if (isOpen) feature.value = which
        else if (feature.value === which) feature.value = null
      },
    })

  /** Null is everybody; undefined while it isn't chosen. */
  const cheered = ref<number | null>()
  return {
    open: (which: Feature) => void (feature.value = which),
    isSharing: opening('share'),
    isPoking: opening('poke'),
    isChoosingWhomToCheer: opening('cheer'),
    isAsking: opening('signup'),
    // Null sends nothing: a poke needs one person.
    poke: (targetUserId: number | null) =>
      targetUserId &&
      say({ kind: 'POKE', fields: { targetUserId }, shown: { target: { userId: targetUserId } } }),
    chooseCheered: (userId: number | null) => void (cheered.value = userId),
    isCheering: computed({
      get: () => cheered.value !== undefined,
      // Setting true has no effect; only chooseCheered opens it, because there must be a choice
      // first. Setting false forgets the choice.
      set: (isOpen) => {
        if (!isOpen) cheered.value = undefined
      },
    }),
    cheer(body: string) {
      const targetUserId = cheered.value
      const target = targetUserId ? { userId: targetUserId } : null
      // With user 7 chosen, the fields are the body and targetUserId 7; for everybody, they are
      // the body alone.
      say({
        kind: 'CHEER',
        fields: { body, ...(targetUserId && { targetUserId }) },
        shown: { target },
      })
    },
  }
}
export type Features = ReturnType<typeof useFeatures>
