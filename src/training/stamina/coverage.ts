import type { ActivityCoverage } from '@/lib/api/schedule'
import { monthDayWithYearInSentence, shiftDateKey, type DateKey } from '@/lib/time'

/** How far back the records reach, and why a score is still rough */

/** The last four weeks, including today */
export const COVERAGE_DAYS = 28
export const coverageWindowStart = (today: DateKey) => shiftDateKey(today, 1 - COVERAGE_DAYS)

/** Garmin matters because it doesn't send the runs from before it was bound, so these have to be imported. */
export const isGarminAmong = (watches: readonly { provider: string }[] | undefined): boolean =>
  watches?.some(({ provider }) => provider === 'GARMIN') ?? false

/** The last activity was at least four weeks ago. */
export const hasLapsed = ({ lastActivityDate: last }: ActivityCoverage, today: DateKey): boolean =>
  Boolean(last && last < coverageWindowStart(today))

export const coverageDateText = (date: DateKey, today: DateKey): string =>
  monthDayWithYearInSentence(date, today)

/** A part of a sentence; `link` is what a press on it opens. */
export interface StatusSentencePart {
  text: string
  link?: 'device' | 'import' | 'import-guide'
}

const SETTLED_DAYS = 28

/** Why a score is only rough; null if there is no reason */
export function calibrationHint(
  coverage: ActivityCoverage | null,
  offersImport: boolean,
  { confidenceLevel, isWearableMissing }: { confidenceLevel: string | null; isWearableMissing: boolean },
  today: DateKey,
): StatusSentencePart[] | null {
  const first = coverage?.firstActivityDate
  const settled = first && shiftDateKey(first, SETTLED_DAYS)
  if (settled && settled > today) {
    const [since, until] = [first, settled].map((date) => coverageDateText(date, today))
    const text = `训练状态还在校准：只看得到 ${since}以来的记录，${until}满四周以后更准。`
    if (!offersImport) return [{ text }]
    return [{ text: `${text}旧记录可` }, { text: '导入进来', link: 'import-guide' }, { text: '。' }]
  }
  const isLow = confidenceLevel === 'LOW'
  if (isWearableMissing) return [{ text: isLow ? '近期缺少穿戴或训练记录' : '近期缺少穿戴观测' }]
  return isLow ? [{ text: '近期有效记录偏少' }] : null
}
