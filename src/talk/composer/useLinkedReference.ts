import { shallowRef, watch } from 'vue'
import type { DiscussionReference } from '@/lib/api/talk'
import { readSaved, removeSaved, saveForRunner } from '@/lib/runner-storage'
import { runnerId } from '@/lib/session'
import { normalizeDraftReference } from './reference'

const isSame = (one: DiscussionReference, other: DiscussionReference) =>
  one.kind === other.kind && one.id === other.id

/** The plan or activity that the message refers to. Like the draft's text, it is stored on this device. */
export function useLinkedReference(talk: string) {
  const keptName = `talk-reference.${talk}`
  const reference = shallowRef<DiscussionReference | null>(null)
  watch(
    runnerId,
    (runner) => {
      reference.value = runner === null ? null : normalizeDraftReference(readSaved(keptName))
    },
    { immediate: true },
  )
  /** A plan or activity that could replace the linked one: the runner decides which of them to keep. */
  const offered = shallowRef<DiscussionReference | null>(null)
  function link(to: DiscussionReference | null) {
    reference.value = to
    offered.value = null
    if (to) saveForRunner(keptName, to)
    else removeSaved(keptName)
  }

  return {
    reference,
    link,
    offered,
    bring(to: DiscussionReference) {
      if (reference.value && !isSame(reference.value, to)) offered.value = to
      else link(to)
    },
    takeOffered: () => link(offered.value),
  }
}
