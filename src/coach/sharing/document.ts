import { blocksOnSheets } from '@/capture/jpeg-pdf'
import type { ShareItem } from './items'

/** The chosen parts of an answer as one document, for a long picture or for sheets */

export type ShareDocBlock =
  | { id: 'head'; kind: 'head'; dateLabel: string; question: string }
  | { id: string; kind: 'text' | 'heading'; markdown: string }
  | { id: 'sources'; kind: 'sources'; sources: readonly string[] }
  | Exclude<ShareItem, { kind: 'text' }>

type TextItem = Extract<ShareItem, { kind: 'text' }>
const isText = (item: ShareItem): item is TextItem => item.kind === 'text'
const isRow = (item: ShareItem) => isText(item) && item.block.kind === 'list-item'

const picked = (items: readonly ShareItem[], selected: ReadonlySet<string>) =>
  items.filter(({ id }) => selected.has(id))
const sourcesOf = (items: readonly ShareItem[]) => [
  ...new Set(items.filter(isText).flatMap(({ block }) => block.sources)),
]

/** Chosen list items that follow each other become one list, whatever was left out between them. */
export function buildShareDocument(
  items: readonly ShareItem[],
  selected: ReadonlySet<string>,
  { dateLabel, question, withQuestion }: { dateLabel: string; question: string; withQuestion: boolean },
): ShareDocBlock[] {
  const chosen = picked(items, selected)
  const blocks: ShareDocBlock[] = [
    { id: 'head', kind: 'head', dateLabel, question: withQuestion ? question : '' },
  ]
  for (const [at, item] of chosen.entries()) {
    const before = blocks.at(-1)!
    if (!isText(item)) blocks.push(item)
    else if (isRow(item) && at && isRow(chosen[at - 1]!) && before.kind === 'text')
      blocks[blocks.length - 1] = { ...before, markdown: `${before.markdown}\n${item.block.markdown}` }
    else
      blocks.push({
        id: `text-${item.id}`,
        kind: item.block.kind === 'heading' ? 'heading' : 'text',
        markdown: item.block.markdown,
      })
  }
  const sources = sourcesOf(chosen)
  return sources.length ? [...blocks, { id: 'sources', kind: 'sources', sources }] : blocks
}

export const hasShareContent = (blocks: readonly ShareDocBlock[]) =>
  blocks.some(({ kind }) => kind !== 'head' && kind !== 'sources')

/** Only the coach's words and their sources: charts, exercises and plans are left out. */
export function shareCopyText(items: readonly ShareItem[], selected: ReadonlySet<string>): string {
  const texts = picked(items, selected).filter(isText)
  const lines = texts.map(({ block }) => (block.kind === 'list-item' ? `- ${block.text}` : block.text))
  const sources = sourcesOf(texts)
  return [...lines, ...(sources.length ? ['', `资料：${sources.join('；')}`] : [])].join('\n')
}

// ---- On sheets ----

/** The height of a sheet that blocks can fill, in pixels */
const SHEET_ROOM = 990
const SMALLEST = 0.35

export interface MeasuredBlock {
  id: string
  kind: ShareDocBlock['kind']
  height: number
}

export interface SharePages {
  /** The ids of the blocks on each sheet */
  pages: readonly (readonly string[])[]
  /** For blocks that are taller than a sheet: the scale at which they are drawn, and their height at that scale */
  fit: ReadonlyMap<string, { scale: number; height: number }>
}

export function layoutSharePages(blocks: readonly MeasuredBlock[]): SharePages {
  const fit = new Map(
    blocks
      .filter(({ height }) => height > SHEET_ROOM)
      .map(({ id, height }) => {
        const scale = Math.max(SMALLEST, SHEET_ROOM / height)
        return [id, { scale, height: Math.ceil(height * scale) }]
      }),
  )
  const pages = blocksOnSheets(
    blocks.map(({ id, kind, height }) => ({
      height: fit.get(id)?.height ?? height,
      keepWithNext: kind === 'head' || kind === 'heading',
    })),
    SHEET_ROOM,
  ).map((sheet) => sheet.map((index) => blocks[index]!.id))
  return { pages, fit }
}
