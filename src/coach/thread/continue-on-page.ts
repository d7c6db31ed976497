import { openView } from '@/lib/navigation'
import type { AiChat } from '../conversation/useAiChat'

/** Word for word, with what was just being written; nothing is taken from here before the page is there. */
export function continueOnPage({ id, text }: AiChat, leave: () => void) {
  function takeTyped() {
    const typed = text.value
    text.value = ''
    leave()
    return typed
  }
  openView('coach', { chatId: id.value!, takeTyped })
}
