import { watch } from 'vue'
import { wait } from '@/lib/requests/transport'
import { nativePlugins, onAppStateChange } from '@/lib/host/native'
import { readPendingLink } from '@/lib/pending-link'
import { runnerId } from '@/lib/session'
import { isPageInUse } from './page-in-use'
import { readPublishedFile } from './published'
import {
  changeWebBundleState,
  readWebBundleState,
  reconcileWebBundleState,
  saveWebBundleState,
  shouldApplyPendingOnResume,
  validateWebBundleManifest,
  WEB_BUNDLE_MANIFEST_URL,
  webBundleDecision,
  type PendingBundle,
} from './web-bundle'

/**
 * In the native app, the web bundle updates itself: it downloads the next version while the runner goes on, and
 * switches to it later, when that interrupts nothing. Runners aren't told about it.
 */

/** The generation of the native shell for which this web bundle is written */
export const WEB_BUNDLE_SHELL = 4
/** The build writes the version into the page. */
const WEB_BUNDLE_VERSION = document.querySelector<HTMLMetaElement>('meta[name="web-bundle"]')?.content ?? ''
const self = { running: WEB_BUNDLE_VERSION, shell: WEB_BUNDLE_SHELL }

const SWITCH_MS = 6000
const SIGN_IN_MS = 8000
const SIGN_IN_SETTLES_MS = 1200
const CHECK_EVERY_MS = 10 * 60_000

const until = (time: number) => wait(Math.max(0, time - Date.now()))

// ---- Downloading the next bundle ----

let check: { shellKnown: Promise<void>; ended: Promise<void> } | null = null
let checkedAt = 0
let remoteShell: number | null = null

/** Starts a check, unless one is running. Resolves when it has ended. */
export function runWebBundleCheck(): Promise<void> {
  if (check) return check.ended
  checkedAt = Date.now()
  let tellShell = () => {}
  const shellKnown = new Promise<void>((resolve) => {
    tellShell = resolve
  })
  const ended = checkWebBundleUpdate(tellShell)
    .catch(() => {})
    .finally(() => {
      tellShell()
      check = null
    })
  check = { shellKnown, ended }
  return ended
}

async function checkWebBundleUpdate(onShellKnown: () => void) {
  const manifest = validateWebBundleManifest(await readPublishedFile(WEB_BUNDLE_MANIFEST_URL))
  if (!manifest) return
  const { version, shell, url, sha256 } = manifest
  remoteShell = shell
  onShellKnown()
  const { LiveUpdate } = await nativePlugins()
  const { pending, failed } = readWebBundleState()
  if (pending && pending.version !== version) {
    changeWebBundleState({ pending: undefined })
    LiveUpdate.delete({ id: pending.id }).catch(() => {})
  }
  if (pending?.version === version || webBundleDecision({ manifest, ...self, failed }) !== 'download') return
  const { bundles } = await LiveUpdate.list()
  const { id } =
    bundles.find((held) => held.version === version && !['error', 'downloading'].includes(held.status)) ??
    (await LiveUpdate.download({ url, version, checksum: sha256 }))
  changeWebBundleState({ pending: { id, version, shell } })
}

/** The generation of the native shell that the site's newest bundle needs; null if it isn't known in time */
export async function remoteShellVersion(patienceMs = 3000): Promise<number | null> {
  if (remoteShell === null && check) await Promise.race([check.shellKnown, wait(patienceMs)])
  return remoteShell
}

// ---- Switching to the next bundle ----

/** Replaces the page, so it only settles if the bundle can't be used now, or if the switch fails or takes too long. */
async function applyPendingWebBundle(pending: PendingBundle, deadline: number) {
  const { LiveUpdate } = await nativePlugins()
  const { bundles } = await LiveUpdate.list()
  const isStillPending = readWebBundleState().pending?.id === pending.id
  if (!isStillPending || Date.now() > deadline || isPageInUse()) return
  const bundle = bundles.find(({ id, version }) => id === pending.id && version === pending.version)
  if (!bundle || bundle.status === 'error') {
    changeWebBundleState({ pending: undefined })
    return
  }
  changeWebBundleState({ pending: undefined, attempt: pending.version })
  let isChanging = false
  const change = LiveUpdate.set({ id: pending.id }).then(() => {
    isChanging = true
    return until(deadline)
  })
  await Promise.race([change, until(deadline)])
  // Once the switch has begun, only the next start can tell how it went.
  if (!isChanging) changeWebBundleState({ attempt: undefined })
}

const tryToApply = (pending: PendingBundle, deadline = Date.now() + SWITCH_MS) =>
  Promise.race([applyPendingWebBundle(pending, deadline).catch(() => {}), until(deadline)])

/** Await it before the app is rendered, so that a bundle that was downloaded earlier can take over first. */
export async function initLiveUpdate() {
  const state = reconcileWebBundleState(readWebBundleState(), WEB_BUNDLE_VERSION, WEB_BUNDLE_SHELL)
  saveWebBundleState(state)
  if (state.pending) await tryToApply(state.pending)

  let leftAt: number | null = null
  void onAppStateChange((isActive) => {
    if (!isActive) {
      leftAt ??= Date.now()
      return
    }
    const awayMs = leftAt === null ? 0 : Date.now() - leftAt
    leftAt = null
    const held = readWebBundleState()
    if (held.pending && shouldApplyPendingOnResume(awayMs, held)) void tryToApply(held.pending)
    else if (Date.now() - checkedAt >= CHECK_EVERY_MS) void runWebBundleCheck()
  })
  void runWebBundleCheck()
}

/** Tells the native shell that this bundle works. Otherwise the shell would return to the previous one. */
export async function confirmRunningBundle() {
  if (readWebBundleState().attempt === WEB_BUNDLE_VERSION) changeWebBundleState({ attempt: undefined })
  await (await nativePlugins()).LiveUpdate.notifyReady().catch(() => {})
}

/**
 * Call it after the attempt to restore the session. Right after a later sign-in the runner hasn't begun anything, which
 * is a good moment to switch, unless they are being led to where a link leads.
 */
export function updateAfterSignIn() {
  watch(runnerId, (id, before) => {
    if (id !== null && before === null && !readPendingLink()) void applyPendingWebBundleAfterSignIn()
  })
}

async function applyPendingWebBundleAfterSignIn() {
  const deadline = Date.now() + SIGN_IN_MS
  await wait(SIGN_IN_SETTLES_MS)
  if (!readWebBundleState().pending && check) await Promise.race([check.ended, until(deadline)])
  const { pending } = readWebBundleState()
  if (pending && Date.now() < deadline) {
    await tryToApply(pending, Math.min(deadline, Date.now() + SWITCH_MS))
  }
}
