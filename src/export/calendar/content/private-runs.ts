import type { ScheduleData, TrainResultItem } from '@/lib/api/records'
import type { ConfirmRequest } from '@/lib/confirm'
import { monthDayLabel, toDateKey } from '@/lib/time'
import { personalTrainSetIdOf } from '@/training/entries/plan-match'

export const isPrivate = ({ trainResult }: TrainResultItem): boolean => trainResult.visibility === 'PRIVATE'

/** The training as if these runs had never been recorded: sessions that only they carried out are still to do. */
export function withoutRuns(training: ScheduleData, runs: readonly TrainResultItem[]): ScheduleData {
  const hidden = new Set(runs.map(({ trainResult }) => trainResult.id))
  const sessions = new Set(runs.map(({ trainResult }) => personalTrainSetIdOf(trainResult)))
  return {
    ...training,
    trainResults: training.trainResults.filter(({ trainResult }) => !hidden.has(trainResult.id)),
    soloTrainSets: training.soloTrainSets.map((session) =>
      sessions.has(session.id) ? { ...session, completionPercentage: null } : session,
    ),
  }
}

const MAX_DAYS_NAMED = 6

/** Asked before a calendar with private runs is posted to a team. A text that the runner edited is posted as it is. */
export function privateRunsQuestion(
  team: string,
  runs: readonly TrainResultItem[],
  isEditedText: boolean,
): ConfirmRequest {
  const days = [...new Set(runs.map(({ trainResult }) => monthDayLabel(toDateKey(trainResult.date))))]
  const named = days.slice(0, MAX_DAYS_NAMED).join('、') + (days.length > MAX_DAYS_NAMED ? '等' : '')
  if (isEditedText)
    return {
      title: `原样发到「${team}」？`,
      description: `文字你改过，里面可能有${named}仅自己可见的训练。`,
      confirmText: '原样发出',
    }
  return {
    title: `${runs.length} 次训练仅自己可见`,
    description: `不会发到「${team}」：${named}。对应的计划显示为没练。`,
    confirmText: '发出其余训练',
  }
}
