import type { PaceBandRow } from '@/lib/api/plan-skeleton'
import { sumOf } from '@/lib/checks'
import type { DateKey } from '@/lib/time'
import { runKm, type DoneTraining } from './done'
import type { PlannedTraining } from './planned'
import { isWithin, kmText, type DayRange } from './words'

/** Some days of training, as they are taken along: every page, table, picture and text is made of this one record. */
export interface TrainingCalendar extends DayRange {
  /** The runner's name for it; may be empty */
  title: string
  /** The day on which it is taken along */
  today: DateKey
  /** Days outside the range are none of its business. */
  done: readonly DoneTraining[]
  planned: readonly PlannedTraining[]
  /** The paces that the runner's plans count with */
  paces: readonly PaceBandRow[]
}

/** As a page shows it */
export interface PageContent extends TrainingCalendar {
  /** Its reader can open the sessions; a picture does without what nobody sees. */
  opens: boolean
  /** It has a window of its own. */
  isFile: boolean
}

export const plannedKm = (planned: readonly PlannedTraining[]): number => sumOf(planned.map(({ km }) => km))

export const kmAndCount = (done: readonly DoneTraining[]): string[] => [
  `${kmText(runKm(done))} 公里`,
  `${done.length} 次`,
]

/** What lies within some of its days, and in short: 45.2 公里, 5 次, 计划 6 节 */
export function trainingOf(days: DayRange, { done, planned }: TrainingCalendar) {
  const isThen = isWithin(days)
  const found = { done: done.filter(isThen), planned: planned.filter(isThen) }
  const facts = [
    ...(found.done.length ? kmAndCount(found.done) : []),
    ...(found.planned.length ? [`计划 ${found.planned.length} 节`] : []),
  ]
  return { ...found, facts }
}

/** Empty where there were only runs */
export function othersNote(done: readonly DoneTraining[]): string {
  const others = done.filter(({ isRun }) => !isRun).length
  return others ? `另有 ${others} 次非跑步，没有计入跑量。` : ''
}

/** What wants to be said below every page; empty sentences are left out. */
export function notesOf({ done, planned }: TrainingCalendar, drawsPlans = planned.length > 0): string[] {
  const runs = done.filter(({ isRun }) => isRun)
  const isRough = runs.length > 0 && runs.every((run) => run.isRough)
  return [
    drawsPlans && done.length ? '实线已练，虚线计划。' : '',
    done.some(({ isEdited }) => isEdited) ? '带笔为已核对标签。' : '',
    runs.length && !runs.some(({ laps }) => laps.some(({ label }) => label))
      ? '无分圈数据，按整堂估算强度。'
      : '',
    isRough ? '未填阈值配速，强度为粗略估算。' : '',
    othersNote(done),
  ].filter(Boolean)
}
