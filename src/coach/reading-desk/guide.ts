/** The guide to a book, as a few short blocks */

export type GuideBlock = { kind: 'p'; text: string } | { kind: 'list'; items: string[] }

const MAX_BLOCKS = 6
const ITEM = /^[-*•]\s+/

const cleaned = (line: string) =>
  line
    .replace(/^\s*#{1,6}\s*/, '')
    .replaceAll(/\*\*(.*?)\*\*/g, '$1')
    .trim()

function blockOf(text: string): GuideBlock[] {
  const lines = text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  if (lines.length && lines.every((line) => ITEM.test(line))) {
    const items = lines.map((line) => cleaned(line.replace(ITEM, ''))).filter(Boolean)
    return items.length ? [{ kind: 'list', items }] : []
  }
  const words = lines.map(cleaned).join(' ').trim()
  return words ? [{ kind: 'p', text: words }] : []
}

/** Leaves out the summary in one sentence (一句话：…), because the sheet shows the book's `summary` above. */
export const splitGuideSummary = (guide: string | null | undefined, most = MAX_BLOCKS): GuideBlock[] =>
  (guide ?? '')
    .replaceAll('\r', '')
    .replace(/^\s*一句话\s*[：:].*\n?/, '')
    .split(/\n{2,}/)
    .flatMap(blockOf)
    .slice(0, most)
