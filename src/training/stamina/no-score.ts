import type { TrainResultItem } from '@/lib/api/records'
import type { ActivityCoverage } from '@/lib/api/schedule'
import { positiveNumberOrNull, sumOf } from '@/lib/checks'
import { daysBetween, shiftDateKey, type DateKey } from '@/lib/time'
import { isTrainingType } from '../workout/sport'
import { coverageDateText, coverageWindowStart, hasLapsed, type StatusSentencePart } from './coverage'

/** What runners see in place of a score: how much was recorded, when there will be a score, and what helps. */

const dayOf = ({ trainResult }: TrainResultItem): DateKey => trainResult.date.slice(0, 10)
const trainingOnly = (activities: readonly TrainResultItem[]) =>
  activities.filter(({ trainResult }) => isTrainingType(trainResult.activityType))

/** The training that was recorded in the last four weeks */
export interface CoverageFacts {
  count: number
  distanceKm: number
  latest: TrainResultItem | null
  /** Days with a load, 7 to 27 days ago */
  baselineDays: number
}

const loadedDays = (activities: readonly TrainResultItem[]): DateKey[] => [
  ...new Set(activities.filter(({ summary }) => positiveNumberOrNull(summary?.avgTrainLoad)).map(dayOf)),
]

export function coverageFacts(activities: readonly TrainResultItem[], today: DateKey): CoverageFacts {
  const recent = trainingOnly(activities).filter(
    (item) => dayOf(item) >= coverageWindowStart(today) && dayOf(item) <= today,
  )
  const byStart = recent.sort((a, b) => (a.trainResult.date < b.trainResult.date ? -1 : 1))
  return {
    count: recent.length,
    distanceKm: sumOf(recent.map(({ summary }) => positiveNumberOrNull(summary?.distance) ?? 0)),
    latest: byStart.at(-1) ?? null,
    baselineDays: loadedDays(recent).filter((day) => daysBetween(day, today) >= 7).length,
  }
}

export type CoverageState = 'unknown' | 'empty' | 'lapsed' | 'history-missing' | 'new' | 'sparse'

const NEW_DAYS = 14

export function coverageState(
  { count }: CoverageFacts,
  coverage: ActivityCoverage | null,
  garminBound: boolean,
  today: DateKey,
): CoverageState {
  const { firstActivityDate: first, lastActivityDate: last } = coverage ?? {}
  if (!coverage || !first || !last) return coverage && !count ? 'empty' : 'unknown'
  if (!count) return hasLapsed(coverage, today) ? 'lapsed' : 'unknown'
  // Runs from before the watch was bound may be missing.
  if (first > coverageWindowStart(today) && garminBound) return 'history-missing'
  return daysBetween(first, today) < NEW_DAYS ? 'new' : 'sparse'
}

/** The day on which there should be a score; null if it can't be predicted yet or isn't in the future */
export function statusReadyDate(
  activities: readonly TrainResultItem[],
  firstActivityDate: DateKey | null | undefined,
  today: DateKey,
): DateKey | null {
  const [earliest, second] = loadedDays(trainingOnly(activities)).sort()
  const first = firstActivityDate ?? earliest
  if (!first || !second) return null
  const [fortnight, week] = [shiftDateKey(first, NEW_DAYS), shiftDateKey(second, 7)]
  const ready = fortnight > week ? fortnight : week
  return ready > today ? ready : null
}

// ---- Texts ----

function coverageTitle({
  facts: { count, distanceKm },
  coverage,
  today,
}: Pick<Known, 'facts' | 'coverage' | 'today'>): string {
  const km = distanceKm > 0 ? `，一共 ${Number(distanceKm.toFixed(1))} 公里` : ''
  if (!coverage) return `近 4 周有 ${count} 次训练记录${km}`
  const { firstActivityDate: first } = coverage
  const since =
    first && first > coverageWindowStart(today) ? `${coverageDateText(first, today)}以来` : '近 4 周'
  return `${since}练了 ${count} 次${km}`
}

export const comebackSentence = (lastActivityDate: DateKey, today: DateKey): string =>
  `上次训练是 ${coverageDateText(lastActivityDate, today)}，已经 ${daysBetween(lastActivityDate, today)} 天没练了`

/** For runners who return after a break: asks the coach for a week's plan that can be put into the calendar. */
export const restartPlanPrompt = (lastActivityDate: DateKey, today: DateKey): string =>
  `请为我生成 ${today} 至 ${shiftDateKey(today, 6)} 的恢复训练计划。我上次训练是 ${lastActivityDate}，已经 ${daysBetween(lastActivityDate, today)} 天没练了。请结合停训前的训练记录、运动员档案和目标，生成可供我审核并应用到日历的结构化计划草案，而不只是文字建议。`

export function latestActivityLine(item: TrainResultItem, today: DateKey): string {
  const date = dayOf(item)
  const when = ['今天', '昨天'][daysBetween(date, today)] ?? ` ${coverageDateText(date, today)}`
  const name = item.trainResult.name?.trim()
  return name ? `上次是${when}的${name}` : `上次训练是${when}`
}

/** What the runner can do to get a score; during a review nothing is offered. */
export interface StatusOffers {
  garminBound: boolean
  /** No watch is bound, as far as is known. */
  offerDeviceLink: boolean
  offerImportLink: boolean
}

interface StatusFallbackCopy {
  title: string
  detail: StatusSentencePart[]
  /** A button opens the guide to importing older runs. */
  offersGuide?: boolean
}

interface Known extends StatusOffers {
  facts: CoverageFacts
  coverage: ActivityCoverage | null
  readyDate: DateKey | null
  today: DateKey
}

function nextSteps({ offerDeviceLink, offerImportLink }: StatusOffers, tail: string): StatusSentencePart[] {
  if (!offerImportLink) return [{ text: `再练几次或同步设备后，${tail}` }]
  return [
    offerDeviceLink ? { text: '连上手表', link: 'device' } : { text: '再练几次' },
    { text: '，或' },
    { text: '导入旧记录', link: 'import' },
    { text: `，${tail}` },
  ]
}

/** For runners without any activity */
export function firstActivityAdvice(offers: StatusOffers): StatusSentencePart[] {
  const { garminBound, offerDeviceLink, offerImportLink } = offers
  if (offerImportLink && garminBound) return [{ text: '佳明已绑定，新训练会自动同步；旧记录需手动导入。' }]
  if (!offerImportLink || offerDeviceLink) return nextSteps(offers, '即可显示。')
  return [
    { text: '手表已绑定，新训练会自动同步，也可' },
    { text: '导入旧记录', link: 'import' },
    { text: '。' },
  ]
}

const readyText = ({ readyDate, today }: Known) =>
  readyDate && `${coverageDateText(readyDate, today)}就能算出训练状态`

const COPIES: Record<CoverageState, (known: Known) => StatusFallbackCopy> = {
  empty: (known) => ({
    title: '暂无训练记录',
    detail: firstActivityAdvice(known),
    offersGuide: known.garminBound && known.offerImportLink,
  }),
  'history-missing'(known) {
    const ready = readyText(known)
    const text = ready
      ? `绑定佳明之前的训练这里看不到。照现在的记录，${ready}；导入旧记录可按完整数据计算。`
      : '绑定佳明之前的训练这里看不到，导入旧记录后可按完整数据计算。'
    return { title: coverageTitle(known), detail: [{ text }], offersGuide: known.offerImportLink }
  },
  new(known) {
    const first = coverageDateText(known.coverage!.firstActivityDate!, known.today)
    const detail: StatusSentencePart[] = [
      { text: `记录从 ${first}开始，${readyText(known) ?? '满两周后即可算出训练状态'}。` },
    ]
    if (known.offerDeviceLink) detail.push({ text: '连上手表', link: 'device' }, { text: '后跑完自动同步。' })
    return { title: coverageTitle(known), detail }
  },
  sparse: (known) => ({
    title: coverageTitle(known),
    detail: [{ text: `${known.facts.baselineDays < 2 ? '前三周记录太少，' : ''}暂无法计算训练状态。` }],
  }),
  lapsed: ({ coverage, today }) => ({
    title: comebackSentence(coverage!.lastActivityDate!, today),
    detail: [{ text: '恢复训练约两周后即可算出状态。' }],
  }),
  unknown: (known) =>
    known.facts.count
      ? { title: coverageTitle(known), detail: nextSteps(known, '即可算出状态。') }
      : { title: '暂无训练状态', detail: nextSteps(known, '即可显示。') },
}

/** The text in place of the score */
export const statusFallbackCopy = (state: CoverageState, known: Known): StatusFallbackCopy =>
  COPIES[state](known)
