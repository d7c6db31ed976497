import { computed } from 'vue'
import { useRead } from '@/lib/requests/read'
import { scheduleApi, trainingKeys, type BestEffortsData } from '@/lib/api/schedule'
import { onAccountChange } from '@/lib/session'

const SOON = 1200
const LATER = 30_000
const MOST_SOON = 60

/** How often in a row the service was still looking through new runs */
let unfinished = 0
onAccountChange(() => {
  unfinished = 0
})
async function load() {
  const answer = await scheduleApi.getBestEfforts()
  unfinished = answer.data?.complete ? 0 : unfinished + 1
  return answer
}

/** The runner's fastest times, the same for every view. While new runs are looked through, the last ones stay. */
export function useBestEfforts() {
  const { data, error, refetch } = useRead(trainingKeys.bestEfforts, load, {
    every: (answer) => answer?.complete === false && (unfinished < MOST_SOON ? SOON : LATER),
  })
  const efforts = computed<BestEffortsData | undefined>((before) =>
    data.value?.complete ? data.value : before,
  )
  return { efforts, error, refetch }
}
