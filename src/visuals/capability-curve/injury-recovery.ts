/*
 * Builds the recovery plan for an injured runner: a summary, three fixed stages and a prompt for
 * the coach. The optional pace ceiling decides whether the first two stages and the prompt name
 * paces or describe a feeling.
 */
import { positiveNumberOrNull } from '@/lib/checks'
import { paceText, paceWithoutUnit } from '@/training/quantities'
import type { InjuryContext } from './profile-context'

/** Injured runners get three recovery steps instead of goals. */

interface RecoveryStage {
  key: string
  title: string
  /**
   * Text ready for display, either a pace or a description
   */
  pace: string
  detail: string
}

export interface InjuryRecoveryMode {
  site: string
  statusLabel: string
  recoveryPaceCeilingSec?: number
  summary: string
  stages: RecoveryStage[]
  coachPrompt: string
}

export function injuryRecoveryMode(injury: InjuryContext): InjuryRecoveryMode {
  // With `||`, a site of nothing but spaces also gets the default, because it is empty once
  // trimmed.
  const site = injury.site?.trim() || '当前伤病部位'
  const statusLabel = injury.statusLabel?.trim() || '恢复期'
  const ceiling = positiveNumberOrNull(injury.recoveryPaceCeilingSec) ?? undefined
  const limit = ceiling ? `不快于 ${paceText(ceiling)}` : '以无痛轻松体感为准'
  // With a ceiling of 360 s/km, the first stage shows 378 to 395, slower than the ceiling, and the
  // second shows the ceiling as its limit.
  return {
    site,
    statusLabel,
    recoveryPaceCeilingSec: ceiling,
    summary: injury.summary || `${site}处于${statusLabel}，暂缓成绩测算`,
    stages: [
      {
        key: 'walk_jog',
        title: '阶段 1 · 跑走观察',
        pace: ceiling ? paceWithoutUnit([ceiling + 18, ceiling + 35]) : '舒适慢走慢跑',
        detail: '单次不超过 25 分钟，跑后及次晨无加重再续。',
      },
      {
        key: 'easy_base',
        title: '阶段 2 · 轻松有氧',
        pace: limit,
        detail: '按恢复强度控速，暂不上阈值与间歇。',
      },
      {
        key: 'recheck',
        title: '阶段 3 · 无痛复开',
        pace: '复测后定档',
        detail: '连续 14 天无不适，再开成绩目标。',
      },
    ],
    coachPrompt: `${site}仍在${statusLabel}（${limit}），请按恢复上限排本周试跑节奏、跑走比与停跑线。`,
  }
}
