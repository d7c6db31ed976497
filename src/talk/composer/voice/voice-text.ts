/** 0:07 */
export function formatRecordingTime(ms: number): string {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

/** Appends the spoken text to the typed one. */
export function appendTranscript(current: string, transcript: string): { value: string; caret: number } {
  const said = transcript.trim()
  const typed = current.trim() || !said ? current : ''
  const space = said && typed && !/\s$/.test(typed) ? ' ' : ''
  const value = typed + space + said
  return { value, caret: value.length }
}
