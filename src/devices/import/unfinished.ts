import { onSignOut, runnerId } from '@/lib/session'
import { readStored, readStoredJson, writeStored } from '@/lib/storage'

/**
 * Whether a runner's import was still going on when the page was left, and in which jobs. Their ids outlast a goodbye:
 * whoever comes back hears what became of the files.
 */
const keyOf = (runner: number) => `klvr.import.unfinished.${runner}` as const

/** The jobs as JSON; null when nothing is going on. */
export const markUnfinished = (runner: number, jobs: string | null) => writeStored(keyOf(runner), jobs)

export function unfinishedJobs(runner: number): string[] {
  const jobs = readStoredJson(keyOf(runner))
  // Earlier versions wrote no ids.
  return Array.isArray(jobs) ? jobs.map(String) : []
}

/** From then on, kept files can be forgotten without a network too. */
export const loadKeptFiles = () => import('./kept-files')
onSignOut(async (runner) => {
  const { forgetFiles } = await loadKeptFiles()
  await forgetFiles(runner)
})

/** A new page takes it up by itself. */
export async function resumeUnfinishedImport() {
  if (runnerId.value === null || readStored(keyOf(runnerId.value)) === null) return
  const { useImportStore } = await import('./import-store')
  await useImportStore().resume()
}
