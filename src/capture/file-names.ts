/** File names made from what people wrote */

const RESERVED = /[\\/:*?"<>|#%{}^~[\]`\u3000-\u303F\uFF00-\uFF65]+/g
const LONGEST_PART = 48

/** Replaces spaces, and characters that file names or URLs may not allow, with hyphens. */
export function sanitizeFileNamePart(value: unknown, fallback = 'untitled'): string {
  const part = String(value ?? '')
    .trim()
    .replaceAll(RESERVED, '-')
    .replaceAll(/\s+/g, '-')
    .replaceAll(/-+/g, '-')
    .replaceAll(/^-|-$/g, '')
  return (part || fallback).slice(0, LONGEST_PART)
}

/** The name of the archive that shows how the coach arrived at an answer */
export function aiEvidenceZipName({
  traceId,
  conversationId,
  conversationTitle,
}: {
  traceId?: string | null
  conversationId?: string | number | null
  conversationTitle?: string | null
}): string {
  const chat = conversationId == null ? 'chat' : `chat-${sanitizeFileNamePart(conversationId, 'unknown')}`
  return `ai-evidence-${chat}-${sanitizeFileNamePart(conversationTitle)}-${sanitizeFileNamePart(traceId, 'trace')}.zip`
}
