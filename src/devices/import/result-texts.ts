/*
 * Turns the statuses, codes and counts of an import into texts for the runner. The summary of a
 * whole import and the line for a single file both word their failures through `importErrorText`,
 * so they agree with each other. A file that carries a list of activities is counted by that list,
 * the others by their status. Health and profile results go through label tables of their own,
 * where a key without a label is shown as it is.
 */
import type { HealthImportResult, ImportResultItem, ImportStatus } from '@/lib/api/activity-files'
import { resolveErrorText, type ErrorTexts } from '@/lib/requests/errors'
import type { ImportResult } from './import-files'
import { isNativeApp } from '@/lib/host/native'
import {
  isDateKey,
  monthDayWithYear,
  toDateKey,
  todayKey,
  WEEKDAY_SHORT_LABELS,
  weekdayIndex,
  zonedTimeOfDay,
} from '@/lib/time'

/** Texts about an import, and about each file in it */

const ERROR_TEXTS: ErrorTexts = {
  'invalid-file-content': '文件无法解析或没有有效的训练数据，请检查后重试',
  'import-service-error': '文件没问题，是我们这边暂时没存上，稍后再传一次',
  'duplicate-activity': '该训练已存在，已跳过',
  'not-activity-file': '非运动记录，已忽略',
  'upload-interrupted': '上传断开，文件未上传，请重试',
  'file-too-large': '文件过大，请拆分或改传 FIT 文件',
  'unsupported-file-type': '不支持该类型，请传 CSV、FIT 或 TCX',
  'activity-type-required': '请选择该 CSV 的运动类型',
  'lap-summary-activity-date-required': '请选择训练日期',
  'lap-summary-activity-date-invalid': '训练日期无效，请重选',
  'unsupported-activity-type': '不支持该运动类型，请重选',
  'invalid-request': '参数无效或格式错误',
  'null-content-type': '无法识别文件类型，请重选 CSV、FIT 或 TCX',
  'tcx-batch-endpoint-required': '该 TCX 需批量导入，请重试',
  'tcx-multiple-activities': '该 TCX 含多条训练，请单次导出后再传',
  'tcx-multisport-unsupported': '暂不支持多项运动 TCX',
  'train-import-queue-full': '排队人数较多，其余文件稍后再传',
  413: '本批文件过大，请少选几个或换 FIT 文件',
}
/**
 * Laid over ERROR_TEXTS in the native app, so these codes read differently there; the rest keep
 * the common text.
 */
const NATIVE_TEXTS: ErrorTexts = { 'invalid-request': '上传参数无效或格式不支持，请换文件重试' }

export const importErrorText = (failure: unknown, fallback = '导入失败，请稍后重试'): string =>
  failure
    ? resolveErrorText(failure, fallback, { ...ERROR_TEXTS, ...(isNativeApp() && NATIVE_TEXTS) })
    : fallback

export const needsActivityDate = (code: string | null | undefined) =>
  code === 'lap-summary-activity-date-required' || code === 'lap-summary-activity-date-invalid'

/** The file's content isn't at fault: another attempt may work. */
export const canRetryImport = (code: string | null | undefined) =>
  code === 'import-service-error' || code === 'upload-interrupted' || code === 'activity-type-required'

export function jobFailureReasonText(reason: string | null | undefined): string {
  const text = reason?.trim() ?? ''
  // This reason has to be compared before the check below, which would discard it for having no
  // Chinese characters.
  if (text === 'stale running job timed out') return '排队等了太久，请重试'
  // Only a reason with at least one Chinese character is fit to show. Anything else becomes an
  // empty string, so that a caller can put its own text in with `||`.
  return /[\u4e00-\u9fff]/.test(text) ? text : ''
}

export const countStatus = (results: readonly ImportResult[], ...statuses: ImportStatus[]) =>
  results.filter(({ status }) => statuses.includes(status)).length

/** The number of imported activities; a file with a list may contain many. */
export const importedActivityCount = (results: readonly ImportResult[]) =>
  results.reduce((sum, { status, list }) => {
    // With a list, the file's status plays no part: 138 imported and 2 overwritten add 140, and
    // two zeros add nothing even if the file succeeded.
    if (list) return sum + (list.importedCount ?? 0) + (list.overwrittenCount ?? 0)
    return sum + Number(status === 'success' || status === 'overwritten')
  }, 0)

/** The number of imported activities that replaced existing ones */
const revisedRuns = (results: readonly ImportResult[]) =>
  results.reduce((sum, { status, list }) => {
    // Must treat lists and statuses as importedActivityCount does, because the summary presents
    // this number as a share of that one.
    return sum + (list ? (list.overwrittenCount ?? 0) : Number(status === 'overwritten'))
  }, 0)

/**
 * `failed` counts files, whereas the title of a landed import counts activities.
 */
export interface ImportSummary {
  kind: 'unknown' | 'landed' | 'failed' | 'nothing-new'
  title: string
  detail: string
  failed: number
}

/** `leftOver` is the problem that keeps files waiting, if there is one. */
export function summarizeImportResult(
  results: readonly (ImportResult & { fileName: string })[],
  leftOver = '',
): ImportSummary {
  const landed = importedActivityCount(results)
  const overwritten = revisedRuns(results)
  const failures = results.filter(({ status }) => status === 'failed')
  const failed = failures.length
  // No results means that the outcome is unknown. The checks below would see only zeros and report
  // that there was nothing new.
  if (!results.length) {
    return {
      kind: 'unknown',
      title: '导入未完成',
      detail: leftOver || '没拿到这次的结果，可以再传一次',
      failed,
    }
  }
  const [first] = failures
  // Parts that don't apply are 0, undefined or empty, and the filter drops them. Only the first
  // failure is explained; with two failures the text names the first file and the total of 2.
  const detail = [
    overwritten && `其中 ${overwritten} 条原来就有，已更新`,
    first &&
      `${first.fileName}${failed > 1 ? ` 等 ${failed} 个文件` : ''}：${importErrorText(first.errorMsg)}`,
    leftOver && `有一批文件没处理：${leftOver}`,
  ]
    .filter(Boolean)
    .join('。')
  // One landed activity is enough for this kind, even if other files failed; the title then gives
  // both numbers.
  if (landed) {
    const title = failed
      ? `导入完成：${landed} 条成功，${failed} 个文件没导进来`
      : `导入完成：${landed} 条训练`
    return { kind: 'landed', title, detail, failed }
  }
  if (failed)
    return { kind: 'failed', title: failed === 1 ? '导入失败' : `${failed} 个文件失败`, detail, failed }
  return { kind: 'nothing-new', title: '没有新的训练', detail: detail || '已导过或非运动记录', failed }
}

/** The newest imported activity */
export const latestLandedActivityId = (results: readonly ImportResult[]): number | undefined =>
  results
    .filter(({ status, activityId }) => activityId && (status === 'success' || status === 'overwritten'))
    .reduce<ImportResult | null>((latest, next) => (latest && latest.date >= next.date ? latest : next), null)
    ?.activityId

/**
 * Matches a time that ends in Z or an offset, such as 2024-05-01T07:30:00+08:00, but neither
 * 2023-12-31 nor 2024-05-01T07:30.
 */
const TELLS_ITS_ZONE = /T.*(z|[+-]\d{2}:?\d{2})$/i

/** 5月1日 周三 07:30, with the year unless it is the current one */
export function formatImportDate(date: string, today = todayKey()): string {
  const isMoment = TELLS_ITS_ZONE.test(date)
  // A moment is converted before its day is taken, since the day can change: 23:30Z on 30 April is
  // 07:30 on 1 May at +08:00. A date without a zone is used as written.
  const day = isMoment ? toDateKey(date) : date.slice(0, 10)
  // Text that doesn't start with a valid day is shown unchanged, and never reaches the weekday
  // lookup.
  if (!isDateKey(day)) return date
  // A bare date has nothing after its tenth character, so the clock is empty and the trim below
  // removes the space before it.
  const clock = isMoment ? zonedTimeOfDay(date) : date.slice(11)
  const weekday = WEEKDAY_SHORT_LABELS[weekdayIndex(day)]
  return `${monthDayWithYear(day, today)} 周${weekday} ${clock.slice(0, 5)}`.trim()
}

export const activityListNote = (activityCount: number) =>
  `Garmin Connect 活动列表，${activityCount > 0 ? `共 ${activityCount} 条活动。` : ''}只有距离、时长、平均心率这类汇总数字，没有逐秒的轨迹、心率和配速曲线，AI 分析与图表会受限。完整数据请传 FIT（活动页齿轮「导出原始数据」或账户导出压缩包）。`

type ListCounts = Pick<ImportResultItem, 'importedCount' | 'overwrittenCount' | 'failedCount'>
export function activityListResultText({ importedCount, overwrittenCount, failedCount }: ListCounts): string {
  const counts = [
    `导入 ${importedCount ?? 0} 条活动`,
    ...(overwrittenCount ? [`覆盖 ${overwrittenCount} 条已有记录`] : []),
    ...(failedCount ? [`${failedCount} 条无法解析`] : []),
  ].join('，')
  // The remark about missing detail appears only if activities were newly imported, not if
  // existing ones were merely overwritten.
  return importedCount ? `${counts}。这些活动只有汇总数字，没有逐秒明细` : counts
}

export function resultText(result: ImportResult): string {
  // The list comes first: a successful file with a list would otherwise show a single date instead
  // of its counts.
  if (result.list) return activityListResultText(result.list)
  if (result.status === 'success') return formatImportDate(result.date)
  // Every status besides success and overwritten ends up here as an error text; without a message
  // it is the general fallback.
  return result.status === 'overwritten' ? '已有同时间记录，已覆盖更新' : importErrorText(result.errorMsg)
}

// ---- Health and profile files ----

const CATEGORIES: Record<string, [label: string, unit: string]> = {
  sleeps: ['睡眠', '晚'],
  hrv: ['HRV', '天'],
  dailies: ['每日静息心率与压力', '天'],
  userMetrics: ['VO2max / 体能年龄', '天'],
}
const PROFILE_FIELDS: Record<string, string> = {
  restingHeartRate: '静息心率',
  maxHeartRate: '最大心率',
  lactateThresholdHeartRate: '乳酸阈心率',
  heightCm: '身高',
  weightKg: '体重',
  birthDate: '出生日期',
  gender: '性别',
  pb1000m: '1 公里最好成绩',
  pb5k: '5 公里最好成绩',
  pb10k: '10 公里最好成绩',
  pbHalfMarathon: '半马最好成绩',
  pbMarathon: '全马最好成绩',
}

export function healthImportSummaryLines(result: HealthImportResult): string[] {
  const categories = Object.entries(result.wellness ?? {})
  // Goes through the same categories for each kind of count, so that written and skipped records
  // share labels and units. A null category counts as 0, and zeros are left out.
  const amounts = (countOf: (entry: NonNullable<(typeof categories)[number][1]>) => number) =>
    categories.flatMap(([key, entry]) => {
      const [label, unit] = CATEGORIES[key] ?? [key, '条']
      const count = entry ? countOf(entry) : 0
      return count > 0 ? [`${label} ${count} ${unit}`] : []
    })
  const fields = (keys: string[] | null | undefined) => (keys ?? []).map((key) => PROFILE_FIELDS[key] ?? key)
  const broken = (result.files ?? []).flatMap(({ fileName, status }) =>
    status === 'failed' ? [fileName] : [],
  )
  const lines: [head: string, parts: string[]][] = [
    ['健康数据已写入：', amounts(({ imported = 0, updated = 0 }) => imported + updated)],
    ['已有手表实时同步记录、未覆盖：', amounts(({ skippedNative = 0 }) => skippedNative)],
    ['训练档案已补充：', fields(result.profileFieldsApplied)],
    ['档案里已有值、未改动：', fields(result.profileFieldsSkipped)],
    [`${broken.length} 个文件无法解析：`, broken],
  ]
  // A head is shown only if something follows it, so a result without broken files has no line
  // about 0 files.
  const texts = lines.flatMap(([head, parts]) => (parts.length ? [head + parts.join('、')] : []))
  return texts.length ? texts : ['无新增健康数据或档案字段']
}
