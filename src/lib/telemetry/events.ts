import { needsFirstLaunchPrivacy } from '../host/legal'
import { isInstalledWebApp, isIosApp, isNativeApp } from '../host/native'
import { readStored, readStoredJson, writeStored } from '../storage'
import { hashFraction, newClientId } from './view-load'
import { ANALYTICS_EVENT_SCHEMA, PERFORMANCE_EVENTS, type AnalyticsEventName } from './schema'

/**
 * Reports how the product is used. Events wait in local storage and are sent in small batches, if the service wants
 * them, the runner hasn't switched them off and, in the native app, the privacy policy has been accepted.
 */

type PropValue = string | number | boolean | null
export type EventProps = Record<string, unknown>

export interface AnalyticsEvent {
  schemaVersion: 1
  clientEventId: string
  name: string
  occurredAt: string
  sessionId: string
  deviceId: string
  userId: string | number | null
  view: string | null
  props: Record<string, PropValue>
  appVersion: string
  platform: 'ios' | 'android' | 'pwa' | 'web'
}

/** Sends as the signed-in runner, if there is one. An expired session doesn't sign them out here. */
export type TelemetrySender = (path: string, request: RequestInit) => Promise<Response>

const QUEUE_KEY = 'klvr_analytics_queue_v1'
const SWITCH_KEY = 'klvr_analytics_enabled_v1'
const DEVICE_KEY = 'klvr_analytics_device_id_v1'

const KIB = 1024
const QUEUE_LIMIT = { events: 500, bytes: 256 * KIB }
const BATCH_LIMIT = { events: 100, bytes: 48 * KIB }
const FLUSH_AT_EVENTS = 20
const KEPT_IF_FULL = 20
const FLUSH_AFTER_MS = 10_000
const SAVE_AFTER_MS = 1000
const SESSION_MS = 30 * 60_000

// ---- Runner, device and visit, and whether events are wanted ----

let userId: string | number | null = null
let view: string | null = null
let appVersion = 'web-unknown'
let deviceId: string | null = null
let sessionId = newClientId()
let lastEventAt = Date.now()

/** From the service; off until it has answered. */
let config = { enabled: false, sampleRate: 1 }
let isConfigRead = false
let markConfigRead!: () => void
const configRead = new Promise<void>((resolve) => {
  markConfigRead = resolve
})

let switchedOn: boolean | null = null
/** Counts the changes of the switch, so that a batch that is being sent notices them. */
let switchChanges = 0

export const setAnalyticsUserId = (id: string | number | null) => {
  userId = id
}

export function setAnalyticsAppVersion(version: string) {
  appVersion = version.trim().slice(0, 32) || appVersion
}

export const analyticsSwitchOn = () => switchedOn ?? readStored(SWITCH_KEY) !== 'false'

const isActive = () => analyticsSwitchOn() && config.enabled && !needsFirstLaunchPrivacy()

function platform(): AnalyticsEvent['platform'] {
  if (isNativeApp()) return isIosApp() ? 'ios' : 'android'
  return isInstalledWebApp() ? 'pwa' : 'web'
}

function storedDeviceId(): string {
  deviceId ??= readStored(DEVICE_KEY)
  if (!deviceId) writeStored(DEVICE_KEY, (deviceId = newClientId()))
  return deviceId
}

/** The id of the runner's visit. A new visit begins after half an hour without events. */
function sessionOfEvent(): string {
  const now = Date.now()
  if (now - lastEventAt > SESSION_MS) sessionId = newClientId()
  lastEventAt = now
  return sessionId
}

// ---- The queue ----

let queue: AnalyticsEvent[] = []
let queuedBytes = 0
let saveTimer: ReturnType<typeof setTimeout> | undefined
let flushTimer: ReturnType<typeof setTimeout> | undefined

/** An upper bound for the size of the event's JSON in bytes, without building it */
function sizeOf({ props, ...event }: AnalyticsEvent): number {
  const texts = [event.appVersion, event.sessionId, event.deviceId, event.view]
  const own = texts.reduce((sum, text) => sum + 6 * (text?.length ?? 0), 512)
  return Object.entries(props).reduce(
    (sum, [key, value]) => sum + 6 * key.length + 6 * String(value).length + 8,
    own,
  )
}

function replaceQueue(events: AnalyticsEvent[]) {
  queue = events
  queuedBytes = events.reduce((sum, event) => sum + sizeOf(event), 0)
}

/** Removes the oldest events until the queue is within its limits, and returns how many. */
function trimQueue(): number {
  let dropped = 0
  while (queue.length > QUEUE_LIMIT.events || queuedBytes > QUEUE_LIMIT.bytes) {
    queuedBytes -= sizeOf(queue.shift()!)
    dropped += 1
  }
  return dropped
}

function saveQueue() {
  clearTimeout(saveTimer)
  saveTimer = undefined
  if (!writeStored(QUEUE_KEY, JSON.stringify(queue))) replaceQueue(queue.slice(-KEPT_IF_FULL))
}

export function clearAnalyticsQueue() {
  replaceQueue([])
  clearTimeout(saveTimer)
  clearTimeout(flushTimer)
  saveTimer = flushTimer = undefined
  writeStored(QUEUE_KEY, null)
}

const isStoredEvent = (entry: unknown): entry is AnalyticsEvent => {
  const { name, props } = (entry ?? {}) as Partial<AnalyticsEvent>
  return typeof name === 'string' && typeof props === 'object' && props !== null
}

function restoreQueue() {
  const stored = readStoredJson(QUEUE_KEY)
  if (!Array.isArray(stored)) return clearAnalyticsQueue()
  replaceQueue(stored.filter(isStoredEvent).slice(-QUEUE_LIMIT.events))
  trimQueue()
}

// ---- Tracking ----

let hasWarned = false

/** Never throws and never waits; an event may be lost. */
export function trackEvent(name: AnalyticsEventName, props: EventProps = {}): void {
  try {
    if (!analyticsSwitchOn()) return
    if (isConfigRead) track(name, props)
    else void configRead.then(() => trackEvent(name, props))
  } catch {
    if (!hasWarned) console.warn('Analytics event dropped')
    hasWarned = true
  }
}

function track(name: AnalyticsEventName, given: EventProps) {
  if (!isActive()) return
  const props = allowedProps(name, given)
  if (name === 'view_entered' && typeof props.view === 'string') view = props.view
  const session = sessionOfEvent()
  if (!(name in PERFORMANCE_EVENTS) && hashFraction(session) >= config.sampleRate) return
  if (name === 'ai_stream_first_visible') Object.assign(props, sessionSampleProps())
  const event: AnalyticsEvent = {
    schemaVersion: 1,
    clientEventId: newClientId(),
    name,
    occurredAt: new Date().toISOString(),
    sessionId: session,
    deviceId: storedDeviceId(),
    userId,
    view,
    props,
    appVersion,
    platform: platform(),
  }
  if (sizeOf(event) > BATCH_LIMIT.bytes) return reportDropped(name, 1)

  queue.push(event)
  queuedBytes += sizeOf(event)
  const dropped = trimQueue()
  saveTimer ??= setTimeout(saveQueue, SAVE_AFTER_MS)
  if (dropped) reportDropped(name, dropped)
  if (queue.length >= FLUSH_AT_EVENTS) void flushAnalytics('batch')
  else armFlushTimer()
}

function reportDropped(name: AnalyticsEventName, droppedCount: number) {
  if (name !== 'analytics_queue_overflow') trackEvent('analytics_queue_overflow', { droppedCount })
}

function allowedProps(name: AnalyticsEventName, given: EventProps): AnalyticsEvent['props'] {
  const allowed = (ANALYTICS_EVENT_SCHEMA[name] ?? '').split(' ')
  const isPlain = (value: unknown): value is PropValue =>
    value === null || ['string', 'number', 'boolean'].includes(typeof value)
  return Object.fromEntries(
    Object.entries(given).filter(
      (entry): entry is [string, PropValue] => allowed.includes(entry[0]) && isPlain(entry[1]),
    ),
  )
}

function sessionSampleProps(): AnalyticsEvent['props'] {
  const { sampleRate } = config
  return {
    telemetrySchemaVersion: 1,
    frontendRelease: 'web-unknown',
    population: sampleRate >= 1 ? 'all' : 'random',
    sampleRate,
    samplingRate: sampleRate,
    sampleKind: 'critical',
    sampleReason: sampleRate >= 1 ? 'all' : 'session',
    visibility: document.hidden ? 'hidden' : 'visible',
  }
}

// ---- Sending ----

let send: TelemetrySender | null = null
let flushUnderWay: { done: Promise<void>; abort: AbortController } | null = null

function armFlushTimer() {
  flushTimer ??= setTimeout(() => {
    flushTimer = undefined
    void flushAnalytics('timer')
  }, FLUSH_AFTER_MS)
}

type FlushReason = 'batch' | 'timer' | 'hidden' | 'online' | 'manual' | 'background'

/** Sends one batch; what remains is sent later. */
export async function flushAnalytics(reason: FlushReason): Promise<void> {
  if (flushUnderWay) {
    // The page may close before the batch has been sent.
    if (reason === 'hidden' || reason === 'background') saveQueue()
    return flushUnderWay.done
  }
  if (!isActive()) return
  clearTimeout(flushTimer)
  flushTimer = undefined
  saveQueue()
  if (!queue.length) return
  const abort = new AbortController()
  flushUnderWay = { abort, done: sendBatch(abort.signal) }
  await flushUnderWay.done
}

async function sendBatch(signal: AbortSignal) {
  const batch = nextBatch()
  const changes = switchChanges
  const isSent = await postBatch(batch, signal)
  flushUnderWay = null
  if (isSent && isActive() && switchChanges === changes) {
    const sent = new Set(batch.map(({ clientEventId }) => clientEventId))
    replaceQueue(queue.filter(({ clientEventId }) => !sent.has(clientEventId)))
    saveQueue()
  }
  if (isActive() && queue.length) armFlushTimer()
}

function nextBatch(): AnalyticsEvent[] {
  let bytes = 0
  const end = queue.findIndex((event, index) => {
    bytes += sizeOf(event)
    return index > 0 && (index >= BATCH_LIMIT.events || bytes > BATCH_LIMIT.bytes)
  })
  return end < 0 ? [...queue] : queue.slice(0, end)
}

/** Also true for most refusals, because sending the batch again wouldn't help */
async function postBatch(events: AnalyticsEvent[], signal: AbortSignal): Promise<boolean> {
  for (const isLastTry of [false, true]) {
    if (!isActive() || signal.aborted || !send) return false
    const status = await statusOf(
      send('/events/batch', {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ events }),
        keepalive: true,
        signal,
      }),
    )
    if (status >= 200 && status < 500 && status !== 429) return true
    if (!isLastTry) await new Promise((resolve) => setTimeout(resolve, 300 + Math.random() * 700))
  }
  return false
}

/** 0 when no answer came. */
async function statusOf(answer: Promise<Response>): Promise<number> {
  try {
    const { status, body } = await answer
    body?.cancel().catch(() => {})
    return status
  } catch {
    return 0
  }
}

/** The runner's switch. Switching off deletes unsent events at once. */
export function setAnalyticsEnabled(on: boolean) {
  writeStored(SWITCH_KEY, String(on))
  switchedOn = on
  switchChanges += 1
  if (on) return
  flushUnderWay?.abort.abort()
  clearAnalyticsQueue()
}

/**
 * Restores the unsent events of an earlier page, and asks the service whether it wants events. Until it answers, all
 * events wait.
 */
export async function loadAnalyticsQueue(sender: TelemetrySender) {
  send = sender
  if (analyticsSwitchOn()) restoreQueue()
  else clearAnalyticsQueue()
  config = await readConfig(sender)
  isConfigRead = true
  markConfigRead()
  if (isActive() && queue.length) void flushAnalytics('manual')
}

async function readConfig(sender: TelemetrySender): Promise<typeof config> {
  try {
    const answer = await sender('/events/config', { headers: { Accept: 'application/json' } })
    if (!answer.ok) return config
    const body = await answer.json()
    const { enabled, sampleRate } = body?.data ?? body ?? {}
    return {
      enabled: enabled === true,
      sampleRate: typeof sampleRate === 'number' ? Math.min(1, Math.max(0, sampleRate)) : 1,
    }
  } catch {
    return config
  }
}
