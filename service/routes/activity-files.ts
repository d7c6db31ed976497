import { setTimeout as pause } from 'node:timers/promises'
import { gunzipSync } from 'node:zlib'
import type { FileNotes, HealthImportResult, ImportResultItem } from '../../src/lib/api/activity-files.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../answers.ts'
import { readActivityList, readCsv } from '../imports/csv.ts'
import { readFit } from '../imports/fit.ts'
import { addRecordedRun, type RecordedRun } from '../imports/recorded-run.ts'
import { readTcx } from '../imports/tcx.ts'
import { isOver, jobs, startJob } from '../jobs.ts'
import { requireUser, userOf } from '../sessions.ts'
import { detailOf, diaryOf, type Diary } from '../training/diary.ts'

/** How many jobs of one runner wait here before the next is sent away */
const LONGEST_QUEUE = 40
const MS_EACH = 60

interface Uploaded {
  name: string
  bytes: Uint8Array
  notes: FileNotes
}

/** Nothing but the content tells that it travelled compressed. */
async function uploaded(file: File, notes: FileNotes = {}): Promise<Uploaded> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  const isPacked = bytes[0] === 0x1f && bytes[1] === 0x8b
  return { name: file.name, bytes: isPacked ? gunzipSync(bytes) : bytes, notes }
}

const typeOf = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase()

function readRun({ name, bytes, notes }: Uploaded, day?: string): RecordedRun | string | null {
  if (typeOf(name) === 'fit') return readFit(bytes)
  const text = new TextDecoder().decode(bytes)
  if (typeOf(name) === 'tcx') return readTcx(text)
  return notes.activityType ? readCsv(text, day) : 'activity-type-required'
}

function importFile(diary: Diary, file: Uploaded): ImportResultItem {
  const item = { fileName: file.name, fileType: typeOf(file.name) }
  try {
    const list = typeOf(file.name) === 'csv' && readActivityList(new TextDecoder().decode(file.bytes))
    if (list) return { ...item, ...importList(diary, list) }
    const run = readRun(file)
    if (run === 'not-activity-file') return { ...item, status: 'ignored', errorMsg: run }
    if (!run || typeof run === 'string') {
      return { ...item, status: 'failed', errorMsg: run ?? 'invalid-file-content' }
    }
    const { status, activity } = addRecordedRun(diary, run, file.notes)
    if (status === 'duplicate') return { ...item, status, errorMsg: 'duplicate-activity' }
    return { ...item, status, trainData: { trainResult: activity.item.trainResult } }
  } catch (error) {
    console.warn(`${file.name} could not be read`, error)
    return { ...item, status: 'failed', errorMsg: 'invalid-file-content' }
  }
}

function importList(diary: Diary, list: readonly (RecordedRun | null)[]): Omit<ImportResultItem, 'fileName'> {
  const landings = list.map((run) => run && addRecordedRun(diary, run, {}))
  const count = (status: string) => landings.filter((landing) => landing?.status === status).length
  const last = landings.find((landing) => landing && landing.status !== 'duplicate')
  return {
    status: last ? 'success' : landings.some(Boolean) ? 'duplicate' : 'failed',
    errorMsg: last ? null : landings.some(Boolean) ? 'duplicate-activity' : 'invalid-file-content',
    trainData: last && { trainResult: last.activity.item.trainResult },
    activityCount: list.length,
    importedCount: count('success'),
    overwrittenCount: count('overwritten'),
    failedCount: landings.filter((landing) => !landing).length,
  }
}

async function formOf(c: ServiceContext) {
  const form = await c.req.formData()
  const metadata = form.get('metadata')
  return {
    files: [...form.getAll('files'), ...form.getAll('file')].filter(
      (part): part is File => typeof part !== 'string',
    ),
    day: form.get('activityDate'),
    record: metadata instanceof Blob ? JSON.parse(await metadata.text()) : {},
  }
}

const HEALTH_KINDS: [RegExp, string][] = [
  [/sleepdata/i, 'sleeps'],
  [/healthstatusdata/i, 'hrv'],
  [/^udsfile/i, 'dailies'],
  [/maxmet|fitnessage/i, 'userMetrics'],
]

const routes: Routes = (api) => {
  for (const path of ['/statistic/train/import/*', '/statistic/train/csv']) api.use(path, requireUser)

  api.post('/statistic/train/import/jobs', async (c) => {
    const world = c.get('world')
    const ownerId = userOf(c)
    const waiting = jobs(world).all.filter((job) => job.ownerId === ownerId && !isOver(job))
    if (waiting.length >= LONGEST_QUEUE) return refuse(c, 'train-import-queue-full')
    const { files, record } = await formOf(c)
    if (!files.length) return refuse(c, 'invalid-request')
    const notes: (FileNotes & { fileName: string })[] = record.items ?? []
    const job = startJob(world, { type: 'train_import', ownerId }, async (tell) => {
      const items: ImportResultItem[] = []
      for (const [place, file] of files.entries()) {
        await pause(MS_EACH)
        items.push(importFile(diaryOf(world, ownerId), await uploaded(file, notes[place])))
        tell('import_progress', { totalCount: files.length, doneCount: items.length })
      }
      tell('import_summary', { result: { totalCount: files.length, items } })
    })
    return ok(c, { jobId: job.id })
  })

  api.post('/statistic/train/csv', async (c) => {
    const { files, day, record } = await formOf(c)
    if (!files[0]) return refuse(c, 'invalid-request')
    const run = readRun(await uploaded(files[0], record), String(day ?? ''))
    if (!run || typeof run === 'string') return refuse(c, run ?? 'invalid-file-content')
    const { status, activity } = addRecordedRun(diaryOf(c.get('world'), userOf(c)), run, record)
    return status === 'duplicate' ? refuse(c, 'duplicate-activity') : ok(c, detailOf(activity))
  })

  api.post('/statistic/train/import/garmin-export', async (c) => {
    const { files } = await formOf(c)
    const result = {
      wellness: {} as Record<string, { imported: number }>,
      files: [] as { fileName: string; status: string }[],
    }
    for (const file of files) {
      const { name, bytes } = await uploaded(file)
      const kind = HEALTH_KINDS.find(([pattern]) => pattern.test(name))?.[1]
      try {
        const days: unknown = JSON.parse(new TextDecoder().decode(bytes))
        const imported = Array.isArray(days) ? days.length : 0
        if (kind) result.wellness[kind] = { imported: (result.wellness[kind]?.imported ?? 0) + imported }
        result.files.push({ fileName: name, status: 'success' })
      } catch {
        result.files.push({ fileName: name, status: 'failed' })
      }
    }
    return ok<HealthImportResult>(c, { ...result, profileFieldsApplied: [], profileFieldsSkipped: [] })
  })
}

export default routes
