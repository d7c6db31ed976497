/*
 * Feeds collectFiles with files and archives built in memory, and checks what is kept, ignored or
 * reported. Some helpers edit finished archives byte by byte, because zipSync itself writes
 * well-formed ones. namesIn reduces the activities to their names so that the tests can compare
 * plain lists, in which the order counts.
 */
import { strToU8, zipSync, type Zippable } from 'fflate'
import { expect, test, vi } from 'vitest'
import { fitFile } from '../../../tests/support/activity-files.ts'
import { collectFiles, skippedArchiveText } from './collect-files'

const run = fitFile({ start: new Date('2024-05-01T07:30:00+08:00'), km: 1 })
/** The same file, but its first record declares it a settings file */
const settings = Uint8Array.from(run)
// The file header takes 14 bytes, and byte 14 + 5 holds the field count of the first definition.
// Its fields start at 14 + 6 with 3 bytes each, and the last 1 skips the header byte of the data
// record. With 5 fields, the search for the type 4 would start at byte 36.
settings[settings.indexOf(4, 14 + 6 + 3 * run[14 + 5]! + 1)] = 2

const archive = (entries: Zippable, name = 'export.zip') => new File([new Uint8Array(zipSync(entries))], name)
const namesIn = async (...picked: File[]) => {
  const { activities, ...rest } = await collectFiles(picked)
  return { names: activities.map(({ file }) => file.name), ...rest }
}

/** The offsets of the entries in an archive's directory */
const offsetsIn = (zip: Uint8Array) =>
  Array.from(zip.keys()).filter((at) => [0x50, 0x4b, 1, 2].every((byte, next) => zip[at + next] === byte))
const entriesIn = (zip: Uint8Array) => {
  // Without an archive comment the end record is 22 bytes long, so its start closes the last
  // entry. Three entries give four offsets and thus three slices.
  const offsets = [...offsetsIn(zip), zip.length - 22]
  return offsets.slice(1).map((end, index) => zip.slice(offsets[index], end))
}
/** The same archive with other entries in its directory */
function withDirectory(zip: Uint8Array, entries: Uint8Array[]) {
  const [start] = offsetsIn(zip)
  const end = zip.slice(-22)
  const size = entries.reduce((sum, { length }) => sum + length, 0)
  const view = new DataView(end.buffer)
  // Offsets 10 and 12 of the end record hold the entry count and the directory's size. The
  // directory's start needs no change, since everything before it stays as it was.
  view.setUint16(10, entries.length, true)
  view.setUint32(12, size, true)
  return new Blob([zip.slice(0, start), ...entries, end] as BlobPart[])
}

test('an account’s export is searched for runs and health records, and so are the archives directly inside it', async () => {
  const deeper = zipSync({ 'too-deep.fit': run })
  const part = zipSync({ 'b/run.fit': run, 'inner.tcx': strToU8('<x/>'), 'deeper.zip': deeper })
  const { names, health, extractedCount, ignoredCsvCount, skippedArchives } = await namesIn(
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
  // Names are compared in lower case: the picked Run.FIT already takes run.fit, so the two from
  // the archives get their folder in front.
  expect(names).toEqual(['Run.FIT', 'a_run.fit', 'b_run.fit', 'inner.tcx', 'samples.csv'])
  // The four are two FIT files, inner.tcx and samples.csv; the sleep file doesn't count as
  // extracted.
  expect([extractedCount, ignoredCsvCount]).toEqual([4, 1])
  expect(skippedArchives.map(skippedArchiveText)).toEqual([
    '里套了三层压缩包，最里面的没有取出，请解开后再传',
  ])
  expect(health.map(({ name }) => name)).toEqual(['2024_sleepData.json'])
  expect(await health[0]!.text()).toBe('[1]')
})

test('each archive that contains nothing to import or can’t be read completely is reported with a reason', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const whole = zipSync({ 'one.fit': run, 'two.fit': run, 'three.fit': run })
  const locked = Uint8Array.from(whole)
  // The lowest bit of the flags at offset 8 marks an entry as encrypted.
  for (const at of offsetsIn(locked)) locked[at + 8]! |= 1
  // One directory names the same file many times, the other one declares a file much smaller than it is.
  const [first] = entriesIn(whole)
  const repeated = withDirectory(whole, Array(20_000).fill(first))
  const understated = Uint8Array.from(zipSync({ 'one.csv': new Uint8Array(4_000_000) }))
  // Offset 24 of a directory entry is the unpacked size: 1000 is declared for 4,000,000 bytes.
  new DataView(understated.buffer).setUint32(offsetsIn(understated)[0]! + 24, 1000, true)
  const { names, skippedArchives } = await namesIn(
    new File([repeated], 'repeated.zip'),
    new File([understated], 'understated.zip'),
    new File([whole.subarray(0, whole.length * 0.6)], 'broken-off.zip'),
    new File([locked], 'locked.zip'),
    new File([new Uint8Array(9)], 'no-archive.zip'),
    archive({ 'route.gpx': strToU8('<gpx/>') }, 'routes.zip'),
  )
  // Only the archive cut at 60% yields a file: its first entry is whole, and the cut falls into
  // the second.
  expect(names).toEqual(['one.fit'])
  expect(skippedArchives.map(({ fileName, reason }) => `${fileName} ${reason}`)).toEqual([
    'repeated.zip archive-unreadable',
    'understated.zip archive-unreadable',
    'broken-off.zip archive-damaged',
    'locked.zip archive-unreadable',
    'no-archive.zip archive-unreadable',
    'routes.zip archive-empty',
  ])
})

test('a damaged part of an export is named, and everything after it is imported all the same', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const part = zipSync({ 'one.fit': run, 'two.fit': run, 'three.fit': run })
  const sleep = '2024_sleepData.json'
  const whole = zipSync({
    'part1.zip': new Uint8Array(900),
    'part2.zip': part.subarray(0, part.length * 0.6),
    [sleep]: strToU8(JSON.stringify(Array.from({ length: 99 }, (_, night) => night))),
    'part3.zip': zipSync({ 'four.fit': run }),
    'personalRecord.json': strToU8('[]'),
  })
  // The first match is the name in the entry's local header, and the content follows it directly.
  const contentAt = Buffer.from(whole).indexOf(sleep) + sleep.length
  // A first byte of 255 selects a block type that deflate reserves, so unpacking this entry must
  // fail.
  whole.fill(255, contentAt, contentAt + 20)
  const { names, health, skippedArchives } = await namesIn(new File([whole as BlobPart], 'export.zip'))
  expect(names).toEqual(['one.fit', 'four.fit'])
  expect(health.map(({ name }) => name)).toEqual(['personalRecord.json'])
  // The order counts here too: the sleep file is reported before part1.zip, although it comes
  // after it in the export.
  expect(skippedArchives.map((skipped) => `${skipped.fileName} ${skippedArchiveText(skipped)}`)).toEqual([
    `${sleep} 文件无法读取，可能已损坏或设了密码`,
    'part1.zip 压缩包无法打开，可能已损坏或设了密码',
    'part2.zip 压缩包不完整，已取出前 1 个文件，其余请重新下载后再传',
  ])
})

test('FIT files known to contain no activity are left out, and GPX files are reported as unsupported', async () => {
  const { names, ignoredFitCount, unsupported } = await namesIn(
    new File([settings], 'settings.fit'),
    new File([strToU8('no FIT at all')], 'unknown.fit'),
    new File([run], 'run.fit'),
    new File([], 'route.gpx'),
  )
  // Without a declared type, unknown.fit can't be ruled out and stays.
  expect(names).toEqual(['unknown.fit', 'run.fit'])
  expect(ignoredFitCount).toBe(1)
  expect(unsupported).toEqual(['route.gpx'])
})
