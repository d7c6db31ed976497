import { isRecord } from '@/lib/checks'
import { appPlugin, isAndroidApp, openExternalUrl } from '@/lib/host/native'
import { ANDROID_DOWNLOAD_PAGE_URL } from '@/lib/host/site'
import { readStored, writeStored } from '@/lib/storage'
import { isWholeNumberAtLeast, readPublishedFile } from './published'

/** The Android app is downloaded from our own site, so the client itself tells runners about newer versions. */

export interface AndroidUpdateManifest {
  schemaVersion: 1
  channel: 'stable'
  compatibilityPolicy: 'server-announced'
  /** Older versions must be updated. */
  minimumSupportedVersionCode: number
  downloadPageUrl: string
  latest: {
    versionName: string
    versionCode: number
    downloadUrl: string
    publishedAt: string
    releaseNotes: string[]
  }
}

export interface AndroidUpdateCheck {
  manifest: AndroidUpdateManifest
  currentVersionCode: number
  hasUpdate: boolean
  isRequired: boolean
}

function isHttpsUrl(value: unknown): boolean {
  try {
    return typeof value === 'string' && new URL(value).protocol === 'https:'
  } catch {
    return false
  }
}

const isLatest = (value: unknown) =>
  isRecord(value) &&
  typeof value.versionName === 'string' &&
  isWholeNumberAtLeast(value.versionCode, 1) &&
  isHttpsUrl(value.downloadUrl) &&
  typeof value.publishedAt === 'string' &&
  Array.isArray(value.releaseNotes) &&
  value.releaseNotes.every((note) => typeof note === 'string' && note.trim())

export function validateAndroidUpdateManifest(body: unknown): AndroidUpdateManifest | null {
  const isSound =
    isRecord(body) &&
    body.schemaVersion === 1 &&
    body.channel === 'stable' &&
    body.compatibilityPolicy === 'server-announced' &&
    isWholeNumberAtLeast(body.minimumSupportedVersionCode, 0) &&
    isHttpsUrl(body.downloadPageUrl) &&
    isLatest(body.latest)
  return isSound ? (body as unknown as AndroidUpdateManifest) : null
}

/** Null outside the Android app, or if the site or the app sends no valid data. May reject, as without a network. */
export async function checkAndroidUpdate(): Promise<AndroidUpdateCheck | null> {
  if (!isAndroidApp()) return null
  const currentVersionCode = Number((await appPlugin.getInfo()).build)
  if (!isWholeNumberAtLeast(currentVersionCode, 1)) return null
  const body = await readPublishedFile(new URL('latest.json', ANDROID_DOWNLOAD_PAGE_URL).href)
  const manifest = validateAndroidUpdateManifest(isRecord(body) && 'data' in body ? body.data : body)
  return (
    manifest && {
      manifest,
      currentVersionCode,
      hasUpdate: manifest.latest.versionCode > currentVersionCode,
      isRequired: currentVersionCode < manifest.minimumSupportedVersionCode,
    }
  )
}

export const openAndroidDownloadPage = ({ downloadPageUrl }: AndroidUpdateManifest) =>
  openExternalUrl(downloadPageUrl)

// ---- Which updates are announced at the start ----

/** Belongs to this phone, not to the runner: another phone has its own version of the app. */
const DISMISSED_KEY = 'klvr.androidUpdateDismissedVersion'

export function readDismissedAndroidVersion(): number | null {
  const version = Number(readStored(DISMISSED_KEY))
  return isWholeNumberAtLeast(version, 1) ? version : null
}

export function dismissAndroidVersion(versionCode: number) {
  writeStored(DISMISSED_KEY, String(Math.max(versionCode, readDismissedAndroidVersion() ?? 0)))
}

/** An optional update isn't announced if it was dismissed, or if the newest web bundle doesn't need a newer app. */
export function shouldShowAndroidUpdate({
  update: { isRequired, hasUpdate, manifest },
  currentShell,
  remoteShell,
  dismissedVersionCode,
}: {
  update: AndroidUpdateCheck
  currentShell: number
  remoteShell: number | null
  dismissedVersionCode: number | null
}): boolean {
  if (isRequired) return true
  if (!hasUpdate || (remoteShell !== null && remoteShell <= currentShell)) return false
  return dismissedVersionCode === null || dismissedVersionCode < manifest.latest.versionCode
}
