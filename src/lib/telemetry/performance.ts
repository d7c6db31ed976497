/*
 * Turns the timings of requests, computations, long browser tasks and view blocks into telemetry
 * events. All of them end in `emitSampledTelemetry`, which decides by sample, urgency and a limit
 * per minute what `trackEvent` gets. A request carries its record from `beginApiAttempt` to
 * `recordApiAttempt` and through its retries, while computations and long tasks are summed in a
 * shared map until a timer or a caller flushes it. Each measurement keeps the view load it began
 * in, so a late result isn't counted towards the next view.
 */
import { currentViewLoad, hashFraction, newClientId, nowMs, viewLoadAt, type ViewLoad } from './view-load'
import { normalizeEndpoint } from './endpoint'
import { trackEvent, type EventProps } from './events'
import type { PERFORMANCE_EVENTS } from './schema'

/**
 * Measures how long requests and views take. Slow, failed and critical records are all reported, up to a limit; the
 * others only for a tenth of all view loads.
 */

const SAMPLE_RATE = 0.1
const SLOW_MS = 1500
const SLOW_COMPUTE_MS = 50
const WINDOW_MS = 60_000
/**
 * At most 120 ordinary records pass in a window, which leaves at least 60 of the 180 places to
 * urgent ones.
 */
const WINDOW_LIMIT = { all: 180, ordinary: 120 }

const FAILED = new Set(['error', 'business_error', 'http_error', 'network_error', 'timeout', 'retry'])

let windowStart = 0
let passed = { all: 0, ordinary: 0 }
let refused = 0

export function emitSampledTelemetry(
  name: keyof typeof PERFORMANCE_EVENTS,
  props: EventProps,
  critical = false,
  promoted = false,
) {
  const duration = Number(props.totalDurationMs ?? props.durationMs ?? 0)
  const isError = FAILED.has(String(props.outcome))
  // A compute summary is judged by its sum: ten computations of 6 ms make 60 ms and count as slow.
  // A record without a duration counts as 0.
  const isSlow = duration >= (name === 'view_compute_summary' ? SLOW_COMPUTE_MS : SLOW_MS)
  // The view load comes first, so that its records are sampled by the same id.
  const subject = props.viewLoadId ?? props.operationId ?? currentViewLoad().viewLoadId
  const isRandom = hashFraction(String(subject)) < SAMPLE_RATE
  const isUrgent = critical || isError || isSlow || promoted
  if (!isRandom && !isUrgent) return

  const now = nowMs()
  // The window is fixed, not sliding: it starts with the first record that comes a minute or more
  // after the previous start.
  if (now - windowStart >= WINDOW_MS) {
    windowStart = now
    passed = { all: 0, ordinary: 0 }
  }
  if (passed.all >= WINDOW_LIMIT.all || (!isUrgent && passed.ordinary >= WINDOW_LIMIT.ordinary)) {
    refused += 1
    return
  }
  passed.all += 1
  if (!isUrgent) passed.ordinary += 1
  // Refusals are reported with the next record that passes, even in a later window. This event
  // goes straight to `trackEvent` and takes no place in the limit.
  if (refused) trackEvent('analytics_queue_overflow', { droppedCount: refused })
  refused = 0

  // `sampleRate` is the chance this record had of being reported. A slow record in the sample has
  // population `random` and rate 0.1; outside it, `slow_error` and 1.
  trackEvent(name, {
    ...props,
    telemetrySchemaVersion: 1,
    frontendRelease: 'web-unknown',
    samplingRate: SAMPLE_RATE,
    sampleKind: critical ? 'critical' : isError ? 'error' : isSlow ? 'slow' : 'normal',
    population: critical ? 'all' : isRandom ? 'random' : 'slow_error',
    sampleRate: critical || !isRandom ? 1 : SAMPLE_RATE,
    sampleReason: critical ? 'critical' : isRandom ? 'normal' : isError || promoted ? 'error' : 'slow',
    visibility: document.hidden ? 'hidden' : 'visible',
  })
}

const viewProps = ({ viewLoadId, view, entryKind }: ViewLoad) => ({ viewLoadId, view, entryKind })

// ---- Requests ----

/** One request with all its attempts; a retry continues the same record. */
export interface ApiAttemptRecord {
  /**
   * Stays the same for all attempts, as do `view` and `startedAt`; `clientAttemptId` and
   * `attemptStartedAt` are new for each.
   */
  operationId: string
  clientAttemptId: string
  view: ViewLoad
  startedAt: number
  attemptStartedAt: number
  attemptNo: number
  /** The total time waited before retries */
  retryDelayMs: number
  endpoint: string
  method: string
  background: boolean
  attemptFinished: boolean
  /** Reported even if it isn't in the sample */
  promoted: boolean
}

interface MeasuredRequest {
  url?: string
  method?: string
  klvrBackground?: boolean
  klvrPerformance?: ApiAttemptRecord
}

export interface ApiAttemptResult {
  outcome: 'success' | 'business_error' | 'canceled' | 'timeout' | 'http_error' | 'network_error'
  status?: number | null
  businessCode?: unknown
  requestId?: unknown
  backendRelease?: unknown
  /** The request will be sent again. */
  retry?: boolean
}

/**
 * Tested on the normalized path, so these words must also be in `PATH_WORDS`: otherwise
 * `/events/batch` would turn into `/:key/batch`, and sending telemetry would produce more
 * telemetry.
 */
const UNMEASURED = /^\/(events|actuator)(\/|$)|^\/health$|^\/internal\/ai-traces\/capability/

/** Call it before each attempt. Undefined for requests that aren't measured, such as those of telemetry itself. */
export function beginApiAttempt(request: MeasuredRequest): ApiAttemptRecord | undefined {
  const endpoint = normalizeEndpoint(request.url ?? '')
  if (UNMEASURED.test(endpoint)) return undefined
  const now = nowMs()
  // Only the first attempt creates the record. A retry continues it only if it passes the same
  // request object or one that carries `klvrPerformance` over.
  const record = (request.klvrPerformance ??= {
    operationId: newClientId(),
    clientAttemptId: '',
    view: currentViewLoad(),
    startedAt: now,
    attemptStartedAt: now,
    attemptNo: 0,
    retryDelayMs: 0,
    endpoint,
    method: (request.method ?? 'get').toUpperCase(),
    background: request.klvrBackground === true,
    attemptFinished: false,
    promoted: false,
  })
  record.attemptNo += 1
  record.clientAttemptId = newClientId()
  record.attemptStartedAt = now
  record.attemptFinished = false
  return record
}

/** The value if it has the expected form, or else undefined */
const matching = (value: unknown, form: RegExp) =>
  typeof value === 'string' && form.test(value) ? value : undefined

export function recordApiAttempt(record: ApiAttemptRecord | undefined, result: ApiAttemptResult) {
  // An attempt is reported once; later results are ignored until `beginApiAttempt` opens the next
  // one.
  if (!record || record.attemptFinished) return
  record.attemptFinished = true
  const { outcome, status = null, businessCode, retry = false } = result
  const now = nowMs()
  const attemptMs = Math.round(now - record.attemptStartedAt)
  // Stays true once set, so after a failed attempt the quick, successful retry is reported too.
  // Being canceled doesn't promote a request by itself.
  record.promoted ||= retry || !['success', 'canceled'].includes(outcome) || attemptMs >= SLOW_MS

  const common = {
    operationId: record.operationId,
    clientAttemptId: record.clientAttemptId,
    ...viewProps(record.view),
    endpoint: record.endpoint,
    method: record.method,
    status,
    requestId: matching(result.requestId, /^[\w.:-]{1,96}$/),
    backendRelease: matching(result.backendRelease, /^[\w.:+-]{1,40}$/),
    businessCode: typeof businessCode === 'number' ? businessCode : matching(businessCode, /^[\w-]{1,48}$/),
    attemptNo: record.attemptNo,
    retryCount: record.attemptNo - 1,
    retryDelayMs: Math.round(record.retryDelayMs),
    background: record.background,
  }
  const report = (props: EventProps) =>
    emitSampledTelemetry('api_request_finished', { ...common, ...props }, false, record.promoted)
  report({ scope: 'attempt', outcome: retry ? 'retry' : outcome, durationMs: attemptMs })
  if (retry) return
  // Counts from the first attempt, waits included: 200 ms, a wait of 300 ms and a retry of 100 ms
  // give two attempt records and one logical record of 600 ms.
  const totalMs = Math.round(now - record.startedAt)
  report({ scope: 'logical', outcome, durationMs: totalMs, totalDurationMs: totalMs })
}

// ---- Computations ----

interface ComputeSummary {
  view: ViewLoad
  kind: string
  count: number
  total: number
  maximum: number
  inputCount?: number
}

const LONG_TASKS = 'browser_long_tasks'
const SUMMARY_LIMIT = 32
const SUMMARY_AFTER_MS = 10_000

const summaries = new Map<string, ComputeSummary>()
let summaryTimer: ReturnType<typeof setTimeout> | undefined
/**
 * Sent with each summary, to tell a view without long tasks from a browser that can't report them.
 */
let longTaskSupported = false

function addCompute(view: ViewLoad, kind: string, duration: number, inputCount?: number) {
  const key = `${view.viewLoadId}:${kind}`
  let summary = summaries.get(key)
  if (!summary) {
    // When the map is full, new pairs of view and kind are dropped until the next flush, while
    // known ones keep counting.
    if (summaries.size >= SUMMARY_LIMIT) return
    summaries.set(key, (summary = { view, kind, count: 0, total: 0, maximum: 0 }))
  }
  summary.count += 1
  summary.total += duration
  summary.maximum = Math.max(summary.maximum, duration)
  if (inputCount !== undefined) summary.inputCount = Math.max(summary.inputCount ?? 0, inputCount)
  // Later computations don't postpone the timer, so a summary waits about ten seconds at most.
  summaryTimer ??= setTimeout(flushViewComputeSummaries, SUMMARY_AFTER_MS)
}

/** Runs the computation at once and counts its time towards the view that is shown. */
export function measureCompute<T>(kind: string, inputCount: number | undefined, compute: () => T): T {
  // Read before `compute` runs, in case the view changes meanwhile. A computation that throws is
  // timed as well, and its error goes on to the caller.
  const view = currentViewLoad()
  const startedAt = nowMs()
  try {
    return compute()
  } finally {
    addCompute(view, kind, Math.max(0, nowMs() - startedAt), inputCount)
  }
}

export function flushViewComputeSummaries() {
  clearTimeout(summaryTimer)
  // `addCompute` starts a timer only if this is undefined, so leaving the old one here would end
  // the timed flushes.
  summaryTimer = undefined
  for (const { view, kind, count, total, maximum, inputCount } of summaries.values()) {
    const durationMs = Math.round(total)
    emitSampledTelemetry('view_compute_summary', {
      ...viewProps(view),
      computeKind: kind,
      count,
      durationMs,
      maxDurationMs: Math.round(maximum),
      inputCount,
      longTaskSupported,
      ...(kind === LONG_TASKS && { longTaskCount: count, longTaskDurationMs: durationMs }),
    })
  }
  summaries.clear()
}

export function watchLongTasks() {
  if (!globalThis.PerformanceObserver?.supportedEntryTypes?.includes('longtask')) return
  longTaskSupported = true
  new PerformanceObserver((tasks) => {
    for (const { startTime, duration } of tasks.getEntries()) {
      // Tasks are reported after they have run, when another view may be showing, so the view is
      // looked up by the start time.
      const view = viewLoadAt(startTime)
      if (view) addCompute(view, LONG_TASKS, duration)
    }
  }).observe({ entryTypes: ['longtask'] })
}

// ---- Blocks of a view ----

export interface ViewBlock {
  end(outcome?: string, extra?: EventProps): void
}

const PAINT_PATIENCE_MS = 250

/** Times one block of data that a view loads, up to the frame that shows it. */
export function startViewBlock(block: string, props: EventProps = {}): ViewBlock {
  const view = currentViewLoad()
  const startedAt = nowMs()
  let hasEnded = false

  function end(outcome = 'ready', extra: EventProps = {}) {
    if (hasEnded) return
    hasEnded = true
    const elapsed = Math.round(nowMs() - startedAt)
    const record = {
      ...props,
      ...extra,
      ...viewProps(view),
      block,
      outcome,
      dataReadyMs: elapsed,
      durationMs: elapsed,
    }
    const report = (painted?: EventProps) =>
      emitSampledTelemetry('view_block_finished', { ...record, ...painted })
    // Without a frame to wait for, the record goes out at once and has no `paintMs`. Hidden pages
    // may get no frames.
    if (outcome !== 'ready' || document.hidden || !globalThis.requestAnimationFrame) return report()

    // The frame and the timer cancel each other, so one record is sent: with `paintMs` if the
    // frame comes first, without it after 250 ms.
    const frame = requestAnimationFrame(() => {
      clearTimeout(patience)
      report({ paintMs: Math.round(nowMs() - startedAt) })
    })
    const patience = setTimeout(() => {
      cancelAnimationFrame(frame)
      report()
    }, PAINT_PATIENCE_MS)
  }
  return { end }
}
