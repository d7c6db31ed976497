import { ref, watch, type Ref } from 'vue'
import { dropKept, keep, readKept } from '@/lib/kept'
import { runnerId } from '@/lib/session'

const keptText = (name: string) => {
  const text = readKept(name)
  return typeof text === 'string' ? text : ''
}

/** What stands in a composer: there again after a reload or an expired session, and only for who typed it. */
export function useComposerText(place: string): Ref<string> {
  const name = `coach.${place}`
  const text = ref(keptText(name))
  watch(text, (typed) => (typed ? keep(name, typed) : dropKept(name)), { flush: 'sync' })
  watch(
    runnerId,
    (runner) => {
      // Nothing is dropped: it waits for whoever left.
      if (runner === null) text.value = ''
      else text.value = keptText(name)
    },
    { flush: 'sync' },
  )
  return text
}

/** Both stay, what was written first in front. */
export const joinTexts = (first: string, then: string) =>
  !then.trim() || then.trim() === first.trim() ? first : first.trim() ? `${first}\n\n${then}` : then
