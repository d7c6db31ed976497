/*
 * Puts the cover and the week pages together into one HTML page and has it rendered as a PDF.
 * printedPlan only builds the string, so its content can be checked without rendering; planPdf
 * passes that string on with the title and the remaining request options.
 */
import { html, pageHtml } from '@/capture/html'
import { paperColors } from '@/capture/paper'
import { pdfOfPage } from '@/capture/page'
import type { DateKey } from '@/lib/time'
import { INTENSITY_LABELS } from '@/training/zones/anchors'
import { PLAN_PHASE_COLOR_VARS } from '@/training/plan/weeks'
import { coverPage } from './cover'
import { PRINT_STYLES } from './styles'
import type { ExportRequest } from './export-options'
import { weekPage } from './week-page'
import { daysOf, planFileName, planTitle, type WholePlan } from './words'

const COLORS = [
  ...Object.keys(INTENSITY_LABELS).map((intensity) => `--intensity-${intensity}`),
  ...Object.values(PLAN_PHASE_COLOR_VARS),
]

/** A printed plan is for what lies ahead, so past weeks are at the end. */
function weeksFrom(today: DateKey, weeks: WholePlan['weeks']): WholePlan['weeks'] {
  // Date keys compare as text. A week whose last day is today isn't over yet, nor is one without
  // days, which falls back on today.
  const isOver = (week: WholePlan['weeks'][number]) => (daysOf([week]).at(-1) ?? today) < today
  // Both filters keep the order: if weeks 1 and 2 of four are over, the result is 3, 4, 1, 2.
  return [...weeks.filter((week) => !isOver(week)), ...weeks.filter(isOver)]
}

/** A cover, then one page for each week */
export const printedPlan = (plan: WholePlan, today: DateKey): string =>
  pageHtml({
    title: planTitle(plan),
    styles: `:root { ${paperColors(COLORS)} }${PRINT_STYLES}`,
    body: html`${coverPage(plan, today)}${weeksFrom(today, plan.weeks).map((week) => weekPage(week, plan))}`,
  })

export const planPdf = async (plan: WholePlan, { today, ...request }: ExportRequest) => ({
  file: await pdfOfPage(printedPlan(plan, today), { title: planTitle(plan), ...request }),
  name: planFileName(plan, '训练月历.pdf'),
})
