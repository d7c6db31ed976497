/** Writes the lines of an iCalendar file. */

const LINE_END = '\r\n'
const MAX_OCTETS = 75

const escaped = (text: string): string =>
  text
    .replaceAll(/[\\;,]/g, String.raw`\$&`)
    .replaceAll(/\r\n|[\r\n\u2028\u2029]/g, String.raw`\n`)
    // Some calendar apps refuse control characters.
    .replaceAll(/[\p{Cc}\p{Surrogate}]/gu, '')

const octetsOf = (character: string) => {
  const code = character.codePointAt(0)!
  if (code < 0x80) return 1
  if (code < 0x800) return 2
  return code < 0x10000 ? 3 : 4
}

/** Long lines continue in the next one after a space; no character is split. */
function folded(line: string): string {
  let octets = 0
  return Array.from(line, (character) => {
    const size = octetsOf(character)
    const isFull = octets + size > MAX_OCTETS
    octets = isFull ? 1 + size : octets + size
    return isFull ? `${LINE_END} ${character}` : character
  }).join('')
}

export const icalTextLine = (name: string, text: string) => `${name}:${escaped(text)}`

/** For example 20270104 or 20270104T061500Z */
export const icalDate = (text: string) => text.replaceAll(/[-:]|\.\d+/g, '')

export const icalFileText = (lines: readonly string[]): string =>
  ['BEGIN:VCALENDAR', 'VERSION:2.0', 'CALSCALE:GREGORIAN', 'METHOD:PUBLISH', ...lines, 'END:VCALENDAR']
    .map((line) => folded(line) + LINE_END)
    .join('')
