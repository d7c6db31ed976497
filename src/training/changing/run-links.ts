import { activityPlanMatchApi, type PlanMatchAction } from '@/lib/api/plan-match'
import { scheduleApi } from '@/lib/api/schedule'
import { dataOf } from '@/lib/requests/envelope'
import type { ErrorTexts } from '@/lib/requests/errors'
import { useWrite } from '@/lib/requests/write'
import type { DateKey } from '@/lib/time'
import { cachePlanMatch, invalidateTraining } from '../reading'
import { CHANGE_FAILED_TEXT, PLAN_CHANGE_TEXTS } from './schedule-errors'

/** Links runs with planned sessions, or unlinks them, for lists, the calendar and the run's page. */

const MATCH_TEXTS: ErrorTexts = {
  'plan-match-stale': '匹配已更新，请重选',
  'plan-match-already-changed': '已改过课',
  'plan-match-outside-date-window': '仅可选前后两天内计划',
  'plan-match-change-unavailable': '当前无法改课',
  'plan-match-invalid-plan': '该计划不可选，请重选',
}
const LINK_TEXTS: ErrorTexts = { ...PLAN_CHANGE_TEXTS, ...MATCH_TEXTS }

/** The runner's decision on a match; without `revision` it is about the match as it is now. */
type MatchDecision = Omit<PlanMatchAction, 'revision'> & Partial<Pick<PlanMatchAction, 'revision'>>

async function send(activityId: number, { revision, ...action }: MatchDecision) {
  const known = revision ?? (await dataOf(activityPlanMatchApi.get(activityId)))!.revision
  return activityPlanMatchApi.act(activityId, { ...action, revision: known })
}

export function useMatchLink(options: {
  failed: string
  /** The caller shows the problem itself. */
  quiet?: true
  onFailed?: (failure: unknown, activityId: number) => unknown
}) {
  const { write, ...state } = useWrite(send, { ...options, texts: MATCH_TEXTS, needsRecord: true })
  return {
    ...state,
    /** Returns whether it succeeded. `days` are the days that the decision changes, if they are known. */
    async sendDecision(
      activityId: number,
      decision: MatchDecision,
      days?: readonly DateKey[],
    ): Promise<boolean> {
      const answer = await write(activityId, decision)
      if (!answer) return false
      void invalidateTraining(days && { days, activityId })
      await cachePlanMatch(answer.data)
      return true
    },
  }
}

/** For any activity and any session, whether they match or not */
export function useRecordLink(onFailed: (failure: unknown) => unknown) {
  const common = { failed: CHANGE_FAILED_TEXT, parallel: true, onFailed, texts: LINK_TEXTS }
  const { write: link } = useWrite(scheduleApi.matchTrainTaskWithRecords, common)
  const { write: unlink } = useWrite(scheduleApi.unmatchTrainTaskWithRecords, {
    ...common,
    async isDone([planId, [activityId]]) {
      const { trainResult } = await dataOf(scheduleApi.getTrainResultById(activityId!))
      const { correspondingTrainSetId, correspondingTeamTrainSetId } = trainResult
      return ![correspondingTrainSetId, correspondingTeamTrainSetId].includes(planId)
    },
  })
  return { link, unlink }
}
