/*
 * Turns the files that the runner picks into entries on the import list. `take` reads and unpacks
 * the choice, then hands it to `choose`, which decides which old entries leave and puts the new
 * ones in. The list itself belongs to the shared import state. Reading takes time, so `take` notes
 * the session epoch before its first await and drops its outcome if the account has changed since.
 */
import { ref, shallowRef } from 'vue'
import { getSessionEpoch, onAccountChange } from '@/lib/session'
import { collectFiles, emptyChoiceText, type CollectedFiles, type CollectProgress } from './collect-files'
import { countGarminActivityList, isArchive } from './file-kinds'
import { importFileOf, importFileOfHealth, isWaiting, needsSportType, type ImportFile } from './import-files'
import type { ImportState } from './import-state'
import { canSaveContent } from './saved-files'

/** Puts picked files on the list. */
export function useFilePicking({
  all,
  files,
  waiting,
  health,
  keepsContent,
  put,
  drop,
  attempt,
  problem,
}: ImportState) {
  /** Everything that the last choice contained */
  const choice = shallowRef<CollectedFiles | null>(null)
  const isReading = ref(false)
  const reading = shallowRef<CollectProgress>({ files: 0, mebibytes: 0 })
  // A reading that is under way won't clear the flag after an account change, so it is cleared
  // here. Otherwise the next account couldn't pick files.
  onAccountChange(() => {
    choice.value = null
    isReading.value = false
  })

  async function take(picked: readonly File[]) {
    if (!picked.length || isReading.value) return
    const epoch = getSessionEpoch()
    isReading.value = true
    problem.value = ''
    choice.value = null
    // An archive's files are counted while it is unpacked.
    reading.value = { files: picked.some(isArchive) ? 0 : picked.length, mebibytes: 0 }
    try {
      const collected = await collectFiles(picked, (progress) => {
        reading.value = progress
      })
      const chosen = await Promise.all(collected.activities.map(importFileOf).map(withActivityList))
      if (getSessionEpoch() === epoch) choose(collected, chosen)
    } catch (error) {
      if (getSessionEpoch() !== epoch) return
      console.error(error)
      problem.value = '文件读取失败，请重选'
    } finally {
      // After an account change the flag may already belong to a new reading, which this older one
      // must not end.
      if (getSessionEpoch() === epoch) isReading.value = false
    }
  }

  /**
   * A new choice replaces the files that are still waiting. Only those whose content was lost stay, until they are
   * picked again.
   */
  function choose(collected: CollectedFiles, chosen: readonly ImportFile[]) {
    choice.value = collected
    if (!chosen.length && !collected.health.length) {
      // A choice without any usable file leaves the list as it is.
      problem.value = emptyChoiceText(collected)
      return
    }
    const known = new Map(files.value.map((file) => [file.id, file]))
    const missing = waiting.value.filter(({ file }) => !file)
    // Picking a lost file again continues the earlier import. If A has ended and B lost its
    // content, picking A and B takes only B, whereas picking A alone takes A again.
    const isContinued = chosen.some(({ id }) => missing.some((file) => file.id === id))
    const taken = chosen
      .filter(({ id }) => !isContinued || !known.has(id) || isWaiting(known.get(id)!))
      .map((file) => ({ ...file, notes: known.get(file.id)?.notes ?? file.notes }))
    const takenIds = new Set(taken.map(({ id }) => id))
    drop([...health.value, ...waiting.value.filter(({ id, file }) => file && !takenIds.has(id))])

    const first = taken.filter(needsSportType)
    const rest = taken.filter((file) => !needsSportType(file))
    const records = collected.health.map(importFileOfHealth)
    keepsContent.value = canSaveContent([...taken, ...records])
    put([...first, ...rest, ...records])
    if (taken.length) attempt.value?.selected(taken, collected.archiveCount)
  }

  function clearChoice() {
    // Files that are no longer waiting stay on the list.
    drop(all.value.filter(isWaiting))
    choice.value = null
    problem.value = ''
  }

  return { choice, isReading, reading, take, clearChoice }
}
export type PickedFiles = ReturnType<typeof useFilePicking>

async function withActivityList(file: ImportFile): Promise<ImportFile> {
  if (file.fileType !== 'CSV') return file
  // A failed count leaves the file as it was. Without the catch, one unreadable CSV would reject
  // the Promise.all in `take` and lose the whole choice.
  const activityCount = await countGarminActivityList(file.file!).catch(() => null)
  return activityCount === null ? file : { ...file, activityCount }
}
