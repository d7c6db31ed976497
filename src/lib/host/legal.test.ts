// @vitest-environment happy-dom
import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import {
  isVersionAtLeast,
  laterVersion,
  needsFirstLaunchPrivacy,
  PRIVACY_POLICY_VERSION,
  recordFirstLaunchPrivacy,
  USER_AGREEMENT_VERSION,
} from './legal'

// The path is relative to the working directory, so this test has to run from the project root. A
// page without a `<time>` element gives undefined and fails.
test('the legal pages show the versions that runners agree to', () => {
  const versionOf = (page: string) =>
    /<time>(.*)<\/time>/.exec(readFileSync(`public/${page}/index.html`, 'utf8'))?.[1]
  expect(versionOf('privacy-policy')).toBe(PRIVACY_POLICY_VERSION)
  expect(versionOf('user-agreement')).toBe(USER_AGREEMENT_VERSION)
})

// Days compare correctly as text because year, month and day have fixed widths. 'v9' isn't a day,
// so it covers only an identical version.
test.each([
  [null, '2026-11-29', false],
  ['2026-11-28', '2026-11-29', false],
  ['2026-11-29', '2026-11-29', true],
  ['2027-01-01', '2026-11-29', true],
  ['v9', '2026-11-29', false],
  ['v9', 'v9', true],
])('consent to version %s (null: none) covers version %s: %s', (stored, required, expected) => {
  expect(isVersionAtLeast(stored, required)).toBe(expected)
})

test('the native app asks for consent until it is given, and of two versions the later one is kept', () => {
  expect(needsFirstLaunchPrivacy()).toBe(false)
  vi.stubGlobal('androidBridge', {})
  expect(needsFirstLaunchPrivacy()).toBe(true)
  recordFirstLaunchPrivacy('2030-01-01')
  recordFirstLaunchPrivacy()
  expect(needsFirstLaunchPrivacy()).toBe(false)
  // The check before this would hold even if the second, earlier version had replaced 2030-01-01,
  // so the choice is tested directly.
  expect(laterVersion('2030-01-01', PRIVACY_POLICY_VERSION)).toBe('2030-01-01')
})
