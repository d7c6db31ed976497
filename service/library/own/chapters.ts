/** Finds the chapters in an uploaded book's text */

export interface ParsedChapter {
  title: string
  text: string
}

const LONGEST_TITLE = 40
const NUMBERED = /^第\s*[\d零〇一二三四五六七八九十百千两]+\s*[章回节讲课篇](?:\s.*|[：:、．.].*|$)/
/** A shorter text before the first chapter is dropped as a title page. */
const SHORTEST_PREFACE = 40

const titleIn = (line: string) => line.replace(/^#+\s*/, '').trim()

function startsChapter(line: string, isMarkdown: boolean) {
  if (isMarkdown) return /^#{1,2}\s+\S/.test(line)
  const trimmed = line.trim()
  return trimmed.length <= LONGEST_TITLE && NUMBERED.test(trimmed)
}

/** Without any chapter title, the whole text is one chapter. */
export function chaptersOf(text: string, isMarkdown: boolean): ParsedChapter[] {
  const heads: { title: string; from: number; to: number }[] = []
  for (let from = 0; from < text.length;) {
    const found = text.indexOf('\n', from)
    const end = found < 0 ? text.length : found
    // Long lines can't be titles, so they aren't copied: a single line may contain the whole book.
    const line = end - from <= 4 * LONGEST_TITLE ? text.slice(from, end) : ''
    if (line && startsChapter(line, isMarkdown)) heads.push({ title: titleIn(line), from, to: end })
    from = end + 1
  }
  const preface = text.slice(0, heads[0]?.from).trim()
  if (!heads.length) return [{ title: '全文', text: preface }]
  const chapters = heads.flatMap(({ title, to }, place) => {
    const own = text.slice(to, heads[place + 1]?.from).trim()
    // A title without text is that of the book or of a part, not of a chapter.
    return own ? [{ title, text: own }] : []
  })
  return preface.length >= SHORTEST_PREFACE ? [{ title: '前言', text: preface }, ...chapters] : chapters
}

/** Removes common Markdown that the reading page doesn't render. Headings and lists stay. */
export const plainMarkdown = (text: string) =>
  text
    .replaceAll(/!\[[^\]\n]{0,500}\]\([^)\n]{0,2000}\)/g, '')
    .replaceAll(/\[([^\]\n]{1,500})\]\([^)\n]{0,2000}\)/g, '$1')
    .replaceAll(/^#{3,6}[ \t]+/gm, '## ')
    .replaceAll(/^[ \t]*(?:```.*|[-*_]{3,})$/gm, '')
    .replaceAll(/^[ \t]*[*+][ \t]+/gm, '- ')
    .replaceAll(/\*\*|__|`/g, '')
