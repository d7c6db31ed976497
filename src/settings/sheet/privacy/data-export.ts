/*
 * Downloads the runner's data and hands it over as a zip file. Its state belongs to the module and
 * not to a component, so `isExporting` also keeps a second export from starting after the settings
 * are reopened.
 */
import { ref } from 'vue'
import { rawErrorMessage } from '@/lib/requests/envelope'
import { personalDataExportApi } from '@/lib/api/preferences'
import { isCanceled } from '@/lib/requests/request-error'
import { toastFailure } from '@/lib/requests/transport'
import { onAccountChange } from '@/lib/session'
import { todayKey } from '@/lib/time'

/** The export can take minutes, so it continues when the settings are closed. */
export const isExporting = ref(false)
/** How much of the file has arrived */
export const receivedMegabytes = ref(0)
onAccountChange(() => {
  isExporting.value = false
})

const textOf = (failure: unknown) =>
  rawErrorMessage(failure).includes('data-export-in-progress')
    ? '上一次导出还没完成，稍等一会儿再试'
    : '导出失败，请稍后重试'

export async function exportMyData() {
  if (isExporting.value) return
  isExporting.value = true
  receivedMegabytes.value = 0
  try {
    const { canTakeFiles, saveFile } = await import('@/capture/hand-over')
    // Checked before the download, so that nothing is fetched that couldn't be handed over.
    // Returning here still passes through `finally`.
    if (!canTakeFiles()) return
    const file = await personalDataExportApi.download((bytes) => {
      // Rounded down to whole megabytes: 2,700,000 bytes show as 2.
      receivedMegabytes.value = Math.floor(bytes / 1e6)
    })
    await saveFile(file, `Strivon-我的数据-${todayKey()}.zip`, 'Strivon 我的数据')
  } catch (failure) {
    if (!isCanceled(failure)) toastFailure(failure, textOf(failure))
  } finally {
    isExporting.value = false
  }
}
