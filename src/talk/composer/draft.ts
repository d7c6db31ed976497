import { computed, ref, watch, type Ref } from 'vue'
import type { Form } from '@/lib/form'
import { keepPageWhile } from '@/lib/leaving'
import { readSaved, removeSaved, saveForRunner } from '@/lib/runner-storage'
import { runnerId } from '@/lib/session'

const keptText = (key: string) => {
  const text = readSaved(key)
  return typeof text === 'string' ? text : ''
}

/**
 * The text in a composer, stored under `key` for a day. It is there again after a reload or an expired session, but
 * only for the runner who typed it.
 */
export function useDraft(key: () => string): Ref<string> {
  const text = ref('')
  const isStored = ref(true)
  keepPageWhile(() => !isStored.value && text.value !== '')
  watch(
    [runnerId, key],
    ([runner, name]) => {
      // Only the field is cleared: if the session has expired, the stored text is there again after signing in.
      text.value = runner === null ? '' : keptText(name)
    },
    { immediate: true, flush: 'sync' },
  )
  return computed({
    get: () => text.value,
    set(typed) {
      text.value = typed
      if (typed) isStored.value = saveForRunner(key(), typed)
      else removeSaved(key())
    },
  })
}

/** Joins two texts as separate paragraphs, unless one is empty or they are the same. */
export const joinTexts = (first: string, then: string) =>
  !then.trim() || then.trim() === first.trim() ? first : first.trim() ? `${first}\n\n${then}` : then

/** Whether the text is `words`, or begins with them as a separate paragraph */
const startsWithParagraph = (words: string, text: string) => text === words || text.startsWith(`${words}\n\n`)

/** Puts `words` before the text as a separate paragraph, unless they are there already. */
export const withWordsFirst = (words: string, text: string) =>
  startsWithParagraph(words, text) ? text : joinTexts(words, text)

/**
 * Removes `words`, which were sent, from the beginning of the text. Unless they were taken from there (`isOwn`), they
 * must be a separate paragraph, because the text may begin with the same words by chance.
 */
export const withoutSentWords = (words: string, text: string, isOwn: boolean) =>
  (isOwn ? text.startsWith(words) : startsWithParagraph(words, text))
    ? text.slice(words.length).trimStart()
    : text

/**
 * Removes the text that was sent. What was typed meanwhile stays as an unsaved change, so that a reload doesn't lose
 * it.
 */
export function clearSentText(form: Form<{ text: string }>, sent: string) {
  const left = withoutSentWords(sent.trim(), form.values.text.trimStart(), true)
  form.restart({ text: '' })
  form.values.text = left
}
