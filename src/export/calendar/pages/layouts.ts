import { pageHtml, type Markup } from '@/capture/html'
import { paperColors } from '@/capture/paper'
import { WEEK_LENGTH } from '@/lib/time'
import { INTENSITY_LABELS } from '@/training/zones/anchors'
import type { PageContent, TrainingCalendar } from '../content/calendar'
import { countDays, monthsOf, type DayRange } from '../content/words'
import baseStyles from './base.css?raw'
import cardsStyles from './cards.css?raw'
import { cardsPage } from './cards-page'
import { monthGrid } from './month-grid'
import pageScript from './page-script.js?raw'
import posterStyles from './posters.css?raw'
import { summaryPage } from './summary'
import tableStyles from './table.css?raw'
import { tablePage } from './table-page'
import { weekSheet } from './week-sheet'

/** The pages for the preview, for pictures, saved files and shared links */

interface Page {
  /** In CSS pixels, for pictures and the preview */
  width: number
  body: (content: PageContent) => Markup
  styles: string
  /** Comes in several styles */
  isPoster?: boolean
}

const poster = (body: Page['body']): Page => ({ width: 390, body, styles: posterStyles, isPoster: true })

const PAGES = {
  week: poster(weekSheet),
  month: poster(monthGrid),
  summary: poster(summaryPage),
  table: { width: 1120, body: tablePage, styles: tableStyles },
  cards: { width: 390, body: cardsPage, styles: cardsStyles },
} satisfies Record<string, Page>

/** `text` is no page. */
export type Layout = keyof typeof PAGES | 'text'

export const LAYOUTS = [
  { value: 'week', label: '课表单' },
  { value: 'month', label: '月历' },
  { value: 'summary', label: '月度总览' },
  { value: 'text', label: '文字' },
  { value: 'table', label: '原表格' },
  { value: 'cards', label: '卡片' },
] as const satisfies readonly { value: Layout; label: string }[]

export const POSTER_STYLES = [
  { value: 'journal', label: '手账' },
  { value: 'plain', label: '简洁' },
  { value: 'large', label: '大字' },
] as const
export type PosterStyle = (typeof POSTER_STYLES)[number]['value']

export const hasStyles = (layout: Layout): boolean =>
  layout !== 'text' && Boolean((PAGES[layout] as Page).isPoster)

// ---- How much a layout holds ----

/** Why the days don't fit; empty if they do */
export function layoutProblem(layout: Layout, days: DayRange): string {
  // Counted in days, because eight weeks that begin on a Thursday touch nine calendar weeks.
  const weeks = Math.ceil(countDays(days) / WEEK_LENGTH)
  if (layout === 'week' && weeks > 8) return '课表单最多 8 周，请缩短范围或选月历、月度总览。'
  if (layout === 'month' && monthsOf(days).length > 4) return '月历最多 4 个月，请缩短范围或选月度总览。'
  return layout === 'cards' && weeks > 16 ? '卡片最多 16 周，请缩短范围或选月度总览。' : ''
}

// ---- The page ----

const COLORS = [
  'background card muted foreground muted-foreground border input brand time-am time-pm race-ink',
  ...Object.keys(INTENSITY_LABELS).map((intensity) => `intensity-${intensity} intensity-${intensity}-deep`),
]
  .flatMap((names) => names.split(' '))
  .map((name) => `--${name}`)

/** Dark only on screens: paper is white. */
function themeStyles(): string {
  const night = `${paperColors(COLORS, 'dark')} color-scheme: dark;`
  return `:root { ${paperColors(COLORS)} }
    @media screen { :root[data-theme='dark'] { ${night} } }
    @media screen and (prefers-color-scheme: dark) { :root[data-theme='auto'] { ${night} } }`
}

const GRID = 'rgb(128 120 105 / 9%) 1px, transparent 1px'
const STYLES: Record<PosterStyle, string> = {
  journal: `body { background-image: linear-gradient(${GRID}), linear-gradient(90deg, ${GRID}); background-size: 28px 28px; }`,
  plain: '',
  large: 'html { font-size: 19px; }',
}

export interface PageLook {
  /** `auto` follows the device on which the page is read. */
  theme: 'auto' | 'light' | 'dark'
  style: PosterStyle
}

export interface WrittenPage {
  page: string
  width: number
}

/**
 * `isFile`: the page is opened by itself, and has a script for ticks, folding and themes. `opens` alone is for a page
 * that is shown inside another one, without a script.
 */
export function writePage(
  layout: Exclude<Layout, 'text'>,
  calendar: TrainingCalendar,
  { theme, style }: PageLook,
  { isFile = false, opens = isFile }: { isFile?: boolean; opens?: boolean } = {},
): WrittenPage {
  const { width, body, styles, isPoster }: Page = PAGES[layout]
  const page = pageHtml({
    title: calendar.title || `训练日历 ${calendar.dateFrom} ~ ${calendar.dateTo}`,
    styles: `${themeStyles()}${baseStyles}${styles}${isPoster ? STYLES[style] : ''}`,
    body: body({ ...calendar, opens, isFile }),
    theme,
    script: isFile ? pageScript : undefined,
  })
  return { page, width }
}
