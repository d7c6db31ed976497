import { strToU8, zipSync, type Zippable } from 'fflate'
import { expect, test, vi } from 'vitest'
import { fitFile } from '../../../tests/support/activity-files.ts'
import { collectFiles } from './collect-files'

const run = fitFile({ start: new Date('2024-05-01T07:30:00+08:00'), km: 1 })
/** The same, but its first record says that it holds settings. */
const settings = Uint8Array.from(run)
settings[settings.indexOf(4, 14 + 6 + 3 * run[14 + 5]! + 1)] = 2

const archive = (entries: Zippable, name = 'export.zip') => new File([new Uint8Array(zipSync(entries))], name)
const namesIn = async (...picked: File[]) => {
  const { activities, ...rest } = await collectFiles(picked)
  return { names: activities.map(({ file }) => file.name), ...rest }
}

test('an account’s export gives its runs and its health records, also out of archives inside', async () => {
  const deeper = zipSync({ 'too-deep.fit': run })
  const part = zipSync({ 'b/run.fit': run, 'inner.tcx': strToU8('<x/>'), 'deeper.zip': deeper })
  const { names, health, extractedCount, ignoredCsvCount } = await namesIn(
    new File([run], 'Run.FIT'),
    archive({
      'a/run.fit': run,
      'part1.zip': part,
      'wellness/2024_sleepData.json': strToU8('[1]'),
      'wellness/other.json': strToU8('{}'),
      '__MACOSX/a/run.fit': run,
      'a/.run.fit': run,
      'notes.csv': strToU8('Date,Notes\n2024-05-01,tired\n'),
      'samples.csv': strToU8('Timestamp,Heart Rate\n2024-05-01 07:30:00,140\n'),
    }),
  )
  expect(names).toEqual(['Run.FIT', 'a_run.fit', 'b_run.fit', 'inner.tcx', 'samples.csv'])
  expect([extractedCount, ignoredCsvCount]).toEqual([4, 1])
  expect(health.map(({ name }) => name)).toEqual(['2024_sleepData.json'])
  expect(await health[0]!.text()).toBe('[1]')
})

test('each archive that gives nothing, or not everything, says why', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const whole = zipSync({ 'one.fit': run, 'two.fit': run, 'three.fit': run })
  const locked = Uint8Array.from(whole)
  for (let at = 0; at < locked.length; at++) {
    const isEntry =
      locked[at] === 0x50 && locked[at + 1] === 0x4b && locked[at + 2] === 1 && locked[at + 3] === 2
    if (isEntry) locked[at + 8]! |= 1
  }
  const { names, skippedArchives } = await namesIn(
    new File([whole.subarray(0, whole.length * 0.6)], 'broken-off.zip'),
    new File([locked], 'locked.zip'),
    new File([new Uint8Array(9)], 'no-archive.zip'),
    archive({ 'route.gpx': strToU8('<gpx/>') }, 'routes.zip'),
  )
  expect(names).toEqual(['one.fit'])
  expect(skippedArchives.map(({ fileName, reason }) => `${fileName} ${reason}`)).toEqual([
    'broken-off.zip archive-damaged',
    'locked.zip archive-unreadable',
    'no-archive.zip archive-unreadable',
    'routes.zip archive-empty',
  ])
})

test('files that a watch writes beside activities stay out', async () => {
  const { names, ignoredFitCount, unsupported } = await namesIn(
    new File([settings], 'settings.fit'),
    new File([strToU8('no FIT at all')], 'unknown.fit'),
    new File([run], 'run.fit'),
    new File([], 'route.gpx'),
  )
  expect(names).toEqual(['unknown.fit', 'run.fit'])
  expect(ignoredFitCount).toBe(1)
  expect(unsupported).toEqual(['route.gpx'])
})
