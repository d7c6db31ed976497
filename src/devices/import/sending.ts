import { ref, shallowRef, watch } from 'vue'
import { submitTrainImportJobs, uploadGarminExport, uploadTrainDataFromCsv } from '@/lib/api/activity-files'
import { keepPageWhile } from '@/lib/leaving'
import { outbox } from '@/lib/outbox'
import { dataOf, RefusedError } from '@/lib/requests/envelope'
import { isCanceled, responseOf } from '@/lib/requests/request-error'
import { isUnanswered } from '@/lib/requests/unanswered'
import { getSessionEpoch, onAccountChange, runnerId } from '@/lib/session'
import { toast } from '@/lib/toast'
import { invalidateTraining } from '@/training/reading'
import { activityImports } from '../open'
import { startImportAttempt } from './import-events'
import {
  hasFileContent,
  isWaiting,
  missingDetailsText,
  resultOf,
  returnToList,
  withResult,
  type FileWithContent,
} from './import-files'
import type { ImportState } from './import-state'
import type { ImportOutcomes } from './outcome'
import type { PickedFiles } from './picking'
import { healthImportSummaryLines, importErrorText } from './result-texts'

const WAITS_FOR_NETWORK = '暂时连不上，恢复后会自动上传'

/** Sends the files on the list to the service. `upToDate` first reads what other pages have saved. */
export function useFileSending(
  { all, waiting, health, keepsContent, change, attempt, problem, isSending, isPanelOpen }: ImportState,
  { isReading }: PickedFiles,
  { follow, isFollowing, setEarlierAside, settle }: ImportOutcomes,
  upToDate: (userId: number) => Promise<unknown>,
) {
  const healthLines = shallowRef<readonly string[]>([])
  const isQueueFull = ref(false)
  onAccountChange(() => {
    healthLines.value = []
    isQueueFull.value = false
  })

  const atHand = () => waiting.value.filter(hasFileContent)
  // Updates the message as the runner adds missing details.
  watch(
    () => missingDetailsText(atHand()),
    (missing, before) => {
      if (before && problem.value === before) problem.value = missing
    },
  )

  // Loads the module in advance, because that isn't possible without a network.
  void activityImports.load()

  // If the runner removes all files while there is no network, the outbox must forget the import too, or a sign-out
  // would still ask about it.
  watch(
    () => all.value.some((file) => isWaiting(file) && file.isWanted),
    (isLeft) => {
      if (isLeft || isSending.value || runnerId.value === null) return
      problem.value = ''
      void outbox.take(activityImports, activityImports.name)
    },
    { flush: 'sync' },
  )

  /** The outbox sends the files as soon as there is a network. */
  async function send() {
    if (isSending.value || isReading.value) return
    const ready = atHand()
    problem.value =
      ready.length || health.value.length ? missingDetailsText(ready) : '请选择 CSV、FIT、TCX 或 ZIP 文件'
    if (problem.value) return
    change([...ready, ...health.value].map((file) => ({ ...file, isWanted: true, problem: undefined })))
    isSending.value = true
    const runner = runnerId.value
    const { state } = await outbox.add(activityImports, null, { id: activityImports.name })
    if (runnerId.value !== runner) return
    isSending.value = false
    if (state !== 'waiting') return
    problem.value = WAITS_FOR_NETWORK
    if (!isPanelOpen.value) toast.message(WAITS_FOR_NETWORK)
  }

  /** Throws only if the service doesn't answer. */
  async function deliver() {
    const userId = runnerId.value!
    const epoch = getSessionEpoch()
    await upToDate(userId)
    if (getSessionEpoch() !== epoch) return
    const ready = atHand().filter(({ isWanted }) => isWanted)
    const records = health.value.filter(({ isWanted }) => isWanted)
    if (!ready.length && !records.length) return
    attempt.value ??= startImportAttempt()
    attempt.value.sending(ready)
    setEarlierAside()
    isSending.value = true
    problem.value = ''
    let isWaitingForNetwork = false
    let healthSent: Promise<void> | null = null
    const sendHealth = () => (healthSent ??= uploadHealth(records))
    try {
      for (const file of ready.filter(({ needsDate }) => needsDate)) await sendDated(file, userId)
      const rest = ready.filter(({ needsDate }) => !needsDate)
      await submitTrainImportJobs(
        rest,
        { userId },
        {
          accepted(jobId, sent) {
            change(sent.map((file) => ({ ...file, isWanted: true, problem: undefined, jobId })))
            follow(jobId)
            sendHealth().catch(() => {})
          },
          refused: (file, errorMsg) =>
            change([{ ...file, result: { status: 'failed', errorMsg, date: '' } }]),
          queueWait(isFull) {
            isQueueFull.value = isFull
          },
        },
      )
      await sendHealth()
    } catch (error) {
      if (getSessionEpoch() !== epoch || isCanceled(error)) return
      isWaitingForNetwork = isUnanswered(error)
      problem.value = isWaitingForNetwork ? WAITS_FOR_NETWORK : importErrorText(error, '导入提交失败，请重试')
      change(
        waiting.value.filter(({ isWanted }) => isWanted).map((file) => ({ ...file, problem: problem.value })),
      )
      if (isWaitingForNetwork) throw error
      attempt.value?.failed('submit-failed')
      // If no job is running, `settle` reports the problem.
      if (!isPanelOpen.value && isFollowing.value) toast.error(problem.value, { duration: 10_000 })
    } finally {
      if (getSessionEpoch() === epoch) {
        isSending.value = false
        if (!isWaitingForNetwork) settle()
      }
    }
  }

  keepPageWhile(
    () => !keepsContent.value && all.value.some((file) => isWaiting(file) && hasFileContent(file)),
  )

  async function sendDated(file: FileWithContent, userId: number) {
    const { notes, activityDate, fileName } = file
    try {
      const data = await dataOf(
        uploadTrainDataFromCsv(file.file, { userId, ...notes, activityDate: activityDate! }),
      )
      change([{ ...file, result: resultOf({ fileName, status: 'success', trainData: data }) }])
      void invalidateTraining()
    } catch (failure) {
      if (!(failure instanceof RefusedError)) throw failure
      // Only this file is refused, so the others go on. If it returns to the list, it keeps its day.
      const status = failure.code === 'duplicate-activity' ? 'duplicate' : 'failed'
      change([{ ...withResult(file, { fileName, status, errorMsg: failure.code }), needsDate: true }])
    }
  }

  /** Throws if the files are to be sent again later. */
  async function uploadHealth(files: readonly FileWithContent[]) {
    if (!files.length) return
    const epoch = getSessionEpoch()
    try {
      const data = await dataOf(uploadGarminExport(files.map(({ file }) => file)))
      healthLines.value = healthImportSummaryLines(data ?? {})
      change(files.map((file) => ({ ...file, result: { status: 'success', date: '' } })))
    } catch (error) {
      // What took a gateway too long once would take it too long again and again.
      const mayRepeat = isUnanswered(error) && responseOf(error).status !== 504
      if (getSessionEpoch() !== epoch || isCanceled(error) || mayRepeat) throw error
      const text = importErrorText(error, '健康数据导入失败，活动记录不受影响')
      change(files.map((file) => returnToList(file, text)))
      if (isPanelOpen.value) problem.value = text
      else toast.error(text, { duration: 10_000 })
    }
  }

  return { healthLines, isQueueFull, send, deliver }
}
