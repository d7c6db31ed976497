import { computed, ref, watch, type Ref } from 'vue'
import type { Form } from '@/lib/form'
import { readSaved, removeSaved, saveForRunner } from '@/lib/runner-storage'
import { runnerId } from '@/lib/session'

const keptText = (key: string) => {
  const text = readSaved(key)
  return typeof text === 'string' ? text : ''
}

/**
 * What stands in a composer, by its key: there again after a reload or an expired session, and only for who typed it.
 */
export function useDraft(key: () => string): Ref<string> {
  const text = ref('')
  watch(
    [runnerId, key],
    ([runner, name]) => {
      // Nothing is dropped: it waits for whoever left.
      text.value = runner === null ? '' : keptText(name)
    },
    { immediate: true, flush: 'sync' },
  )
  return computed({
    get: () => text.value,
    set(typed) {
      text.value = typed
      if (typed) saveForRunner(key(), typed)
      else removeSaved(key())
    },
  })
}

/** Both stay, what was written first in front. */
export const joinTexts = (first: string, then: string) =>
  !then.trim() || then.trim() === first.trim() ? first : first.trim() ? `${first}\n\n${then}` : then

/** The composer holds the words, alone or before others. */
export const isTyped = (words: string, text: string) => text === words || text.startsWith(`${words}\n\n`)

/** What is left of it once the words have gone. Words from elsewhere may only look like its beginning. */
export const takeOut = (words: string, text: string, isOwn: boolean) =>
  (isOwn ? text.startsWith(words) : isTyped(words, text)) ? text.slice(words.length).trimStart() : text

/** The words have gone. What was typed meanwhile stays, and counts as typed: a reload doesn't lose it. */
export function clearSentText(form: Form<{ text: string }>, sent: string) {
  const left = takeOut(sent.trim(), form.values.text.trimStart(), true)
  form.restart({ text: '' })
  form.values.text = left
}
