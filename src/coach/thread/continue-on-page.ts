import { openView } from '@/lib/navigation'
import type { AiChat } from '../conversation/useAiChat'

/**
 * Opens the conversation on the coach's page. The page itself takes the text that was being typed, once it is there, so
 * that nothing gets lost.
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
