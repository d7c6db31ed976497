import type { MarkdownElement, ParsedBlock } from './parse'
import { withoutUnfinishedEnd, type CloseBracket } from './unfinished'

export interface MarkdownBlockRecord {
  /** The same object as long as the block stays as it is */
  element: MarkdownElement
  /** This is the last block of an unfinished text. */
  isGrowing: boolean
}

interface ReadBlock extends MarkdownBlockRecord {
  source: string
}

export interface MarkdownRules {
  parse: (text: string, isGrowing: boolean) => ParsedBlock[]
  /** Must keep the number of lines */
  clean?: (text: string) => string
  closeBracket?: CloseBracket
}

/** What follows can still change the last block, or make it part of the one before. */
const OPEN_BLOCKS = 2

/** Reads one text as it grows: only its last blocks are parsed again. */
export function createMarkdownReader({ parse, clean = (text) => text, closeBracket }: MarkdownRules) {
  let settledText = ''
  let settled: ReadBlock[] = []
  let open: ReadBlock[] = []

  return (content: string, isGrowing = false): readonly MarkdownBlockRecord[] => {
    const text = content.includes('\r') ? content.replace(/\r\n?/g, '\n') : content
    if (!text.startsWith(settledText)) {
      settledText = ''
      settled = []
      open = []
    }
    const rest = text.slice(settledText.length)
    const shown = isGrowing ? withoutUnfinishedEnd(clean(rest), closeBracket) : clean(rest)
    const lines = shown.split('\n')
    const parsed = parse(shown, isGrowing)
    const blocks = parsed.map(({ element, lines: [from, to] }, index): ReadBlock => {
      const block = {
        element,
        isGrowing: isGrowing && index === parsed.length - 1,
        source: lines.slice(from, to).join('\n'),
      }
      const before = open[index]
      return before?.source === block.source && before.isGrowing === block.isGrowing ? before : block
    })

    const settling = Math.max(0, blocks.length - OPEN_BLOCKS)
    open = blocks.slice(settling)
    if (settling) {
      settled = [...settled, ...blocks.slice(0, settling)]
      settledText += firstLines(rest, parsed[settling]!.lines[0])
    }
    return [...settled, ...open]
  }
}

function firstLines(text: string, count: number): string {
  let end = 0
  for (let line = 0; line < count; line++) end = text.indexOf('\n', end) + 1
  return text.slice(0, end)
}
