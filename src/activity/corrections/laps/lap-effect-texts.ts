/*
 * Puts the preview of a correction into three sentences: the laps that change, the total distance,
 * and whether the curves change too.
 */
import type { LapCorrectionPreview } from '@/lib/api/corrections'
import { totalDistanceDeltaText } from './lap-correction'

/** Describes the effect of a correction of laps, sentence by sentence. */
export function lapEffectTexts(
  preview: LapCorrectionPreview,
  changedCount: number,
  onlyDistance?: number,
): string[] {
  // A missing or empty list of warnings leaves out the note on deviations.
  const { deltaMeters, warningLapNumbers, streamAligned } = preview
  const warnings = warningLapNumbers?.length
  const each = onlyDistance ? `，都改成 ${onlyDistance} 米` : ''
  return [
    changedCount ? `改 ${changedCount} 段${each}` : '无需修改',
    totalDistanceDeltaText(deltaMeters) + (warnings ? ` · ${warnings} 段偏差超 5%，确认即核实` : ''),
    streamAligned ? '曲线、速度与步长同步校正' : '逐秒曲线保持原记录',
  ]
}
