/** Holds back what an unfinished text can't show yet: half a table row, a lone bullet, half a link's URL. */

/** Returns what to show for the text from the last `[` on; null if it is ordinary Markdown. */
export type CloseBracket = (end: string) => string | null

const BARE_MARK = /^(?:[-*+>]|--|\d{1,3}[.)]?|#{1,6}|=+)$/
const DELIMITER_ROW = /^\|?(?:\s*:?-+:?\s*\|)*\s*:?-+:?\s*\|?$/

const isFence = (line: string) => line.trimStart().startsWith('```')

export function withoutUnfinishedEnd(text: string, closeBracket: CloseBracket = () => null): string {
  const lines = text.split('\n')
  if (lines.filter(isFence).length % 2) return text.replace(/\n`{1,2}$/, '')

  let last = lines.length - 1
  while (last >= 0 && (!lines[last]!.trim() || BARE_MARK.test(lines[last]!.trim()))) last--
  const isLineEnded = last < lines.length - 1
  lines.length = last + 1
  if (!lines.length) return ''
  if (isFence(lines[last]!)) return lines.join('\n')
  if (isRow(lines[last]!)) return withWholeRows(lines, isLineEnded).join('\n')
  if (!isLineEnded) lines[last] = closeLine(lines[last]!, closeBracket)

  const shown = lines.join('\n')
  const paragraph = shown.slice(shown.lastIndexOf('\n\n') + 1)
  return paragraph.split('`').length % 2 ? shown : `${shown}\``
}

// ---- Tables come row by row ----

const isRow = (line: string) => line.trimStart().startsWith('|')
const cellCount = (row: string) =>
  row
    .trim()
    .replace(/^\||\|$/g, '')
    .split('|').length

function withWholeRows(lines: string[], isLineEnded: boolean): string[] {
  let first = lines.length - 1
  while (first > 0 && isRow(lines[first - 1]!)) first--
  const [head, delimiters = '', ...rows] = lines.slice(first).map((line) => line.trim())
  const width = cellCount(head!)
  const isTable = DELIMITER_ROW.test(delimiters) && cellCount(delimiters) === width
  const lastRow = rows[rows.length - 1] ?? ''
  const isWhole = isLineEnded || (lastRow.length > 1 && lastRow.endsWith('|') && cellCount(lastRow) >= width)
  if (!isTable || rows.length < (isWhole ? 1 : 2)) return lines.slice(0, first)
  return isWhole ? lines : lines.slice(0, -1)
}

// ---- The last line ----

const UNFINISHED_LINK = /^\[([^\]]*)(?:\](?:\([^)]*)?)?$/

/** An unfinished picture is left out: the text in its brackets only describes it. */
function withoutPicture(line: string): string {
  const start = line.lastIndexOf('![')
  return start >= 0 && UNFINISHED_LINK.test(line.slice(start + 1)) ? line.slice(0, start) : line
}

function closeLine(written: string, closeBracket: CloseBracket): string {
  const line = withoutPicture(written)
  const bracket = line.lastIndexOf('[')
  const whole = bracket < 0 ? line : line.slice(0, bracket) + closeEnd(line.slice(bracket), closeBracket)
  // Signs at the end are left out until a word shows whether they open or close something.
  let end = whole.length
  while (end > 0 && `*_~\`"'! \t`.includes(whole[end - 1]!)) end--
  return whole.slice(0, end)
}

const closeEnd = (end: string, closeBracket: CloseBracket) =>
  closeBracket(end) ?? UNFINISHED_LINK.exec(end)?.[1] ?? end
