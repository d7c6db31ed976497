import MarkdownParser, { type MarkdownIt, type StateCore, type StateInline, type Token } from 'markdown-it'
import cjkEmphasis from 'markdown-it-cjk-friendly'

/** A text as plain records, so that HTML in it never reaches the page */
export type MarkdownNode = string | MarkdownElement
export interface MarkdownElement {
  /** An HTML tag, or one that a room adds */
  tag: string
  children: readonly MarkdownNode[]
  /** The unchecked URL of a link or a picture: check it with `readLink` or `mayLoadPicture` */
  href?: string
  start?: number
  align?: string
  /** What a room's own element holds */
  value?: string
}

export interface ParsedBlock {
  element: MarkdownElement
  /** The index of its first line, and of the first line after it */
  lines: readonly [number, number]
  /** The same for each item, if the block is a list */
  items: readonly (readonly [number, number])[]
}

type LinkMatch = NonNullable<ReturnType<MarkdownIt['linkify']['match']>>[number]
export type MarkdownPlugin = (markdown: MarkdownIt) => void

/**
 * Creates a parser that treats HTML as plain text, finds bare links, sets typographic signs and keeps line breaks. With
 * `isGrowing`, bold text or a quotation that is still open at the end already looks as it will once it is closed.
 */
export function createMarkdown(...plugins: MarkdownPlugin[]) {
  const markdown = new MarkdownParser({ linkify: true, typographer: true })
    .use(cjkEmphasis)
    .disable('smartquotes')
  markdown.core.ruler.before('inline', 'growing_end', findGrowingEnd)
  markdown.core.ruler.before('replacements', 'letters', keepLetters)
  markdown.inline.ruler.before('emphasis', 'times', readTimes)
  markdown.inline.ruler2.after('balance_pairs', 'growing_end', closeEmphasis)
  endLinksAtChinese(markdown.linkify)
  for (const plugin of plugins) plugin(markdown)

  return (text: string, isGrowing = false): ParsedBlock[] => {
    const env = { isGrowing }
    const tokens = markdown.parse(text, env)
    const spans: { lines: [number, number]; items: [number, number][] }[] = []
    for (const { type, level, nesting, map } of tokens) {
      if (!map || nesting < 0) continue
      if (level === 0) spans.push({ lines: map, items: [] })
      else if (level === 1 && type === 'list_item_open') spans.at(-1)!.items.push(map)
    }
    return toTree(tokens, env).map((element, index) => ({
      element: element as MarkdownElement,
      ...spans[index]!,
    }))
  }
}

// ---- Rules ----

interface GrowingEnv {
  isGrowing?: boolean
  /** The tokens of the last inline text: only there, something may still be open. */
  end?: Token[] | null
}

function findGrowingEnd({ tokens, env }: StateCore) {
  const growing = env as GrowingEnv
  if (!growing.isGrowing) return
  for (const { type, children } of tokens) if (type === 'inline') growing.end = children
}

function closeEmphasis({ env, tokens, tokens_meta: meta, delimiters, Token }: StateInline) {
  if ((env as GrowingEnv).end !== tokens) return
  let closedUntil = -1
  const open = delimiters.filter((mark, index) => {
    closedUntil = Math.max(closedUntil, mark.end)
    return mark.open && mark.end < 0 && index > closedUntil
  })
  for (const mark of open.reverse()) {
    const closing = new Token('text', '', 0)
    closing.content = tokens[mark.token]!.content
    tokens.push(closing)
    meta.push(undefined)
    mark.end = delimiters.length
    delimiters.push({ ...mark, token: tokens.length - 1, end: -1, open: false, close: true })
  }
}

/**
 * In 重复跑 (R) the R is a pace, not a trade mark. The typographer looks for such signs in the block's raw text, which
 * isn't shown, so they are removed from it.
 */
function keepLetters({ tokens }: StateCore) {
  for (const token of tokens)
    if (token.type === 'inline') token.content = token.content.replace(/\((?:c|r|tm)\)/gi, '')
}

const isDigit = (code: number) => code >= 0x30 && code <= 0x39

/** In 5*400 the star multiplies. */
function readTimes(state: StateInline, silent: boolean) {
  const { src, pos } = state
  if (src[pos] !== '*' || !isDigit(src.charCodeAt(pos - 1)) || !isDigit(src.charCodeAt(pos + 1))) return false
  if (!silent) state.pending += '×'
  state.pos++
  return true
}

/** In 见https://race.example看看 the host ends where Chinese begins. */
function endLinksAtChinese(finder: MarkdownIt['linkify']) {
  const find = finder.match.bind(finder)
  const findAtStart = finder.matchAtStart.bind(finder)
  finder.match = (text) => find(text)?.map(endAtChinese) ?? null
  finder.matchAtStart = (text) => {
    const link = findAtStart(text)
    return link && endAtChinese(link)
  }
}

function endAtChinese(link: LinkMatch): LinkMatch {
  const text = /^(?:https?:\/\/)?[\w.-]+(?=[\u3400-\u9fff])/i.exec(link.text)?.[0]
  if (!text) return link
  const excess = link.text.length - text.length
  return { ...link, text, url: link.url.slice(0, -excess), lastIndex: link.lastIndex - excess }
}

// ---- From the parser's flat list to a tree ----

/** Nobody nests elements deeper on purpose; it would only exhaust the stack. */
const DEEPEST = 50

function toTree(tokens: readonly Token[], env: GrowingEnv): MarkdownNode[] {
  const root: MarkdownNode[] = []
  const open = [root]
  for (const token of tokens) {
    if (token.hidden || (token.type === 'text' && !token.content)) continue
    const siblings = open[open.length - 1]!
    if (token.nesting < 0) open.pop()
    else if (token.type === 'text') siblings.push(readText(token, env.end === tokens))
    else {
      const children = token.children ? toTree(token.children, env) : []
      if (token.type === 'inline') {
        for (const child of children) siblings.push(child)
        continue
      }
      const isTooDeep = open.length > DEEPEST
      if (!isTooDeep) siblings.push(readElement(token, children))
      if (token.nesting > 0) open.push(isTooDeep ? siblings : children)
    }
  }
  return root
}

/** `smartquotes` misses quotation marks without a space beside them, as in Chinese. The mark in 3'51" means seconds. */
function readText({ content }: Token, isGrowing: boolean) {
  const text = content.replace(/(^|[^\d"])"([^"\s][^"]*)"/g, '$1“$2”')
  return isGrowing ? text.replace(/(^|[^\d"])"(?=[^"\s][^"]*$)/, '$1“') : text
}

function readElement(token: Token, children: MarkdownNode[]): MarkdownElement {
  const attribute = (name: string) => token.attrGet(name)?.toString()
  switch (token.type) {
    case 'softbreak':
      return { tag: 'br', children }
    case 'fence':
    case 'code_block':
      return { tag: 'pre', children: [token.content.replace(/\n$/, '')] }
    case 'code_inline':
      return { tag: 'code', children: [token.content] }
    case 'link_open':
      return { tag: 'a', children, href: attribute('href') }
    case 'image':
      return { tag: 'img', children, href: attribute('src') }
    case 'ordered_list_open':
      return { tag: 'ol', children, start: Number(attribute('start') ?? 1) }
    case 'th_open':
    case 'td_open':
      return { tag: token.tag, children, align: /(left|center|right)$/.exec(attribute('style') ?? '')?.[0] }
    default:
      return { tag: token.tag, children, value: token.content }
  }
}
