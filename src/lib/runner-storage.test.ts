// @vitest-environment happy-dom
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { forgetRunner, removeExpiredSavedValues, saveForRunner } from './runner-storage'
import { STORED_CACHES, STORED_DATABASES } from './storage-keys'

test('saved text is removed when it has expired, even if its runner never comes back', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  localStorage.clear()
  // After 25 hours the default of one day (24 h) is over for `note:7` and `name`, while three days
  // (72 h) keep `plan`. With a null runner, `name` goes to sessionStorage, so both areas are
  // checked below.
  saveForRunner('note:7', '我的膝盖疼', 1001)
  saveForRunner('plan', '全马', 1001, 3)
  saveForRunner('name', '小满', null)
  vi.setSystemTime(Date.now() + 25 * 3_600_000)
  removeExpiredSavedValues()
  expect([...Object.keys(localStorage), ...Object.keys(sessionStorage)]).toEqual(['klvr.kept.v1.1001.plan'])
  vi.useRealTimers()
})

test('deleting an account removes what the device stored for its runner, and nothing else', () => {
  // Near misses that must stay: 10011 merely begins with 1001, and in the last key 1001 is a
  // team's id. They are listed alphabetically because the sorted keys are compared with them.
  const others = [
    'klvr.display.fontScale',
    'klvr.startup.claim-days.10011',
    'klvr.teamInjuryCard.collapsed.1001',
  ]
  localStorage.clear()
  for (const key of [...others, 'klvr.startup.claim-days.1001', 'klvr.aiConsentGranted:1001:v2'])
    localStorage.setItem(key, '1')
  forgetRunner(1001)
  expect(Object.keys(localStorage).sort()).toEqual(others)
})

test('storage-keys.ts lists every database and cache that the code uses', () => {
  const sources = readdirSync('src', { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.test)\.(ts|vue)$/.test(file))
    .map((file) => readFileSync(`src/${file}`, 'utf8'))
  // Captures the first argument, quoted or not. Repeats are kept, so a second matching call for
  // the same database would fail the comparison.
  const databases = sources.flatMap((text) =>
    Array.from(text.matchAll(/openDB(?:<\w+>)?\(\s*'?([^',]+)/g), ([, name]) => name!),
  )
  expect(databases.sort()).toEqual(STORED_DATABASES)
  const worker = readFileSync('public/service-worker.js', 'utf8')
  // Any quoted `klvr-` name in the worker counts as a cache, wherever it appears.
  const caches = Array.from(worker.matchAll(/'(klvr-[\w-]+)'/g), ([, name]) => name!)
  expect(caches.sort()).toEqual(Object.values(STORED_CACHES).flat().sort())
})
