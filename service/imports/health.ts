import type { HealthImportResult } from '../../src/lib/api/activity-files.ts'
import { contentOf } from './files.ts'

const KINDS: [RegExp, string][] = [
  [/sleepdata/i, 'sleeps'],
  [/healthstatusdata/i, 'hrv'],
  [/^udsfile/i, 'dailies'],
  [/maxmet|fitnessage/i, 'userMetrics'],
]

/** Health records out of an account's export; they are counted, and nothing shows them yet. */
export async function importHealth(files: readonly File[]): Promise<HealthImportResult> {
  const wellness: Record<string, { imported: number }> = {}
  const answered: { fileName: string; status: string }[] = []
  for (const file of files) {
    const content = await contentOf(file)
    const kind = KINDS.find(([pattern]) => pattern.test(file.name))?.[1]
    try {
      if (typeof content === 'string') throw new Error(content)
      const days: unknown = JSON.parse(new TextDecoder().decode(content))
      const imported = Array.isArray(days) ? days.length : 0
      if (kind) wellness[kind] = { imported: (wellness[kind]?.imported ?? 0) + imported }
      answered.push({ fileName: file.name, status: 'success' })
    } catch {
      answered.push({ fileName: file.name, status: 'failed' })
    }
  }
  return { wellness, files: answered, profileFieldsApplied: [], profileFieldsSkipped: [] }
}
