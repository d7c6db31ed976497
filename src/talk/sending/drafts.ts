import { computed, ref, shallowReactive, watch } from 'vue'
import { isRecord } from '@/lib/checks'
import { keepPageWhile } from '@/lib/leaving'
import { KEPT_DAYS } from '@/lib/outbox/entries'
import { outlivesPage } from '@/lib/outbox/files'
import { readSaved, removeSaved, saveForRunner } from '@/lib/runner-storage'
import { onAccountChange, runnerId } from '@/lib/session'
import type { TalkKind } from '../composer/actions'
import { afterLeaving, EMPTY_DRAFT, isEmptyDraft, readDraft, type MessageDraft } from './message-draft'

/** Changes with every draft, also in other tabs */
const version = ref(0)
/** The conversations whose drafts were last changed in another tab */
const writtenElsewhere = new Set<string>()
globalThis.addEventListener?.('storage', ({ key }) => {
  const [, talk] = key?.split('.talk.') ?? []
  if (talk) writtenElsewhere.add(talk)
  if (key === null || talk) version.value += 1
})
// A page that comes back by the browser's Back wasn't told what other tabs have sent.
globalThis.addEventListener?.('pageshow', () => void (version.value += 1))

/** Drafts that this device couldn't store, or not completely: they last no longer than the page. */
const unstored = shallowReactive(new Map<string, MessageDraft>())
keepPageWhile(() => unstored.size > 0)
onAccountChange(() => unstored.clear())

function stored(talk: string): MessageDraft {
  const saved = readSaved(`talk.${talk}`)
  // Earlier versions stored the text and the linked plan or activity separately.
  return readDraft(isRecord(saved) ? saved : { text: saved, reference: readSaved(`talk-reference.${talk}`) })
}

function store(talk: string, draft: MessageDraft) {
  const lasting = { ...draft, files: draft.files.filter(({ id }) => outlivesPage(id)) }
  const isStored = saveForRunner(`talk.${talk}`, { ...lasting, at: Date.now() }, undefined, KEPT_DAYS)
  if (isStored && lasting.files.length === draft.files.length) unstored.delete(talk)
  else unstored.set(talk, draft)
}

// Storing a photo takes a moment. Once that is done, its draft can be stored completely.
watch(
  () => [...unstored].filter(([, { files }]) => files.every(({ id }) => outlivesPage(id))),
  (storable) => storable.forEach(([talk, draft]) => store(talk, draft)),
)

/**
 * What the runner is writing in one conversation, wherever it is changed: the composer, a message's menu, another room
 * or another tab. `id` is the team's, or the other person's.
 */
export function draftIn(side: TalkKind, id: number) {
  const talk = `${side}:${id}`
  return computed<MessageDraft>({
    get() {
      void version.value
      return runnerId.value === null ? EMPTY_DRAFT : (unstored.get(talk) ?? stored(talk))
    },
    set(draft) {
      // If the session has expired, what is stored waits for the same runner.
      if (runnerId.value === null) return
      writtenElsewhere.delete(talk)
      removeSaved(`talk-reference.${talk}`)
      if (!isEmptyDraft(draft)) store(talk, draft)
      else {
        unstored.delete(talk)
        removeSaved(`talk.${talk}`)
      }
      version.value += 1
    },
  })
}

/**
 * The runner leaves the conversation: a reply or a question without a word ends. One that was begun in another tab goes
 * on, or its text would go to everybody.
 */
export function leaveDraft(side: TalkKind, id: number) {
  const draft = draftIn(side, id)
  const left = afterLeaving(draft.value)
  // Otherwise each look would make the draft last longer.
  if (left !== draft.value && !writtenElsewhere.has(`${side}:${id}`)) draft.value = left
}
