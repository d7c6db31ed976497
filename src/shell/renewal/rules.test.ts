import { expect, test } from 'vitest'
import { PUBLIC_SITE_ORIGIN } from '@/lib/host/links'
import {
  shouldShowAndroidUpdate,
  validateAndroidUpdateManifest,
  type AndroidUpdateManifest,
} from './android-update'
import { systemUpdatesWithReadState } from '@/inbox/updates/system-updates'
import { reconcileWebBundleState, validateWebBundleManifest, webBundleDecision } from './web-bundle'

const [OLD, RUNNING, NEXT] = ['a00000000001', 'a00000000002', 'a00000000003']

test.each([
  ['nothing amiss', {}, true],
  ['capital letters', { version: 'A00000000003' }, false],
  ['an archive elsewhere', { url: `https://elsewhere.example/app-web/${NEXT}.zip` }, false],
  ['the archive of another version', { url: `${PUBLIC_SITE_ORIGIN}/app-web/${OLD}.zip` }, false],
  ['no checksum', { sha256: '' }, false],
  ['no build time', { builtAt: undefined }, false],
])('whether a web bundle from the site is accepted: one with %s', (_, change, isSound) => {
  const manifest = {
    schemaVersion: 1,
    version: NEXT,
    shell: 4,
    url: `${PUBLIC_SITE_ORIGIN}/app-web/${NEXT}.zip`,
    sha256: 'f'.repeat(64),
    size: 9,
    builtAt: '',
  }
  expect(validateWebBundleManifest({ ...manifest, ...change }) !== null).toBe(isSound)
})

test.each([
  [RUNNING, 5, 'up-to-date'],
  [NEXT, 5, 'other-shell'],
  [OLD, 4, 'failed-before'],
  [NEXT, 4, 'download'],
])('what happens to bundle %s for shell %i: %s', (version, shell, decision) => {
  const manifest = { version, shell }
  expect(webBundleDecision({ manifest, running: RUNNING, shell: 4, failed: [OLD] })).toBe(decision)
})

test('at a start, a bundle that was switched to but does not run counts as failed, and outdated ones are dropped', () => {
  const pending = { id: 'x', version: NEXT, shell: 4 }
  const ten = Array.from({ length: 10 }, (_, index) => `b0000000000${index}`)
  const after = (state: Parameters<typeof reconcileWebBundleState>[0]) =>
    reconcileWebBundleState(state, RUNNING, 4)
  expect(after({ pending, failed: [] })).toEqual({ pending, failed: [] })
  expect(after({ pending, attempt: NEXT, failed: ten })).toEqual({ failed: [...ten.slice(1), NEXT] })
  expect(after({ attempt: RUNNING, failed: [] })).toEqual({ attempt: RUNNING, failed: [] })
  for (const stale of [{ version: RUNNING }, { shell: 5 }]) {
    expect(after({ pending: { ...pending, ...stale }, failed: [] })).toEqual({ failed: [] })
  }
})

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

test.each([
  [{}, true],
  [{ channel: 'beta' }, false],
  [{ downloadPageUrl: 'http://strivon.example/' }, false],
  [{ latest: { ...android.latest, releaseNotes: ['  '] } }, false],
  [{ latest: { ...android.latest, versionCode: 0 } }, false],
])(
  'only a sound description of the Android app is accepted from the site: one with %j',
  (change, isSound) => {
    expect(validateAndroidUpdateManifest({ ...android, ...change }) !== null).toBe(isSound)
  },
)

test.each([
  ['the next web bundle brings it', 41, 4, null, false],
  ['it needs a newer shell', 41, 5, null, true],
  ['nobody knows of a web bundle', 41, null, null, true],
  ['it was dismissed', 41, 5, 42, false],
  ['only an older one was dismissed', 41, 5, 41, true],
  ['the app is as new', 42, 5, null, false],
  ['the app is too old to go on', 39, 4, 42, true],
])(
  'whether an Android update is announced if %s',
  (_, currentVersionCode, remoteShell, dismissedVersionCode, isShown) => {
    const update = {
      manifest: android,
      currentVersionCode,
      hasUpdate: currentVersionCode < 42,
      isRequired: currentVersionCode < 40,
    }
    expect(shouldShowAndroidUpdate({ update, currentShell: 4, remoteShell, dismissedVersionCode })).toBe(
      isShown,
    )
  },
)

test.each([
  [undefined, ['2026-09-17', '2026-09-14', '2026-09-05', '2026-09-02']],
  ['unreadable', ['2026-09-17', '2026-09-14', '2026-09-05', '2026-09-02']],
  ['2026-09-05T20:00:00Z', ['2026-09-17', '2026-09-14']],
  ['2026-09-14T03:00:00+08:00', ['2026-09-17', '2026-09-14']],
])('to an account created at %s, these updates are new: %j', (createdAt, expected) => {
  const news = systemUpdatesWithReadState([], createdAt).filter(({ isRead }) => !isRead)
  expect(news.map(({ date }) => date)).toEqual(expected)
})
