import { computed, type MaybeRefOrGetter } from 'vue'
import { profileKey } from '@/lib/api/profile'
import { TRAINING_KEY, trainingKeys } from '@/lib/api/schedule'
import { onNews } from '@/lib/news'
import { invalidateAfterNews, useRead } from '@/lib/requests/read'
import { requestsFor } from './requests'
import { keyForSubject, useSubject } from './subject'

/** Facts about the runner whom a page is about */

interface When {
  when?: MaybeRefOrGetter<boolean>
}

/** The first and the last day with activities; for other runners only the first */
export function useActivityCoverage({ when }: When = {}) {
  const subject = useSubject()
  return useRead(
    () => keyForSubject(trainingKeys.coverage, subject),
    () => requestsFor(subject).coverage(),
    { when },
  )
}

onNews('profile', (news) => invalidateAfterNews(news, ...profileKey))

/** The runner's profile; for other runners only the age */
export function useProfile({ when }: When = {}) {
  const subject = useSubject()
  return useRead(
    () => keyForSubject(profileKey, subject),
    () => requestsFor(subject).profile(),
    { mayBeNone: true, when },
  )
}

/** Another runner's name and picture, read once their id is known */
export function useOtherPerson() {
  const subject = useSubject()
  const isKnown = computed(() => Boolean(subject.otherRunner.value?.userId))
  return useRead(
    () => keyForSubject([TRAINING_KEY, 'person'], subject),
    () => requestsFor(subject).person!(),
    { when: isKnown },
  )
}
