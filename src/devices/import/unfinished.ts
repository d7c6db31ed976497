import { onSignOut, runnerId } from '@/lib/session'
import { readStored, writeStored } from '@/lib/storage'

/** Whether a runner's import was still going on when the page was left */
const keyOf = (runner: number) => `klvr.import.unfinished.${runner}` as const

export const markUnfinished = (runner: number, isUnfinished: boolean) =>
  writeStored(keyOf(runner), isUnfinished ? '1' : null)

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
