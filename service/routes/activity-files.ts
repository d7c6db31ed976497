/*
 * Takes in uploaded files: several at once as a job that reports its progress, a single run with
 * its details as the answer, or a health export. `formOf` reads the upload for all three. After
 * each imported run `applyThreshold` is called, since new runs may bear on the threshold.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { FileNotes, ImportResultItem } from '../../src/lib/api/activity-files.ts'
import { ok, refuse, type Routes, type ServiceContext } from '../responses.ts'
import { importFile, importRun } from '../imports/files.ts'
import { importHealth } from '../imports/health.ts'
import { isJobOver, jobs, startJob } from '../jobs.ts'
import { applyThreshold, thresholdOf } from '../profile/threshold.ts'
import { userIdOf } from '../sign-in-sessions.ts'
import { ownDiary } from '../training/own-diary.ts'
import { activityWithId, detailOf } from '../training/diary.ts'

/** A runner with this many unfinished jobs can't start another import job. */
const LONGEST_QUEUE = 40
/**
 * The pause before each file in milliseconds: a job with three files takes at least 900.
 */
const MS_EACH = 300

async function formOf(c: ServiceContext) {
  const form = await c.req.formData()
  const metadata = form.get('metadata')
  // Files may come under either name, those under `files` first. Metadata counts only if sent as a
  // JSON blob; a plain text field is ignored and gives an empty record.
  return {
    files: [...form.getAll('files'), ...form.getAll('file')].filter(
      (part): part is File => typeof part !== 'string',
    ),
    day: form.get('activityDate'),
    record: metadata instanceof Blob ? JSON.parse(await metadata.text()) : {},
  }
}

const routes: Routes = (api) => {
  api.post('/statistic/train/import/jobs', async (c) => {
    const world = c.get('world')
    const ownerId = userIdOf(c)
    // Finished jobs and those of others don't count. With 39 unfinished ones another may start,
    // with 40 it may not.
    const waiting = jobs(world).all.filter((job) => job.ownerId === ownerId && !isJobOver(job))
    if (waiting.length >= LONGEST_QUEUE) return refuse(c, 'train-import-queue-full')
    const { files, record } = await formOf(c)
    if (!files.length) return refuse(c, 'invalid-request')
    // Notes belong to files by place: the second item describes the second file.
    const notes: (FileNotes & { fileName: string })[] = record.items ?? []
    const job = startJob(world, { type: 'train_import', ownerId }, async (tell) => {
      const items: ImportResultItem[] = []
      // One file after the other, so that each is imported with the threshold as it stands after
      // the file before.
      for (const [place, file] of files.entries()) {
        await pause(MS_EACH)
        items.push(await importFile(ownDiary(c), file, notes[place], thresholdOf(world, ownerId)))
        applyThreshold(world, ownerId)
        tell('import_progress', JSON.stringify({ totalCount: files.length, doneCount: items.length }))
      }
      tell('import_summary', JSON.stringify({ result: { totalCount: files.length, items } }))
    })
    return ok(c, { jobId: job.id })
  })

  api.post('/statistic/train/csv', async (c) => {
    const { files, day, record } = await formOf(c)
    if (!files[0]) return refuse(c, 'invalid-request')
    const [world, userId] = [c.get('world'), userIdOf(c)]
    const diary = ownDiary(c)
    const activity = await importRun(diary, files[0], record, String(day ?? ''), thresholdOf(world, userId))
    if (typeof activity === 'string') return refuse(c, activity)
    applyThreshold(world, userId)
    // Looked up again after `applyThreshold`, so that the answer comes from the diary's current
    // entry.
    return ok(c, detailOf(activityWithId(diary, activity.item.trainResult.id)!))
  })

  api.post('/statistic/train/import/garmin-export', async (c) =>
    ok(c, await importHealth((await formOf(c)).files)),
  )
}

export default routes
