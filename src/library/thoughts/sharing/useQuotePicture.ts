/*
 * Turns a card element into a picture and passes it on in a way that suits the browser. Messenger
 * browsers get the picture shown on the page, while others go through a share call that may end in
 * a download. Both ways share one `exporting` flag and one error message.
 */
import { showPicture } from '@/capture/hand-over'
import { useShareCapture } from '@/capture/useShareCapture'
import { isMessengerBrowser } from '@/lib/host/native'
import { toast } from '@/lib/toast'
import { trackEvent } from '@/lib/telemetry'

const FILE_NAME = 'strivon-library.png'
const PREVIEW = { title: '书摘图片预览', description: '生成的书摘分享图片' }

/** Makes a picture of the card and shares or saves it, or shows it if the browser can do neither */
export function useQuotePicture(picture: () => HTMLElement | null, surface: string) {
  const { exporting, exportImage, shareImage } = useShareCapture()

  async function make(title: string, backgroundColor: string) {
    // A second tap while a picture is still being made does nothing.
    if (exporting.value) return
    try {
      if (isMessengerBrowser()) {
        await exportImage(picture, (image) => showPicture(image, PREVIEW), { backgroundColor })
      } else {
        const done = await shareImage(picture, FILE_NAME, title, { backgroundColor })
        // Ends without a toast or an event, so `library_social_action` counts only pictures that
        // were handed over.
        if (!done || done === 'refused') return
        if (done === 'download') toast.success('图片已保存')
      }
      trackEvent('library_social_action', { action: 'share_image', surface })
    } catch {
      toast.error('生成图片失败')
    }
  }
  return { exporting, make }
}
