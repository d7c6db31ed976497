/** 与 and closing punctuation stay with the word before them. */
const STAYS_BEHIND = /^[与\p{Pe}\p{Pf}\p{Po}]/u
const OPENS = /[\p{Ps}\p{Pi}]$/u

/** The words between which a title may break; Firefox before version 125 can't tell them apart and gets all as one. */
export function titleWords(title: string): string[] {
  if (!('Segmenter' in Intl)) return [title]
  const words: string[] = []
  for (const { segment } of new Intl.Segmenter('zh', { granularity: 'word' }).segment(title)) {
    const before = words.at(-1)
    if (before && (STAYS_BEHIND.test(segment) || OPENS.test(before))) words.push(words.pop() + segment)
    else words.push(segment)
  }
  return words
}
