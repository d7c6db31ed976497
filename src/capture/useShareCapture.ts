import { nextTick, ref } from 'vue'
import { capture, type CaptureOptions } from './element'
import { savePicture, shareFile, type ExportResult } from './hand-over'

/** Shares or saves an element as a picture. Disable the buttons while `exporting`. */
export function useShareCapture() {
  const exporting = ref(false)

  /** Draws the element once its latest changes are rendered */
  async function renderCard(element: () => HTMLElement | null, options?: CaptureOptions): Promise<Blob> {
    await nextTick()
    const card = element()
    if (!card) throw new Error('card-not-ready')
    return capture(card, options)
  }

  async function whileExporting<T>(work: () => Promise<T>): Promise<T> {
    exporting.value = true
    try {
      return await work()
    } finally {
      exporting.value = false
    }
  }

  return {
    exporting,
    renderCard,
    /** Null if the runner closed the share sheet, or if an export is already running */
    shareImage: async (
      element: () => HTMLElement | null,
      name: string,
      title: string,
      options?: CaptureOptions,
    ): Promise<ExportResult> =>
      exporting.value
        ? null
        : whileExporting(async () => shareFile(await renderCard(element, options), name, title)),
    saveImage: async (
      element: () => HTMLElement | null,
      name: string,
      options?: CaptureOptions,
    ): Promise<ExportResult> => {
      if (exporting.value) throw new Error('export-in-progress')
      return whileExporting(async () => savePicture(await renderCard(element, options), name))
    },
  }
}
