import type { PaceBandRow } from '@/lib/api/plan-skeleton'
import { sumOf } from '@/lib/checks'
import type { DateKey } from '@/lib/time'
import { runKm, type DoneTraining } from './done'
import type { PlannedTraining } from './planned'
import { isWithinDays, kmText, type DayRange } from './words'

/** The training of some days, as it is exported: every page, table, picture and text is made from this record. */
export interface TrainingCalendar extends DayRange {
  /** May be empty */
  title: string
  /** The day on which it is exported or, through a link, seen */
  today: DateKey
  /** Like `planned`, only from days within the range */
  done: readonly DoneTraining[]
  planned: readonly PlannedTraining[]
  /** The runner's pace bands; empty if unknown */
  paces: readonly PaceBandRow[]
}

/** What a page is made from */
export interface PageContent extends TrainingCalendar {
  /** Readers can open sessions. If they can't, as in a picture, the details are left out. */
  opens: boolean
  /** The page is made to be opened by itself, not inside another page. */
  isFile: boolean
}

export const plannedKm = (planned: readonly PlannedTraining[]): number => sumOf(planned.map(({ km }) => km))

export const kmAndCountTexts = (done: readonly DoneTraining[]): string[] => [
  `${kmText(runKm(done))} 公里`,
  `${done.length} 次`,
]

/** The training on some days of the calendar; `facts` sums it up: 45.2 公里, 5 次, 计划 6 节 */
export function trainingOnDays(days: DayRange, { done, planned }: TrainingCalendar) {
  const isThen = isWithinDays(days)
  const found = { done: done.filter(isThen), planned: planned.filter(isThen) }
  const facts = [
    ...(found.done.length ? kmAndCountTexts(found.done) : []),
    ...(found.planned.length ? [`计划 ${found.planned.length} 节`] : []),
  ]
  return { ...found, facts }
}

/** Empty if there are only runs */
export function uncountedSportsNote(done: readonly DoneTraining[]): string {
  const others = done.filter(({ isRun }) => !isRun).length
  return others ? `另有 ${others} 次非跑步，没有计入跑量。` : ''
}

/** The notes below a page, as far as they apply */
export function notesOf({ done, planned }: TrainingCalendar, drawsPlans = planned.length > 0): string[] {
  const runs = done.filter(({ isRun }) => isRun)
  const isRough = runs.length > 0 && runs.every((run) => run.isRough)
  return [
    drawsPlans && done.length ? '实线已练，虚线计划。' : '',
    done.some(({ isEdited }) => isEdited) ? '带笔为已核对标签。' : '',
    runs.length && !runs.some(({ laps }) => laps.some(({ label }) => label)) ? '按整堂估算强度。' : '',
    isRough ? '未填阈值配速，强度为粗略估算。' : '',
    uncountedSportsNote(done),
  ].filter(Boolean)
}
