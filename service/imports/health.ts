/*
 * Goes through the files one by one, takes the kind of record from the file name and counts the
 * entries of the JSON array inside. A file that can't be unpacked or parsed is marked as failed
 * without stopping the others.
 */
import type { HealthImportResult } from '../../src/lib/api/activity-files.ts'
import { contentOf } from './files.ts'

const KINDS: [RegExp, string][] = [
  [/sleepdata/i, 'sleeps'],
  [/healthstatusdata/i, 'hrv'],
  [/^udsfile/i, 'dailies'],
  [/maxmet|fitnessage/i, 'userMetrics'],
]

/** Counts the health records in a Garmin export, and doesn't store them. */
export async function importHealth(files: readonly File[]): Promise<HealthImportResult> {
  const wellness: Record<string, { imported: number }> = {}
  const results: { fileName: string; status: string }[] = []
  for (const file of files) {
    const content = await contentOf(file)
    const kind = KINDS.find(([pattern]) => pattern.test(file.name))?.[1]
    try {
      // An error code from contentOf is thrown to reach the same catch as invalid JSON.
      if (typeof content === 'string') throw new Error(content)
      const days: unknown = JSON.parse(new TextDecoder().decode(content))
      const imported = Array.isArray(days) ? days.length : 0
      // Several files of one kind add up: 30 and 12 entries give 42. A file of unknown kind still
      // succeeds, but is counted nowhere.
      if (kind) wellness[kind] = { imported: (wellness[kind]?.imported ?? 0) + imported }
      results.push({ fileName: file.name, status: 'success' })
    } catch {
      results.push({ fileName: file.name, status: 'failed' })
    }
  }
  return { wellness, files: results, profileFieldsApplied: [], profileFieldsSkipped: [] }
}
