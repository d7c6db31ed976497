/*
 * Turns an uploaded file into activities in the diary. The content is unpacked if necessary, a
 * reader is chosen by the file name's extension, and addRecordedRun decides whether the result is
 * new, a replacement or a duplicate. Readers report problems as values, a string for an error code
 * and null for unreadable content, so both have to be ruled out before a run is used. importRun
 * handles one activity with a given day, while importFile also accepts activity lists and
 * describes the outcome in a result item.
 */
import { gunzip } from 'node:zlib'
import type { FileNotes, ImportResultItem } from '../../src/lib/api/activity-files.ts'
import type { Activity } from '../runs/activity.ts'
import type { Diary } from '../training/diary.ts'
import { readActivityList, readCsv } from './csv.ts'
import { readFit } from './fit.ts'
import { addRecordedRun, type RecordedRun } from './recorded-run.ts'
import { readTcx } from './tcx.ts'

const LARGEST_CONTENT = 128 * 2 ** 20

/**
 * The content of a file, or an error code. Only its first bytes show whether a file is gzipped. Unpacking stops at the
 * size limit, whatever length the file claims.
 */
export async function contentOf(file: File): Promise<Uint8Array | string> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  // These two bytes open every gzip file. Other content, even an empty file, is returned as it is.
  if (bytes[0] !== 0x1f || bytes[1] !== 0x8b) return bytes
  // The promise never rejects for bad data; failures resolve to a code, which callers tell from
  // content by its type.
  return new Promise((resolve) =>
    gunzip(bytes, { maxOutputLength: LARGEST_CONTENT }, (error: NodeJS.ErrnoException | null, content) => {
      if (!error) resolve(content)
      else resolve(error.code === 'ERR_BUFFER_TOO_LARGE' ? 'file-too-large' : 'invalid-file-content')
    }),
  )
}

/**
 * Only the last extension counts: "Run.FIT" gives "fit", but "run.fit.gz" gives "gz", which no
 * reader accepts. A name without a dot is returned whole.
 */
const typeOf = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase()

function readRun(type: string, bytes: Uint8Array, notes: FileNotes, day?: string) {
  if (type === 'fit') return readFit(bytes)
  const text = new TextDecoder().decode(bytes)
  if (type === 'tcx') return readTcx(text)
  if (type !== 'csv') return 'unsupported-file-type'
  // readCsv calls everything a run, so the runner has to name the activity type.
  return notes.activityType ? readCsv(text, day) : 'activity-type-required'
}

/** Imports one activity, with the details that the runner has entered, or returns an error code. */
export async function importRun(
  diary: Diary,
  file: File,
  notes: FileNotes,
  day: string,
  threshold?: number,
): Promise<Activity | string> {
  const bytes = await contentOf(file)
  const run = typeof bytes === 'string' ? bytes : readRun(typeOf(file.name), bytes, notes, day)
  if (!run || typeof run === 'string') return run ?? 'invalid-file-content'
  const { status, activity } = addRecordedRun(diary, run, notes, threshold)
  return status === 'duplicate' ? 'duplicate-activity' : activity
}

export async function importFile(
  diary: Diary,
  file: File,
  notes: FileNotes = {},
  threshold?: number,
): Promise<ImportResultItem> {
  const type = typeOf(file.name)
  const item = { fileName: file.name, fileType: type }
  const bytes = await contentOf(file)
  if (typeof bytes === 'string') return { ...item, status: 'failed', errorMsg: bytes }
  try {
    // Lists have to be tried before readRun, which would ask for an activity type and read the
    // rows as samples of a single run.
    const list = type === 'csv' && readActivityList(new TextDecoder().decode(bytes))
    if (list) return { ...item, ...importList(diary, list) }
    const run = readRun(type, bytes, notes)
    // An intact FIT file that holds something other than an activity is no failure, so it is only
    // marked as ignored.
    if (run === 'not-activity-file') return { ...item, status: 'ignored', errorMsg: run }
    if (!run || typeof run === 'string') {
      return { ...item, status: 'failed', errorMsg: run ?? 'invalid-file-content' }
    }
    const { status, activity } = addRecordedRun(diary, run, notes, threshold)
    if (status === 'duplicate') return { ...item, status, errorMsg: 'duplicate-activity' }
    return { ...item, status, trainData: { trainResult: activity.item.trainResult } }
  } catch (error) {
    console.warn(`${file.name} could not be read`, error)
    return { ...item, status: 'failed', errorMsg: 'invalid-file-content' }
  }
}

function importList(diary: Diary, list: readonly (RecordedRun | null)[]): Omit<ImportResultItem, 'fileName'> {
  // Rows are added one after another, so a row can be a duplicate of an earlier one in the same
  // list. Unreadable rows stay null and are counted as failed.
  const outcomes = list.map((run) => run && addRecordedRun(diary, run, {}))
  const count = (status: string) => outcomes.filter((outcome) => outcome?.status === status).length
  const last = outcomes.find((outcome) => outcome && outcome.status !== 'duplicate')
  // One added or replaced run makes the whole list a success. With one new, one known and one
  // unreadable row, activityCount is 3, importedCount 1 and failedCount 1; the known row is only
  // the remainder.
  return {
    status: last ? 'success' : outcomes.some(Boolean) ? 'duplicate' : 'failed',
    errorMsg: last ? null : outcomes.some(Boolean) ? 'duplicate-activity' : 'invalid-file-content',
    trainData: last && { trainResult: last.activity.item.trainResult },
    activityCount: list.length,
    importedCount: count('success'),
    overwrittenCount: count('overwritten'),
    failedCount: outcomes.filter((outcome) => !outcome).length,
  }
}
