import { computed, type MaybeRefOrGetter } from 'vue'
import { profileKey } from '@/lib/api/profile'
import { TRAINING_KEY, trainingKeys } from '@/lib/api/schedule'
import { onNews } from '@/lib/news'
import { readAfterNews, useRead } from '@/lib/requests/read'
import { requestsFor } from './requests'
import { keyForSubject, useSubject } from './subject'

/** What is known of whom a page is about, beside the training. */

interface When {
  when?: MaybeRefOrGetter<boolean>
}

/** Between which days there are activities; of others only the first is told. */
export function useCoverage({ when }: When = {}) {
  const subject = useSubject()
  return useRead(
    () => keyForSubject(trainingKeys.coverage, subject),
    () => requestsFor(subject).coverage(),
    { when },
  )
}

onNews('profile', (news) => readAfterNews(news, ...profileKey))

/** What the runner told the coach; of others only the age */
export function useProfile({ when }: When = {}) {
  const subject = useSubject()
  return useRead(
    () => keyForSubject(profileKey, subject),
    () => requestsFor(subject).profile(),
    { mayBeNone: true, when },
  )
}

/** Who somebody else is; nothing is read for the runner's own page, or as long as nobody is known. */
export function usePerson() {
  const subject = useSubject()
  const isKnown = computed(() => Boolean(subject.otherRunner.value?.userId))
  return useRead(
    () => keyForSubject([TRAINING_KEY, 'person'], subject),
    () => requestsFor(subject).person!(),
    { when: isKnown },
  )
}
