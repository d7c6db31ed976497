/*
 * Turns the bytes of an uploaded file into chapters and, for a scanned PDF, the pictures of its
 * pages. `contentOf` picks a reader by format. Word and EPUB files are unpacked and rewritten as
 * Markdown, so that they end in `textIn` like plain text and Markdown do; a PDF takes its own path
 * and gets chapters made of page markers. Content that a reader turns down ends in an
 * `UnreadableFile`. Nothing is kept between calls.
 */
import { strFromU8, unzipSync } from 'fflate'
import { chaptersOf, plainMarkdown, type ParsedChapter } from './chapters.ts'

/** Reads uploaded files. They come from anywhere, so their content is checked, not only their name. */

interface FileContent {
  chapters: ParsedChapter[]
  /** The JPEGs of a scanned book, in page order */
  pages: Uint8Array<ArrayBuffer>[]
}

/** Its message is shown to the runner. */
export class UnreadableFile extends Error {}

/**
 * `Format` is derived from this list, so a new entry doesn't compile until `READERS` has a reader
 * for it.
 */
const FORMATS = ['pdf', 'epub', 'docx', 'txt', 'md', 'markdown'] as const
export type Format = (typeof FORMATS)[number]

/**
 * Only the last ending counts, in any case: `plan.v2.TXT` gives `txt`. Undefined for other endings
 * or none.
 */
export const formatOf = (fileName: string) => {
  const ending = /\.([^.]+)$/.exec(fileName)?.[1]?.toLowerCase()
  return FORMATS.find((format) => format === ending)
}

/**
 * A file shorter than `start` gives false, since a missing byte is undefined.
 */
const startsWith = (bytes: Uint8Array, ...start: number[]) => start.every((byte, at) => bytes[at] === byte)

// ---- Text ----

/** Control characters that no text has */
const NO_TEXT = /[^\P{Cc}\t\n\v\f\r\u0085]/u

function decode(bytes: Uint8Array): string {
  // UTF-8 comes before GB18030 because it is the stricter one: many UTF-8 texts would also decode
  // as GB18030, but into wrong characters.
  const encodings = startsWith(bytes, 0xff, 0xfe)
    ? ['utf-16le']
    : startsWith(bytes, 0xfe, 0xff)
      ? ['utf-16be']
      : ['utf-8', 'gb18030']
  for (const encoding of encodings) {
    try {
      // Without `fatal`, invalid bytes would become replacement characters and the next encoding
      // would never be tried.
      const text = new TextDecoder(encoding, { fatal: true }).decode(bytes)
      if (!NO_TEXT.test(text)) return text
    } catch {
      // Not in this encoding
    }
  }
  throw new UnreadableFile('里面不是文字，可能是别的文件改了名')
}

const textIn = (text: string, isMarkdown = false): FileContent => {
  if (!text.trim()) throw new UnreadableFile('文件是空的')
  const chapters = chaptersOf(text.replaceAll(/\r\n?/g, '\n'), isMarkdown)
  // Cleaned only after the split: `plainMarkdown` turns `###` into `##`, which `chaptersOf` would
  // take for the start of a chapter.
  const drawn = isMarkdown
    ? chapters.map((chapter) => ({ ...chapter, text: plainMarkdown(chapter.text) }))
    : chapters
  return { chapters: drawn, pages: [] }
}

// ---- Scanned pages ----

const PAGES_A_CHAPTER = 10
const JPEG_END = Buffer.from([0xff, 0xd9])
/**
 * `textOf` in uploads.ts finds these markers by their exact wording and puts the recognised text
 * in their place, so both have to change together. Pages count from 1.
 */
export const pageMarker = (page: number) => `⟦原书第 ${page} 页⟧`

/** The JPEGs of a scanned PDF. A text layer isn't read. */
function scansIn(file: Uint8Array): FileContent {
  if (!startsWith(file, 0x25, 0x50, 0x44, 0x46)) throw new UnreadableFile('这不是 PDF，可能是别的文件改了名')
  // A view of the same memory, not a copy. The offset matters if `file` is a part of a larger
  // buffer.
  const bytes = Buffer.from(file.buffer, file.byteOffset, file.byteLength)
  if (bytes.lastIndexOf('%%EOF') < 0) throw new UnreadableFile('PDF 不完整，重新下载后再传')
  const pages: Uint8Array<ArrayBuffer>[] = []
  // This also finds the end of `endstream`; such a hit is passed over unless the bytes of a JPEG
  // follow it.
  for (let at = bytes.indexOf('stream'); at >= 0; at = bytes.indexOf('stream', at + 1)) {
    // The keyword is followed by CR LF or by LF alone, so the data begins two bytes or one byte
    // after it.
    const from = at + 'stream'.length + (bytes[at + 6] === 0x0d ? 2 : 1)
    if (!startsWith(bytes.subarray(from, from + 3), 0xff, 0xd8, 0xff)) continue
    const end = bytes.indexOf('endstream', from)
    if (end < 0) break
    // A line break may follow the picture.
    const pictureEnd = bytes.lastIndexOf(JPEG_END, end) + JPEG_END.length
    pages.push(Uint8Array.from(bytes.subarray(from, pictureEnd)))
    at = end + 'endstream'.length
  }
  if (!pages.length) throw new UnreadableFile('PDF 里没有扫描页，换成 TXT 或 EPUB 再传')
  // 23 pages give the starts 0, 10 and 20; the last chapter is then 第 21–23 页.
  const starts = Array.from(
    { length: Math.ceil(pages.length / PAGES_A_CHAPTER) },
    (_, at) => at * PAGES_A_CHAPTER,
  )
  const chapters = starts.map((start) => {
    const numbers = pages.slice(start, start + PAGES_A_CHAPTER).map((_, at) => start + at + 1)
    const title = numbers.length > 1 ? `第 ${numbers[0]}–${numbers.at(-1)} 页` : `第 ${numbers[0]} 页`
    return { title, text: numbers.map(pageMarker).join('\n\n') }
  })
  return { chapters, pages }
}

// ---- Word, EPUB: texts in a ZIP ----

const LARGEST_UNPACKED = 120 * 2 ** 20

function unpack(file: Uint8Array, wanted: (name: string) => boolean): Map<string, string> {
  let remaining = LARGEST_UNPACKED
  try {
    const files = unzipSync(file, {
      // Runs before an entry is unpacked and subtracts the size that the archive states, for
      // wanted entries only. With 100 and 30 MiB, 20 remain after the first and -10 after the
      // second, which is skipped; a negative rest makes the whole file fail below.
      filter: ({ name, originalSize }) => wanted(name) && (remaining -= originalSize) >= 0,
    })
    if (remaining >= 0) return new Map(Object.entries(files).map(([name, bytes]) => [name, strFromU8(bytes)]))
  } catch {
    throw new UnreadableFile('文件打不开，可能没有下载完整')
  }
  // Thrown outside the `try`, or the `catch` would replace this reason with that of a damaged
  // file.
  throw new UnreadableFile('里面的内容太大了，分成几本再传')
}

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ' }
function characterOf(whole: string, name: string): string {
  if (!name.startsWith('#')) return ENTITIES[name] ?? whole
  const code = /^#x/i.test(name) ? Number.parseInt(name.slice(2), 16) : Number(name.slice(1))
  // `String.fromCodePoint` throws above 0x10ffff. A number that can't be parsed is NaN, fails the
  // comparison and gives an empty string too.
  return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : ''
}
const unescaped = (text: string) => text.replaceAll(/&(#?\w{1,8});/g, characterOf)
/**
 * Tags go first and entities second; the other way round, an escaped `&lt;b&gt;` would be removed
 * as a tag.
 */
const wordsOf = (markup: string) =>
  unescaped(markup.replaceAll(/<[^<>]*>/g, ''))
    .replaceAll(/\s+/g, ' ')
    .trim()

function word(file: Uint8Array): FileContent {
  const document = unpack(file, (name) => name === 'word/document.xml').get('word/document.xml')
  if (!document) throw new UnreadableFile('这不是 Word 文档，可能是别的文件改了名')
  const paragraphs = document.split('</w:p>').map((paragraph) => {
    const isHead = /<w:pStyle w:val="(?:Heading ?)?[12]"/i.test(paragraph)
    // `wordsOf` removes tags without leaving a gap, so words parted only by a tab or a break would
    // run together.
    const words = wordsOf(paragraph.replaceAll(/<w:(?:tab|br)\b[^<>]*>/g, ' '))
    return words && (isHead ? `# ${words}` : words)
  })
  return textIn(paragraphs.filter(Boolean).join('\n\n'), true)
}

/** An `item` or `itemref` tag, with or without a namespace prefix, and its attributes */
const ITEM = /^(?:[\w.-]{1,40}:)?(item|itemref)\s([^>]*)/
const ATTRIBUTE = /([\w:.-]{1,40})\s*=\s*(?:"([^"]*)"|'([^']*)')/g
/** Splits the text at `<` first, so that each tag is looked at only once, even if many of them are never closed. */
function itemsIn(list: string, wanted: 'item' | 'itemref'): Partial<Record<string, string>>[] {
  return list.split('<').flatMap((piece) => {
    const [, name, attributes = ''] = ITEM.exec(piece) ?? []
    if (name !== wanted) return []
    const known = Array.from(attributes.matchAll(ATTRIBUTE), ([, key = '', one, other = '']) => [
      key,
      unescaped(one ?? other),
    ])
    return [Object.fromEntries(known)]
  })
}

/** The package file lists files by URLs that are relative to itself. */
function pathOf(list: string, address: string): string {
  try {
    // In `OEBPS/book.opf`, the address `Text/a.xhtml#top` leads to `OEBPS/Text/a.xhtml`:
    // `pathname` leaves out the fragment, and `slice` the leading slash. Names in the ZIP aren't
    // percent-encoded, hence the decoding.
    const { pathname } = new URL(address, new URL(encodeURI(list), 'http://book/'))
    return decodeURIComponent(pathname.slice(1))
  } catch {
    return ''
  }
}

function epub(file: Uint8Array): FileContent {
  const files = unpack(file, (name) => /\.(?:opf|x?html?)$/i.test(name))
  const [packageName = '', list = ''] = [...files].find(([name]) => name.endsWith('.opf')) ?? []
  if (!list) throw new UnreadableFile('这不是 EPUB，可能是别的文件改了名')
  const addresses = new Map(itemsIn(list, 'item').map(({ id, href = '' }) => [id, href]))
  // The set keeps the order of the spine and reads a file only once, even if the spine names it
  // again.
  const read = new Set(itemsIn(list, 'itemref').map(({ idref }) => addresses.get(idref) ?? ''))
  const texts = [...read].map((address) => {
    const page = files.get(pathOf(packageName, address)) ?? ''
    // Cuts off what precedes the body, drops scripts and styles, then makes one paragraph of each
    // block. `<h1>一</h1><p>先</p>` becomes `# 一`, a blank line and `先`.
    return page
      .slice(Math.max(0, page.search(/<body\b/i)))
      .split(/<(?=(?:script|style)\b)/i)
      .map((piece, at) => (at ? piece.slice(piece.search(/<\/(?:script|style)>/i)) : piece))
      .join('')
      .split(/<\/(?:p|h[1-6]|li|div|blockquote)>|<br\b[^<>]*>/i)
      .map((block) => (/<h[12]\b/i.test(block) ? `# ${wordsOf(block)}` : wordsOf(block)))
      .filter((words) => words && words !== '# ')
      .join('\n\n')
  })
  // Chapters follow the headings, not the files: a file without a heading continues the chapter
  // before it.
  return textIn(texts.filter(Boolean).join('\n\n'), true)
}

const READERS: Record<Format, (file: Uint8Array) => FileContent> = {
  txt: (file) => textIn(decode(file)),
  md: (file) => textIn(decode(file), true),
  markdown: (file) => textIn(decode(file), true),
  pdf: scansIn,
  docx: word,
  epub,
}
export const contentOf = (format: Format, file: Uint8Array) => READERS[format](file)
