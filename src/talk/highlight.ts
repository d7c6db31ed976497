export interface TextPiece {
  text: string
  isHit: boolean
}

/** A text cut where it holds what was searched for */
export function highlightSegments(text: string, query: string | null | undefined): TextPiece[] {
  const wanted = (query ?? '').trim().toLowerCase()
  const searched = text.toLowerCase()
  // Some letters grow when they are written small, and then nothing stands where it was found.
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
