import { lookOf, reflowParagraphs } from '../../../src/library/reading/paragraphs.ts'
import type { ParsedChapter } from './chapters.ts'

/**
 * The coach's texts on an uploaded book. He knows nothing but its words, so he quotes the first sentences of its
 * paragraphs.
 */

/** Only the beginning of a long chapter is looked at. */
const READ_CHARS = 20_000
const MAX_POINTS = 3

const sentencesOf = ({ text }: ParsedChapter) =>
  reflowParagraphs(text.slice(0, READ_CHARS))
    .filter((paragraph) => lookOf(paragraph).as !== 'heading' && !paragraph.startsWith('|'))
    .flatMap((paragraph) => /^(?:[-•] )?([^。！？]{4,120}[。！？])/.exec(paragraph)?.[1] ?? [])

export function analysisOf(chapter: ParsedChapter): string | null {
  const points = sentencesOf(chapter).slice(0, MAX_POINTS)
  if (!points.length) return null
  return [
    '这一章记住这几句：',
    ...points.map((point) => `- ${point}`),
    '先照着做一周，再回来看其余的。',
  ].join('\n\n')
}

const MAX_CHAPTERS = 12

export function overviewOf(title: string, chapters: readonly ParsedChapter[]): string | null {
  const lines = chapters.slice(0, MAX_CHAPTERS).flatMap((chapter) => {
    const [point] = sentencesOf(chapter)
    return point ? [`- ${chapter.title}：${point}`] : []
  })
  if (!lines.length) return null
  const head = `《${title}》${chapters.length > 1 ? `一共 ${chapters.length} 章，` : ''}各章从这里说起：`
  return [head, ...lines].join('\n\n')
}
