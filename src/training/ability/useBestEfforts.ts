import { useRead } from '@/lib/requests/read'
import { trainingKeys } from '@/lib/api/schedule'
import { onAccountChange } from '@/lib/session'
import { keepLastKnown, keyForSubject, requestsFor, useSubject, type Subject } from '../reading'

const SHORT_POLL_MS = 1200
const LONG_POLL_MS = 30_000
const MAX_SHORT_POLLS = 60

/** How many answers in a row were incomplete, because the service was still looking through new runs */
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
 * The fastest times of the runner whom the page is about. While the service looks through new runs, the last complete
 * answer stays.
 */
export function useBestEfforts() {
  const subject = useSubject()
  const { data, error, refetch } = useRead(
    () => keyForSubject(trainingKeys.bestEfforts, subject),
    () => load(subject),
    {
      every: (answer) =>
        answer?.complete === false && (unfinished < MAX_SHORT_POLLS ? SHORT_POLL_MS : LONG_POLL_MS),
    },
  )
  const efforts = keepLastKnown(subject, () => (data.value?.complete ? data.value : undefined))
  return { efforts, error, refetch }
}
