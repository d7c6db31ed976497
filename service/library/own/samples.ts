import { sampleId } from '../../people.ts'
import { chaptersOf } from './chapters.ts'
import handbook from './data/handbook.md?raw'
import scanned from './data/scanned.json'
import { pageMarker } from './files.ts'

/** Books that runners of the sample world have uploaded */

const scans = import.meta.glob<string>('./data/page-*.jpg', {
  query: '?inline',
  import: 'default',
  eager: true,
})

const bytesOf = (address: string) =>
  Uint8Array.from(Buffer.from(address.slice(address.indexOf(',') + 1), 'base64'))

/** The pages of a scanned book, each with its text */
export const scannedPages = scanned.pages.map((text, at) => ({
  image: bytesOf(scans[`./data/page-${at + 1}.jpg`]!),
  text,
}))

/** Recognition is simulated: it only knows the pages of this book, whichever file they are in. */
export const recognizedTextOn = (image: Uint8Array): string | undefined =>
  scannedPages.find((page) => Buffer.compare(page.image, image) === 0)?.text

const TEAM = 501

export const sampleBooks = [
  {
    ownerId: sampleId.runner,
    title: scanned.title,
    author: scanned.author,
    fileName: `${scanned.title}.pdf`,
    teamIds: [],
    chapters: scanned.chapters.map(({ title, pages }) => ({
      title,
      text: pages.map(pageMarker).join('\n\n'),
    })),
    pages: scannedPages.map(({ image }) => image),
    recognized: [1],
    isAnalyzed: false,
    daysAgo: 9,
  },
  {
    ownerId: sampleId.captain,
    title: '江湾冬训手册',
    author: '周遥',
    fileName: '江湾冬训手册.md',
    teamIds: [TEAM],
    chapters: chaptersOf(handbook, true),
    pages: [],
    recognized: [],
    isAnalyzed: true,
    daysAgo: 24,
  },
]
