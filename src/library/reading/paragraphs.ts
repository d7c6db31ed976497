/** How the texts of books are cut into paragraphs. A paragraph's index is its anchor. */

const LIST_MARK = /^(?:[-•·*]|\d{1,2}[.、)）])\s*\S/
const CJK_END = /[\u3000-\u303f\u3400-\u9fff\uff00-\uffef]$/
const CJK_START = /^[\u3000-\u303f\u3400-\u9fff\uff00-\uffef]/

function join(paragraph: string, line: string): string {
  if (/[a-z]-$/i.test(paragraph) && /^[a-z]/.test(line)) return paragraph.slice(0, -1) + line
  return paragraph + (CJK_END.test(paragraph) && CJK_START.test(line) ? '' : ' ') + line
}

/** Joins the lines of each paragraph, because book texts may keep the line breaks of the printed page */
export function reflowParagraphs(text: string): string[] {
  const paragraphs: string[] = []
  let isOpen = false
  for (const line of text.split(/\r\n?|\n/).map((part) => part.trim())) {
    if (!line) isOpen = false
    else if (!isOpen || LIST_MARK.test(line)) isOpen = paragraphs.push(line) > 0
    else paragraphs.push(join(paragraphs.pop()!, line))
  }
  return paragraphs
}

/** ⟦原书第 12 页⟧ stands for a page that was scanned. */
const SCANNED = /^[ \t]*⟦原书第 (\d{1,5}) 页⟧[ \t]*$/gm
export const scannedPagesIn = (text: string): number[] =>
  // Most texts have no scanned pages and may be very long, so the pattern isn't tried on them.
  text.includes('⟦原书第') ? Array.from(text.matchAll(SCANNED), ([, page]) => Number(page)) : []

export interface ParagraphLook {
  as: 'text' | 'item' | 'heading'
  /** The beginning that isn't rendered, such as `## `; may be empty */
  prefix: string
  /** The number of the scanned page that it stands for */
  page?: number
}
const LONGEST_HEADING = 40

export function lookOf(paragraph: string): ParagraphLook {
  if (/^[-•] /.test(paragraph)) return { as: 'item', prefix: paragraph.slice(0, 2) }
  const page = scannedPagesIn(paragraph)[0]
  if (page) return { as: 'text', prefix: '', page }
  const isHeading = paragraph.startsWith('## ') && paragraph.length <= LONGEST_HEADING
  return isHeading ? { as: 'heading', prefix: '## ' } : { as: 'text', prefix: '' }
}
