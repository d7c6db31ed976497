import { nextTick, ref } from 'vue'
import { runnerId } from '@/lib/session'
import { capture, type CaptureOptions } from './element'
import { savePicture, shareFile, type ExportResult } from './hand-over'

/** Shares or saves an element as a picture. Disable the buttons while `exporting`. */
export function useShareCapture() {
  const exporting = ref(false)

  /** Draws the element once its latest changes are rendered */
  async function renderCard(element: () => HTMLElement | null, options?: CaptureOptions): Promise<Blob> {
    const runner = runnerId.value
    await nextTick()
    const card = element()
    if (!card) throw new Error('card-not-ready')
    const picture = await capture(card, options)
    // Nobody else may be offered the picture.
    if (runnerId.value !== runner) throw new Error('runner-gone')
    return picture
  }

  async function exportImage<T>(
    element: () => HTMLElement | null,
    handOver: (picture: Blob) => Promise<T>,
    options?: CaptureOptions,
  ): Promise<T> {
    exporting.value = true
    try {
      return await handOver(await renderCard(element, options))
    } finally {
      exporting.value = false
    }
  }

  return {
    exporting,
    renderCard,
    /** For another way out than the two below */
    exportImage,
    /** Null if the runner closed the share sheet, or if an export is already running */
    shareImage: async (
      element: () => HTMLElement | null,
      name: string,
      title: string,
      options?: CaptureOptions,
    ): Promise<ExportResult> =>
      exporting.value ? null : exportImage(element, (picture) => shareFile(picture, name, title), options),
    saveImage: async (
      element: () => HTMLElement | null,
      name: string,
      options?: CaptureOptions,
    ): Promise<ExportResult> => {
      if (exporting.value) throw new Error('export-in-progress')
      return exportImage(element, (picture) => savePicture(picture, name), options)
    },
  }
}
