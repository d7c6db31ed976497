import type { PlanEntry } from '@/training/entries/entries'

/** 团队 · 进阶组 · 14 人 */
export const teamChipText = ({ trainingGroupName, participantCount }: PlanEntry): string =>
  ['团队', trainingGroupName, participantCount ? `${participantCount} 人` : ''].filter(Boolean).join(' · ')
