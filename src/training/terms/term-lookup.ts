import { TRAINING_GLOSSARY, type GlossaryEntry } from './glossary'

const entriesByTerm = new Map(TRAINING_GLOSSARY.map((entry) => [entry.term, entry]))
const entriesByAlias = new Map(
  TRAINING_GLOSSARY.flatMap((entry) =>
    (entry.aliases ?? []).map((alias) => [alias.toLowerCase(), entry] as const),
  ),
)

/** Null for an unknown term. Aliases are found in any letter case, terms only as they are written. */
export function findGlossaryEntry(text: string | null | undefined): GlossaryEntry | null {
  const term = text?.trim() ?? ''
  return entriesByTerm.get(term) ?? entriesByAlias.get(term.toLowerCase()) ?? null
}

interface Needle {
  text: string
  entry: GlossaryEntry
  /** Latin words count only as a whole: LT isn't found in SALT. */
  wholeWord: RegExp | null
}

function toNeedle(spelling: string, entry: GlossaryEntry): Needle {
  const text = spelling.toLowerCase()
  const isLatin = /^[a-z0-9\s]+$/.test(text)
  return { text, entry, wholeWord: isLatin ? new RegExp(`(^|[^a-z0-9])${text}(?![a-z0-9])`) : null }
}

const needles = TRAINING_GLOSSARY.flatMap((entry) =>
  [entry.term, ...(entry.aliases ?? [])].map((spelling) => toNeedle(spelling, entry)),
).sort((a, b) => b.text.length - a.text.length)

function positionIn(text: string, needle: Needle): number {
  if (!needle.wholeWord) return text.indexOf(needle.text)
  const match = needle.wholeWord.exec(text)
  return match ? match.index + match[1]!.length : -1
}

/** The terms that a text contains, sorted by position */
export function findGlossaryTerms(text: string | null | undefined): GlossaryEntry[] {
  let unread = text?.toLowerCase() ?? ''
  const positions = new Map<GlossaryEntry, number>()
  for (const needle of needles) {
    const start = positionIn(unread, needle)
    if (start < 0) continue
    const end = start + needle.text.length
    // Blanked out, or a shorter term would be found inside it.
    unread = unread.slice(0, start) + ' '.repeat(needle.text.length) + unread.slice(end)
    if (!positions.has(needle.entry)) positions.set(needle.entry, start)
  }
  return [...positions].sort(([, a], [, b]) => a - b).map(([entry]) => entry)
}
