import { computed, ref, shallowRef } from 'vue'
import { runnerId } from '@/lib/session'
import { hasFileContent, isWaiting, type ImportFile } from './import-files'
import { canSaveContent, deleteSavedFiles, readSavedFiles, saveFiles } from './saved-files'

const INTERRUPTED = '页面关闭时还没上传'

/** The files of an import, on the screen and saved for the next page load */
export function useImportList() {
  const all = shallowRef<readonly ImportFile[]>([])
  const files = computed(() => all.value.filter(({ isHealth }) => !isHealth))
  /** If false, the files' content is lost with the page, because it is too large or couldn't be saved. */
  const savesContent = ref(true)

  async function keep(changed: readonly ImportFile[]) {
    if (runnerId.value === null) return
    if (!(await saveFiles(runnerId.value, changed, savesContent.value))) savesContent.value = false
  }
  const without = (some: readonly ImportFile[]) => {
    const ids = new Set(some.map(({ id }) => id))
    return all.value.filter(({ id }) => !ids.has(id))
  }
  function drop(dropped: readonly ImportFile[]) {
    all.value = without(dropped)
    if (runnerId.value === null) return
    const ids = dropped.map(({ id }) => id)
    void deleteSavedFiles(runnerId.value, ids)
  }

  return {
    all,
    /** All but health files */
    files,
    /** Health files that aren't sent yet */
    health: computed(() =>
      all.value.filter((file) => file.isHealth && isWaiting(file)).filter(hasFileContent),
    ),
    keepsContent: savesContent,
    waiting: computed(() => files.value.filter(isWaiting)),
    underWay: computed(() => files.value.filter(({ jobId, result }) => jobId && !result)),
    ended: computed(() =>
      files.value.flatMap((file) => (file.result ? [{ ...file, result: file.result }] : [])),
    ),
    /** Puts files on top of the list. */
    put(added: readonly ImportFile[]) {
      all.value = [...added, ...without(added)]
      void keep(added)
    },
    change(changed: readonly ImportFile[]) {
      const byId = new Map(changed.map((file) => [file.id, file]))
      all.value = all.value.map((file) => byId.get(file.id) ?? file)
      void keep(changed)
    },
    drop,
    dropEnded: () => drop(all.value.filter(({ result }) => result)),
    /** Adds the files that other pages have saved, and updates files that another page has sent meanwhile. */
    async restore(runner: number) {
      const kept = await readSavedFiles(runner)
      if (runnerId.value !== runner) return
      const gone = new Map(kept.filter((file) => !isWaiting(file)).map((file) => [file.id, file]))
      all.value = all.value.map((file) => (isWaiting(file) && gone.get(file.id)) || file)
      savesContent.value &&= canSaveContent(kept)
      const isHere = new Set(all.value.map(({ id }) => id))
      const earlier = kept
        // If the content of health files was lost, they are picked again together with the runs.
        .filter(({ id, isHealth, file }) => !isHere.has(id) && (file || !isHealth))
        .map((file) => (isWaiting(file) && !file.file ? { ...file, problem: INTERRUPTED } : file))
      all.value = [...all.value, ...earlier]
    },
    forget() {
      all.value = []
      savesContent.value = true
    },
  }
}
