/**
 * The same key for a book on every device: the SHA-256 digest of `book|` and its title, without spaces and
 * with full-width commas and colons.
 */
export async function bookKeyOf(title: string): Promise<string> {
  const plainTitle = title.replace(/\s+/g, '').replaceAll(',', '，').replaceAll(':', '：')
  const words = new TextEncoder().encode(`book|${plainTitle}`)
  // `crypto.subtle` is missing on plain HTTP.
  const digest = crypto.subtle
    ? await crypto.subtle.digest('SHA-256', words)
    : (await import('@noble/hashes/sha2.js')).sha256(words)
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/** The key under which marks in a book's guide or in one of its chapters are stored */
export const libraryMarkTarget = (bookKey: string, chapter?: number | null) =>
  `library:${bookKey}:${chapter ?? 'overview'}`

/** The key under which marks in a passage that the coach quoted are stored */
export const citationMarkTarget = (sourceKey: string) => `citation:${sourceKey}`
