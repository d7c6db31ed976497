import { computed, type MaybeRefOrGetter } from 'vue'
import { profileKey } from '@/lib/api/profile'
import { TRAINING, trainingKeys } from '@/lib/api/schedule'
import { onNews } from '@/lib/news'
import { changed, useRead } from '@/lib/requests/read'
import { askedOf } from './asked'
import { keyOf, useSubject } from './subject'

/** What is known of whom a page is about, beside the training. */

interface When {
  when?: MaybeRefOrGetter<boolean>
}

/** Between which days there are activities; of others only the first is told. */
export function useCoverage({ when }: When = {}) {
  const subject = useSubject()
  return useRead(
    () => keyOf(trainingKeys.coverage, subject),
    () => askedOf(subject).coverage(),
    { when },
  )
}

onNews('profile', () => changed(...profileKey))

/** What the runner told the coach; of others only the age */
export function useProfile({ when }: When = {}) {
  const subject = useSubject()
  return useRead(
    () => keyOf(profileKey, subject),
    () => askedOf(subject).profile(),
    { mayBeNone: true, when },
  )
}

/** Who somebody else is; nothing is read for the runner's own page, or as long as nobody is known. */
export function usePerson() {
  const subject = useSubject()
  const isKnown = computed(() => Boolean(subject.seen.value?.userId))
  return useRead(
    () => keyOf([TRAINING, 'person'], subject),
    () => askedOf(subject).person!(),
    { when: isKnown },
  )
}
