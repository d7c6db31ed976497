import { isRecord } from '@/lib/checks'
import { PUBLIC_SITE_ORIGIN } from '@/lib/host/links'
import { readStoredJson, writeStored } from '@/lib/storage'
import { isWholeNumberAtLeast } from './published'

/**
 * The web bundle that the native shell runs: what the site publishes, what is on this phone, and what to do about it.
 */

export interface WebBundleManifest {
  schemaVersion: 1
  version: string
  /** The generation of the native shell that the bundle needs */
  shell: number
  url: string
  /** Of the archive; the native shell accepts no other. */
  sha256: string
  size: number
  builtAt: string
}

export interface PendingBundle {
  /** The id under which the native shell keeps the bundle */
  id: string
  version: string
  shell: number
}

export interface WebBundleState {
  /** Downloaded, but not switched to yet */
  pending?: PendingBundle
  /** The version that was last switched to, until it is known whether it runs */
  attempt?: string
  /** Versions that didn't run, the latest last */
  failed: string[]
}

const FOLDER = `${PUBLIC_SITE_ORIGIN}/app-web/`
export const WEB_BUNDLE_MANIFEST_URL = `${FOLDER}latest.json`

export function validateWebBundleManifest(body: unknown): WebBundleManifest | null {
  if (!isRecord(body)) return null
  const { schemaVersion, version, shell, url, sha256, size, builtAt } = body
  const isSound =
    schemaVersion === 1 &&
    typeof version === 'string' &&
    /^[\da-f]{12}$/.test(version) &&
    isWholeNumberAtLeast(shell, 1) &&
    url === `${FOLDER}${version}.zip` &&
    typeof sha256 === 'string' &&
    /^[\da-f]{64}$/.test(sha256) &&
    isWholeNumberAtLeast(size, 1) &&
    typeof builtAt === 'string'
  return isSound ? (body as unknown as WebBundleManifest) : null
}

// ---- What is on this phone ----

const STATE_KEY = 'klvr.appWeb.v1'
const FAILED_KEPT = 10

export function readWebBundleState(): WebBundleState {
  const stored = readStoredJson(STATE_KEY)
  if (!isRecord(stored)) return { failed: [] }
  const { pending, attempt, failed } = stored
  return {
    pending: isPendingBundle(pending) ? pending : undefined,
    attempt: typeof attempt === 'string' ? attempt : undefined,
    failed: Array.isArray(failed) ? failed.filter((version) => typeof version === 'string') : [],
  }
}

const isPendingBundle = (value: unknown): value is PendingBundle =>
  isRecord(value) &&
  typeof value.id === 'string' &&
  typeof value.version === 'string' &&
  Number.isSafeInteger(value.shell)

export const saveWebBundleState = (state: WebBundleState) => writeStored(STATE_KEY, JSON.stringify(state))

/** Nothing is awaited between reading and writing, so that no other change is lost. */
export const changeWebBundleState = (change: Partial<WebBundleState>) =>
  saveWebBundleState({ ...readWebBundleState(), ...change })

// ---- Whether to download or switch ----

interface Running {
  running: string
  shell: number
}

export function webBundleDecision({
  manifest,
  running,
  shell,
  failed,
}: Running & {
  manifest: Pick<WebBundleManifest, 'version' | 'shell'>
  failed: readonly string[]
}): 'up-to-date' | 'other-shell' | 'failed-before' | 'download' {
  if (manifest.version === running) return 'up-to-date'
  if (manifest.shell !== shell) return 'other-shell'
  return failed.includes(manifest.version) ? 'failed-before' : 'download'
}

/** For each start. A version that was switched to but isn't running has failed; an outdated `pending` is dropped. */
export function reconcileWebBundleState(
  { pending, attempt, failed: before }: WebBundleState,
  running: string,
  shell: number,
): WebBundleState {
  const hasFailed = attempt !== undefined && attempt !== running && !before.includes(attempt)
  const failed = hasFailed ? [...before, attempt].slice(-FAILED_KEPT) : before
  const isWanted = pending && webBundleDecision({ manifest: pending, running, shell, failed }) === 'download'
  return {
    pending: isWanted ? pending : undefined,
    attempt: attempt === running ? attempt : undefined,
    failed,
  }
}

const LONG_AWAY_MS = 30 * 60_000

export const shouldApplyPendingOnResume = (awayMs: number, { pending }: WebBundleState) =>
  pending !== undefined && awayMs >= LONG_AWAY_MS
