import { useThrottleFn } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import {
  submitTrainImportJobs,
  uploadGarminExport,
  uploadTrainDataFromCsv,
  type ImportResultItem,
} from '@/lib/api/activity-files'
import { unwrapEnvelope } from '@/lib/requests/envelope'
import { jobEnd } from '@/lib/api/follow-jobs'
import { jobApi } from '@/lib/api/jobs'
import { isCanceled } from '@/lib/requests/request-error'
import { openPage, openView } from '@/lib/navigation'
import { outbox } from '@/lib/outbox'
import { isUnanswered } from '@/lib/requests/unanswered'
import { getSessionEpoch, onAccountChange, runnerId } from '@/lib/session'
import { toast } from '@/lib/toast'
import { trainingChanged } from '@/training/reading'
import { activityImports } from '../open'
import { collectFiles, emptyChoiceText, type CollectedFiles, type CollectProgress } from './collect-files'
import { countGarminActivityList } from './file-kinds'
import {
  backOnList,
  foreignFile,
  importFileOf,
  isAtHand,
  isWaiting,
  missingIn,
  needsSportType,
  resultOf,
  withResult,
  type FileAtHand,
  type ImportFile,
} from './import-files'
import { useImportList } from './import-list'
import { startImportAttempt, type ImportAttempt } from './import-events'
import { useJobFollowing } from './job-following'
import { canKeepContent } from './kept-files'
import {
  healthImportSummaryLines,
  importErrorText,
  latestLandedActivityId,
  summarizeImportResult,
} from './result-texts'
import { clearOldArchives } from './unpack'

const TELL_EVERY_MS = 10_000
const WAITS_FOR_NETWORK = '暂时连不上，恢复后会自动上传'

/**
 * The runner's import, whether its panel is open or not: what was picked, what is under way and what came of it. Every
 * picked file stays on the list until it is through or taken off.
 */
export const useImportStore = defineStore('activity-import', () => {
  const { files, waiting, underWay, ended, keepsContent, put, change, drop, restore, forget } =
    useImportList()
  const health = shallowRef<readonly File[]>([])
  const healthLines = shallowRef<readonly string[]>([])
  /** What the last choice held beside the files */
  const choice = shallowRef<CollectedFiles | null>(null)
  const problem = ref('')
  const isReading = ref(false)
  const reading = shallowRef<CollectProgress>({ files: 0, mebibytes: 0 })
  const isSending = ref(false)
  const isQueueFull = ref(false)
  const isPanelOpen = ref(false)
  let attempt: ImportAttempt | null = null
  let takingUp: Promise<void> | null = null

  const resultsIn = (list: typeof ended.value) =>
    list.map(({ fileName, result }) => ({ fileName, ...result }))
  const results = computed(() => resultsIn(ended.value))
  /** Of earlier imports: their end was told. */
  let told = new Set<string>()

  const { follow, forgetJobs, isFollowing, doneInJobs } = useJobFollowing(takeResults)
  const isBusy = computed(() => isReading.value || isSending.value || isFollowing.value)

  onAccountChange(() => {
    forgetJobs()
    takingUp = null
    attempt = null
    forget()
    health.value = []
    healthLines.value = []
    choice.value = null
    problem.value = ''
    isReading.value = isSending.value = isQueueFull.value = false
  })

  // ---- Picking ----

  async function take(picked: readonly File[]) {
    if (!picked.length || isReading.value) return
    const epoch = getSessionEpoch()
    isReading.value = true
    problem.value = ''
    choice.value = null
    reading.value = { files: 0, mebibytes: 0 }
    try {
      const collected = await collectFiles(picked, (progress) => {
        reading.value = progress
      })
      const chosen = await Promise.all(collected.activities.map(importFileOf).map(withActivityList))
      if (getSessionEpoch() === epoch) choose(collected, chosen)
    } catch (error) {
      if (getSessionEpoch() !== epoch) return
      console.error(error)
      problem.value = '文件读取失败，请重选'
    } finally {
      if (getSessionEpoch() === epoch) isReading.value = false
    }
  }

  async function withActivityList(file: ImportFile): Promise<ImportFile> {
    if (file.fileType !== 'CSV') return file
    const activityCount = await countGarminActivityList(file.file!).catch(() => null)
    return activityCount === null ? file : { ...file, activityCount }
  }

  /** A choice replaces the last one; only what was on its way when a page closed waits for its file to be picked again. */
  function choose(collected: CollectedFiles, chosen: readonly ImportFile[]) {
    choice.value = collected
    if (!chosen.length && !collected.health.length) {
      // A slip takes nothing away that was well chosen.
      problem.value = emptyChoiceText(collected)
      return
    }
    const known = new Map(files.value.map((file) => [file.id, file]))
    const missing = waiting.value.filter(({ file }) => !file)
    const isContinued = chosen.some(({ id }) => missing.some((file) => file.id === id))
    const taken = chosen
      .filter(({ id }) => !isContinued || !known.has(id) || isWaiting(known.get(id)!))
      .map((file) => ({ ...file, notes: known.get(file.id)?.notes ?? file.notes }))
    const takenIds = new Set(taken.map(({ id }) => id))
    drop(waiting.value.filter(({ id, file }) => file && !takenIds.has(id)))

    const first = taken.filter(needsSportType)
    const rest = taken.filter((file) => !needsSportType(file))
    keepsContent.value = canKeepContent(taken)
    put([...first, ...rest])
    health.value = collected.health
    if (taken.length) attempt?.selected(taken, collected.archiveCount)
  }

  function clearChoice() {
    drop(waiting.value)
    health.value = []
    choice.value = null
    problem.value = ''
  }

  // ---- Sending ----

  // Without a network nothing can be fetched any more.
  void activityImports.load()

  /** They go as soon as there is a way, whether this page is still there or not. */
  async function send() {
    if (isSending.value || isReading.value) return
    const ready = waiting.value.filter(isAtHand)
    problem.value =
      ready.length || health.value.length ? missingIn(ready) : '请选择 CSV、FIT、TCX 或 ZIP 文件'
    if (problem.value) return
    change(ready.map((file) => ({ ...file, isWanted: true, problem: undefined })))
    isSending.value = true
    const { state } = await outbox.send(activityImports, null, { id: activityImports.name })
    isSending.value = false
    if (state !== 'waiting') return
    problem.value = WAITS_FOR_NETWORK
    if (!isPanelOpen.value) toast.message(WAITS_FOR_NETWORK)
  }

  /** Fails only where nobody answers. */
  async function deliver() {
    const userId = runnerId.value!
    const epoch = getSessionEpoch()
    await takenUp()
    // Another page may have picked them, and closed since.
    await restore(userId)
    if (getSessionEpoch() !== epoch) return
    const ready = waiting.value.filter(isAtHand).filter(({ isWanted }) => isWanted)
    if (!ready.length && !health.value.length) return
    attempt ??= startImportAttempt()
    attempt.sending(ready)
    if (!isFollowing.value) told = new Set(ended.value.map(({ id }) => id))
    isSending.value = true
    problem.value = ''
    let isWaitingForNetwork = false
    let healthSent: Promise<void> | null = null
    const sendHealth = () => (healthSent ??= uploadHealth())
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
            void sendHealth()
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
      attempt?.failed('submit-failed')
      // Without jobs the end comes at once, and says it.
      if (!isPanelOpen.value && isFollowing.value) toast.error(problem.value, { duration: 10_000 })
    } finally {
      if (getSessionEpoch() === epoch) {
        isSending.value = false
        if (!isFollowing.value && !isWaitingForNetwork) settle()
      }
    }
  }

  // Another tab has sent them: its jobs are followed here too.
  watch(outbox.waiting(activityImports), async ({ length }) => {
    if (length || isSending.value || runnerId.value === null || !waiting.value.length) return
    await restore(runnerId.value)
    follow(...new Set(underWay.value.map(({ jobId }) => jobId!)))
  })

  /** What is too large to be kept goes with the page. */
  const askBeforeLeaving = (event: BeforeUnloadEvent) => event.preventDefault()
  watch(isSending, (sends) => {
    if (sends && !keepsContent.value) addEventListener('beforeunload', askBeforeLeaving)
    else removeEventListener('beforeunload', askBeforeLeaving)
  })

  async function sendDated(file: FileAtHand, userId: number) {
    const { notes, activityDate } = file
    const { data } = unwrapEnvelope(
      await uploadTrainDataFromCsv(file.file, { userId, ...notes, activityDate: activityDate! }),
    )
    change([{ ...file, result: resultOf({ fileName: file.fileName, status: 'success', trainData: data }) }])
    void trainingChanged()
  }

  async function uploadHealth() {
    if (!health.value.length) return
    try {
      const { data } = unwrapEnvelope(await uploadGarminExport(health.value))
      healthLines.value = healthImportSummaryLines(data ?? {})
      health.value = []
    } catch (error) {
      if (isCanceled(error)) return
      const text = importErrorText(error, '健康数据导入失败，活动记录不受影响')
      if (isPanelOpen.value) problem.value = text
      else toast.error(text, { duration: 10_000 })
    }
  }

  // ---- What came of it ----

  /** The records fill while the rest is still on its way. */
  const tellViews = useThrottleFn(() => trainingChanged(), TELL_EVERY_MS, true)

  function takeResults(jobId: string, items: ImportResultItem[], reason: string) {
    const sent = files.value.filter((file) => file.jobId === jobId && !file.result)
    const foreign: ImportFile[] = []
    const through: ImportFile[] = []
    for (const item of items) {
      const place = sent.findIndex(({ fileName }) => fileName === item.fileName)
      const [file] = place < 0 ? [] : sent.splice(place, 1)
      if (file) through.push(withResult(file, item))
      else foreign.push(foreignFile(jobId, item))
    }
    const unread = sent.map((file) => backOnList(file, reason || '这次没处理到，可以再传一次'))
    put(foreign)
    change([...through, ...unread])
    if (through.some(({ result }) => result?.activityId)) void tellViews()
    if (!isFollowing.value && !isSending.value) settle()
  }

  function settle() {
    const leftOver = waiting.value.find((file) => file.problem)?.problem
    const news = resultsIn(ended.value.filter(({ id }) => !told.has(id)))
    if (!news.length && !leftOver) return
    const summary = summarizeImportResult(news, leftOver)
    if (news.length) attempt?.completed(news)
    attempt = null
    if (summary.kind === 'landed') void trainingChanged()
    if (isPanelOpen.value) return
    const raise = {
      landed: toast.success,
      'nothing-new': toast.message,
      failed: toast.error,
      unknown: toast.error,
    }
    raise[summary.kind](summary.title, {
      description: summary.detail,
      duration: summary.failed || leftOver ? 10_000 : 6000,
      action: summary.kind === 'landed' ? { label: '去看看', onClick: showLatest } : undefined,
    })
  }

  function showLatest() {
    const id = latestLandedActivityId(results.value)
    if (id) openPage('activity', { id })
    else openView('training')
  }

  // ---- Another page ----

  /** What an earlier page, or another device, left under way is followed. */
  async function takeUp(runner: number) {
    void clearOldArchives()
    await restore(runner)
    if (runnerId.value !== runner) return
    const unfinished = new Set(underWay.value.map(({ jobId }) => jobId!))
    const recent = await jobApi.listRecentJobs('train_import').catch(() => null)
    if (runnerId.value !== runner) return
    for (const { jobId, status } of recent?.data ?? []) {
      if (!jobEnd(status)) unfinished.add(String(jobId))
    }
    follow(...unfinished)
  }
  const takenUp = () => (takingUp ??= takeUp(runnerId.value!))

  async function resume() {
    if (runnerId.value === null || takingUp) return
    await takenUp()
    // Signing out has emptied the outbox, and left them here.
    if (waiting.value.some(({ isWanted, file }) => isWanted && file)) void send()
  }

  /** The runner has read them. As long as an archive is to be picked again, they tell what of it is through. */
  function dismissResults() {
    if (waiting.value.some(({ file }) => !file)) return
    drop(ended.value)
    healthLines.value = []
    if (!waiting.value.length) choice.value = null
  }

  return {
    files,
    health,
    healthLines,
    choice,
    problem,
    isReading,
    reading,
    isSending,
    isQueueFull,
    isPanelOpen,
    waiting,
    underWay,
    ended,
    results,
    isFollowing,
    doneInJobs,
    isBusy,
    begin: () => {
      attempt = startImportAttempt()
      return attempt
    },
    take,
    change,
    drop,
    clearChoice,
    send,
    deliver,
    resume,
    dismissResults,
    showLatest,
  }
})
