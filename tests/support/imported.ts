import { vi } from 'vitest'
import type { ImportResultItem } from '../../src/lib/api/activity-files.ts'
import type { JobEvent } from '../../src/lib/api/jobs.ts'
import type { clientFor } from './people.ts'

/** Imports these files as runs, and returns the result of each. */
export async function importRuns(
  runner: ReturnType<typeof clientFor>,
  files: Record<string, string | Uint8Array>,
) {
  const form = new FormData()
  for (const [name, content] of Object.entries(files))
    form.append('files', new File([content as BlobPart], name))
  const items = Object.keys(files).map((fileName) => ({ fileName, activityType: 'RUN' }))
  form.append('metadata', new File([JSON.stringify({ items })], 'metadata.json'))
  const { data } = await runner<{ jobId: string }>('POST', '/statistic/train/import/jobs', form)
  return vi.waitFor(async () => {
    const { data: events } = await runner<JobEvent[]>('GET', `/jobs/${data.jobId}/events`)
    const summary = events.find(({ eventType }) => eventType === 'import_summary')!
    return JSON.parse(String(summary.payloadJson)).result.items as ImportResultItem[]
  }, 50_000)
}
