/*
 * Checks the rules behind updates as plain functions, with tables of inputs and expected results
 * and no network or native app. It covers which manifests are accepted, what happens to a web
 * bundle on offer or left over from the last start, when an Android update is announced, and which
 * system updates are new to an account.
 */
import { expect, test } from 'vitest'
import { PUBLIC_SITE_ORIGIN } from '@/lib/host/links'
import {
  shouldShowAndroidUpdate,
  validateAndroidUpdateManifest,
  type AndroidUpdateManifest,
} from './android-update'
import { systemUpdatesWithReadState } from '@/inbox/updates/system-updates'
import { reconcileWebBundleState, validateWebBundleManifest, webBundleDecision } from './web-bundle'

/**
 * `OLD` failed before, `RUNNING` is the bundle in use and `NEXT` is the one on offer.
 */
const [OLD, RUNNING, NEXT] = ['a00000000001', 'a00000000002', 'a00000000003']

test.each([
  ['no fault', {}, true],
  ['a version in capital letters', { version: 'A00000000003' }, false],
  ['an archive on another site', { url: `https://elsewhere.example/app-web/${NEXT}.zip` }, false],
  ['the archive of another version', { url: `${PUBLIC_SITE_ORIGIN}/app-web/${OLD}.zip` }, false],
  ['no checksum', { sha256: '' }, false],
  ['no build time', { builtAt: undefined }, false],
])('a web bundle with %s is accepted: $2', (_, change, isSound) => {
  const manifest = {
    schemaVersion: 1,
    version: NEXT,
    shell: 4,
    url: `${PUBLIC_SITE_ORIGIN}/app-web/${NEXT}.zip`,
    sha256: 'f'.repeat(64),
    size: 9,
    builtAt: '',
  }
  // The change is spread last, so it replaces the sound value, even with `undefined`.
  expect(validateWebBundleManifest({ ...manifest, ...change }) !== null).toBe(isSound)
})

test.each([
  [RUNNING, 5, 'up-to-date'],
  [NEXT, 5, 'other-shell'],
  [OLD, 4, 'failed-before'],
  [NEXT, 4, 'download'],
])(
  'while the bundle a00000000002 runs in native shell 4, the decision about the bundle %s for shell %i is “%s”',
  (version, shell, decision) => {
    const manifest = { version, shell }
    // The bundle for shell 5 is refused although it never failed, and the failed one although its
    // shell fits.
    expect(webBundleDecision({ manifest, running: RUNNING, shell: 4, failed: [OLD] })).toBe(decision)
  },
)

test('when the app starts, a bundle that was tried but isn’t running counts as failed, and a pending one is dropped if it is running already or needs another native shell', () => {
  const pending = { id: 'x', version: NEXT, shell: 4 }
  // A full list of failures, to show that it doesn't grow past ten
  const ten = Array.from({ length: 10 }, (_, index) => `b0000000000${index}`)
  const after = (state: Parameters<typeof reconcileWebBundleState>[0]) =>
    reconcileWebBundleState(state, RUNNING, 4)
  expect(after({ pending, failed: [] })).toEqual({ pending, failed: [] })
  // The tried bundle isn't running, so it joins the failures, the oldest of them drops out, and
  // the pending entry for the same version goes too.
  expect(after({ pending, attempt: NEXT, failed: ten })).toEqual({ failed: [...ten.slice(1), NEXT] })
  // The attempt stays recorded while its bundle runs; `confirmRunningBundle` clears it later.
  expect(after({ attempt: RUNNING, failed: [] })).toEqual({ attempt: RUNNING, failed: [] })
  for (const stale of [{ version: RUNNING }, { shell: 5 }]) {
    expect(after({ pending: { ...pending, ...stale }, failed: [] })).toEqual({ failed: [] })
  }
})

/**
 * With these codes, app 39 must update, 40 and 41 may, and 42 is up to date.
 */
const android: AndroidUpdateManifest = {
  schemaVersion: 1,
  channel: 'stable',
  compatibilityPolicy: 'server-announced',
  minimumSupportedVersionCode: 40,
  downloadPageUrl: 'https://strivon.example/android/',
  latest: {
    versionName: '1.8',
    versionCode: 42,
    downloadUrl: 'https://strivon.example/42.apk',
    publishedAt: '',
    releaseNotes: ['更快'],
  },
}

// The spread is shallow, so a row that changes `latest` has to repeat its other fields. A release
// note of spaces alone is refused, as is a version code below 1.
test.each([
  [{}, true],
  [{ channel: 'beta' }, false],
  [{ downloadPageUrl: 'http://strivon.example/' }, false],
  [{ latest: { ...android.latest, releaseNotes: ['  '] } }, false],
  [{ latest: { ...android.latest, versionCode: 0 } }, false],
])('an Android update manifest with the changes %j is accepted: %s', (change, isSound) => {
  expect(validateAndroidUpdateManifest({ ...android, ...change }) !== null).toBe(isSound)
})

test.each([
  ['isn’t announced if the newest web bundle runs in this app', 41, 4, null, false],
  ['is announced if the newest web bundle needs a newer app', 41, 5, null, true],
  ['is announced if no web bundle is known', 41, null, null, true],
  ['isn’t announced if it was dismissed', 41, 5, 42, false],
  ['is announced if only an older one was dismissed', 41, 5, 41, true],
  ['isn’t announced if the app is up to date', 42, 5, null, false],
  ['is announced even after it was dismissed if the app is too old to be used', 39, 4, 42, true],
])('an Android update %s', (_, currentVersionCode, remoteShell, dismissedVersionCode, isShown) => {
  // Derived as in `checkAndroidUpdate`: 41 gives an optional update, 39 a required one.
  const update = {
    manifest: android,
    currentVersionCode,
    hasUpdate: currentVersionCode < 42,
    isRequired: currentVersionCode < 40,
  }
  expect(shouldShowAndroidUpdate({ update, currentShell: 4, remoteShell, dismissedVersionCode })).toBe(
    isShown,
  )
})

test.each([
  [undefined, ['2026-09-17', '2026-09-14', '2026-09-05', '2026-09-02']],
  ['unreadable', ['2026-09-17', '2026-09-14', '2026-09-05', '2026-09-02']],
  ['2026-09-05T20:00:00Z', ['2026-09-17', '2026-09-14']],
  ['2026-09-14T03:00:00+08:00', ['2026-09-17', '2026-09-14']],
])(
  'for an account with the creation time %s, the updates of these days are new: %j',
  (createdAt, expected) => {
    // Without a readable creation time, nothing counts as older than the account. The time zone
    // matters in the last row: 03:00 at +08:00 is still the previous day in UTC, and the update of
    // the day written there is new.
    const news = systemUpdatesWithReadState([], createdAt).filter(({ isRead }) => !isRead)
    expect(news.map(({ date }) => date)).toEqual(expected)
  },
)
