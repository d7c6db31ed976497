import { onSignOut, runnerId } from '@/lib/session'
import { readStored, readStoredJson, writeStored } from '@/lib/storage'

/**
 * Remembers whether a runner's import was unfinished when the page was closed, and its jobs. Their ids survive a
 * sign-out, so that runners who come back learn what became of their files.
 */

const keyOf = (runner: number) => `klvr.import.unfinished.${runner}` as const

/** `jobs` is JSON, or null if no import is unfinished. */
export const saveUnfinishedJobs = (runner: number, jobs: string | null) => writeStored(keyOf(runner), jobs)

export function unfinishedJobs(runner: number): string[] {
  const jobs = readStoredJson(keyOf(runner))
  // Earlier versions wrote no ids.
  return Array.isArray(jobs) ? jobs.map(String) : []
}

/** Once this has run, saved files can also be deleted without a network. */
export const loadSavedFiles = () => import('./saved-files')
onSignOut(async (runner) => {
  const { deleteRunnerFiles } = await loadSavedFiles()
  await deleteRunnerFiles(runner)
})

/** Continues the signed-in runner's unfinished import, if there is one. */
export async function resumeUnfinishedImport() {
  if (runnerId.value === null || readStored(keyOf(runnerId.value)) === null) return
  const { useImportStore } = await import('./import-store')
  await useImportStore().resume()
}
