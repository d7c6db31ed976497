import type { StateInline } from 'markdown-it'
import { createMarkdown, type MarkdownPlugin } from '@/talk/markdown/parse'
import type { MarkdownRules } from '@/talk/markdown/reader'

/** The coach's own markup: [做：…] to do, [停：…] to stop, [资料：…] for a source */

const TAGS: Record<string, string> = { 做: 'do', 停: 'stop', 资料: 'cite' }
/** If "(" follows, it is a link. */
const MARK = /\[(做|停|资料)[：:]([^[\]\n]+)\](?!\()/y
const LONGEST = { do: 160, stop: 160, cite: 300 }

const coachMarks: MarkdownPlugin = (markdown) => {
  markdown.inline.ruler.before('link', 'coach_mark', readMark)
}

function readMark(state: StateInline, silent: boolean) {
  const start = state.pos
  if (state.src[start] !== '[' || state.linkLevel > 0) return false
  MARK.lastIndex = start
  const [whole, word, words] = MARK.exec(state.src) ?? []
  const text = words?.trim()
  const tag = TAGS[word!] as keyof typeof LONGEST
  if (!text || text.length > LONGEST[tag]) return false

  const end = start + whole!.length
  if (!silent) {
    if (tag === 'cite') state.push('coach_cite', tag, 0).content = text
    else {
      state.push(`coach_${tag}_open`, tag, 1)
      const max = state.posMax
      state.pos = start + whole!.lastIndexOf(text)
      state.posMax = state.pos + text.length
      state.md.inline.tokenize(state)
      state.posMax = max
      state.push(`coach_${tag}_close`, tag, -1)
    }
  }
  state.pos = end
  return true
}

/**
 * Completes markup at the end of an unfinished text: what is to be done or stopped is shown from its first character, a
 * source only once it is whole.
 */
function closeCoachMark(end: string): string | null {
  if (!/^\[(做|停|资料?)?($|[：:])/.test(end)) return null
  if (end.includes(']')) return end
  return /^\[[做停][：:]./.test(end) ? `${end}]` : ''
}

/**
 * Removes tags that slipped in from the coach's tools, and escapes | in his markup, so that it stays within its table
 * cell.
 */
const cleanCoachText = (text: string) =>
  withoutUnfinishedTag(text.replace(/<\/?[a-z]+[A-Z][A-Za-z]*(?:[ \t][^<>\n]*)?\/?>/g, '')).replace(
    /\[(?:做|停|资料)[：:][^[\]\n]*\]/g,
    (mark) => mark.replace(/\\?\|/g, '\\|'),
  )

function withoutUnfinishedTag(text: string) {
  const start = text.lastIndexOf('<')
  const [tag, , attributes] = /^<\/?([a-z]{2}[A-Za-z]*)(\s[^<>\n]*)?$/.exec(text.slice(start)) ?? []
  return start >= 0 && tag && (!attributes || /[A-Z]/.test(tag)) ? text.slice(0, start) : text
}

export const coachMarkdownRules: MarkdownRules = {
  parse: createMarkdown(coachMarks),
  clean: cleanCoachText,
  closeBracket: closeCoachMark,
}
