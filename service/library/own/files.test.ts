/*
 * Builds small files in memory, passes them to `contentOf` and compares what comes out: chapters
 * for readable files, an `UnreadableFile` with a fitting reason for the others, and unchanged page
 * pictures for a scan. The readable Word and EPUB samples are reduced to the entries that their
 * readers look up.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { pdfOfJpegs } from '../../../src/capture/jpeg-pdf.ts'
import { contentOf, UnreadableFile, type Format } from './files.ts'
import { recognizedTextOn, scannedPages } from './samples.ts'

const chaptersIn = (format: Format, file: Uint8Array) =>
  contentOf(format, file).chapters.map(({ title, text }) => [title, text.trim()])

/**
 * 0xb5 can't begin a character in UTF-8, so `decode` moves on to GB18030. The 0x0a ends the
 * title's line.
 */
const gb18030 = Uint8Array.from([0xb5, 0xda, 0xd2, 0xbb, 0xd5, 0xc2, 0x20, 0xc2, 0xfd, 0x0a, 0xc5, 0xdc])
/**
 * The first two bytes select UTF-16LE and don't become part of the text. No title is found, hence
 * the chapter 全文.
 */
const utf16 = Uint8Array.from([0xff, 0xfe, 0xd1, 0x8d])
const word = (...paragraphs: string[]) =>
  zipSync({ 'word/document.xml': strToU8(`<w:document>${paragraphs.join('')}</w:document>`) })
/**
 * `words` goes into the XML as it is, so a caller has to write `&lt;` for `<`.
 */
const paragraph = (words: string, style = '') =>
  `<w:p><w:pPr><w:pStyle w:val="${style}"/></w:pPr><w:r><w:t>${words}</w:t></w:r></w:p>`

// `# 手册` has no text of its own before the next heading, so it yields no chapter. The first EPUB
// lists a before b, but its spine names b first, and that order counts.
test.each<[string, Format, Uint8Array, string[][]]>([
  ['text in GB18030', 'txt', gb18030, [['第一章 慢', '跑']]],
  ['text in UTF-16', 'txt', utf16, [['全文', '跑']]],
  [
    'Markdown with a title, a picture and bold words',
    'md',
    strToU8('# 手册\n\n## 出门\n**慢**一点 ![](https://example.com/a.png)\n\n## 回来\n- 喝水'),
    [
      ['出门', '慢一点'],
      ['回来', '- 喝水'],
    ],
  ],
  [
    'Word',
    'docx',
    word(paragraph('热身', 'Heading1'), paragraph('&lt;b&gt; 五分钟')),
    [['热身', '<b> 五分钟']],
  ],
  [
    'EPUB, in the order of its spine',
    'epub',
    zipSync({
      'OEBPS/book.opf': strToU8(
        '<item id="a" href="a.xhtml"/><item href="b.xhtml" id="b"/><itemref idref="b"/><itemref idref="a"/>',
      ),
      'OEBPS/a.xhtml': strToU8('<body><h1>二</h1><p>后</p></body>'),
      'OEBPS/b.xhtml': strToU8('<body><h1>一</h1><script>alert(1)</script><p>先</p></body>'),
    }),
    [
      ['一', '先'],
      ['二', '后'],
    ],
  ],
  [
    'EPUB with a namespace prefix, single quotes and a percent-encoded file name',
    'epub',
    zipSync({
      'OEBPS/book.opf': strToU8(
        "<opf:item id='c1' href='Text/%E7%AC%AC%E4%B8%80%20%E7%AB%A0.xhtml'/><opf:itemref idref='c1'/>",
      ),
      'OEBPS/Text/第一 章.xhtml': strToU8('<body><h1>起跑</h1><p>慢一点</p></body>'),
    }),
    [['起跑', '慢一点']],
  ],
])('an uploaded file is read into chapters: %s', (_, format, file, chapters) => {
  expect(chaptersIn(format, file)).toEqual(chapters)
})

test.each<[string, Format, Uint8Array, string]>([
  ['a picture named as a text', 'txt', scannedPages[0]!.image, '里面不是文字'],
  ['a text named as a PDF', 'pdf', strToU8('只是文字'), '这不是 PDF'],
  ['half a PDF', 'pdf', strToU8('%PDF-1.4\n1 0 obj'), '不完整'],
  ['a broken archive', 'epub', strToU8('PK\u0003\u0004???'), '打不开'],
  ['a ZIP without a Word document', 'docx', zipSync({ 'a.txt': strToU8('a') }), '这不是 Word'],
  ['an empty file', 'md', new Uint8Array(), '空的'],
])('%s is refused with a reason', (_, format, file, reason) => {
  expect(() => contentOf(format, file)).toThrow(UnreadableFile)
  // A string given to `toThrow` only has to occur somewhere in the message.
  expect(() => contentOf(format, file)).toThrow(reason)
})

test(
  'an EPUB with 100,000 unclosed tags is refused without blocking the service',
  { timeout: 20_000 },
  () => {
    // None of these tags is an `itemref`, so no page is read and the text counts as empty.
    const file = zipSync({ 'book.opf': strToU8('<item '.repeat(100_000)) })
    expect(() => contentOf('epub', file)).toThrow('空的')
  },
)

test('a scanned PDF gives back the pictures of its pages unchanged', async () => {
  const images = scannedPages.map(({ image }) => image)
  const file = new Uint8Array(await pdfOfJpegs(images).arrayBuffer())
  const { chapters, pages } = contentOf('pdf', file)
  expect(chapters).toMatchObject([{ title: '第 1–6 页', text: expect.stringContaining('⟦原书第 6 页⟧') }])
  // `recognizedTextOn` compares whole pictures, so one byte too many or too few would give
  // undefined.
  expect(pages.map((page) => recognizedTextOn(page))).toEqual(scannedPages.map(({ text }) => text))
})
