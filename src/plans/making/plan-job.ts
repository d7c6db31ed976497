import { createGlobalState } from '@vueuse/core'
import { computed, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { businessCodeOf, dataOf } from '@/lib/requests/envelope'
import { resolveErrorText } from '@/lib/requests/errors'
import { followJob, jobOutcome } from '@/lib/api/follow-jobs'
import { planSkeletonApi, type PlanRequest } from '@/lib/api/generated-plans'
import { mergeJobEvents } from '@/lib/api/job-events'
import { jobApi, type JobEvent, type JobQueue, type JobStatus } from '@/lib/api/jobs'
import { isRecord, trimmedText } from '@/lib/checks'
import { isUnanswered } from '@/lib/requests/unanswered'
import { useWrite } from '@/lib/requests/write'
import { useCountdown } from '@/lib/countdown'
import { readSaved, removeSaved, saveForRunner } from '@/lib/runner-storage'
import { onAccountChange } from '@/lib/session'
import { planFormErrorCode, planFormErrorText } from './plan-errors'
import { showPlan } from '@/training/plan/shown'
import { draftedWeeks, planContext, readPlanEvents } from './plan-events'
import { planMessages, planProgress } from './progress'

const JOB_TYPE = 'plan_skeleton'
const PAUSE_MS = 3000

const OUR_FAULT = '这次没排出来，是我们这边的问题，可以再试一次。'
const CANCELED = '已取消生成'

/** Under this key, the device remembers the job that it has started. */
const KEPT = 'plan-job'
const KEPT_DAYS = 3

function readStartedJob(): { jobId: string; request: PlanRequest } | null {
  const kept = readSaved(KEPT)
  const isSound = isRecord(kept) && trimmedText(kept.jobId) && isRecord(kept.request)
  return isSound ? (kept as { jobId: string; request: PlanRequest }) : null
}

const idOf = (id: unknown) => (typeof id === 'number' ? String(id) : trimmedText(id))

/** The job that is queued or running now, even if another device has started it */
async function findRunning() {
  const data = await dataOf(jobApi.listRecentJobs(JOB_TYPE))
  return data?.find(
    ({ status }) => status && !jobOutcome(status) && status.toUpperCase() !== 'CANCEL_REQUESTED',
  )
}

/**
 * The plan that the coach is making, for every view that shows it. The service goes on with it even if no page is open.
 */
export function createPlanJob() {
  const jobId = ref<string | null>(null)
  /** QUEUED, RUNNING …; FINISHED until the new plan is shown; null if none is being made */
  const status = ref<string | null>(null)
  const queue = shallowRef<JobQueue | null>(null)
  const jobEvents = shallowRef<readonly JobEvent[]>([])
  const request = shallowRef<PlanRequest | null>(null)
  const failure = ref('')
  /** The error code; empty if there is none */
  const failureCode = ref('')
  const notice = ref('')
  const retryPause = useCountdown('plan-job')
  let stopFollowing = () => {}
  onScopeDispose(() => stopFollowing())

  const events = computed(() => readPlanEvents(jobEvents.value))
  const progress = computed(() => planProgress(events.value))

  const creating = useWrite(planSkeletonApi.create, {
    failed: '课表生成没起来，请重试。',
    quiet: true,
    needsRecord: true,
    onFailed(reason) {
      failureCode.value = planFormErrorCode(reason) || businessCodeOf(reason)
    },
  })
  const canceling = useWrite(jobApi.cancelJob, { failed: '没能取消，请重试' })

  /** Returns whether a plan is being made. */
  async function start(wanted: PlanRequest): Promise<boolean> {
    if (creating.isSending.value) return false
    if (retryPause.isCounting.value) {
      if (!notice.value) failure.value ||= '刚失败过一次'
      return false
    }
    failure.value = ''
    failureCode.value = ''
    notice.value = ''
    const answer = await creating.write(wanted)
    const id = idOf(answer?.data.jobId)
    if (id) {
      saveForRunner(KEPT, { jobId: id, request: wanted }, undefined, KEPT_DAYS)
      follow(id, answer?.data.status ?? 'QUEUED')
    }
    // If the answer was lost, or another device was quicker, a job may be running all the same.
    else if (!(await resume())) failure.value = creating.problem.value || OUR_FAULT
    return status.value !== null
  }

  /** Follows a job that is already running: after a reload, or if another device has started it. */
  async function resume(): Promise<boolean> {
    if (jobId.value) return true
    const running = await findRunning().catch(() => undefined)
    // A job from this device may have ended meanwhile. Following it tells the runner how it ended.
    const id = idOf(running?.jobId) || readStartedJob()?.jobId
    if (id && !jobId.value) follow(id, running?.status?.toUpperCase() ?? null)
    return Boolean(running)
  }

  function follow(id: string, known: string | null) {
    forget()
    jobId.value = id
    status.value = known
    const started = readStartedJob()
    request.value = started?.jobId === id ? started.request : null
    stopFollowing = followJob(id, {
      onEvents(more) {
        jobEvents.value = mergeJobEvents(jobEvents.value, more)
      },
      onStatus(now) {
        status.value = now.status ?? 'RUNNING'
        queue.value = now.queue ?? null
      },
      onEnd: (last) => void end(id, last),
    })
  }

  async function end(id: string, last: JobStatus | null) {
    queue.value = null
    // The service no longer knows this old job, so there is nothing to report.
    if (!last && status.value === null) return discardJob()
    const how = last && jobOutcome(last.status)
    if (how === 'finished') return showMade(id, last!)
    const reason = how === 'failed' ? await reasonOf(id) : null
    const { message, isUserConflict } = planFormErrorText(reason, OUR_FAULT)
    if (jobId.value !== id) return
    fail(how === 'canceled' ? CANCELED : message, !isUserConflict)
    failureCode.value = planFormErrorCode(reason)
  }

  async function reasonOf(id: string): Promise<unknown> {
    const { data } = await jobApi.getJobError(id).catch(() => ({ data: null }))
    return data?.errorJson ?? data
  }

  /** If the runner was watching the job, the plan counts as being made until it is on the screen. */
  async function showMade(id: string, { resultId }: JobStatus) {
    if (status.value) status.value = 'FINISHED'
    while (jobId.value === id) {
      try {
        const planId = idOf(resultId) || idOf((await dataOf(jobApi.getJobResult(id)))?.resultId)
        if (!planId) return fail('课表尚未就绪，请重试')
        await showPlan(Number(planId))
        if (jobId.value === id) discardJob()
        return
      } catch (reason) {
        if (!isUnanswered(reason)) return fail(resolveErrorText(reason, '课表加载失败，请重试'))
        // The plan is ready, but the service didn't answer.
        await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
      }
    }
  }

  /** The runner may try again at once if they can correct the failure, or if it happened while the page was closed. */
  function fail(text: string, needsPause = true) {
    const wasWatched = status.value !== null
    discardJob()
    failure.value = text
    if (needsPause && wasWatched) retryPause.start()
    else retryPause.stop()
  }

  async function cancel() {
    const id = jobId.value
    const answer = id && (await canceling.write(id))
    // The plan may already have been finished.
    if (!answer || jobId.value !== id || jobOutcome(answer.data?.status) === 'finished') return
    discardJob()
    notice.value = '已取消生成。改一改条件，可以再排一次。'
    retryPause.start()
  }

  function forget() {
    stopFollowing()
    jobId.value = null
    status.value = null
    queue.value = null
    jobEvents.value = []
    request.value = null
    failure.value = ''
    failureCode.value = ''
    notice.value = ''
  }
  function discardJob() {
    forget()
    removeSaved(KEPT)
  }
  onAccountChange(() => {
    forget()
    retryPause.stop()
  })

  return reactive({
    status,
    queue,
    /** What the runner asked for; null without a job, or if another device has started it */
    request,
    isGenerating: computed(() => status.value !== null),
    isStarting: creating.isSending,
    isCanceling: canceling.isSending,
    progress,
    messages: computed(() => planMessages(events.value)),
    liveWeeks: computed(() => draftedWeeks(events.value)),
    context: computed(() => planContext(jobEvents.value)),
    /** Why there is no new plan, with the seconds until the runner may try again */
    error: computed(() =>
      failure.value && retryPause.isCounting.value
        ? `${failure.value}（${retryPause.remaining.value} 秒后才能再试）`
        : failure.value,
    ),
    errorCode: failureCode,
    notice,
    retrySecondsLeft: retryPause.remaining,
    start,
    cancel,
    resume,
  })
}
export const usePlanJob = createGlobalState(createPlanJob)
