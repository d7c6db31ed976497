/*
 * Puts corrections of the heart rate into words and reads the stored ones from a run's metrics.
 * readHeartRateCorrection turns the loosely typed metrics into a marker, which the texts about a
 * correction in force start from. The same marker decides whether suspicions still count: as soon
 * as there is one, the suspected windows are left out. Texts about windows share
 * correctionWindowsText, whose empty result tells the callers that there is nothing to describe.
 */
import type { CorrectionWindow, HeartRateCorrectionState } from '@/lib/api/corrections'
import type { ErrorTexts } from '@/lib/requests/errors'
import type { NativeMetrics } from '@/lib/api/records'
import { isRecord } from '@/lib/checks'
import { formatClockDuration } from '@/training/format'
import type { HeartRateWindow } from './corrected-heart-rate'

/** Texts about corrected heart rates; the coach's drafts use some of them, too. */

export const HEART_RATE_FAILED = '没能完成，稍后再试。'
/**
 * Handed to useWrite together with HEART_RATE_FAILED. The keys are codes to be matched, so only
 * the texts can be reworded freely.
 */
export const HEART_RATE_ERROR_TEXTS: ErrorTexts = {
  'heart-rate-correction-not-running': '仅跑步支持修正心率',
  'heart-rate-correction-no-heart-rate': '无逐秒心率，无法修正',
  'heart-rate-correction-nothing-detected': '未检测到可疑心率段',
  'heart-rate-correction-invalid-window': '时间段无效，请重选',
  'heart-rate-correction-nothing-to-exclude': '该时段无心率读数',
  'heart-rate-correction-no-anchor': '段外无心率可参照，请缩窄范围重试',
  'heart-rate-correction-stale': '心率已变更，草稿用不了了，请重拟或到训练页修正',
  'heart-rate-correction-not-draft': '草稿已处理',
  'heart-rate-correction-not-applied': '修正未生效',
  'heart-rate-correction-not-found': '修正记录不存在',
  'train-result-not-found': '训练记录不存在',
  500: '服务端出错，修正未完成，请反馈该训练',
}

/** 22:00, or 1:05:00 from an hour on */
export const formatCorrectionOffset = (seconds: unknown): string =>
  formatClockDuration(Math.max(0, Number(seconds) || 0))

/** 开跑后 22:00–34:45、40:00–41:30 */
export function correctionWindowsText(windows: readonly CorrectionWindow[] | null | undefined): string {
  if (!windows?.length) return ''
  // An empty string counts as not written, too, so the time is then worked out from the seconds:
  // 1320 and 2085 become 22:00–34:45.
  const texts = windows.map(
    ({ from, to, fromSecond, toSecond }) =>
      `${from || formatCorrectionOffset(fromSecond)}–${to || formatCorrectionOffset(toSecond)}`,
  )
  return `开跑后 ${texts.join('、')}`
}

/**
 * A missing heart rate and one of 0 both become a dash; others are rounded, so 92.5 becomes 93.
 */
const bpmText = (value: number | null | undefined) =>
  Number(value) > 0 ? String(Math.round(Number(value))) : '-'
/** 157 → 146 */
export const bpmChangeText = (before: number | null | undefined, after: number | null | undefined): string =>
  `${bpmText(before)} → ${bpmText(after)}`

// ---- A correction in force ----

export interface HeartRateCorrectionMarker {
  correctionId: number
  windows: HeartRateWindow[]
  /**
   * Filled from correctedSeconds if that is stored, otherwise from excludedSeconds; 0 if neither
   * is a number.
   */
  excludedSeconds: number
  /** The runner, the coach, or the service when the run came in */
  createdBy: 'USER' | 'AI' | 'AUTO' | null
}

const AUTHORS = ['USER', 'AI', 'AUTO'] as const

/**
 * Null if there is no record or its correctionId isn't a number; a numeric string such as "7" is
 * accepted. Bad windows are dropped one by one without giving up the marker, so a marker may have
 * no windows at all and still keep suspicions from being shown.
 */
export function readHeartRateCorrection(
  metrics: NativeMetrics | null | undefined,
): HeartRateCorrectionMarker | null {
  const stored = metrics?.heartRateCorrection
  if (!isRecord(stored) || !Number.isFinite(Number(stored.correctionId))) return null
  // Entries that aren't records must go first, since taking fields from null would throw. Missing
  // seconds then turn into NaN, which fails the comparison below just as an empty window does.
  const windows = Array.isArray(stored.windows) ? stored.windows.filter(isRecord) : []
  return {
    correctionId: Number(stored.correctionId),
    windows: windows
      .map(({ fromSecond, toSecond }) => ({ fromSecond: Number(fromSecond), toSecond: Number(toSecond) }))
      .filter(({ fromSecond, toSecond }) => toSecond > fromSecond),
    excludedSeconds: Number(stored.correctedSeconds ?? stored.excludedSeconds) || 0,
    createdBy: AUTHORS.find((author) => author === stored.createdBy) ?? null,
  }
}

/**
 * Also used when the author is unknown. Without a marker or windows, the empty string from
 * correctionWindowsText is passed on, not null.
 */
export function appliedCorrectionText(marker: HeartRateCorrectionMarker | null | undefined): string | null {
  const windows = correctionWindowsText(marker?.windows)
  return (
    windows && `${windows} 的心率是手表读数的问题，已经修正过：读数由前后心率推出来，均值与最高心率已更新。`
  )
}

function autoCorrectionText(marker: HeartRateCorrectionMarker, isOwn: boolean): string | null {
  const windows = correctionWindowsText(marker.windows)
  const end = isOwn ? '，判错了可以撤销。' : '。'
  return windows && `${windows} 的心率像是手表锁到了步频上，导入时自动修正：读数由前后心率推出来${end}`
}

/**
 * Describes the correction in force; empty if no windows were corrected. Only the run's owner reads that an automatic
 * one can be undone.
 */
export const heartRateCorrectionText = (
  marker: HeartRateCorrectionMarker | null | undefined,
  { isOwn }: { isOwn: boolean },
) => (marker?.createdBy === 'AUTO' ? autoCorrectionText(marker, isOwn) : appliedCorrectionText(marker))

// ---- What the service suspects ----

/** None once a correction is in force */
export const suspectedCorrectionWindows = (
  state: HeartRateCorrectionState | null | undefined,
  marker: HeartRateCorrectionMarker | null | undefined,
): CorrectionWindow[] => (!marker && state?.eligible && !state.applied && state.suspected) || []

/** Where the heart rate was corrected, or looks wrong */
export interface HeartRateDoubts {
  corrected: readonly HeartRateWindow[]
  suspected: readonly HeartRateWindow[]
}

/**
 * At most one of the two lists has entries, because suspicions count only without a marker. If the
 * marker has no usable windows, both are empty.
 */
export function heartRateDoubts(
  metrics: NativeMetrics | null | undefined,
  state: HeartRateCorrectionState | null | undefined,
): HeartRateDoubts {
  const marker = readHeartRateCorrection(metrics)
  return { corrected: marker?.windows ?? [], suspected: suspectedCorrectionWindows(state, marker) }
}

/**
 * Null without windows. The heart rate, step rate and reference are quoted only for a single
 * window that has all three, since they belong to that window alone; otherwise the text stays
 * general.
 */
export function suspectedHeartRateText(windows: readonly CorrectionWindow[]): string | null {
  const [only, ...others] = windows
  if (!only) return null
  const text = correctionWindowsText(windows)
  const { heartRate, stepRate, referenceHeartRate } = only
  return !others.length && heartRate && stepRate && referenceHeartRate
    ? `${text} 这段心率像是手表锁到了步频上：约 ${heartRate}（贴近步频 ${stepRate}），同配速参考心率约 ${referenceHeartRate}。`
    : `${text} 的心率像是手表锁到了步频上：配速未变但心率贴着步频走高。`
}
