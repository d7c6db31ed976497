import { useRead } from '@/lib/requests/read'
import { trainingKeys } from '@/lib/api/schedule'
import { onAccountChange } from '@/lib/session'
import { keyForSubject, lastKnown, requestsFor, useSubject, type Subject } from '../reading'

const SOON = 1200
const LATER = 30_000
const MOST_SOON = 60

/** How often in a row the service was still looking through new runs */
let unfinished = 0
onAccountChange(() => {
  unfinished = 0
})
async function load(subject: Subject) {
  const answer = await requestsFor(subject).bestEfforts()
  unfinished = answer.data?.complete ? 0 : unfinished + 1
  return answer
}

/**
 * The fastest times of whom the page is about, the same for every view. While new runs are looked through, the last ones
 * stay.
 */
export function useBestEfforts() {
  const subject = useSubject()
  const { data, error, refetch } = useRead(
    () => keyForSubject(trainingKeys.bestEfforts, subject),
    () => load(subject),
    { every: (answer) => answer?.complete === false && (unfinished < MOST_SOON ? SOON : LATER) },
  )
  const efforts = lastKnown(subject, () => (data.value?.complete ? data.value : undefined))
  return { efforts, error, refetch }
}
