/** 0:07 */
export function formatRecordingTime(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

/** Appends the spoken text to the typed one. */
export function appendTranscript(current: string, transcript: string): { value: string; caret: number } {
  const spoken = transcript.trim()
  // Blanks alone don't count as typed text once something was spoken, but without speech `current`
  // is returned untouched: '跑步 ' keeps its space at the end.
  const typed = current.trim() || !spoken ? current : ''
  const space = spoken && typed && !/\s$/.test(typed) ? ' ' : ''
  const value = typed + space + spoken
  return { value, caret: value.length }
}
