/**
 * Picks the title to display: 新对话 while a conversation is untitled, otherwise its stored title,
 * untrimmed.
 */
interface Titled {
  title: string
  titleSource?: string | null
}

/**
 * Compared only if `titleSource` is missing or empty; with another source, this very title counts
 * as real.
 */
const PLACEHOLDER_TITLE = 'New Conversation'

/** Whether the conversation still has its placeholder title */
export const isUntitled = ({ title, titleSource }: Titled) =>
  titleSource === 'AUTO_PLACEHOLDER' || (!titleSource && title.trim() === PLACEHOLDER_TITLE)

export const conversationTitle = (conversation: Titled) =>
  isUntitled(conversation) ? '新对话' : conversation.title
