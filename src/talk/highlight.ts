export interface TextPiece {
  text: string
  isHit: boolean
}

/** Splits a text into the hits of a search and what is between them. */
export function highlightSegments(text: string, query: string | null | undefined): TextPiece[] {
  const wanted = (query ?? '').trim().toLowerCase()
  const searched = text.toLowerCase()
  // Some letters become longer in lower case: the positions of the hits would be wrong, so none is marked.
  if (!wanted || searched.length !== text.length) return text ? [{ text, isHit: false }] : []
  const pieces: TextPiece[] = []
  let from = 0
  while (from < text.length) {
    const found = searched.indexOf(wanted, from)
    const at = found < 0 ? text.length : found
    if (at > from) pieces.push({ text: text.slice(from, at), isHit: false })
    if (found < 0) break
    from = at + wanted.length
    pieces.push({ text: text.slice(at, from), isHit: true })
  }
  return pieces
}
