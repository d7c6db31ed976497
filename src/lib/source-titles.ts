import { reactive } from 'vue'

/** What a cited source is called on the screen. */
export interface SourceTitle {
  displayTitle: string
  byline: string | null
}

type CitedTitle = { title?: string | null } & Partial<Record<keyof SourceTitle, string | null>>

const titles = reactive(new Map<string, SourceTitle>())

export function rememberSourceTitles(sources: CitedTitle[]) {
  for (const source of sources) {
    const title = source.title?.trim()
    const displayTitle = source.displayTitle?.trim()
    const byline = source.byline?.trim()
    if (title && (displayTitle || byline)) {
      titles.set(title, { displayTitle: displayTitle || title, byline: byline || null })
    }
  }
}

export const sourceDisplayTitle = (title: string) => titles.get(title.trim())?.displayTitle ?? title.trim()

export const sourceByline = (title: string) => titles.get(title.trim())?.byline ?? null

export const hasSourceTitles = () => titles.size > 0

/** Whether a paper or article has a display title of its own; callers then leave out its summary. */
export const hasDistinctDisplayTitle = (source: {
  sourceType?: string | null
  title?: string | null
  displayTitle?: string | null
}) => source.sourceType !== '书籍' && Boolean(source.displayTitle) && source.displayTitle !== source.title
