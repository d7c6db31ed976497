import { openView } from '@/lib/navigation'
import type { AiChat } from '../conversation/useAiChat'

/**
 * Opens the conversation on the coach's page. That page takes the text from this composer once it is shown, so that
 * nothing is lost.
 */
export function continueOnPage({ id, text }: AiChat, close: () => void) {
  function takeTyped() {
    const typed = text.value
    text.value = ''
    close()
    return typed
  }
  openView('coach', { chatId: id.value!, takeTyped })
}
