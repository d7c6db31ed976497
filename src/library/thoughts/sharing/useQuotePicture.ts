import { onScopeDispose, ref } from 'vue'
import { useShareCapture } from '@/capture/useShareCapture'
import { isInMiniProgram } from '@/lib/host/native'
import { toast } from '@/lib/toast'
import { trackEvent } from '@/lib/telemetry'

const FILE_NAME = 'strivon-library.png'

/**
 * The messaging platform's own browser, unlike its mini-programs, neither saves nor shares files: runners save the
 * picture with a long press.
 */
const isHeldToSave = () => /MicroMessenger/i.test(navigator.userAgent) && !isInMiniProgram()

/** Makes a picture of the card and shares or saves it, or shows it if the browser can do neither */
export function useQuotePicture(picture: () => HTMLElement | null, surface: string) {
  const { exporting, renderCard, shareImage } = useShareCapture()
  const isRendering = ref(false)
  const shownAddress = ref<string | null>(null)
  function release() {
    if (shownAddress.value) URL.revokeObjectURL(shownAddress.value)
    shownAddress.value = null
  }
  onScopeDispose(release)

  async function show(backgroundColor: string) {
    isRendering.value = true
    try {
      const image = await renderCard(picture, { backgroundColor })
      release()
      shownAddress.value = URL.createObjectURL(image)
    } finally {
      isRendering.value = false
    }
  }

  async function make(title: string, backgroundColor: string) {
    if (exporting.value || isRendering.value) return
    try {
      if (isHeldToSave()) await show(backgroundColor)
      else {
        const done = await shareImage(picture, FILE_NAME, title, { backgroundColor })
        if (!done || done === 'refused') return
        if (done === 'download') toast.success('图片已保存')
      }
      trackEvent('library_social_action', { action: 'share_image', surface })
    } catch {
      toast.error('生成图片失败')
    }
  }
  return { exporting, isRendering, shownAddress, release, make }
}
