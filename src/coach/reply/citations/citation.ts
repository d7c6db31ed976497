/*
 * Shortens citations to labels that fit into a text and finds the sources they refer to. Both rest
 * on splitCitation, which divides a citation at its first comma.
 */
import type { MessageSource } from '@/lib/api/coach'

/** Splits 《书》，第 45 页 into title and locator. */
export function splitCitation(text: string): { title: string; locator: string } {
  // The pattern matches any text, so the result is never null; without a comma, the locator is
  // empty.
  const [, title, locator = ''] = /^([^，,]*)(?:[，,](.*))?$/s.exec(text.trim())!
  return { title: title!.trim(), locator: locator.trim() }
}

const ASCII_NAME = /^[ -~…’]*$/
const LONGEST_ASCII = 14
const LONGEST_NAME = 8

function shortName(name: string): string {
  // Splits by code points, so that cutting can't tear a surrogate pair apart.
  const signs = Array.from(name)
  const longest = ASCII_NAME.test(name) ? LONGEST_ASCII : LONGEST_NAME
  return signs.length > longest ? `${signs.slice(0, longest).join('').trimEnd()}…` : name
}

/** Short enough to be shown within a text: 跑步训练入门 p.45 */
export function citationLabel(text: string): string {
  const { title, locator } = splitCitation(text)
  const book = /《([^》]{1,200})》/.exec(title)?.[1]
  // Only for titles without 《》: Running Economy (2015a) gives the name and 2015a. The name has 15
  // characters, one too many, so the label reads Running Econom… 2015a.
  const [, paper, year] = (!book && /^(.*)[（(]\s*(\d{4}[a-z]?)\s*[）)]$/s.exec(title)) || []
  const page = /第\s*([^\s页，,]{1,12})\s*页/.exec(locator)?.[1]
  const position = page ? `p.${page}` : /视频\s*(\d{1,2}(?::\d{2}){1,2})/.exec(locator)?.[1]
  return [shortName((book ?? paper ?? title).trim()), year, position].filter(Boolean).join(' ')
}

/** The same citation may be written with other spaces, dashes, quotation marks, commas or colons. */
const normalizeCitationText = (text: string): string =>
  text
    .replace(/[\s"'“”‘’]/g, '')
    .replaceAll(',', '，')
    .replaceAll(':', '：')
    .replace(/[–—]/g, '-')

/**
 * An equal citation anywhere in the list wins over an equal title; among equals, the first source
 * is taken.
 */
export function findCitationSource(
  text: string,
  sources: readonly MessageSource[] | null | undefined,
): MessageSource | null {
  const cite = normalizeCitationText(text)
  const title = normalizeCitationText(splitCitation(text).title)
  return (
    sources?.find((source) => normalizeCitationText(source.cite) === cite) ??
    sources?.find((source) => normalizeCitationText(source.title) === title) ??
    null
  )
}
